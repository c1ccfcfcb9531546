/*
 * Writes the settings or the patient database into a ZIP archive and puts them back. Save and
 * Extract do the archive work for both kinds through Run, which links it to the job's progress and
 * cancelling. Settings are unpacked directly into the home folder. A database is first unpacked
 * into an unfinished folder and opened there as a test; only then is the open one closed, its
 * entries renamed into a folder that keeps them, and the new ones renamed into their place.
 */
#include "VexelOpen/study/copies/Backup.h"

#include <QDir>
#include <QTemporaryDir>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/copies/DatabaseFolder.h"
#include "VexelOpen/study/database/Renames.h"
#include "foundation/archive/ArchiveUtil.h"

namespace {

using ArchiveUtil::ArchiveType;

// Thrown by the progress callback and caught in Run, which thereby tells a cancelled job from a
// failed one.
struct Stopped {};

/// Archives end early only by an exception.
template <class Work>
Status Run(Job& job, const QString& failure, Work work) {
    // Called by the archive code as it proceeds, which makes this the only place where cancelling
    // takes effect. With 3 of 12 done it reports 0.25; a total of 0 counts as 1, so nothing is
    // divided by zero.
    const auto watch = [&job](int done, int total) {
        if (job.IsCancelled()) throw Stopped();
        job.Report(static_cast<double>(done) / std::max(total, 1));
    };
    try {
        // False from the work becomes an Io failure with the given text. Exceptions other than
        // Stopped go on to the caller.
        return work(watch) ? Status() : Fail(Failure::Kind::Io, failure.toStdString());
    } catch (const Stopped&) {
        return Cancelled();
    }
}

Status Save(const QString& folder, const QStringList& entries, const QString& archive, Job& job) {
    std::vector<std::string> paths;
    for (const QString& name : entries) paths.push_back((folder + '/' + name).toStdString());
    const QString failure =
        "The backup %1 can't be written. See whether its folder is there, may be written and has "
        "enough free space.";
    const Status saved = Run(job, failure.arg(archive), [&](const ArchiveUtil::Progress& watch) {
        return ArchiveUtil::archivePaths(ArchiveType::Zip, paths, archive.toStdString(), watch);
    });
    if (saved) QFile::setPermissions(archive, QFile::ReadOwner | QFile::WriteOwner);  // it is full of patients
    return saved;
}

Status Extract(const QString& archive, const QString& folder, const QString& failure, Job& job) {
    const ArchiveUtil::ExtractOptions options{.ensureOwnerAccess = true};
    return Run(job, failure, [&](const ArchiveUtil::Progress& watch) {
        return ArchiveUtil::extractArchive(ArchiveType::Zip, archive.toStdString(), folder.toStdString(), options,
                                           watch);
    });
}

}  // namespace

Status Backup::SaveSettings(const QString& home, const QString& archive, Job& job) {
    QStringList entries = {
        "options.ini",           "VexelOpen.ini",     "sleeves_custom.imp", "sleeves_custom.pin",
        "sleeves.imp",           "sleeves.pin",       "models.imp",         "models.pin",
        "models_custom.imp",     "models_custom.pin", "database.set",       "local_data.set",
        "languages.ini",         "language",          "3D_Templates",       "millingparametersdatabase.dbpr",
        "local_teeth_libraries", "cross_sections",    "caduserdb"};
    // Only what exists is handed to the archive, so a home without custom sleeves or models can be
    // saved as well.
    entries.erase(std::remove_if(entries.begin(), entries.end(),
                                 [&](const QString& name) { return !QFileInfo::exists(home + '/' + name); }),
                  entries.end());
    return Save(home, entries, archive, job);
}

Status Backup::RestoreSettings(const QString& archive, const QString& home, Job& job) {
    return Extract(archive, home, "Error restoring settings!", job);
}

Status Backup::SaveDatabase(TDatabase& database, const QString& archive, Job& job) {
    // Logged changes have to be in the list files before these are archived. A database that can't
    // be written is archived as it lies on the disk.
    if (database.isWritable())
        if (Status written = database.backupDBFiles(BackupRegular); !written) return written;
    return Save(database.folder(), DatabaseFolder::Entries(database.folder()), archive, job);
}

Result<QString> Backup::RestoreDatabase(const QString& archive, TDatabase& database, Job& job) {
    if (database.modeWord() & 1) return Fail(Failure::Kind::Io, "The patient database can only be looked at.");
    const QString folder = database.folder();
    // Lies inside the database folder, so the renames below stay on one disk and needn't copy
    // images. The object deletes what is left in it on every way out.
    const QTemporaryDir part = DatabaseFolder::Unfinished(folder);
    if (!part.isValid()) return Fail(Failure::Kind::Io, ("The folder " + folder + " can't be written.").toStdString());
    if (Status extracted = Extract(archive, part.path(), "Error restoring database!", job); !extracted)
        return tl::unexpected(extracted.error());
    // The cheap look for the two lists comes first, then a real opening, read-only so that the
    // test changes nothing. Until here the open database is untouched, and a wrong archive costs
    // the user nothing.
    if (!DatabaseFolder::IsOne(part.path()) || !TDatabase().initDom(part.path(), TDatabase::Access::ReadOnly))
        return Fail(Failure::Kind::BadFile, "Error restoring database! This file does not contain a valid database!");

    const QString kept = Renames::Kept(folder);
    if (!QDir().mkpath(kept))
        return Fail(Failure::Kind::Io, ("The folder " + kept + " can't be created.").toStdString());
    // Its files are about to move, so it must not hold them open.
    database.close();
    Renames renames(folder);
    // The old entries are queued before the new ones because both go by the same names: Storage
    // has to leave the folder before the other Storage can enter.
    for (const QString& name : DatabaseFolder::Entries(folder)) renames.Add(folder + '/' + name, kept + '/' + name);
    for (const QString& name : DatabaseFolder::Entries(part.path()))
        renames.Add(part.path() + '/' + name, folder + '/' + name);
    const Status moved = renames.Run();
    // Opened again whether or not the renames worked, so that the caller gets back a usable object
    // when it can be had. If both steps fail, the failed move is the error reported.
    const Status opened = database.initDom(folder);
    QDir().rmdir(kept);  // when it is empty again
    if (!moved) return tl::unexpected(moved.error());
    if (!opened) return tl::unexpected(opened.error());
    return kept;
}
