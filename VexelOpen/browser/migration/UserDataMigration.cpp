/*
 * Finds the older version's folder beside the present one, asks the user, and copies known
 * settings files and libraries across. runIfNeeded leads: FindOldFolder, FindItems, the questions,
 * then Copy between closing and reopening the settings. A mark in VexelOpen.ini ends the asking;
 * it is set after a refusal or a complete copy, so a closed question or a failure leads to another
 * try at the next start. The old folder is deleted only on request, after a complete copy, and if
 * no patients are found in it.
 */
#include "VexelOpen/browser/migration/UserDataMigration.h"

#include <QCoreApplication>
#include <QDir>
#include <QDirIterator>
#include <QSettings>

#include "VexelOpen/study/copies/DatabaseFolder.h"
#include "VexelOpen/study/studyFolders.h"
#include "foundation/files/WriteFile.h"
#include "foundation/paths/Paths.h"
#include "foundation/paths/edition.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xColorScheme.h"
#include "foundation/widgets/xError.h"

namespace {

// These are free functions without a tr() of their own, so the translation context is named here.
QString tr(const char* text) {
    return QCoreApplication::translate("UserDataMigration", text);
}

constexpr const char* files[] = {"options.ini",
                                 "CrownShrinkPreSetDatabase.dbpr",
                                 "gingivaslotpresetdatabase.dbpr",
                                 "millingparametersdatabase.dbpr",
                                 "TryInRxGuideLandmarksPreSetdatabase.dbpr",
                                 "sleeves_custom.imp",
                                 "sleeves_custom.pin",
                                 "models_custom.imp",
                                 "models_custom.pin"};
constexpr const char* folders[] = {"local_teeth_libraries", "orientations", "connector_library", "cross_sections"};

/// Patients never go with the settings.
bool HoldsPatients(const QString& folder) {
    // The folder itself may be a database; the iterator below only yields what lies inside it,
    // hidden folders included.
    if (DatabaseFolder::IsOne(folder)) return true;
    QDirIterator inside(folder, QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (inside.hasNext())
        if (DatabaseFolder::IsOne(inside.next())) return true;
    return false;
}

/// Whole, or what was there before.
bool CopyOne(const QString& source, const QString& target) {
    // The target may lie deeper, as "caduserdb/orientations" does, and its parent folder may not
    // exist yet.
    if (!QDir().mkpath(QFileInfo(target).path())) return false;
    if (QFileInfo(source).isDir()) return copyDirectory(source, target, true).has_value();
    QFile file(source);
    return file.open(QIODevice::ReadOnly) && WriteFile(target, file.readAll());
}

}  // namespace

// The folder's name is made from the vendor id, which is trimmed and put in lower case first: "
// ACME " ends in "Acme". Two kinds of id have fixed names instead.
QString UserDataMigration::FindOldFolder(const QString& home, const QString& vendor) {
    const QString id = vendor.trimmed().toLower();
    // The id becomes part of a path, so separators and ".." are refused, as are the placeholders
    // for no vendor.
    if (id.isEmpty() || id == "unknown" || id == "undefined" || id.contains('/') || id.contains('\\') ||
        id.contains(".."))
        return {};
    const QString name = id == "quvero"              ? QString("Quvero50")
                         : id.startsWith("halvorn-") ? QString("QuveroHalvornSelvane")
                                                     : "Quvero" + id.left(1).toUpper() + id.mid(1);
    // Cleaning drops a final slash. Otherwise the path of "/home/u/New/" would be "/home/u/New"
    // itself, and the search would go inside the new folder instead of beside it.
    const QDir own(QDir::cleanPath(home));
    const QFileInfo old(QDir(QFileInfo(own.path()).path()).filePath(name));
    // The present folder must never count as the old one, or it would be copied onto itself and
    // perhaps deleted. Case is ignored because file systems may ignore it too.
    const bool same = old.filePath().compare(own.path(), Qt::CaseInsensitive) == 0;
    return old.isDir() && !old.isSymLink() && !same ? old.filePath() : QString();
}

QList<UserDataMigration::Item> UserDataMigration::FindItems(const QString& old) {
    QList<Item> items;
    for (const char* const folder : folders)
        for (const QString& target : {QString(folder), QString("caduserdb/") + folder})
            if (QFileInfo(old + '/' + target).isDir()) items.append({old + '/' + target, target});
    // Their names were written in several ways.
    const QStringList present = QDir(old).entryList(QDir::Files | QDir::Hidden);
    // The source keeps the spelling found on disk and the target takes the one from the list:
    // "Options.INI" goes to "options.ini". The break takes one file for each name, even if two
    // spellings lie side by side.
    for (const char* const file : files)
        for (const QString& one : present)
            if (one.compare(file, Qt::CaseInsensitive) == 0) {
                items.append({old + '/' + one, file});
                break;
            }
    return items;
}

QStringList UserDataMigration::Copy(const QList<Item>& items, const QString& home, bool replace) {
    QStringList failed;
    for (const auto& [source, target] : items) {
        const QString path = QDir(home).filePath(target);
        // A target that exists and may not be replaced is skipped without counting as failed. A
        // failure doesn't stop the items after it.
        if ((!QFileInfo::exists(path) || replace) && !CopyOne(source, path)) failed << target;
    }
    return failed;
}

void UserDataMigration::runIfNeeded() {
    const QString home = HOMEDIR, title = tr("User Data Migration");
    // File names are appended to the folder directly here and below, so HOMEDIR has to end in a
    // separator.
    QSettings marks(home + "VexelOpen.ini", QSettings::IniFormat);
    constexpr char done[] = "UserDataMigration/Legacy542Completed";
    // Once marked, the old folder isn't even looked for. If nothing is found, no mark is set and
    // the next start looks again.
    const QString old = marks.value(done).toBool() ? QString() : FindOldFolder(home, VendorInfo::VENDOR_ID);
    const QList<Item> items = old.isEmpty() ? QList<Item>() : FindItems(old);
    if (items.isEmpty()) return;

    // The answer is the option's index: 0 copies, 1 copies and then deletes, 2 declines.
    const int chosen =
        xError::AskQuestion(tr("We detected you created customized files on Quvero 5.4.2.\nDo you want "
                               "to transfer your files and settings to Quvero 6.0?"),
                            title,
                            QList<xError::QuestionOption>{{tr("Yes, keep old files as backup"), "TB_18_a"},
                                                          {tr("Yes, delete the old ones"), "TB_19"},
                                                          {tr("No"), "IKD_32_01_a"}},
                            nullptr);
    if (chosen < 0) return;  // the question comes again
    if (chosen == 2) return marks.setValue(done, true);

    // An existing options.ini alone doesn't raise the second question.
    const auto clashes = [&](const Item& item) {
        return item.target != "options.ini" && QFileInfo::exists(home + item.target);
    };
    // Asked only if something clashes; every answer but the second, also closing the question,
    // keeps what is there.
    const bool replace = std::any_of(items.begin(), items.end(), clashes) &&
                         xError::AskQuestion(tr("Some local files already exist in Quvero 6.0.\nHow do you want to "
                                                "continue?"),
                                             title, {tr("Keep Existing"), tr("Replace Existing")}, nullptr) == 1;
    CloseSettingsEngine();  // it would write its own over them
    const QStringList failed = Copy(items, home, replace);
    // Has to follow the copying even if some of it failed, as the program goes on with these
    // settings; the theme is then read from them.
    InitSettingsEngine();
    xThemeManager::Instance()->InitializeFromSettings();
    if (!failed.isEmpty()) {
        xError::ShowError(tr("User-data migration finished with errors.\n\nFailed entries:\n%1").arg(failed.join('\n')),
                          title);
        // Without the mark the migration is offered again, and the old folder stays whole for it.
        return;
    }
    // Set before the deletion, so trouble with deleting doesn't bring the whole migration back.
    marks.setValue(done, true);
    if (chosen != 1) return;
    if (HoldsPatients(old))
        xError::ShowError(tr("The old folder holds patients and stays: %1").arg(old), title);
    else if (!rmDir(old))
        xError::ShowError(tr("Failed to delete old backup files automatically.\n\nPlease contact support if needed."),
                          title);
}
