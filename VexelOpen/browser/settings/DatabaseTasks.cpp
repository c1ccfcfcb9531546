/*
 * Carries out what concerns the patient database as a whole: finding and opening it, moving it,
 * backing it up, restoring, exporting and emptying it. Paths, the database's id and the backup
 * options are kept in a settings file of their own, which Places() opens. At the start, open()
 * lets Locate() settle the folder before the database is touched; later changes of folder go
 * through Switch(), which returns to the old folder on failure. Long work runs as a job under
 * RunWithProgress, and its errors are shown to the user here.
 */
#include "VexelOpen/browser/settings/DatabaseTasks.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileDialog>
#include <QStandardPaths>
#include <QTemporaryFile>

#include "VexelOpen/browser/window/StudiesUtil.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/copies/Backup.h"
#include "VexelOpen/study/copies/DatabaseFolder.h"
#include "foundation/archive/ArchiveUtil.h"
#include "foundation/files/TDirManip.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/paths/Paths.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"
#include "foundation/study/TStudy.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"
#include "platform/fileManager.h"

namespace {

using Access = TDatabase::Access;

// How the backup date is stored; writing and reading share it, and it must not be translated. A
// date in another form can't be read back, which shows as "never" and makes a periodic backup due.
constexpr char stamp[] = "MM/dd/yyyy - hh:mm:ss";

QString tr(const char* text) {
    return QCoreApplication::translate("DatabaseTasks", text);
}

// Only the answer 0 counts as consent; any other result means no.
bool Asks(const QString& question, const QString& title, QWidget* parent) {
    return xError::ShowError(question, title, true, parent, true) == 0;
}

/// From now on the program works with the open database, also after its next start.
void Remember(const TDatabase& database) {
    QSettings places = DatabaseTasks::Places();
    places.setValue("DataBase/Path", database.folder());
    // Stored together with the path, so that Locate() can tell this database from another one in
    // the same folder at the next start.
    places.setValue("DataBase/Id", TDatabase::idOf(database.folder()));
    places.sync();
    Context::Current()->paths().setDatabase(database.folder());
}

/// Opens another folder; when that can't be used, the old one stays open.
bool Switch(TDatabase& database, const QString& folder, const QString& title, QWidget* parent) {
    // Kept before the attempt, because the database may name the new folder afterwards.
    const QString old = database.folder();
    if (!Succeeded(database.initDom(folder), title, parent)) {
        (void)database.initDom(old, Access::Existing);
        return false;
    }
    Remember(database);
    return true;
}

/// Whether the folder holds the database with this id, or any when none is known.
bool Holds(const QString& folder, const QString& id) {
    // A folder without an id is judged by DatabaseFolder::IsOne() alone, even when an id is
    // expected. If "A" is expected, a folder with id "B" is refused, but a database that has no id
    // is accepted.
    const QString found = TDatabase::idOf(folder);
    if (found.isEmpty()) return DatabaseFolder::IsOne(folder);
    return id.isEmpty() || found == id;
}

/// Asks until the folder is there. An empty one in its place may be the mount point of a disk that isn't connected.
/// Nothing when the user gives up.
std::optional<Access> Locate(QString& folder) {
    // `folder` is changed in place when the user picks another one, so the caller must open that
    // and not the path it passed in.
    const QSettings places = DatabaseTasks::Places();
    const QString id = places.value("DataBase/Id").toString();
    // Only when neither path nor id is stored. With a path but no id, the folder is still checked
    // below, and any database in it will do.
    if (id.isEmpty() && !places.contains("DataBase/Path")) return Access::ReadWrite;  // the first start
    while (!Holds(folder, id)) {
        // Worked out anew in each round, because the user may have connected a disk or picked
        // another folder since.
        const bool isOther = !TDatabase::idOf(folder).isEmpty();
        const QString what = isOther ? tr("The folder %1 holds another patient database than before.")
                                     : tr("The patient database isn't in the folder %1.");
        // The result is the position of the chosen option, or negative when the question is
        // closed. The numbers tested below therefore depend on the order of this list.
        const int chosen = xError::AskQuestion(
            what.arg(QDir::cleanPath(folder)) + '\n' + tr("If it is on another disk, connect that and try again."),
            tr("Patient database"),
            QList<xError::QuestionOption>{{tr("Try again"), {}},
                                          {tr("Choose its folder"), "ik_open"},
                                          {isOther ? tr("Use this one") : tr("Make a new one"), {}}},
            nullptr);
        if (chosen < 0) return {};
        // Takes the folder as it is, whether it holds another database or none. Besides the first
        // start this is the only way to ReadWrite; otherwise the folder was seen to hold a
        // database and Existing is returned.
        if (chosen == 2) return Access::ReadWrite;
        if (chosen == 0) continue;
        const QString other = QFileDialog::getExistingDirectory(nullptr, tr("Select folder"), folder);
        if (!other.isEmpty()) folder = other;
        // A folder the user picked may hold any database, so the expected id is left out of this
        // check. If it holds none, the loop asks again, now about that folder; if the picker was
        // cancelled, it asks about the former one.
        if (!other.isEmpty() && Holds(folder, {})) break;
    }
    return Access::Existing;
}

// Blanks become underscores, so "Jane  Doe" turns into "Jane_Doe" before validation. When no
// usable character is left, the study's UID serves as the name. Two patients can get the same
// name, which exportEachPatient() has to deal with.
QString FileNameOf(const TStudy& study) {
    QString name = ReadableName(study.patient_name).simplified().replace(' ', '_');
    TDirManip::validateFileName(name);
    return name.isEmpty() ? study.study_instance_UID : name;
}

}  // namespace

