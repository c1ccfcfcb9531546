/*
 * Makes a small database of chosen studies in a new folder, and burns a folder onto a disc with
 * xorriso. Write collects the rows from the open database, copies the studies' files into an
 * unfinished folder, has a second TDatabase write the lists there, and renames the result into
 * place when all of it is done. Burn calls xorriso twice through Run, first to write the disc with
 * checksums and then to read it back against them.
 */
#include "VexelOpen/study/copies/PatientDisc.h"

#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTemporaryDir>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TDoctorInfo.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/copies/DatabaseFolder.h"
#include "VexelOpen/study/database/ChangeLog.h"
#include "VexelOpen/study/studyFolders.h"
#include "VexelOpen/study/studyNames.h"
#include "foundation/study/TStudy.h"

namespace {

/// Adds the study to the lists that all share. Its folder holds the list of its images.
void AddRows(const TDatabase& database, const QString& study, DatabaseChange& rows) {
    const DatabaseRow row = database.returnStudyDom(study);
    rows.addNodeToStdDom(row);
    for (const TSeries& series : database.loadSeriesData(study, "*"))
        rows.addNodeToSerDom(database.returnSeriesDom(study, series.seriesId));
    for (const TDoctorInfo& doctor : database.loadDoctorData()) {
        // Compared as QUuid, so that braces or capital letters in the text make no difference.
        if (doctor.id != QUuid(row.value("doctor_uuid"))) continue;
        DatabaseRow listed;
        // Only these two values go along; whatever else is stored about the doctor stays off the
        // disc.
        for (const char* key : {"doctor_uuid", "doctor_name"}) listed.setKeyValue(key, doctor.returnValue(key));
        rows.addNodeToDocDom(listed);
    }
}

Status WriteLists(const QString& folder, const DatabaseChange& rows) {
    // A database of its own for the new folder. It closes on return, before Write deletes its log.
    TDatabase disc;
    if (Status opened = disc.initDom(folder); !opened) return opened;
    if (Status written = disc.writeDom(rows); !written) return written;
    return disc.backupDBFiles(BackupRegular);  // brings the rows into the lists
}

/// Runs the burning program to its end. A failure carries the reason that it gives.
Status Run(const QString& program, const QStringList& arguments, const std::function<void(double)>& progress) {
    QProcess process;
    // Both channels arrive as one stream, so a single read finds progress and failures alike.
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start(program, arguments);
    if (!process.waitForStarted()) return Fail(Failure::Kind::Io, "The disc can't be burnt: xorriso doesn't start.");
    // From "57.3% done" the first takes 57.3, reported as 0.573. The second takes the rest of the
    // line behind FAILURE or FATAL.
    const QRegularExpression percent("([0-9.]+)% done"), reason("(?:FAILURE|FATAL) : (.+)");
    QString why;
    do {
        // Waits at most 200 ms for output, and also lets QProcess notice the end of the program,
        // since no event loop runs here.
        process.waitForReadyRead(200);
        const QString said = QString::fromLocal8Bit(process.readAll());
        if (const auto found = percent.match(said); found.hasMatch()) progress(found.captured(1).toDouble() / 100);
        // The first reason is kept, and later ones don't replace it.
        if (const auto found = reason.match(said); found.hasMatch() && why.isEmpty()) why = found.captured(1);
    } while (process.state() != QProcess::NotRunning || process.bytesAvailable() > 0);
    // The loop also went on until nothing was left to read, so a reason given just before the end
    // isn't lost. A crash counts as failure whatever the exit code says.
    if (process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0) return {};
    return Fail(Failure::Kind::Io, why.trimmed().toStdString());
}

}  // namespace

