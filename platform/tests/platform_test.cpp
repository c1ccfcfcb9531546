/*
 * Checks the folder lock, the deep links, the device id and the private folders against the real
 * file system. The lock tests take a lock, read the text it wrote and change single lines of it,
 * so that they can imitate a crash or another computer without a second process. They rely on the
 * order of those lines: 1 holds the computer's id, 2 its start and 4 its name.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "platform/FolderLock.h"
#include "platform/deepLinks.h"
#include "platform/deviceId.h"
#include "platform/folders.h"

namespace {

using platform::FolderLock;
using State = FolderLock::State;

QByteArray Content(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

// ASSERT_TRUE only returns from this function, so a test goes on after a failure here. Opening
// with WriteOnly empties the file first, so nothing of a longer earlier text remains.
void Write(const QString& path, const QByteArray& text) {
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(text);
}

TEST(FolderLock, OneAtATimeAndNoneAfterACrash) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("lock");
    QByteArray text;
    {
        const FolderLock first(path);
        EXPECT_EQ(first.state(), State::Held);
        // This second lock is destroyed at the end of the statement, so its Release() has run
        // before the next line checks that the first lock survived it.
        EXPECT_EQ(FolderLock(path).state(), State::Taken);
        EXPECT_TRUE(first.IsStillHeld());
        text = Content(path);
    }
    EXPECT_FALSE(QFile::exists(path));

    // What a crash or a full disk leaves, also when the computer has got another name since. After a restart only its
    // id tells that it is the same one, and some containers have none.
    QList<QByteArray> renamed = text.split('\n');
    // Without an id the start stays as it was, since the name changes too and nothing else would
    // tell that it is the same computer.
    if (!renamed[1].isEmpty()) renamed[2] = "an earlier start";
    renamed[4] = "old-name";
    for (const QByteArray& left :
         {QByteArray(), text, text.left(20), renamed.join('\n'), QByteArray("4194305\nQuvero\nold-name\n")}) {
        Write(path, left);
        EXPECT_EQ(FolderLock(path).state(), State::Held) << left.toStdString();
    }
}

TEST(FolderLock, AnotherComputersIsOnlySeizedOnPurpose) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("lock");
    const FolderLock first(path);
    QList<QByteArray> lines = Content(path).split('\n');
    lines[1] = lines[2] = "x";
    lines[4] = "reception";
    const QString other = folder.filePath("other");
    // A second path is needed because `first` still holds the other one.
    Write(other, lines.join('\n'));
    FolderLock second(other);
    EXPECT_EQ(second.state(), State::Left);
    EXPECT_EQ(second.Holder(), "reception");
    EXPECT_TRUE(second.Seize());

    Write(path, lines.join('\n'));  // as if it had been seized there
    EXPECT_FALSE(first.IsStillHeld());
}

TEST(DeepLinks, LogsDontShowTheToken) {
    // The second link has an empty host: the slash right after "://" is already the start of the
    // path, so the cut comes there.
    EXPECT_EQ(platform::WithoutSecrets({"--lang=it", "qv-quvero://v1/CLOUD/eyJ0b2tlbiI6", "QV-other:///cloud/eyJ0"}),
              (QStringList{"--lang=it", "qv-quvero://v1/...", "QV-other:///..."}));
}

TEST(DeepLinks, TheDesktopLearnsTheScheme) {
    ASSERT_TRUE(platform::RegisterDeepLinks("/opt/My 100% $clinic/Quvero"));
    // The entry lands in the home folder of whoever runs the test; this path is right while
    // XDG_DATA_HOME has its default.
    QFile entry(QDir::homePath() + "/.local/share/applications/quvero-links.desktop");
    ASSERT_TRUE(entry.open(QFile::ReadOnly));
    const QByteArray text = entry.readAll();
    // The dollar sign gets one backslash from the quoting, which the entry's own escaping doubles.
    EXPECT_TRUE(text.contains("Exec=\"/opt/My 100%% \\\\$clinic/Quvero\" %u\n")) << text.toStdString();
    EXPECT_TRUE(text.contains("MimeType=x-scheme-handler/qv-quvero;\n"));
}

TEST(DeviceId, IsStableAndNotTheSystemsOwn) {
    EXPECT_EQ(platform::DeviceId().size(), 32);
    EXPECT_EQ(platform::DeviceId(), platform::DeviceId());
    EXPECT_NE(platform::DeviceId().toLatin1(), QSysInfo::machineUniqueId());
}

TEST(Folders, PrivateOnesAreClosedToOthers) {
    const QTemporaryDir folder;
    const QString made = folder.filePath("a/b");
    ASSERT_TRUE(platform::MakePrivateFolder(made));
    EXPECT_FALSE(QFile::permissions(made) & (QFile::ReadGroup | QFile::ReadOther | QFile::ExeOther));
}

}  // namespace
