#include "VexelOpen/study/TDatabase.h"

#include <QDir>
#include <QLockFile>
#include <mutex>
#include <set>
#include <shared_mutex>

#include "VexelOpen/study/TDoctorInfo.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/database/ChangeLog.h"
#include "VexelOpen/study/database/DatabaseList.h"
#include "VexelOpen/study/database/ImageLists.h"
#include "VexelOpen/study/database/ListFile.h"
#include "VexelOpen/study/database/copyListFile.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "foundation/study/TStudy.h"

struct TDatabase::Data {
    DatabaseList& list(DatabaseListId id) {
        return id == DatabaseListId::Studies ? studies : id == DatabaseListId::Series ? series : doctors;
    }

    Status Lock();
    Status Load();
    Status TakeOverImages();
    void Apply(const DatabaseChange& change, const ImageLists::Lists& touched);
    Status WriteLists();
    void Close();

    mutable std::shared_mutex mutex;
    QString folder;
    Access access = Access::ReadOnly;
    bool writable = false;
    std::unique_ptr<QLockFile> lock;
    ChangeLog log;
    DatabaseList studies{DatabaseListId::Studies}, series{DatabaseListId::Series}, doctors{DatabaseListId::Doctors};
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
    if (!QDir().mkpath(folder)) return tl::unexpected(IoFailure("The folder " + folder + " can't be created."));
    lock = std::make_unique<QLockFile>(folder + "/lists.lock");
    lock->setStaleLockTime(0);
    if (lock->tryLock(0)) return {};
    const bool isTaken = lock->error() == QLockFile::LockFailedError;
    lock.reset();
    return tl::unexpected(IoFailure(isTaken ? "The patient database is open in another window of the program. Here it "
                                              "can only be looked at."
                                            : "The folder " + folder + " can't be written."));
}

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
    if (Status taken = images.TakeOver(whole); !taken || !lock) return taken;
    if (Status written = images.Write(); !written) return written;
    if (Status made = StorageFiles::MakeFolder(folder + "/backup"); !made) return made;
    if (Status copied = copyListFile(old, folder + "/backup/" + QFileInfo(old).fileName() + ".bak"); !copied)
        return copied;
    QFile::remove(old);
    return {};
}

void TDatabase::Data::Apply(const DatabaseChange& change, const ImageLists::Lists& touched) {
    images.Apply(change, touched);
    for (const DatabaseChange::Edit& edit : change.edits()) {
        if (edit.list == DatabaseListId::Images) continue;
        list(edit.list).Apply(edit);
        changed.insert(edit.list);
    }
}

Status TDatabase::Data::WriteLists() {
    if (!writable) return {};
    for (const DatabaseListId id : ListFile::shared) {
        if (!changed.count(id) && QFile::exists(folder + "/" + ListFile::Name(id))) continue;
        if (Status written = ListFile::Write(folder, id, list(id)); !written) return written;
        changed.erase(id);
    }
    if (Status written = images.Write(); !written) return written;
    log.Clear();
    return {};
}

void TDatabase::Data::Close() {
    // When this fails the log still holds every change.
    (void)WriteLists();
    writable = false;
    lock.reset();
}

TDatabase::TDatabase() : m(std::make_unique<Data>()) {}
TDatabase::~TDatabase() {
    m->Close();
}

Status TDatabase::initDom(const QString& folder, Access access) {
    const std::unique_lock guard(m->mutex);
    m->Close();
    m->folder = QDir::cleanPath(folder);
    m->access = access;
    m->changed.clear();
    const Status locked = access == Access::ReadWrite ? m->Lock() : Status();
    if (Status loaded = m->Load(); !loaded) return loaded;
    if (!locked || access == Access::ReadOnly) return locked;
    if (Status opened = m->log.Open(m->folder); !opened) return opened;
    m->writable = true;
    return m->WriteLists();
}

void TDatabase::close() {
    const std::unique_lock guard(m->mutex);
    m->Close();
}

Status TDatabase::writeDom(const DatabaseChange& change) {
    DatabaseChange clean;
    for (const DatabaseChange::Edit& edit : change.edits()) {
        DatabaseRow row;
        for (const auto& [key, value] : edit.row.pairs()) row.setKeyValue(key, ListFile::Clean(value));
        clean.add({edit.list, edit.remove, row});
    }
    const std::unique_lock guard(m->mutex);
    if (!m->writable) return tl::unexpected(IoFailure("The patient database can only be looked at."));
    if (clean.isEmpty()) return {};
    const auto touched = m->images.ListsFor(clean);
    if (!touched) return tl::unexpected(touched.error());
    if (Status written = m->log.Append(clean); !written) return written;
    m->Apply(clean, *touched);
    return {};
}

QString TDatabase::folder() const {
    const std::shared_lock guard(m->mutex);
    return m->folder;
}

bool TDatabase::isWritable() const {
    const std::shared_lock guard(m->mutex);
    return m->writable;
}

int TDatabase::modeWord() const {
    const std::shared_lock guard(m->mutex);
    return m->access == Access::ReadOnly ? 1 : 0;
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
            if (!list) continue;
            (*list)->ForEach("*", [&](const DatabaseRow& row) {
                if (IsSeries(row, series))
                    images.emplace_back(row.value("image_instance_number").toInt(),
                                        prefix + row.value("image_filename"));
            });
        }
    }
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
    if (!m->writable) return tl::unexpected(IoFailure("The patient database can only be looked at."));
    if (Status written = m->WriteLists(); !written) return written;
    const QString backup = m->folder + "/backup/";
    if (Status made = StorageFiles::MakeFolder(backup); !made) return made;
    const QString suffix = point == BackupPreImport ? ".preimport" : ".bak";
    for (const DatabaseListId id : ListFile::shared) {
        const QString name = ListFile::Name(id);
        if (Status copied = copyListFile(m->folder + "/" + name, backup + name + suffix); !copied) return copied;
    }
    return point == BackupPreImport ? m->images.BeginCopies() : Status();
}

Status TDatabase::restoreDBFiles(const QString& path) {
    const QString folder = QDir::cleanPath(path);
    {
        const std::unique_lock guard(m->mutex);
        if (m->folder != folder) m->Close();
        m->folder = folder;
        m->writable = false;
        if (!m->lock)
            if (Status locked = m->Lock(); !locked) return locked;
    }
    const auto setAside = [&](const QString& name) {
        const QString path = folder + "/" + name;
        QFile::remove(path + ".replaced");
        return !QFile::exists(path) || QFile::rename(path, path + ".replaced");
    };
    bool ok = true, restored = false;
    for (const DatabaseListId id : ListFile::shared) {
        const QString copy = folder + "/backup/" + ListFile::Name(id) + ".preimport";
        if (QFileInfo(copy).size() == 0) continue;
        ok = ok && setAside(ListFile::Name(id)) && QFile::copy(copy, folder + "/" + ListFile::Name(id));
        restored = true;
    }
    if (restored) ok = ok && setAside(ChangeLog::Name()) && m->images.Restore(".replaced");
    const Status opened = initDom(folder);
    if (!ok) return tl::unexpected(IoFailure("The backup of the patient lists can't be restored."));
    return opened;
}