// Opens the file anew on each call. QSettings can't be copied, so the braces build it directly in
// the caller's object.
QSettings DatabaseTasks::Places() {
    return {HOMEDIR + "database.set", QSettings::IniFormat};
}

// The desktop, or the home folder where there is no desktop, counts only until the user has chosen
// a folder. A chosen one is returned without checking that it still exists.
QString DatabaseTasks::BackupFolder() {
    const QString desktop = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
    return Places().value("DataBase/DBBackupFolder", QDir(desktop).exists() ? desktop : QDir::homePath()).toString();
}

bool DatabaseTasks::IsPeriodic() {
    return Places().value("DataBase/PeriodicBackup", 0).toInt() == 1;
}

/// Who wants backups without having said of what means the patients.
bool DatabaseTasks::SavesPatients() {
    return Places().value("DataBase/DatabaseBackup", int(IsPeriodic())).toInt() == 1;
}

QString DatabaseTasks::LastBackup() {
    const QDateTime last = QDateTime::fromString(Places().value("DataBase/DBBackupDate").toString(), stamp);
    return last.isValid() ? last.toString(tr("dd/MM/yyyy - hh:mm:ss")) : tr("never");
}

// An empty result means that the user gave up; a failure to open comes back as a Status instead.
std::optional<Status> DatabaseTasks::open(TDatabase& database) {
    QString folder = HOMEDIR_DB;
    const auto access = Locate(folder);
    if (!access) return {};
    Status opened = database.initDom(folder, *access);
    // A name here means that the database is still marked as open on another computer. Only the
    // second answer opens it again with Seized. The first one, or closing the question, leaves it
    // as it was opened, and the empty Status reports that as success.
    if (!database.leftBy().isEmpty()) {
        const QString question =
            tr("The patient database was opened on the computer \"%1\" and not closed there.\nIs the "
               "program still running on that computer?");
        const int chosen = xError::AskQuestion(question.arg(database.leftBy()), tr("Patient database"),
                                               {tr("Yes, only look here"), tr("No, work here")}, nullptr);
        opened = chosen == 1 ? database.initDom(folder, Access::Seized) : Status();
    }
    // A database that can only be read is used for this session but not stored as the one to open
    // next time.
    if (database.isWritable())
        Remember(database);
    else
        Context::Current()->paths().setDatabase(database.folder());
    return opened;
}

bool DatabaseTasks::changeFolder(TDatabase& database, QWidget* parent) {
    const QString old = database.folder();
    const QString folder = QFileDialog::getExistingDirectory(parent, tr("Select folder"), old);
    // Compared as directories and not as text, so that a trailing slash doesn't make the same
    // folder look like a new one.
    if (folder.isEmpty() || QDir(folder) == QDir(old)) return false;
    if (!DatabaseFolder::IsOne(old))  // it can't be reached, so there is nothing to move
        return Switch(database, folder, tr("Database changed"), parent);
    // A folder that already holds a database is switched to and nothing is moved into it; the old
    // database stays where it is.
    if (DatabaseFolder::IsOne(folder)) {
        if (!Switch(database, folder, tr("Database changed"), parent)) return false;
        xError::ShowError(tr("Database found in this folder. Selected database will be used."), tr("Database changed"),
                          false, parent);
        return true;
    }
    if (!Asks(tr("Database move will be performed. Changing DB settings may result in loss of ALL patient data. Make "
                 "sure you "
                 "have a backup of all your data before using this command. Proceed?"),
              tr("Warning"), parent))
        return false;
    const QString title = tr("Move DB error");
    const Status moved = RunWithProgress(
        tr("Moving Database..."), [&](Job& job) { return DatabaseFolder::moveExistingDB(database, folder, job); });
    // Cancelling is the user's own choice and gets no message, but like a failure it ends here
    // with the old database in use.
    if (!moved && moved.error().kind != Failure::Kind::Cancelled)
        xError::ShowError(
            tr("DB move failed, restoring previous database") + '\n' + QString::fromStdString(moved.error().text),
            title, false, parent);
    if (!moved || !Switch(database, folder, title, parent)) return false;
    // Deleting the old folder is offered only after the new one was opened, since Switch() needs
    // the old one to return to. Files that couldn't be removed are reported but don't change the
    // result: the database has moved.
    if (Asks(tr("Do you want to completely remove all the data from the old Patients' Database folder? Operation is "
                "irreversible!"),
             tr("Warning"), parent) &&
        !DatabaseFolder::Remove(old))
        xError::ShowError(tr("Not all files were removed from old database folder, please delete them manually."),
                          tr("Information"), false, parent);
    return true;
}

