/*
 * Builds trees by paths such as A::B and checks their text form, the conversion of numbers and the
 * copying between trees. Text and SetText move a whole tree out and in, while Value fetches one
 * entry. Return codes need care: most calls give 0 for success and -1 for failure, but Save gives
 * 1 for success.
 */
#include "foundation/xml/CXml.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

namespace {

std::string Text(CXml& tree) {
    char* text = nullptr;
    int length = 0;
    EXPECT_EQ(tree.Get(text, length), 0);
    // The length is used because the text may hold zero bytes.
    return {text, static_cast<std::size_t>(length)};
}

int SetText(CXml& tree, const std::string& text) {
    return tree.Set(text.data(), static_cast<int>(text.size()));
}

std::string Value(CXml& tree, const char* path) {
    char* data = nullptr;
    int length = 0;
    // Tells a missing entry, or one that holds children, from one with empty data.
    if (tree.GetData(path, data, length) != 0) return "(none)";
    return {data, static_cast<std::size_t>(length)};
}

}  // namespace

TEST(CXml, WritesTheTextFormAndReadsItBack) {
    // The content holds its own closing tag and a zero byte, so a reader has to go by len and not
    // search for the tag. The 15 bytes include the zero that ends the literal.
    const std::string bytes("<a>\r\n</NAME>\0x", 15);
    CXml tree;
    tree.SetData("NAME", bytes.data(), static_cast<int>(bytes.size()));
    // Leading colons are ignored, so this lands in the same MODELS as the next line.
    tree.SetData("::MODELS::COUNT", 0);
    tree.SetData("MODELS::EMPTY", "");
    // Children are indented by three spaces, and the text ends with a zero byte that counts
    // towards its length.
    const std::string expected = "<NAME len=15>" + bytes +
                                 "</NAME>\r\n<MODELS>\r\n   <COUNT len=1>0</COUNT>\r\n   <EMPTY len=0></EMPTY>\r\n"
                                 "</MODELS>\r\n" +
                                 std::string(1, '\0');
    EXPECT_EQ(Text(tree), expected);

    QTemporaryDir folder;
    const std::string path = folder.filePath("a.cxml").toStdString();
    ASSERT_EQ(tree.Save(path.c_str()), 1);
    CXml loaded;
    ASSERT_EQ(loaded.Load(path.c_str()), 0);
    EXPECT_EQ(Text(loaded), expected);
    EXPECT_EQ(Value(loaded, "MODELS::EMPTY"), "");
    EXPECT_EQ(loaded.Load((path + "x").c_str()), -1);
    // A file that can't be opened leaves the tree as it was, unlike a broken text given to Set.
    EXPECT_EQ(Text(loaded), expected);
}

TEST(CXml, HoldsDataOrChildren) {
    CXml tree;
    tree.SetData("A", "text");
    // Giving A a child drops its text, and giving it text again further down drops its children.
    tree.SetData("A::B", 1);
    tree.SetData("A::C", 2);
    EXPECT_EQ(Value(tree, "A"), "(none)");
    char** names = nullptr;
    int count = 0;
    ASSERT_EQ(tree.GetList("A", names, count), 0);
    ASSERT_EQ(count, 2);
    EXPECT_STREQ(names[1], "C");
    tree.SetData("A", "again");
    EXPECT_FALSE(tree.TagExists("A::B"));
    // The bracket would end the tag early in the text form.
    EXPECT_EQ(tree.SetData("a>b", 1), -1) << "couldn't be read back";
}

TEST(CXml, NumbersKeepTheirDigits) {
    CXml tree;
    tree.SetData("F", 1.23456789f);
    tree.SetData("D", 0.1 + 0.2);
    const double values[] = {1.0 / 3, -2e-300};
    tree.SetVector("V", values, 2);
    double read[3] = {};
    // Single numbers are written with six significant digits, so 0.1 + 0.2 becomes 0.3. Vectors
    // keep enough digits to give back exactly the same doubles.
    EXPECT_EQ(Value(tree, "F"), "1.23457");
    EXPECT_EQ(Value(tree, "D"), "0.3");
    EXPECT_EQ(tree.GetVector("V", read, 2), 0);
    EXPECT_EQ(read[0], values[0]);
    EXPECT_EQ(read[1], values[1]);
    // Asking for more numbers than are stored fails.
    EXPECT_EQ(tree.GetVector("V", read, 3), -1);
    int number = 7;
    tree.SetData("T", "12mm");
    tree.SetData("L", "mm");
    EXPECT_EQ(tree.GetData("L", number), -1);
    // A failed conversion doesn't touch the variable. Digits followed by other text do convert, as
    // 12mm shows.
    EXPECT_EQ(number, 7);
    EXPECT_EQ(tree.GetData("T", number), 0);
    EXPECT_EQ(number, 12);
}

