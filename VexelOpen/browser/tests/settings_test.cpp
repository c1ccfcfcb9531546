/*
 * Tests what the browser keeps for its user: the settings dialog, the periodic backup, the
 * translations and the takeover of files from an older installation. The first three share a
 * fixture with a temporary home, opened settings and an empty database, and they write
 * languages.ini or the backup's settings themselves before they call the code. The migration needs
 * none of that and works on plain folders.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QPushButton>
#include <QTemporaryDir>

#include "VexelOpen/browser/migration/UserDataMigration.h"
#include "VexelOpen/browser/settings/BrowserSettings.h"
#include "VexelOpen/browser/settings/DatabaseTasks.h"
#include "VexelOpen/browser/settings/Languages.h"
#include "VexelOpen/study/TDatabase.h"
#include "foundation/Context.h"
#include "foundation/paths/Paths.h"
#include "foundation/paths/edition.h"
#include "foundation/settings/Settings.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Look.h"
#include "foundation/widgets/TSwitcher.h"
#include "testing/kit/screen.h"

namespace {

class Preferences : public testing::Test {
protected:
    void SetUp() override {
        QFile::copy(getInstalledSettingsFile(), home.filePath("options.ini"));
        context.settings().SetFolder(home.path() + '/');
        ASSERT_TRUE(context.settings().Open());
        context.paths().setHome(home.path() + '/');
        InstallLook(*qApp);
        ASSERT_TRUE(database.initDom(home.filePath("db")));
    }
    const QTemporaryDir home;
    Context context;
    TDatabase database;
};

}  // namespace

TEST_F(Preferences, AreStoredByOkOnly) {
    QSettings languages(home.filePath("languages.ini"), QSettings::IniFormat);
    languages.setValue("Languages/Supported", QStringList{"English", "Italiano"});
    languages.sync();
    // Cancel has to come first: after OK the values would be stored, and the dialog that is
    // cancelled could no longer show that it stores nothing.
    for (const char* answer : {"cancelButton", "okButton"}) {
        BrowserSettings dialog(database, nullptr);
        // Stays empty when the signal doesn't come, which is what is expected after Cancel.
        QString restart;
        QObject::connect(&dialog, &BrowserSettings::restartWanted,
                         [&](const QString&, const QString& title) { restart = title; });
        kit::Show(dialog, dialog.sizeHint());
        for (const char* name : {"useUSStyleToothMap", "showMultipleDoctors"})
            dialog.findChild<TSwitcher*>(name)->setChecked(true);
        // Index 1 is Italiano, the second of the supported languages; the stored index starts at
        // 0.
        dialog.findChild<QComboBox*>("languageSelect")->setCurrentIndex(1);
        dialog.findChild<QPushButton*>(answer)->click();
        // The answers differ in their first letter. The result is also the expected number: 1 for
        // both switches and the language after OK, 0 after Cancel.
        const bool isStored = *answer == 'o';
        EXPECT_EQ(ReadIntegerSetting("MainSettings", "UseUSToothMap", 0), isStored);
        EXPECT_EQ(ReadIntegerSetting("MainSettings", "MultipleDoctors", 0), isStored);
        EXPECT_EQ(Languages::Read().current, isStored);
        EXPECT_EQ(restart, isStored ? "Language changed!" : "");
    }
}

TEST_F(Preferences, BackUpWhenItIsDue) {
    const auto backups = [&] { return QDir(home.filePath("backups")).entryList({"settings_objects_backup_*.zip"}); };
    ASSERT_TRUE(QDir(home.path()).mkdir("backups"));
    const auto set = [](const char* key, const QVariant& value) { DatabaseTasks::Places().setValue(key, value); };
    set("DataBase/DBBackupFolder", home.filePath("backups"));
    set("DataBase/DBBackupInterval", 3);
    // A folder and an interval alone don't start a backup; PeriodicBackup has to be on.
    DatabaseTasks::backupWhenDue(database, nullptr);
    EXPECT_TRUE(backups().isEmpty());  // nobody wants any
    set("DataBase/PeriodicBackup", 1);
    set("DataBase/DatabaseBackup", 0);
    int expected = 0;
    // The first is due at once.
    for (const auto& [days, isDue] : {std::pair(-1, true), {0, false}, {2, false}, {3, true}}) {
        // The interval is 3 days. -1 stands for a date that can't be read, "never", and is due. 0
        // and 2 days aren't, 3 is, so the number of archives goes 1, 1, 1, 2.
        const QDateTime last = QDateTime::currentDateTime().addDays(-days);
        set("DataBase/DBBackupDate", days < 0 ? "never" : last.toString("MM/dd/yyyy - hh:mm:ss"));
        DatabaseTasks::backupWhenDue(database, nullptr);
        EXPECT_EQ(backups().size(), expected += isDue) << days;
    }
}

TEST_F(Preferences, TranslateTheProgram) {
    // One text, as the translators' tools write it: "Settings" of the browser's settings is "Impostazioni".
    const QByteArray translations = QByteArray::fromBase64(
        "PLhkGMrvnJXNIRy/"
        "YKG93UIAAAAIDLsBcwAAAABpAAAARAMAAAAYAEkAbQBwAG8AcwB0AGEAegBpAG8AbgBpCAAAAAAGAAAACFNldHRpbmdzBwAAAA9Ccm93c2VyU2"
        "V0dGluZ3MB");
    ASSERT_TRUE(QDir(home.path()).mkdir("language"));
    // Install looks for its files in the folder "language" of the home, and the code "it" comes
    // from the part of this name after the underscore.
    QFile file(home.filePath("language/vexelopen_it.qm"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(translations);
    // Closed here because the file object lives on to the end of the test, and the translator
    // needs the bytes on the disk.
    file.close();
    QSettings languages(home.filePath("languages.ini"), QSettings::IniFormat);
    languages.setValue("Languages/Supported", QStringList{"English", "Italiano"});
    // Both lists have to be in the same order: index 1 is Italiano in one and its file in the
    // other. The file of index 0 doesn't exist here, so English shows the source texts.
    languages.setValue("Languages/FilesOpener", QStringList{"default.qm", "vexelopen_it.qm"});
    languages.sync();
    for (const auto& [code, text] : {std::pair("it-IT", "Impostazioni"), {"", "Impostazioni"}, {"en", "Settings"}}) {
        // "it-IT" is cut to "it" and stores index 1. The empty code matches no file and keeps that
        // index. "en" stores 0, and the Italian translator must be gone for "Settings" to come
        // back.
        Languages::Install(code);
        EXPECT_EQ(BrowserSettings::tr("Settings"), text) << code;
    }
}

// Puts a new home and an older program's folder side by side and copies twice, first keeping the
// files that the user already has, then replacing them.
TEST(Migration, TakesOverWhatTheUserOfTheOldVersionMade) {
    const QTemporaryDir root;
    const auto write = [&](const QString& path, const QByteArray& text) {
        // Opening a file for writing doesn't create its folders, so they are made first.
        QDir().mkpath(QFileInfo(root.filePath(path)).path());
        QFile file(root.filePath(path));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
    };
    const auto read = [&](const QString& path) {
        QFile file(root.filePath(path));
        // "none" tells a file that is missing from one that is empty.
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("none");
    };
    const QString home = root.filePath("New/");
    write("New/sleeves_custom.pin", "mine");
    // No folder of that name is there yet, which gives an empty text and no error.
    EXPECT_EQ(UserDataMigration::FindOldFolder(home, "quvero"), "");
    write("Quvero50/Sleeves_Custom.pin", "old");
    write("Quvero50/MillingParametersDatabase.dbpr", "mill");
    write("Quvero50/caduserdb/cross_sections/a/b", "bar");
    // Isn't among the items that the migration knows, so it must not turn up in the new home.
    write("Quvero50/secret.txt", "left");
    const QString old = UserDataMigration::FindOldFolder(home, "quvero");
    ASSERT_EQ(old, root.filePath("Quvero50"));
    // This path would lead to the folder that was just found, but what is asked for has to be a
    // plain name.
    EXPECT_EQ(UserDataMigration::FindOldFolder(home, "../Quvero50"), "");

    const auto items = UserDataMigration::FindItems(old);
    EXPECT_TRUE(UserDataMigration::Copy(items, home, false).isEmpty());
    // Both names differ in case alone, "Sleeves_Custom.pin" and "sleeves_custom.pin", and still
    // count as the same file, so the user's own one stays.
    EXPECT_EQ(read("New/sleeves_custom.pin"), "mine");
    // Copied files get names in small letters.
    EXPECT_EQ(read("New/millingparametersdatabase.dbpr"), "mill");
    EXPECT_EQ(read("New/caduserdb/cross_sections/a/b"), "bar");
    EXPECT_EQ(read("New/secret.txt"), "none");
    // With true the old file takes the place of the user's.
    EXPECT_TRUE(UserDataMigration::Copy(items, home, true).isEmpty());
    EXPECT_EQ(read("New/sleeves_custom.pin"), "old");
}
