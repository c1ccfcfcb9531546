/*
 * Handles the files and folders that make up a patient database and leaves anything else in the
 * folder alone. Entries decides what belongs to it, and the other functions and their callers work
 * from that list. moveExistingDB shows the full path: pending changes go into the lists, Copy
 * fills an unfinished folder at the target and waits for the disk, and Move renames the entries
 * into place. A copy that breaks off therefore leaves nothing under the final names.
 */
#include "VexelOpen/study/copies/DatabaseFolder.h"

#include <fcntl.h>
#include <unistd.h>

#include <QDateTime>
#include <QDirIterator>
#include <QTemporaryDir>
#include <filesystem>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/database/ChangeLog.h"
#include "VexelOpen/study/database/ListFile.h"
#include "VexelOpen/study/studyFolders.h"

namespace fs = std::filesystem;

namespace {

Status IoFailure(const QString& text, const QString& reason) {
    return Fail(Failure::Kind::Io, (text + '\n' + reason).toStdString());
}

// One object serves a whole Copy: it counts the bytes of all files against one total, so progress
// runs on from file to file, and reuses one buffer of 4 MB.
class Copier {
public:
    // The total is at least 1 because progress is divided by it.
    Copier(qint64 total, Job& job) : m_total(std::max<qint64>(total, 1)), m_job(job), m_part(4 << 20, '\0') {}

    Status File(const QString& from, const QString& to) {
        QFile source(from), target(to);
        const auto fail = [](const QFile& file, const char* what) {
            return IoFailure(QString("The file %1 can't be %2.").arg(file.fileName(), what), file.errorString());
        };
        if (!source.open(QIODevice::ReadOnly)) return fail(source, "read");
        // Without a buffer, a full disk shows in the result of write itself and not in a later
        // flush that nobody checks.
        if (!target.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) return fail(target, "written");
        for (;;) {
            // Looked at before each part of up to 4 MB, so even a large file can be cancelled
            // soon. The half-written target stays for the caller to remove.
            if (m_job.IsCancelled()) return Cancelled();
            const qint64 size = source.read(m_part.data(), m_part.size());
            if (size < 0) return fail(source, "read");
            if (size == 0) break;
            if (target.write(m_part.constData(), size) != size) return fail(target, "written");
            m_job.Report(static_cast<double>(m_done += size) / static_cast<double>(m_total));
        }
        // Projects are listed with the time of their files.
        target.setFileTime(QFileInfo(from).lastModified(), QFileDevice::FileModificationTime);
        // A new file gets default rights, so those of the source are set explicitly.
        target.setPermissions(source.permissions());
        return {};
    }

private:
    const qint64 m_total;
    Job& m_job;
    QByteArray m_part;
    qint64 m_done = 0;
};

/// Errors of a full or broken disk may come only now.
Status Flush(const QString& folder) {
    const int handle = ::open(QFile::encodeName(folder).constData(), O_RDONLY);
    // Writes out the whole file system that holds the folder, so one call covers all files copied
    // before.
    const bool ok = handle >= 0 && ::syncfs(handle) == 0;
    // Taken before close, which may replace the error number.
    const QString why = ok ? QString() : qt_error_string();
    if (handle >= 0) ::close(handle);
    return ok ? Status() : IoFailure("The copy in " + folder + " isn't complete.", why);
}

}  // namespace

QStringList DatabaseFolder::Entries(const QString& folder) {
    // The order counts. Whoever moves entries in this order brings the lists in after the files
    // they name, and Remove goes through it backwards.
    QStringList names = {"Storage", "backup", ChangeLog::Name(), ListFile::Name(DatabaseListId::Images)};
    for (const DatabaseListId id : ListFile::shared) names << ListFile::Name(id);
    names.erase(std::remove_if(names.begin(), names.end(),
                               [&](const QString& name) { return !QFileInfo::exists(folder + '/' + name); }),
                names.end());
    return names;
}

bool DatabaseFolder::IsOne(const QString& folder) {
    return QFileInfo::exists(folder + '/' + ListFile::Name(DatabaseListId::Studies)) &&
           QFileInfo::exists(folder + '/' + ListFile::Name(DatabaseListId::Series));
}

QTemporaryDir DatabaseFolder::Unfinished(const QString& folder) {
    // Hidden is needed for the leading dot of these names. Links and plain files that happen to
    // match are passed over.
    constexpr auto real = QDir::Dirs | QDir::Hidden | QDir::NoSymLinks;
    // Clears what earlier runs left behind. For the same reason there can be only one unfinished
    // folder at a time in a folder: a second call would delete the first one's content.
    for (const QFileInfo& left : QDir(folder).entryInfoList({".quvero-unfinished-*"}, real))
        (void)rmDir(left.filePath());
    return QTemporaryDir(folder + "/.quvero-unfinished-XXXXXX");
}

