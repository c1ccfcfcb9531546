/*
 * File helpers run on a temporary folder that each test gets afresh. Reading and writing are
 * checked by content and return value, and the tree operations by what exists afterwards, above
 * all outside the tree they were given.
 */
#include <gtest/gtest.h>

#include <QDataStream>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <vector>

#include "foundation/files/TDirManip.h"
#include "foundation/files/xFileUtilsCommon.h"

namespace {

struct FilesTest : testing::Test {
    // Missing parent folders are made first, so a test can name a nested file directly.
    QString Make(const QString& name, const QByteArray& content = "x") {
        const QString path = folder.filePath(name);
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        return path;
    }
    QTemporaryDir folder;
};

TEST_F(FilesTest, ReadsWholeFiles) {
    const QString path = Make("a", "12345");
    std::vector<char> buffer(7, '.');
    // A span longer than the file is accepted and its rest left alone, whereas one that is too
    // short fails. A vector is resized to fit, here from 7 to 5.
    EXPECT_TRUE(xFileUtilsCommon::ReadFile(path, std::span<char>(buffer)));
    EXPECT_EQ(std::string(buffer.begin(), buffer.end()), "12345..");
    EXPECT_FALSE(xFileUtilsCommon::ReadFile(path, std::span<char>(buffer).first(4)));
    EXPECT_TRUE(xFileUtilsCommon::ReadFile(path, buffer));
    EXPECT_EQ(buffer.size(), 5u);
    // Neither an empty nor a missing file changes the array; the return value alone tells them
    // apart.
    QByteArray kept = "kept";
    EXPECT_TRUE(xFileUtilsCommon::ReadFile(Make("empty", ""), kept));
    EXPECT_FALSE(xFileUtilsCommon::ReadFile(folder.filePath("none"), kept));
    EXPECT_EQ(kept, "kept");
}

TEST_F(FilesTest, WritesRawData) {
    QByteArray target;
    QDataStream stream(&target, QIODevice::WriteOnly);
    EXPECT_TRUE(xFileUtilsCommon::WriteRawData(stream, "abc", 3));
    // Null is fine as long as the length is zero. Just the three raw bytes arrive, with no length
    // in front as QDataStream adds for its own types.
    EXPECT_TRUE(xFileUtilsCommon::WriteRawData(stream, nullptr, 0));
    EXPECT_FALSE(xFileUtilsCommon::WriteRawData(stream, "abc", -1));
    EXPECT_EQ(target, "abc");
}

TEST_F(FilesTest, DeletesATreeButNotWhatItsLinksLeadTo) {
    const QString outside = Make("outside/precious");
    Make("tree/sub/a");
    // A link to a folder must be removed itself, not followed, and one that leads nowhere must not
    // keep the tree from going.
    QFile::link(folder.filePath("outside"), folder.filePath("tree/link"));
    QFile::link(folder.filePath("nowhere"), folder.filePath("tree/dangling"));
    TDirManip::rmDir(folder.filePath("tree"));
    EXPECT_FALSE(QFileInfo::exists(folder.filePath("tree")));
    EXPECT_TRUE(QFileInfo::exists(outside));

    const QString before = QDir::currentPath();
    // Qt can take an empty path for the current folder. Making that the test folder would show
    // such a slip as the loss of the outside file.
    QDir::setCurrent(folder.path());
    TDirManip::rmDir("");
    QDir::setCurrent(before);
    EXPECT_TRUE(QFileInfo::exists(outside));
}

// The target lies inside the source, so its earlier content is copied once, to copy/copy. What the
// copying itself creates must not be copied again, or it would nest without end.
TEST_F(FilesTest, CopiesATreeEvenIntoItselfAndKeepsWhatIsThere) {
    Make("tree/sub/a", "new");
    const QString kept = Make("tree/copy/sub/a", "old");
    EXPECT_TRUE(TDirManip::copyDir(folder.filePath("tree"), folder.filePath("tree/copy")));
    // Both contents are three bytes long, so the size can't tell them apart; the text read below
    // does.
    EXPECT_EQ(QFileInfo(kept).size(), 3);
    EXPECT_TRUE(QFileInfo::exists(folder.filePath("tree/copy/copy/sub/a")));
    EXPECT_FALSE(QFileInfo::exists(folder.filePath("tree/copy/copy/copy/sub")));
    QFile file(kept);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "old");
}

TEST_F(FilesTest, NamesLoseWhatFilesCannotHold) {
    // Each forbidden character becomes one underscore, dots included, while spaces and the umlaut
    // stay. The quote and question mark give the two at the end.
    QString name = "Dr. Müller: a/b\\c\"?";
    TDirManip::validateFileName(name);
    EXPECT_EQ(name, "Dr_ Müller_ a_b_c__");
}

}  // namespace
