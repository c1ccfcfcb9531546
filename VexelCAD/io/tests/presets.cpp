/*
 * Checks that a preset database keeps records under ids made from their names, and that they
 * survive a save and a load by another object. Tool is the sample record: GetName gives the key,
 * and Fields lists the members that are stored. The file is named after the database, which the
 * tests use to open old or damaged files.
 */
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "VexelCAD/io/presets/PreSetDatabase.h"

namespace {

struct Tool {
    QString Name;
    float Size = 1;
    bool Round = true;

    const QString& GetName() const { return Name; }
    // Hands each stored name with its member pointer to the given function, so one list can serve
    // both reading and writing.
    static void Fields(auto&& field) {
        field("Name", &Tool::Name);
        field("Size", &Tool::Size);
        field("Round", &Tool::Round);
    }
};
/// Knows a member less.
struct OldTool : Tool {
    static void Fields(auto&& field) { field("Name", &OldTool::Name); }
};

}  // namespace

TEST(PreSetDatabase, KeepsRecordsByTheirNames) {
    const QTemporaryDir folder;
    using Tools = PreSetDatabase<Tool>;
    // A changed hash would leave the records of existing files under ids that no name leads to.
    EXPECT_EQ(Tools::GetId("Pre-Set"), 17655364106926604020ULL) << "files are keyed by this";
    Tools tools(folder.path(), "Tools");
    EXPECT_FALSE(tools.Load());
    EXPECT_TRUE(tools.Add({"b", 2, false}));
    EXPECT_TRUE(tools.Add({"Größe", 3, true}));
    EXPECT_FALSE(tools.Add({"b", 4, true}));
    EXPECT_FALSE(tools.Update(Tools::GetId("b"), {"Größe", 4, true})) << "the name is taken";
    EXPECT_TRUE(tools.Update(Tools::GetId("b"), {"a", 5, false}));
    ASSERT_TRUE(tools.Save());

    Tools again(folder.path(), "Tools");
    ASSERT_TRUE(again.Load());
    // The renamed record comes second, although it was added first.
    EXPECT_EQ(again.GetIds(), (std::vector{Tools::GetId("Größe"), Tools::GetId("a")}));
    ASSERT_TRUE(again.Find(Tools::GetId("a")));
    EXPECT_EQ(again.Find(Tools::GetId("a"))->Size, 5);
    EXPECT_FALSE(again.Find(Tools::GetId("a"))->Round);
    again.Remove(Tools::GetId("a"));
    EXPECT_FALSE(again.Exists("a"));

    PreSetDatabase<OldTool> old(folder.path(), "Old");
    old.Add({{"a", 5, false}});
    ASSERT_TRUE(old.Save());
    // Under the new name, the file with names alone is opened as one of full records.
    ASSERT_TRUE(QFile::rename(folder.filePath("Old.dbpr"), folder.filePath("New.dbpr")));
    Tools newer(folder.path(), "New");
    ASSERT_TRUE(newer.Load());
    EXPECT_EQ(newer.Find(Tools::GetId("a"))->Size, 1) << "a member that the file lacks has its default";
}

TEST(PreSetDatabase, KeepsADamagedFile) {
    const QTemporaryDir folder;
    QFile file(folder.filePath("Tools.dbpr"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("sets of years") > 0);
    file.close();
    PreSetDatabase<Tool> tools(folder.path(), "Tools");
    EXPECT_FALSE(tools.Load());
    tools.Add({"a", 5, false});
    // Saving must set the unreadable file aside before a good one takes its name.
    EXPECT_TRUE(tools.Save() && tools.Load());
    QFile kept(folder.filePath("Tools.dbpr.damaged"));
    ASSERT_TRUE(kept.open(QIODevice::ReadOnly));
    EXPECT_EQ(kept.readAll(), "sets of years");
}