void DatabaseTasks::chooseBackupFolder(QWidget* parent) {
    const QString folder = QFileDialog::getExistingDirectory(parent, tr("Select folder"), BackupFolder());
    // A cancelled picker gives an empty path, and the former folder stays.
    if (!folder.isEmpty()) Places().setValue("DataBase/DBBackupFolder", folder);
}

void DatabaseTasks::backupNow(TDatabase& database, QWidget* parent) {
    const QString folder = BackupFolder(), title = tr("Backup");
    const bool isWhole = SavesPatients();
    // Taken once, so that both archive names and the stored date carry the same moment, however
    // long the zipping takes.
    const QDateTime now = QDateTime::currentDateTime();
    // Creating a file here shows whether the folder can be written and yields a name that isn't
    // taken. restore() recognizes a settings archive by this prefix. The date has no padding, so
    // 11 January and 1 November 2024 both give 2024111; the random characters keep such names
    // apart.
    QTemporaryFile name(folder + '/' + Backup::settingsPrefix + now.toString("yyyyMd") + "_XXXXXX.zip");
    if (!name.open()) {
        xError::ShowError(tr("The backup folder %1 can't be written. Choose another one.").arg(folder), title, false,
                          parent);
        return;
    }
    const QString settings = name.fileName();
    // The file has served its purpose and is removed, so that the path is free for SaveSettings().
    name.close();
    name.remove();
    // Settings still in memory have to be in their files before the folder is zipped.
    SyncSettings();
    if (!Succeeded(
            RunWithProgress(tr("Zipping..."), [&](Job& job) { return Backup::SaveSettings(HOMEDIR, settings, job); }),
            title, parent))
        return;
    // Comes second: if it fails, the settings archive stays, but the function returns before the
    // date is stored.
    if (isWhole) {
        const QString archive = folder + "/database_backup_" + now.toString("dd_MM_yyyy-hh_mm_ss") + ".zip";
        const auto save = [&](Job& job) { return Backup::SaveDatabase(database, archive, job); };
        const QString wait = tr("Exporting DataBase. Please wait, this might take a minute!");
        if (!Succeeded(RunWithProgress(wait, save), title, parent)) return;
    }
    // A backup that failed stays due.
    Places().setValue("DataBase/DBBackupDate", now.toString(stamp));
    // A backup of the settings alone ends without a message.
    if (isWhole) xError::ShowError(tr("Database backuping finished..."), tr("Backup finished"), false, parent);
}

void DatabaseTasks::backupWhenDue(TDatabase& database, QWidget* parent) {
    if (!IsPeriodic()) return;
    const QSettings places = Places();
    const QDateTime last = QDateTime::fromString(places.value("DataBase/DBBackupDate").toString(), stamp);
    const int days = places.value("DataBase/DBBackupInterval", 7).toInt();
    // A missing or unreadable date makes the backup due at once. daysTo() counts changes of date
    // and not spans of 24 hours: from 23:50 to 00:10 is one day, enough for an interval of 1.
    if (!last.isValid() || last.daysTo(QDateTime::currentDateTime()) >= days) backupNow(database, parent);
}

