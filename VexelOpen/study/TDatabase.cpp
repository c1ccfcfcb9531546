/*
 * Keeps the patient lists of one folder in memory and carries changes over a crash with a log.
 * `initDom` takes the folder lock, reads the lists, replays the log and only then opens it for
 * appending. `writeDom` appends a change to the log before the lists in memory take it; the list
 * files are rewritten on opening, backup and closing, and then the log is cleared. The mutex is
 * taken in the public methods, and the methods of `Data` expect it to be held. Without the folder
 * lock the lists can be read but not changed.
 */
#include "VexelOpen/study/TDatabase.h"

#include <QDir>
#include <QUuid>
#include <mutex>
#include <set>
#include <shared_mutex>

#include "VexelOpen/study/TDoctorInfo.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/copies/DatabaseFolder.h"
#include "VexelOpen/study/database/ChangeLog.h"
#include "VexelOpen/study/database/DatabaseList.h"
#include "VexelOpen/study/database/ImageLists.h"
#include "VexelOpen/study/database/ListFile.h"
#include "VexelOpen/study/database/Renames.h"
#include "VexelOpen/study/database/copyListFile.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "VexelOpen/study/studyFolders.h"
#include "VexelOpen/study/studyNames.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/files/WriteFile.h"
#include "foundation/study/TStudy.h"
#include "platform/FolderLock.h"
#include "platform/folders.h"

struct TDatabase::Data {
    // Whatever is neither studies nor series ends at the doctors, `Images` too, so image edits
    // have to be sorted out before, as `Apply` does.
    DatabaseList& list(DatabaseListId id) {
        return id == DatabaseListId::Studies ? studies : id == DatabaseListId::Series ? series : doctors;
    }

    Status Lock();
    Status Load();
    Status Own();
    Status FinishDeletions();
    Status MayWrite();
    void LetGo();
    Status TakeOverImages();
    void Apply(const DatabaseChange& change, const ImageLists::Lists& touched);
    Status WriteLists();
    void Close();

    mutable std::shared_mutex mutex;
    QString folder;
    Access access = Access::ReadOnly;
    // Becomes true only in `initDom`, once the log is open. `MayWrite` turns it off when the lock
    // is lost, and then only another `initDom` brings it back.
    bool writable = false;
    std::unique_ptr<platform::FolderLock> lock;  ///< null: it can only be looked at
    // Filled only for a lock in the state `Left`. For a folder that is open elsewhere it stays
    // empty, though the failure text may name that computer.
    QString leftBy;
    ChangeLog log;
    DatabaseList studies{DatabaseListId::Studies}, series{DatabaseListId::Series}, doctors{DatabaseListId::Doctors};
    // Lists that are newer in memory than in their files. `WriteLists` takes each one out after
    // writing it, so a new try after a failure goes on with the rest.
    std::set<DatabaseListId> changed;
    ImageLists images;
};

namespace {

Failure IoFailure(const QString& text) {
    return {Failure::Kind::Io, text.toStdString()};
}

template <class Record>
void AddRecord(QList<Record>& records, const DatabaseRow& row) {
    Record record;
    for (const auto& [key, value] : row.pairs()) record.setValue(key, value);
    records.append(record);
}

bool IsSeries(const DatabaseRow& row, const QString& series) {
    return series == "*" || row.value("series_instance_UID") == series;
}

}  // namespace