Status DatabaseFolder::Copy(const QStringList& entries, const QString& from, const QString& to, Job& job) {
    // The sizes are added up beforehand, for the check of free space and as the total for
    // progress.
    qint64 size = 0;
    for (const QString& name : entries) {
        const QFileInfo entry(from + '/' + name);
        size += entry.isDir() ? dirSize(entry.filePath()) : entry.size();
    }
    std::error_code error;
    const fs::space_info space = fs::space(to.toStdString(), error);
    // If the free space can't be found out, copying goes ahead and a full disk shows up as a
    // failed write.
    if (!error && space.available < static_cast<std::uintmax_t>(size))
        return Fail(Failure::Kind::Io, "Not enough disk space for the database on the selected location.");

    Copier copier(size, job);
    for (const QString& name : entries) {
        const QString source = from + '/' + name, target = to + '/' + name;
        if (!QFileInfo(source).isDir()) {
            if (Status copied = copier.File(source, target); !copied) return copied;
            continue;
        }
        if (!QDir().mkpath(target)) return IoFailure("The folder " + target + " can't be written.", qt_error_string());
        constexpr auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
        for (QDirIterator entry(source, all, QDirIterator::Subdirectories); entry.hasNext();) {
            // The rest of the path keeps its slash: with the source /a/Storage,
            // /a/Storage/s1/x.dcm gives /s1/x.dcm, which is added to the target.
            const QString path = entry.next(), copy = target + path.mid(source.size());
            const QFileInfo info = entry.fileInfo();
            if (!info.isDir() && !info.isFile()) continue;  // reading from a pipe may never end
            if (!info.isDir()) {
                if (Status copied = copier.File(path, copy); !copied) return copied;
            } else if (!QDir().mkpath(copy)) {
                return IoFailure("The folder " + copy + " can't be written.", qt_error_string());
            }
        }
    }
    // Callers rename the copy into place after this, so errors in writing have to come out here.
    return Flush(to);
}

Status DatabaseFolder::Move(const QStringList& entries, const QString& from, const QString& to) {
    std::error_code error;
    for (int i = 0; i < entries.size(); ++i) {
        // A rename works only within one file system and may replace a file of the same name, so
        // callers make sure beforehand that the names are free.
        fs::rename((from + '/' + entries[i]).toStdString(), (to + '/' + entries[i]).toStdString(), error);
        if (!error) continue;
        // Kept now, because the renames back write to the same error variable.
        const QString why = QString::fromStdString(error.message());
        // Undoes what was moved, last one first. If the third entry fails, i is 2, and entries 1
        // and 0 go back.
        for (int moved = i; moved-- > 0;)
            fs::rename((to + '/' + entries[moved]).toStdString(), (from + '/' + entries[moved]).toStdString(), error);
        return IoFailure("The patient database can't be moved from " + from + " to " + to + '.', why);
    }
    return {};
}

Status DatabaseFolder::Remove(const QString& folder) {
    QStringList entries = Entries(folder);
    std::reverse(entries.begin(), entries.end());  // never lists of patients whose files are gone
    // Stops at the first failure. As the lists go first, what may remain then are files without a
    // list.
    for (const QString& name : entries)
        if (Status removed = rmDir(folder + '/' + name); !removed) return removed;
    // Not one of the Entries, so it has to be named here.
    QFile::remove(folder + "/database.id");
    QDir().rmdir(folder);
    return {};
}

Status DatabaseFolder::moveExistingDB(TDatabase& database, const QString& to, Job& job) {
    const QString from = database.folder();
    // The log's changes are brought into the list files before these are copied.
    if (Status written = database.backupDBFiles(BackupRegular); !written) return written;
    if (!QDir().mkpath(to)) return IoFailure("The folder " + to + " can't be created.", qt_error_string());
    // Canonical paths see through links but need an existing folder, hence mkpath before. The
    // added slash keeps /data/db2 from counting as a part of /data/db, while /data/db itself is
    // refused.
    if ((QFileInfo(to).canonicalFilePath() + '/').startsWith(QFileInfo(from).canonicalFilePath() + '/'))
        return Fail(Failure::Kind::BadInput, "The database can't be moved into its own folder.");
    const QStringList entries = Entries(from);
    // Checked before the long copy, and for the sake of Move, which doesn't look whether a name is
    // taken.
    for (const QString& name : entries)
        if (QFileInfo::exists(to + '/' + name))
            return Fail(Failure::Kind::BadInput,
                        ("The folder " + to + " holds something named \"" + name + "\" already. Choose another one.")
                            .toStdString());
    const QTemporaryDir part = Unfinished(to);
    if (!part.isValid()) return IoFailure("The folder " + to + " can't be written.", part.errorString());
    if (Status copied = Copy(entries, from, part.path(), job); !copied) return copied;
    return Move(entries, part.path(), to);
}
