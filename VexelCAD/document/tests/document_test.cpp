/*
 * Drives a document through its own calls and compares what it then reports: which objects exist
 * and in which order, what is selected, which tools are on and which settings apply. The fixture
 * gives its tests a newly created document, and changes to objects and workflows are taken back
 * and repeated through the undo history to see that both directions agree. Expected values are
 * short strings or numbers, so a failure shows at once what is missing or out of place.
 */
#include "VexelCAD/document/xDocument.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xInputMode.h"
#include "foundation/settings/xIni.h"

namespace {

/// A workflow that only holds objects.
struct Workflow : xReconstructionBase {
    // The default of -2 differs from -1, which the tests below read as an unset reference, so a
    // workflow built on nothing also answers false when asked for -1.
    Workflow(xDocument& document, std::vector<xVisualObject*> held, int builtOnId = -2)
        : xReconstructionBase("Workflow", 54), objects(std::move(held)), builtOn(builtOnId) {
        SetId(document.GetFirstAvailableReconstructionId());
    }
    bool ContainsReconstruction(int id) const override { return id == builtOn; }
    bool ContainsObject(int id) const override {
        return std::any_of(objects.begin(), objects.end(), [&](auto* o) { return o->GetId() == id; });
    }
    std::vector<xObjectsSubGroup> GetReconstructionObjects(bool) const override { return {{"Objects", objects}}; }
    bool ReadOnElement(QDomElement&, xLoadProject*) override { return true; }
    QDomElement WriteData(QDomDocument&, QDomElement& parent, xSaveProject*) override { return parent; }
    std::vector<xVisualObject*> objects;
    int builtOn;
};

struct Document : testing::Test {
    Document() { document.Create({}); }

    // The caller gets no share in the object: the pointer is good only as long as the document or
    // an undo record keeps the object alive.
    xVisualObject* Add(const QString& name, bool undo = true) {
        auto label = std::make_shared<xMeshLabel>(name, TCADObjectType::Generic, document.GetFirstAvailableObjectId(),
                                                  Sphere(1, 8).get());
        document.AddVisualObject(label, undo);
        return label.get();
    }
    // Joined in the order of the document, so one comparison checks both presence and place: "abc"
    // and "bac" differ.
    std::string Names() const {
        std::string names;
        for (const auto& object : document.GetVisualObjects()) names += object->GetName().toStdString();
        return names;
    }

    static xUndoManager& History() { return *xDocument::GetUndoManager(); }