Status TDatabase::Data::Lock() {
    // The disk may be missing, and its mount point is no place for patients.
    if (access == Access::Existing && idOf(folder).isEmpty() && !DatabaseFolder::IsOne(folder))
        return Fail(Failure::Kind::NotFound, ("There is no patient database in " + folder + '.').toStdString());
    if (!QDir().mkpath(folder)) return tl::unexpected(IoFailure("The folder " + folder + " can't be created."));
    using State = platform::FolderLock::State;
    auto taken = std::make_unique<platform::FolderLock>(folder + "/lists.lock");
    // Seizing comes before the state is read, so that a lock taken over counts as held below.
    if (access == Access::Seized) taken->Seize();
    const State state = taken->state();
    // Plans that lie in the folder belong to whoever has the lock.
    if (state == State::Held) {
        // The guard keeps a bare pointer. Moving the `unique_ptr` doesn't move the lock object, so
        // the pointer stays valid until `LetGo`.
        FileSwitch::Guard(folder.toStdString(), [held = taken.get()] { return held->IsStillHeld(); });
        lock = std::move(taken);
        return {};
    }
    FileSwitch::Guard(folder.toStdString(), [] { return false; });
    if (state == State::Unwritable) return tl::unexpected(IoFailure("The folder " + folder + " can't be written."));
    if (state == State::Left) leftBy = taken->Holder();
    const QString place = taken->Holder().isEmpty() ? QString("in another window of the program")
                                                    : QString("on the computer \"%1\"").arg(taken->Holder());
    return tl::unexpected(IoFailure("The patient database is open " + place + ". Here it can only be looked at."));
}

/// Makes the folder this program's own, once it is locked.
Status TDatabase::Data::Own() {
    platform::MakePrivateFolder(folder + "/Storage");
    // An id is written once and then kept. A folder without one gets it here, whether the database
    // is new or not.
    if (!idOf(folder).isEmpty()) return {};
    const QByteArray id = QUuid::createUuid().toByteArray(QUuid::WithoutBraces);
    return WriteFile(folder + "/database.id", id);
}

/// A patient whose deletion was interrupted is half gone, so the rest goes too.
Status TDatabase::Data::FinishDeletions() {
    const QDir storage(folder + "/Storage");
    DatabaseChange change;
    const QStringList left = storage.entryList({deletedPrefix + QString("*")}, QDir::Dirs | QDir::Hidden);
    for (const QString& name : left) {
        const QString study = name.mid(static_cast<int>(qstrlen(deletedPrefix)));
        // A folder with the plain name beside the marked one means that the study is there, so its
        // rows stay and only the marked folder goes. For `deletedPrefix` + "A1" without a folder
        // "A1", everything listed for "A1" is removed.
        if (!storage.exists(study)) change.removeStudyWithAll(study);
    }
    const auto touched = images.ListsFor(change);
    if (!touched) return tl::unexpected(touched.error());
    if (!change.isEmpty()) {
        if (Status written = log.Append(change); !written) return written;
        Apply(change, *touched);
    }
    // The folders go last. When the program stops before this, the next opening finds them again
    // and repeats the work.
    for (const QString& name : left) (void)rmDir(storage.filePath(name));
    return {};
}

/// The disk may have gone, or somebody has opened the database elsewhere, sure that it was left.
Status TDatabase::Data::MayWrite() {
    // `lock` may be null, but not while `writable` is true, so the order of the two operands
    // matters.
    writable = writable && lock->IsStillHeld();
    if (writable) return {};
    const bool isThere = !idOf(folder).isEmpty() || DatabaseFolder::IsOne(folder);
    return tl::unexpected(IoFailure(isThere ? "The patient database can only be looked at."
                                            : "The patient database isn't in " + folder +
                                                  " any more. Connect its disk, then start the program again."));
}

void TDatabase::Data::LetGo() {
    // An empty folder means that nothing has been opened yet. Otherwise the guard has to go before
    // the lock that it calls.
    if (!folder.isEmpty()) FileSwitch::Guard(folder.toStdString(), {});
    lock.reset();
    leftBy.clear();
}

// Reads as much as it can: the first failure is kept and returned, while the other lists are still
// loaded. The log comes last, because its changes build on what the files hold.
Status TDatabase::Data::Load() {
    images.Open(folder);
    Status result;
    for (const DatabaseListId id : ListFile::shared)
        if (Status read = ListFile::Read(folder, id, list(id)); !read && result) result = read;
    if (Status taken = TakeOverImages(); !taken && result) result = taken;
    const Status replayed = ChangeLog::Replay(folder, [&](const DatabaseChange& change) {
        if (const auto touched = images.ListsFor(change))
            Apply(change, *touched);
        else if (result)
            result = tl::unexpected(touched.error());
    });
    return result ? replayed : result;
}

