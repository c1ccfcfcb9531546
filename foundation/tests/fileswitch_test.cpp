/*
 * A set of files is exchanged as a unit: Begin offers a folder to prepare new files in, Remove
 * notes names to delete, and Commit puts everything in place. Without Commit the target stays as
 * it was. After an interruption, Recover finishes the exchange from the saved folder and its list
 * of removals. The tests compare the whole folder before and after, so leftovers show up as well.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QTemporaryDir>
#include <map>

#include "foundation/files/FileSwitch.h"

namespace {

using Files = std::map<QString, QByteArray>;

struct SwitchTest : testing::Test {
    void Write(const QString& path, const QByteArray& content) const {
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
    }
    /// Everything in the folder, hidden files too.
    Files Present() const {
        // Paths relative to the folder are the keys, so the result compares directly with the
        // expected maps below.
        Files files;
        QDirIterator each(folder.path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (each.hasNext()) {
            QFile file(each.next());
            EXPECT_TRUE(file.open(QFile::ReadOnly));
            files[QDir(folder.path()).relativeFilePath(file.fileName())] = file.readAll();
        }
        return files;
    }
    Result<FileSwitch> Begin() const { return FileSwitch::Begin(folder.path().toStdString(), "plan"); }
    Status Recover() const { return FileSwitch::Recover(folder.path().toStdString(), "plan"); }

    QTemporaryDir folder;
    const Files before{{"a", "old"},    {"data/1", "old"},   {"data/2", "old"},
                       {"gone", "old"}, {"kept/inner", "x"}, {"other", "x"}};
    // A prepared folder replaces the old one whole: data/2 disappears although nobody removes it,
    // while kept and other weren't prepared and stay.
    const Files after{{"a", "new"}, {"b", "new"}, {"data/1", "new"}, {"kept/inner", "x"}, {"other", "x"}};

    void SetUp() override {
        for (const auto& [name, content] : before) Write(folder.filePath(name), content);
    }
    // New files go into the folder that the switch provides, not into the target. Removing a name
    // that doesn't exist must not make the commit fail.
    void Prepare(FileSwitch& files) const {
        const QDir prepared(QString::fromStdString(files.Folder().string()));
        for (const char* name : {"a", "b", "data/1"}) Write(prepared.filePath(name), "new");
        files.Remove("gone");
        files.Remove("never there");
    }
};

}  // namespace

TEST_F(SwitchTest, ReplacesAllFilesOrNone) {
    {
        auto files = Begin();
        ASSERT_TRUE(files);
        Prepare(*files);
    }
    // Leaving the block without a commit discards the prepared files; a hidden remainder would
    // break this comparison.
    EXPECT_EQ(Present(), before);
    auto files = Begin();
    ASSERT_TRUE(files);
    Prepare(*files);
    ASSERT_TRUE(files->Commit());
    EXPECT_EQ(Present(), after);
}

TEST_F(SwitchTest, IsCarriedOutAfterAnInterruption) {
    // What a program leaves that stops after the commit, with the first file and half of the folder's exchange done.
    const QDir committed(folder.filePath(".plan.saved"));
    // The state is built by hand: b and data/1 still wait, a has already moved, and gone is only
    // listed for removal.
    Write(committed.filePath("b"), "new");
    Write(committed.filePath("data/1"), "new");
    Write(committed.filePath(".removals"), "gone\n");
    Write(folder.filePath("a"), "new");
    committed.mkdir(".replaced");
    // The old data folder is already set aside but the new one isn't in place, so the target has
    // no data folder at this moment.
    ASSERT_TRUE(QDir().rename(folder.filePath("data"), committed.filePath(".replaced/data")));
    // Whoever may only look must not take the half for the whole.
    FileSwitch::Guard(folder.path().toStdString(), [] { return false; });
    // The guard says no, so recovery must report failure and leave the exchange for someone who
    // may finish it.
    EXPECT_FALSE(Recover());
    // An empty guard lifts the refusal. RecoverAll then has to find the pending switch by itself,
    // as it isn't given the name.
    FileSwitch::Guard(folder.path().toStdString(), {});
    ASSERT_TRUE(FileSwitch::RecoverAll(folder.path().toStdString()));
    EXPECT_EQ(Present(), after);
}

TEST_F(SwitchTest, GoesBackWhenAFileCannotBeReplaced) {
    auto files = Begin();
    ASSERT_TRUE(files);
    Prepare(*files);
    files->Remove("kept/inner");  // not a name of this folder: the last step fails
    EXPECT_FALSE(files->Commit());
    // The earlier replacements had been made by then, so they must be undone, including the data
    // folder with its second file.
    EXPECT_EQ(Present(), before);
}

// When a step fails and the way back fails too, the commit still returns true and the rest is left
// to recovery. That keeps failing while the list holds the impossible name; once the list is
// rewritten with just gone, it completes.
TEST_F(SwitchTest, CountsAsDoneWhenNothingLeadsBack) {
    auto files = Begin();
    ASSERT_TRUE(files);
    Prepare(*files);
    files->Remove(".");  // can't go, and bars the way back too
    EXPECT_TRUE(files->Commit());
    EXPECT_FALSE(Recover());
    Write(folder.filePath(".plan.saved/.removals"), "gone\n");
    EXPECT_TRUE(Recover());
    EXPECT_EQ(Present(), after);
}