    xDocument document{"", "", ""};
};

TEST_F(Document, ObjectsComeAndGoWithTheirPlaceAndSelection) {
    xVisualObject* a = Add("a");
    xVisualObject* b = Add("b");
    Add("c");
    xSelection selection;
    selection.Add(b);
    document.SetSelection(selection, nullptr, true);
    // Takes away the first two of three, one of them selected. Undo has to bring back both places
    // and the selection, which is why b must be at index 1 again and not at the end.
    document.DeleteVisualObjects({a, b}, true);
    EXPECT_EQ(Names(), "c");
    EXPECT_TRUE(document.GetSelection().IsEmpty());
    History().Undo();
    EXPECT_EQ(Names(), "abc");
    EXPECT_TRUE(document.GetSelection().Contains(b));
    EXPECT_EQ(b->GetIdx(), 1);

    // An edit without undo in between shifts the places that the records remember.
    document.DeleteVisualObject(a, false);
    // The document holds "bc" by now, while the record was made for "abc". Redo must still remove
    // b and cope with a being gone; going by the old places 0 and 1 would take c as well.
    EXPECT_TRUE(History().Redo());
    EXPECT_EQ(Names(), "c");
    // The three objects had the numbers 1 to 3, so the copy gets 4 although two of them are free
    // again.
    EXPECT_EQ(document.DuplicateVisualObject(0, true, true), 4) << "numbers are never given twice";
    // Undo returns false once nothing is left, which ends the loop. The objects were added with
    // undo, so the document has to end up empty.
    while (History().Undo()) {
    }
    EXPECT_EQ(Names(), "");
}

// The variable outlives both documents. In the second round it must read -1 again, although the
// first round left 1 in it.
TEST(OfStudy, NothingOfOnePatientReachesTheNext) {
    OfStudy<int> jaw(-1);
    for (int patient = 0; patient < 2; ++patient) {
        const xDocument document("", "", "");
        EXPECT_EQ(*jaw, -1);
        *jaw = 1;
        EXPECT_EQ(*jaw, 1);
    }
}

TEST_F(Document, AnObjectThatDiesLeavesNoRecords) {
    xVisualObject* a = Add("a", false);
    // The object was added without undo, so this edit is the only record there is. It refers to
    // the object and has to go when the object does.
    History().PushPop(a, std::make_unique<xWidgetUndo>(), "edit");
    document.DeleteVisualObject(a, false);
    EXPECT_FALSE(History().CanUndo());
}

TEST_F(Document, AWorkflowTakesItsOwnObjectsWithIt) {
    // After the setup, own belongs to the first workflow alone, shared to the first and the
    // second, derived to a third that is built on the first, and free to none. Only free counts as
    // unarranged.
    xVisualObject *own = Add("own"), *shared = Add("shared"), *derived = Add("derived");
    Add("free");
    auto* first = document.AddReconstruction(std::make_unique<Workflow>(document, std::vector{own, shared}), true);
    auto* second = document.AddReconstruction(std::make_unique<Workflow>(document, std::vector{shared}), true);
    document.AddReconstruction(std::make_unique<Workflow>(document, std::vector{derived}, first->GetId()), true);
    second->SetExternalSmileDesignReconstructionId(first->GetId());
    ASSERT_EQ(document.GetUnarrangedVisualObjects().size(), 1u);

    EXPECT_TRUE(document.DeleteReconstruction(first, true, true, true));
    // Own goes with its workflow and derived with the workflow built on it; shared stays because
    // the second workflow still holds it.
    EXPECT_EQ(Names(), "sharedfree");
    EXPECT_EQ(document.GetActiveReconstruction(), second);
    EXPECT_EQ(second->GetExternalSmileDesignReconstructionId(), -1);
    History().Undo();
    EXPECT_EQ(Names(), "ownsharedderivedfree");
    // The old pointer is found again, so undo returns the same workflow and not a copy, at its
    // former place.
    EXPECT_EQ(document.GetReconstructionIndex(first), 0);
    EXPECT_EQ(second->GetExternalSmileDesignReconstructionId(), first->GetId());
    History().Redo();
    EXPECT_EQ(Names(), "sharedfree");
}

TEST_F(Document, ToolsAreSwitchedInLayers) {
    struct Tool : xToolBase {
        void OnViewWidgetEvent(xView*, TViewEvent) override {}
    };
    constexpr auto Remove = static_cast<TTool>(22), Refuses = static_cast<TTool>(23);
    xInputMode::RegisterTool(Remove, [](auto&) { return std::make_unique<Tool>(); });
    xInputMode::RegisterTool(Refuses, [](auto&) { return nullptr; });
    xInputMode& input = *xDocument::GetInputMode();
    std::string heard;
    // Notes each change as "before>now". Calls that change nothing must leave no entry, which the
    // final comparison checks.
    input.RegisterLambda(&heard, [&](TTool now, TTool before, TToolLayer, xInputMode::TToolEndChange) {
        heard += std::to_string(static_cast<int>(before)) + ">" + std::to_string(static_cast<int>(now)) + " ";
    });
    EXPECT_TRUE(input.SetTool(Remove));
    EXPECT_FALSE(input.SetTool(Remove)) << "it is on already";
    EXPECT_TRUE(input.SetTool(Remove, nullptr, TToolLayer::Third));
    EXPECT_EQ(input.GetFirstNonActiveLayer(), TToolLayer::Second);
    EXPECT_TRUE(input.LockTool(TToolLayer::Default));
    EXPECT_FALSE(input.ResetTool(TToolLayer::Default));
    input.UnlockTool(TToolLayer::Default);
    // The factory returns null, so the switch fails, but the tool that was on before is already
    // off by then: the layer ends up with none.
    EXPECT_FALSE(input.SetTool(Refuses));
    EXPECT_EQ(input.GetTool(), TTool::None);
    input.ResetTools();
    // In order: on in the default layer, on in the third, off through the refused switch, off
    // through the final reset. The repeated and the locked call add nothing.
    EXPECT_EQ(heard, "0>22 0>22 22>0 22>0 ");
}

TEST_F(Document, ToolSettingsByMode) {
    const Context context;
    const QTemporaryDir folder;
    // Opening for writing creates an empty file, so no stored value can influence the numbers
    // below.
    ASSERT_TRUE(QFile(folder.filePath("options.ini")).open(QIODevice::WriteOnly));
    SetLocalSettingsPath(folder.path() + "/");
    InitSettingsEngine();
    document.SetMode(TMode::CAD_MODEL);
    // The 1 is only the fallback of the call; the 2 shows that this tool has a default of its own,
    // which wins.
    EXPECT_EQ(document.ReadContextFloatSetting("Mesh_Smooth", "ToolSize", 1), 2);
    EXPECT_EQ(document.ReadDefaultContextFloatSetting("Volume_Fill", "ToolSize", 1), 1);
    document.WriteContextFloatSetting("Mesh_Smooth", "ToolSize", 7);
    document.SetMode(TMode::CAD_EDIT_STL);
    // The 7 was written in the other mode and must not show up in this one.
    EXPECT_EQ(document.ReadContextFloatSetting("Mesh_Smooth", "ToolSize", 1), 2);
    CloseSettingsEngine();
}

}  // namespace