/// Older databases have one list for the images of all studies.
Status TDatabase::Data::TakeOverImages() {
    const QString old = folder + "/" + ListFile::Name(DatabaseListId::Images);
    if (!QFile::exists(old)) return {};
    DatabaseList whole(DatabaseListId::Images);
    if (Status read = ListFile::Read(folder, DatabaseListId::Images, whole); !read) return read;
    // Without the lock the images are taken over in memory only, and the old file stays as it is.
    if (Status taken = images.TakeOver(whole); !taken || !lock) return taken;
    if (Status written = images.Write(); !written) return written;
    if (Status made = StorageFiles::MakeFolder(folder + "/backup"); !made) return made;
    if (Status copied = copyListFile(old, folder + "/backup/" + QFileInfo(old).fileName() + ".bak"); !copied)
        return copied;
    // Removed only when the new lists are written and a copy lies in "backup". After a stop before
    // this line the next opening finds the old list and starts again.
    QFile::remove(old);
    return {};
}

// Changes only the memory and can't report a failure. `touched` therefore has to be fetched with
// `ListsFor` for the same change beforehand, where a failure can still stop it.
void TDatabase::Data::Apply(const DatabaseChange& change, const ImageLists::Lists& touched) {
    images.Apply(change, touched);
    for (const DatabaseChange::Edit& edit : change.edits()) {
        if (edit.list == DatabaseListId::Images) continue;
        list(edit.list).Apply(edit);
        changed.insert(edit.list);
    }
}

// Succeeds without writing when the database can't be changed, so `Close` can call it in any
// state.
Status TDatabase::Data::WriteLists() {
    if (!MayWrite()) return {};
    for (const DatabaseListId id : ListFile::shared) {
        // An unchanged list is written as well when its file is missing, as in a new database.
        if (!changed.count(id) && QFile::exists(folder + "/" + ListFile::Name(id))) continue;
        if (Status written = ListFile::Write(folder, id, list(id)); !written) return written;
        changed.erase(id);
    }
    if (Status written = images.Write(); !written) return written;
    // Cleared only after all lists are on the disk. Until then the log may be the only lasting
    // place of a change.
    log.Clear();
    return {};
}

void TDatabase::Data::Close() {
    // When this fails the log still holds every change.
    (void)WriteLists();
    writable = false;
    LetGo();
}

TDatabase::TDatabase() : m(std::make_unique<Data>()) {}
TDatabase::~TDatabase() {
    m->Close();
}

Status TDatabase::initDom(const QString& folder, Access access) {
    const std::unique_lock guard(m->mutex);
    // Writes out and releases the database that was open before, while `folder` still names it.
    m->Close();
    m->folder = QDir::cleanPath(folder);
    m->access = access;
    m->changed.clear();
    Status ready = access == Access::ReadOnly ? Status() : m->Lock();
    // Pending renames decide which files stand under the names of the lists, so they are finished
    // before `Load`, and only by the holder of the lock.
    if (m->lock) ready = Renames::Finish(m->folder);
    // Runs without the lock too, so that the lists can be shown; the reason for the missing lock
    // is returned after it. An unreadable list returns here, before `writable` is set, so its file
    // isn't overwritten.
    if (Status loaded = m->Load(); !loaded) return loaded;
    if (!ready || access == Access::ReadOnly) return ready;
    if (Status opened = m->log.Open(m->folder); !opened) return opened;
    // Has to be set before `WriteLists` below, which otherwise writes nothing.
    m->writable = true;
    if (Status owned = m->Own(); !owned) return owned;
    if (Status finished = m->FinishDeletions(); !finished) return finished;
    return m->WriteLists();
}

QString TDatabase::leftBy() const {
    const std::shared_lock guard(m->mutex);
    return m->leftBy;
}

QString TDatabase::idOf(const QString& folder) {
    QFile file(folder + "/database.id");
    // The id from `Own` has 36 characters, so 100 bytes hold it whole. A missing file gives an
    // empty id.
    return file.open(QIODevice::ReadOnly) ? QString::fromLatin1(file.read(100)).trimmed() : QString();
}

void TDatabase::close() {
    const std::unique_lock guard(m->mutex);
    m->Close();
}

