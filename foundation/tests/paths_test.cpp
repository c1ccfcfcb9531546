/*
 * Folder names are derived from one home folder, and the server address from the signed-in account
 * or else from the options file there. Each test that changes the home folder does so through its
 * own Context.
 */
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "foundation/crypto/ProtectedValues.h"
#include "foundation/paths/Paths.h"
#include "foundation/paths/folders.h"
#include "foundation/paths/server.h"

namespace {

TEST(Paths, FoldersFollowTheHomeFolder) {
    Context context;
    int changes = 0;
    QObject::connect(&context.paths(), &Paths::changed, [&] { ++changes; });
    context.paths().setHome("/data/quvero");
    // The trailing slash names the same folder, so no second change may be signalled.
    context.paths().setHome("/data/quvero/");
    EXPECT_EQ(changes, 1);
    // HOMEDIR ends in a slash and can be joined directly; the folder functions below return paths
    // without one.
    EXPECT_EQ(HOMEDIR + "options.ini", "/data/quvero/options.ini");
    EXPECT_EQ(getSTLLibraryDir(), "/data/quvero/stldb");
    EXPECT_EQ(getTempDecsDir(), "/data/quvero/tmp/decs");
    EXPECT_EQ(getCADTeethAssetDir(), "/data/quvero/stlcaddb/cad_teeth_libraries");
}

TEST(Paths, TheUsersFolderIsBelowTheConfiguration) {
    const QString folder = getUserTempDir();
    EXPECT_TRUE(folder.startsWith(QDir::homePath() + "/.config/")) << folder.toStdString();
    EXPECT_TRUE(folder.endsWith('/'));
}

TEST(Server, TheAccountWinsOverTheSettings) {
    Context context;
    const QTemporaryDir home;
    context.paths().setHome(home.path());
    QFile options(home.filePath("options.ini"));
    ASSERT_TRUE(options.open(QFile::WriteOnly));
    options.write("[Cloud]\nCloudServerName=https://clinic.test/api\n");
    // Closing flushes the text, which must be on disk before the address is read.
    options.close();
    EXPECT_EQ(GetServerUrl(), "https://clinic.test/api");
    EXPECT_EQ(GetServerBaseUrl(), "https://clinic.test");
    ASSERT_TRUE(WriteProtectedValue("Server", "https://account.test/API/"));
    // The account's address is returned unchanged: only the lower-case /api of the settings was
    // cut off above.
    EXPECT_EQ(GetServerBaseUrl(), "https://account.test/API/");
    // The stored value outlives this test and would override the settings in later ones.
    WriteProtectedValue("Server", "");
}

}  // namespace