TEST(CXml, RejectsBrokenTexts) {
    struct Case {
        const char* text;
        int result;
        const char* value;  ///< of A
    };
    // With len given, exactly that many bytes are content, even a bracket. A lone open tag and an
    // empty text are accepted, but a wrong closing tag, a len that is negative or too long, and an
    // open parent with a finished child are not. An error late in the text also discards the A
    // read before it.
    for (const Case& c : {Case{"<A>x</A>", 0, "x"}, Case{" <A len=1>></A>", 0, ">"}, Case{"<A>", 0, "(none)"},
                          Case{"", 0, "(none)"}, Case{"<A>x</B>", -1, "(none)"}, Case{"<A len=9>x</A>", -1, "(none)"},
                          Case{"<A len=1>x</A><B len=1>x", -1, "(none)"}, Case{"<A><B>x</B>", -1, "(none)"},
                          Case{"</A>", -1, "(none)"}, Case{"<A len=-1>x</A>", -1, "(none)"}}) {
        CXml tree;
        tree.SetData("OLD", 1);
        EXPECT_EQ(SetText(tree, c.text), c.result) << c.text;
        EXPECT_EQ(Value(tree, "A"), c.value) << c.text;
        // The old content goes even when the new text is rejected.
        EXPECT_FALSE(tree.TagExists("OLD"));
    }
    std::string deep;
    // Nesting this deep has to be turned down.
    for (int i = 0; i < 300; ++i) deep += "<A>";
    CXml tree;
    EXPECT_EQ(SetText(tree, deep), -1);
}

TEST(CXml, CopiesBetweenTrees) {
    CXml source;
    source.SetData("A::X", 1);
    source.SetData("B", 2);
    CXml copy;
    copy = source;
    EXPECT_EQ(Text(copy), Text(source));

    // The copy has to be complete before IN joins the tree, or it would contain itself.
    source.SetData("IN", &source);
    EXPECT_EQ(Value(source, "IN::A::X"), "1") << "a tree copied into itself";
    // The right side is a part of what gets overwritten, so its content must be saved before the
    // old tree is dropped.
    source = *source.GetObjectPtr("IN");
    EXPECT_EQ(Value(source, "B"), "2");

    CXml target;
    target.SetData("A::X", 0);
    target.SetData("C", 3);
    // Values are taken over where both trees have the tag, even though the result is -1. B exists
    // just in the source and isn't added.
    EXPECT_EQ(target.SetTree(nullptr, &copy), -1) << "C has no counterpart";
    EXPECT_EQ(Value(target, "A::X"), "1");
    EXPECT_FALSE(target.TagExists("B"));
    EXPECT_EQ(target.SetTagValues("A", copy.GetObjectPtr("A")), 0);
}

TEST(CXml, SortsRenamesAndErases) {
    CXml tree;
    for (const char* name : {"b", "C", "a", "P::z", "P::y"}) tree.SetData(name, 1);
    tree.Sort(true);
    char* outline = nullptr;
    tree.GetPrint(outline, 2, nullptr);
    // Capitals sort before small letters, and the children of P are sorted as well.
    EXPECT_STREQ(outline, " C\r\n P\r\n   y\r\n   z\r\n a\r\n b\r\n");
    // A sibling already has this name. The next rename succeeds, drops the leading colons and
    // leaves the element in its place without sorting again.
    EXPECT_EQ(tree.GetObjectPtr("a")->Rename("b"), -1);
    EXPECT_EQ(tree.GetObjectPtr("a")->Rename("::c"), 0);
    EXPECT_EQ(tree.EraseTag("P"), 0);
    EXPECT_EQ(tree.EraseTag("P"), -1);
    tree.GetPrint(outline, 2, nullptr);
    EXPECT_STREQ(outline, " C\r\n c\r\n b\r\n");
    // The parent of a top-level element is the tree object itself.
    EXPECT_EQ(tree.GetObjectPtr("b")->GetParentObject(), &tree);
}
