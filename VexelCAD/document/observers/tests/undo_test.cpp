/*
 * Runs the undo history on a text to which each record adds one letter, so that the text shows
 * which records are in force. The fixture supplies the history, two owners and the text; Step
 * makes a whole step of one letter. Tests about tools also put a Tools object into the global
 * context, where the history finds it, and clear the context at the end.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xUndoManager.h"

namespace {

/// Adds a letter to a text.
struct Letter : xUndoData {
    Letter(std::string& t, char l, unsigned long long m = 10) : text(t), letter(l), memory(m) {}
    void OnInitialize() override { text += letter; }
    void OnRedo() override { text += letter; }
    // Removes the last occurrence of its own letter, wherever it stands, so records can be undone
    // out of order. The letter must be there: otherwise erase gets npos and throws.
    void OnUndo() override { text.erase(text.find_last_of(letter), 1); }
    unsigned long long GetMemory() const override { return memory; }
    std::string& text;
    char letter;
    unsigned long long memory;
};

struct Tools : xActiveTools {
    xUndo* tool = nullptr;
    // Only the default layer ever has a tool here, and the flag makes no difference.
    xUndo* GetUndoWidget(TToolLayer layer, bool) const override {
        return layer == TToolLayer::Default ? tool : nullptr;
    }
    void ResetDefaultLayer() override { tool = nullptr; }
};

struct Undo : testing::Test {
    xUndoManager history;
    xUndo owner, toolOwner;
    std::string text;

    void Step(char letter, xUndo* by = nullptr) {
        history.PushPop(by ? by : &owner, std::make_unique<Letter>(text, letter), QString(letter));
    }
};

TEST_F(Undo, StepsGoBackAndForth) {
    for (char c : {'a', 'b', 'c'}) Step(c);
    EXPECT_TRUE(history.Undo());
    EXPECT_TRUE(history.Undo());
    EXPECT_EQ(text, "a");
    EXPECT_EQ(history.GetRedoDescription(), "b");
    EXPECT_TRUE(history.Redo());
    Step('d');
    EXPECT_EQ(text, "abd");
    EXPECT_FALSE(history.Redo()) << "a new step ends the future";
    while (history.Undo()) {
    }
    EXPECT_EQ(text, "");
}

TEST_F(Undo, ANestedStepJoinsTheOpenOne) {
    history.Push("outer");
    history.Add(&owner, std::make_unique<Letter>(text, 'a'));
    Step('b');
    history.Push("forgotten");
    history.Add(&owner, std::make_unique<Letter>(text, 'x'));
    // Drops the record of x without undoing it. The text is "abx" by now, and undoing the outer
    // step later takes away b and a, which leaves "x".
    history.Revert();
    EXPECT_FALSE(history.CanUndo()) << "the step is still open";
    history.Pop();
    EXPECT_EQ(history.GetList().size(), 1u);
    EXPECT_EQ(history.GetUndoDescription(), "outer");
    history.Undo();
    EXPECT_EQ(text, "x") << "what was forgotten stays";
}

TEST_F(Undo, OldStepsMakeRoom) {
    for (int i = 0; i < 150; ++i) Step('a');
    EXPECT_EQ(history.GetList().size(), 102u);
    history.Reset();
    history.SetMaxMemorySize(100);
    for (int i = 0; i < 10; ++i) history.PushPop(&owner, std::make_unique<Letter>(text, 'a', 60), "a");
    EXPECT_EQ(history.GetList().size(), 3u);
}

TEST_F(Undo, AToolsFirstStepIsProtected) {
    Tools tools;
    xDocumentContext::Get().tools = &tools;
    Step('a');
    Step('b', &toolOwner);
    Step('c');
    Step('d');
    tools.tool = &toolOwner;
    while (history.Undo()) {
    }
    EXPECT_EQ(text, "ab");
    history.Redo();
    // Joins b and c, the tool's first step and the one redone after it, so the list holds a and
    // the pair. One undo then leads from "abc" to "a".
    history.MergeActiveTool(&toolOwner);
    EXPECT_EQ(history.GetList().size(), 2u);
    EXPECT_FALSE(history.CanRedo());
    tools.tool = nullptr;
    history.Undo();
    EXPECT_EQ(text, "a");
    // The context outlives the test while tools doesn't, so the pointer must go.
    xDocumentContext::Get() = {};
}

TEST_F(Undo, AChangeThatBeganAToolIsUndoneWithIt) {
    Tools tools;
    xDocumentContext::Get().tools = &tools;
    Step('a');
    history.Push("change", TUndoEvent::None, true);
    Step('b');
    Step('c', &toolOwner);
    tools.tool = &toolOwner;
    history.Pop();
    Step('d');
    EXPECT_TRUE(history.Undo());
    EXPECT_TRUE(tools.tool);
    // The first undo took back d alone. This one takes back b and c together and resets the
    // default layer, which sets the tool to null.
    EXPECT_TRUE(history.Undo());
    EXPECT_FALSE(tools.tool);
    EXPECT_EQ(text, "a");
    xDocumentContext::Get() = {};
}

TEST_F(Undo, RecordsOfADyingOwnerLeaveTheHistory) {
    Step('a');
    Step('b', &toolOwner);
    Step('c');
    history.Undo();
    // Takes b's record out of the history but leaves the letter in the text. After c is redone,
    // two undos remove c and a, and "b" remains.
    EXPECT_TRUE(history.Remove(&toolOwner, false));
    EXPECT_EQ(history.GetCurrentUndoStack(), 1u);
    history.Redo();
    EXPECT_EQ(text, "abc");
    history.Undo();
    history.Undo();
    EXPECT_EQ(text, "b");
}

}  // namespace