Status PatientDisc::Write(TDatabase& database, const QStringList& studies, const QString& folder, Job& job) {
    const QString storage = database.folder() + "/Storage";
    DatabaseChange rows;
    QStringList folders;
    for (const QString& study : studies) {
        // The name is checked before it becomes part of a path, and the study has to be still in
        // the lists.
        if (!isFolderName(study) || !database.loadStudiesDom(study))
            return Fail(Failure::Kind::NotFound, "This patient isn't in the list any more.");
        AddRows(database, study, rows);
        // A study without a folder is still listed on the disc, only without files.
        if (QFileInfo::exists(storage + '/' + study)) folders << study;
    }
    if (QFileInfo::exists(folder))
        return Fail(Failure::Kind::BadInput, ("There is a folder " + folder + " already.").toStdString());
    // The list of a study's images lies in its folder and is copied as a file, so pending changes
    // must be in it by then.
    if (database.isWritable())
        if (Status written = database.backupDBFiles(BackupRegular); !written) return written;
    const QString parent = QFileInfo(folder).absolutePath();
    const QTemporaryDir part = DatabaseFolder::Unfinished(parent);
    // The unfinished folder holds one with the final name: for /data/copy the work is done in copy
    // below it, and a single rename within /data completes it.
    const QString name = QFileInfo(folder).fileName(), disc = part.path() + '/' + name;
    if (!part.isValid() || !QDir().mkpath(disc + "/Storage"))
        return Fail(Failure::Kind::Io, ("The folder " + parent + " can't be written.").toStdString());
    if (Status copied = DatabaseFolder::Copy(folders, storage, disc + "/Storage", job); !copied) return copied;
    if (Status written = WriteLists(disc, rows); !written) return written;
    // The lists hold all rows by now, so neither the backups nor the log made while writing them
    // are needed on the disc.
    if (Status removed = rmDir(disc + "/backup"); !removed) return removed;
    for (const QString& own : {ChangeLog::Name(), QString("database.id")}) QFile::remove(disc + '/' + own);
    return DatabaseFolder::Move({name}, part.path(), parent);
}

QStringList PatientDisc::Burners() {
    QStringList burners;
    // Device files are listed only with QDir::System.
    for (const QString& name : QDir("/dev").entryList({"sr*"}, QDir::System)) burners << "/dev/" + name;
    return burners;
}

Status PatientDisc::Burn(const QString& folder, const QString& burner, const QString& title, Job& job) {
    const QString program = QStandardPaths::findExecutable("xorriso");
    if (program.isEmpty())
        return Fail(Failure::Kind::NotFound,
                    "To burn discs, install the package xorriso. Until then the patient can be "
                    "copied to a folder.");
    // ISO 9660 allows 32 characters for the name of a volume. If nothing is left of the title, the
    // disc gets no name of its own.
    const QString volume = replaceDotsSpacesAndChop(title, 32).toUpper();
    // Used by both calls. A failure ends xorriso with exit code 32, by which Run recognises it;
    // the checksums recorded while writing are what the second call compares with.
    const QStringList open = {"-abort_on", "FAILURE", "-return_with", "FAILURE", "32", "-md5", "on"};
    // as_needed empties a rewritable disc that holds something already.
    QStringList write = open + QStringList{"-outdev", burner, "-blank", "as_needed", "-joliet", "on"};
    if (!volume.isEmpty()) write += {"-volid", volume};
    write += {"-map", folder, "/"};
    // Here only their owner may read the files; whoever gets the disc has to.
    for (const auto& [type, rights] : {std::pair("d", "755"), std::pair("f", "644")})
        write += {"-find", "/", "-type", type, "-exec", "chmod", rights, "--"};
    // Nothing is written before -commit. Burning takes the first 60 percent of the progress and
    // checking the rest: half of each shows as 0.3 and 0.8.
    const Status burnt = Run(program, write + QStringList{"-commit"}, [&](double done) { job.Report(done * 0.6); });
    if (!burnt)
        return Fail(burnt.error().kind,
                    "The disc can't be burnt. See whether an empty disc is in the drive.\n" + burnt.error().text);
    // A wrong checksum is raised as a FAILURE and so makes this call fail. The comparison is with
    // the checksums on the disc, not with the folder.
    const QStringList check = {"-indev", burner, "-check_md5_r", "FAILURE", "/", "--", "-eject", "all"};
    const Status checked = Run(program, open + check, [&](double done) { job.Report(0.6 + done * 0.4); });
    if (checked) return {};
    return Fail(checked.error().kind,
                "The disc is faulty: what can be read from it isn't what was written. Use another "
                "one.\n" +
                    checked.error().text);
}
