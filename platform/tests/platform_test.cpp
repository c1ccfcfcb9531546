#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "platform/SingleInstance.h"
#include "platform/deepLinks.h"
#include "platform/deviceId.h"
#include "platform/folders.h"

namespace {

TEST(SingleInstance, OneAtATimeAndNoneAfterACrash) {
    const QTemporaryDir folder;
    platform::SingleInstance first(folder.path());
    EXPECT_TRUE(first.IsOnly());
    EXPECT_FALSE(platform::SingleInstance(folder.path()).IsOnly());
    first.Release();
    QFile left(folder.filePath("quvero.lock"));
    ASSERT_TRUE(left.open(QFile::WriteOnly));
    left.write("4194305\ncrashed\n" + QSysInfo::machineHostName().toUtf8() + "\n");  // beyond the largest process id
    left.close();
    EXPECT_TRUE(platform::SingleInstance(folder.path()).IsOnly());
}

TEST(DeepLinks, LogsDontShowTheToken) {
    EXPECT_EQ(platform::WithoutSecrets({"--lang=it", "qv-quvero://v1/CLOUD/eyJ0b2tlbiI6", "QV-other:///cloud/eyJ0"}),
              (QStringList{"--lang=it", "qv-quvero://v1/...", "QV-other:///..."}));
}

TEST(DeepLinks, TheDesktopLearnsTheScheme) {
    ASSERT_TRUE(platform::RegisterDeepLinks("/opt/My 100% $clinic/Quvero"));
    QFile entry(QDir::homePath() + "/.local/share/applications/quvero-links.desktop");
    ASSERT_TRUE(entry.open(QFile::ReadOnly));
    const QByteArray text = entry.readAll();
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