DatabaseTasks::Restored DatabaseTasks::restore(TDatabase& database, QWidget* parent) {
    const QString file =
        QFileDialog::getOpenFileName(parent, tr("Select filename"), BackupFolder(), tr("ZIP filename (*.zip)"));
    if (file.isEmpty()) return Restored::Nothing;
    // The file name alone decides between the two kinds of restore, so backupNow() and this test
    // must use the same prefix.
    if (QFileInfo(file).fileName().startsWith(Backup::settingsPrefix)) {
        const QString title = tr("Restore Settings");
        if (!Asks(tr("Do you want to overwrite current settings and local object libraries?"), title, parent))
            return Restored::Nothing;
        // Noted before unpacking, because the archive goes into the folder that also holds the
        // file behind Places() and may bring another path and id.
        const QString patients = database.folder();
        CloseSettingsEngine();  // it would write its own over them
        const Status restored =
            RunWithProgress(tr("Unzipping..."), [&](Job& job) { return Backup::RestoreSettings(file, HOMEDIR, job); });
        // Runs whether unpacking succeeded or not, since the program goes on and needs its
        // settings. The result is looked at only after the path and id are back in place.
        InitSettingsEngine();
        // The patients stay; they have backups of their own.
        Places().setValue("DataBase/Path", patients);
        Places().setValue("DataBase/Id", TDatabase::idOf(patients));
        return Succeeded(restored, title, parent) ? Restored::Settings : Restored::Nothing;
    }
    const QString title = tr("Database restore");
    if (!Asks(tr("This might take a minute. Current database will be preserved, you can delete it manually later. "
                 "Proceed?"),
              title, parent))
        return Restored::Nothing;
    // On success this holds the folder where the former database was kept, so it may be read only
    // after the check below.
    const Result<QString> kept =
        RunWithProgress(tr("Unzipping..."), [&](Job& job) { return Backup::RestoreDatabase(file, database, job); });
    if (!Succeeded(kept, title, parent)) return Restored::Nothing;
    if (Asks(tr("Database restore finished. Original database is located in %1. Do you want to open original database "
                "location? You can delete its contents manually.")
                 .arg(*kept),
             title, parent))
        platform::RevealInFileManager(*kept);
    return Restored::Database;
}

void DatabaseTasks::exportEachPatient(const TDatabase& database, QWidget* parent) {
    const QString title = tr("Patient export");
    if (!Asks(tr("This will export each patient in a separate ZIP file. Proceed?"), title, parent)) return;
    const QString folder = QFileDialog::getExistingDirectory(parent, tr("Select target folder"), BackupFolder());
    if (folder.isEmpty()) return;
    // Loaded once before the job starts; its size is also the measure for the progress.
    const QList<TStudy> studies = database.loadStudyData("*");
    QStringList left;
    const Status done = RunWithProgress(tr("Exporting patients..."), [&](Job& job) -> Status {
        int count = 0;
        for (const TStudy& study : studies) {
            // Looked at between patients, so archives finished before a cancel stay in the target
            // folder.
            if (job.IsCancelled()) return Cancelled();
            const QString source = database.folder() + "/Storage/" + study.study_instance_UID;
            const QString archive = folder + '/' + FileNameOf(study) + ".zip";
            // An existing file isn't overwritten; it goes on the list, and the export continues.
            // If two patients both become "Jane_Doe", the first gets Jane_Doe.zip and the second
            // finds it there and is listed for export by hand.
            if (QFileInfo::exists(archive) ||
                !ArchiveUtil::archivePaths(ArchiveUtil::ArchiveType::Zip, {source.toStdString()}, archive.toStdString(),
                                           {}))
                left << archive;
            // The cast comes before the division: 1 of 4 gives 0.25, where whole numbers would
            // give 0. Patients that were left out count too, so the end is still 1.
            job.Report(static_cast<double>(++count) / studies.size());
        }
        return {};
    });
    if (!Succeeded(done, title, parent)) return;
    // Shows at most the first twelve names, to keep the message readable when many files are left.
    if (!left.isEmpty())
        xError::ShowError(tr("These files are there already or can't be written. Please export their patients manually:"
                             "\n%1")
                              .arg(left.mid(0, 12).join('\n')),
                          title, false, parent);
    if (Asks(tr("Export finished. Open target folder?"), title, parent)) platform::RevealInFileManager(folder);
}

bool DatabaseTasks::deleteAll(TDatabase& database, QWidget* parent) {
    const QList<TStudy> studies = database.loadStudyData("*");
    const QString title = tr("Empty database");
    // With no patients there is nothing to ask, and false tells the caller that the lists are
    // still right.
    if (studies.isEmpty() || !Asks(tr("All %1 patients will be deleted with their images, projects and files.\nThe "
                                      "operation is not reversible.\nDo you want to proceed?")
                                       .arg(studies.size()),
                                   title, parent))
        return false;
    Succeeded(RunWithProgress(tr("Deleting patients..."),
                              [&](Job& job) -> Status {
                                  int count = 0;
                                  for (const TStudy& study : studies) {
                                      if (job.IsCancelled()) return Cancelled();
                                      const Status deleted =
                                          StudiesUtil::deleteStudy(database, study.study_instance_UID);
                                      // Unlike the export, this stops at the first failure. The
                                      // patients deleted until then stay deleted.
                                      if (!deleted) return deleted;
                                      job.Report(static_cast<double>(++count) / studies.size());
                                  }
                                  return {};
                              }),
              title, parent);
    // True even after a cancel or a failure, because some patients may be gone by then and the
    // lists have to be read again. The error itself has already been shown by Succeeded().
    return true;
}