Status TDatabase::writeDom(const DatabaseChange& change) {
    DatabaseChange clean;
    // Cleaned before the log sees them, so that the log and the memory hold the same values. This
    // needs no mutex, as it touches only the caller's change.
    for (const DatabaseChange::Edit& edit : change.edits()) {
        DatabaseRow row;
        for (const auto& [key, value] : edit.row.pairs()) row.setKeyValue(key, ListFile::Clean(value));
        clean.add({edit.list, edit.remove, row});
    }
    const std::unique_lock guard(m->mutex);
    if (Status may = m->MayWrite(); !may) return may;
    if (clean.isEmpty()) return {};
    const auto touched = m->images.ListsFor(clean);
    if (!touched) return tl::unexpected(touched.error());
    // The log comes first: when it fails, the memory is still as it was, and the caller's failure
    // is the whole truth.
    if (Status written = m->log.Append(clean); !written) return written;
    m->Apply(clean, *touched);
    return {};
}

QString TDatabase::folder() const {
    const std::shared_lock guard(m->mutex);
    return m->folder;
}

Status TDatabase::checkWritable() const {
    // A full lock in a const method, because `MayWrite` may turn `writable` off.
    const std::unique_lock guard(m->mutex);
    return m->MayWrite();
}

bool TDatabase::isDisc() const {
    const std::shared_lock guard(m->mutex);
    return m->access == Access::ReadOnly;
}

int TDatabase::modeWord() const {
    const std::shared_lock guard(m->mutex);
    // Goes by the lock and not by `access`: a folder that is open elsewhere gives 1 here, while
    // `isDisc` stays false for it.
    return m->lock ? 0 : 1;
}

QList<TStudy> TDatabase::loadStudyData(const QString& study) const {
    const std::shared_lock guard(m->mutex);
    QList<TStudy> studies;
    m->studies.ForEach(study, [&](const DatabaseRow& row) { AddRecord(studies, row); });
    return studies;
}

QList<TSeries> TDatabase::loadSeriesData(const QString& study, const QString& series) const {
    const std::shared_lock guard(m->mutex);
    QList<TSeries> found;
    m->series.ForEach(study, [&](const DatabaseRow& row) {
        if (IsSeries(row, series)) AddRecord(found, row);
    });
    return found;
}

QList<TDoctorInfo> TDatabase::loadDoctorData() const {
    const std::shared_lock guard(m->mutex);
    QList<TDoctorInfo> doctors;
    m->doctors.ForEach("*", [&](const DatabaseRow& row) { AddRecord(doctors, row); });
    return doctors;
}

QStringList TDatabase::loadImageData(const QString& study, const QString& series, const QString& prefix) const {
    std::vector<std::pair<int, QString>> images;
    {
        const std::shared_lock guard(m->mutex);
        for (const QString& id : study == "*" ? m->images.Studies() : QStringList(study)) {
            const auto list = m->images.Of(id);
            // A study whose list can't be read adds no files; `checkImages` gives the reason.
            if (!list) continue;
            (*list)->ForEach("*", [&](const DatabaseRow& row) {
                if (IsSeries(row, series))
                    images.emplace_back(row.value("image_instance_number").toInt(),
                                        prefix + row.value("image_filename"));
            });
        }
    }
    // Numbers compare as integers, so image 2 comes before image 10. Text that isn't a number
    // counts as 0 and comes before both.
    std::sort(images.begin(), images.end());
    QStringList files;
    for (const auto& [number, file] : images) files.append(file);
    return files;
}

Status TDatabase::checkImages(const QString& study) const {
    const std::shared_lock guard(m->mutex);
    const auto list = m->images.Of(study);
    return list ? Status() : Status(tl::unexpected(list.error()));
}

// Takes no lock itself: `returnStudyDom` does, and a thread must not lock a `shared_mutex` that it
// already holds.
bool TDatabase::loadStudiesDom(const QString& study) const {
    return !returnStudyDom(study).isEmpty();
}

bool TDatabase::loadSeriesDom(const QString& study, const QString& series) const {
    return !returnSeriesDom(study, series).isEmpty();
}

