/*
 * Turns paths into project names and looks up projects in a temporary folder that each test gets
 * for itself. Make puts empty files there, so it is their names and not their content that decide
 * what xProjectFileUtil answers. The last test looks at the suffix lists themselves.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "foundation/projects/ProjectFileSuffixes.h"
#include "foundation/projects/xProjectFileUtil.h"

namespace {

struct ProjectFiles : testing::Test {
    void Make(const QString& name) { ASSERT_TRUE(QFile(folder.filePath(name)).open(QFile::WriteOnly)); }
    QTemporaryDir folder;
};

TEST_F(ProjectFiles, NamesLoseTheirSuffixes) {
    // Case doesn't matter for a suffix, and just one project suffix is cut: d.erp.pr keeps .erp.
    // An unrelated suffix stays, and a path without a file name comes back whole.
    const struct {
        const char *path, *name;
    } cases[] = {{"/a/Case 1.pr.json", "Case 1"}, {"/a/b.PRINFO", "b"},  {"c.stlinfo.json", "c"},
                 {"d.erp.pr", "d.erp"},           {"/a/e.stl", "e.stl"}, {"/a/", "/a/"}};
    for (const auto& [path, name] : cases) EXPECT_EQ(xProjectFileUtil::GetProjectName(path), name);
}

TEST_F(ProjectFiles, FindsEitherForm) {
    // A folder named like a project file must not pass for a project.
    QDir(folder.path()).mkdir("folder.pr");
    Make("new.pr.json");
    Make("new.prinfo.json");
    EXPECT_FALSE(xProjectFileUtil::PrExists(folder.path(), "folder"));
    EXPECT_TRUE(xProjectFileUtil::PrExists(folder.path(), "new"));
    EXPECT_TRUE(xProjectFileUtil::PrInfoExists(folder.path(), "new"));
    // There is no new.pr on disk, just new.pr.json, so the other form has to be tried too.
    EXPECT_TRUE(xProjectFileUtil::PrPathExists(folder.filePath("new.pr")));
    EXPECT_EQ(xProjectFileUtil::GetRealPathBasedOnSuffix(folder.filePath("new.pr")), folder.filePath("new.pr.json"));
    EXPECT_FALSE(xProjectFileUtil::GetRealPathBasedOnSuffix(folder.filePath("old.pr")));
}

TEST_F(ProjectFiles, OpensTheOnlyProject) {
    Make("one.pr.json");
    // A missing name falls back to the sole project in the folder. With a second one the choice is
    // ambiguous and nothing is returned, unless the name matches.
    EXPECT_EQ(xProjectFileUtil::ResolveProjectNameForOpen(folder.path(), "gone"), QString("one"));
    Make("two.pr");
    EXPECT_FALSE(xProjectFileUtil::ResolveProjectNameForOpen(folder.path(), ""));
    EXPECT_EQ(xProjectFileUtil::ResolveProjectNameForOpen(folder.path(), "two"), QString("two"));
}

TEST_F(ProjectFiles, EverySuffixOfAProjectIsKnown) {
    const auto& all = ProjectFileSuffixes::GetAllProjectSaveFileSuffixes();
    EXPECT_EQ(all.size(), 55u);
    EXPECT_EQ(ProjectFileSuffixes::GetCadBinaryFileSuffixes().back(), "iptiqvbd");
    EXPECT_EQ(xProjectFileUtil::getSuffix(ProjectFileSuffix::Pr, true), (QStringList{".pr.json", ".pr.json.data"}));
    EXPECT_TRUE(xProjectFileUtil::getSuffixWithoutData(static_cast<ProjectFileSuffix>(5), true).isNull());
}

}  // namespace