bool TDatabase::loadDataDom(const QString& study, const QString& series, const QString& fileName) const {
    const std::shared_lock guard(m->mutex);
    const auto list = m->images.Of(study);
    return list && (*list)->Find({study, series, fileName});
}

DatabaseRow TDatabase::returnStudyDom(const QString& study) const {
    const std::shared_lock guard(m->mutex);
    const DatabaseRow* row = m->studies.Find({study});
    return row ? *row : DatabaseRow();
}

DatabaseRow TDatabase::returnSeriesDom(const QString& study, const QString& series) const {
    const std::shared_lock guard(m->mutex);
    const DatabaseRow* row = m->series.Find({study, series});
    return row ? *row : DatabaseRow();
}

Status TDatabase::backupDBFiles(TBackupPoint point) {
    const std::unique_lock guard(m->mutex);
    if (Status may = m->MayWrite(); !may) return may;
    // Brings the changes that are only in the log into the list files, so that the copies are
    // complete.
    if (Status written = m->WriteLists(); !written) return written;
    const QString backup = m->folder + "/backup/";
    if (Status made = StorageFiles::MakeFolder(backup); !made) return made;
    // The two other occasions share ".bak". `restoreDBFiles` looks only for ".preimport", and only
    // for that occasion are copies of the image lists begun.
    const QString suffix = point == BackupPreImport ? ".preimport" : ".bak";
    for (const DatabaseListId id : ListFile::shared) {
        const QString name = ListFile::Name(id);
        if (Status copied = copyListFile(m->folder + "/" + name, backup + name + suffix); !copied) return copied;
    }
    return point == BackupPreImport ? m->images.BeginCopies() : Status();
}

Status TDatabase::restoreDBFiles(const QString& path) {
    const QString folder = QDir::cleanPath(path);
    Renames renames(folder);
    // Prepares one list. For "x" the present file is to become "x.replaced", and the copy is
    // written to "x.restored", which is to become "x". The renames are added in this order because
    // "x" has to be free for the second one.
    const auto replace = [&](const QString& list, const QString& copy) -> Status {
        const QString replaced = list + ".replaced", restored = list + ".restored";
        const auto failed = [&] { return tl::unexpected(IoFailure("The list " + list + " can't be restored.")); };
        if (QFile::exists(replaced) && !QFile::remove(replaced)) return failed();
        if (QFile::exists(list)) renames.Add(list, replaced);
        // A missing copy has size 0 too. The list is then only put aside, which is what the log
        // needs below.
        if (QFileInfo(copy).size() == 0) return {};
        if (Status made = StorageFiles::MakeFolder(QFileInfo(list).path()); !made) return made;
        if (!copyListFile(copy, restored)) return failed();
        renames.Add(restored, list);
        return {};
    };
    {
        const std::unique_lock guard(m->mutex);
        if (m->folder != folder) m->Close();
        m->folder = folder;
        // Keeps `initDom` below from writing the lists in memory over the restored files when it
        // closes the old state.
        m->writable = false;
        m->access = Access::ReadWrite;
        if (!m->lock)
            if (Status locked = m->Lock(); !locked) return locked;
        bool hasCopies = false;
        for (const DatabaseListId id : ListFile::shared) {
            const QString copy = folder + "/backup/" + ListFile::Name(id) + ".preimport";
            if (QFileInfo(copy).size() == 0) continue;
            if (Status prepared = replace(folder + "/" + ListFile::Name(id), copy); !prepared) return prepared;
            hasCopies = true;
        }
        if (hasCopies) {
            // The log holds changes made after the copies; left in place, it would be replayed on
            // top of the restored lists.
            if (Status prepared = replace(folder + "/" + ChangeLog::Name(), {}); !prepared) return prepared;
            m->images.Open(folder);
            for (const auto& [copy, list] : m->images.Copies())
                if (Status prepared = replace(list, copy); !prepared) return prepared;
        }
    }
    const Status restored = renames.Run();
    // `initDom` takes the mutex itself, so the block above had to release it. The database is
    // opened even after failed renames, and their failure is then the one returned.
    const Status opened = initDom(folder);
    return restored ? opened : restored;
}
