#include "VexelOpen/study/TDatabase.h"

#include <QDir>
#include <QLockFile>
#include <QSet>
#include <array>
#include <filesystem>
#include <future>
#include <mutex>
#include <shared_mutex>

#include "VexelOpen/study/TDoctorInfo.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/database/ChangeLog.h"
#include "VexelOpen/study/database/DatabaseList.h"
#include "VexelOpen/study/database/ListFile.h"
#include "foundation/study/TStudy.h"

struct TDatabase::Data {
    const DatabaseList& list(DatabaseListId id) const { return lists[static_cast<std::size_t>(id)]; }
    DatabaseList& list(DatabaseListId id) { return lists[static_cast<std::size_t>(id)]; }
    const DatabaseList& Images() const {
        imagesRead.wait();
        return list(DatabaseListId::Images);
    }

    Status Lock();
    Status Load();
    void Apply(const DatabaseChange& change);
    Status WriteLists();
    void Close();

    mutable std::shared_mutex mutex;
    QString folder;
    Access access = Access::ReadOnly;
    bool writable = false;
    std::unique_ptr<QLockFile> lock;
    ChangeLog log;
    std::array<DatabaseList, 4> lists = {DatabaseList(DatabaseListId::Studies), DatabaseList(DatabaseListId::Series),
                                         DatabaseList(DatabaseListId::Images), DatabaseList(DatabaseListId::Doctors)};
    std::array<bool, 4> changed{};
    /// The list of images is longer than all others together, so it is read while the program starts. Until
    /// then nobody else touches it.
    std::shared_future<Status> imagesRead = std::async(std::launch::deferred, [] { return Status(); }).share();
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
    const auto read = [this](DatabaseListId id) { return ListFile::Read(folder, id, list(id)); };
    imagesRead = std::async(std::launch::async, read, DatabaseListId::Images).share();
    Status result;
    for (const DatabaseListId id : ListFile::all)
        if (id != DatabaseListId::Images)
            if (Status status = read(id); !status && result) result = status;
    const Status replayed = ChangeLog::Replay(folder, [this](const DatabaseChange& change) { Apply(change); });
    return result ? replayed : result;
}

void TDatabase::Data::Apply(const DatabaseChange& change) {
    for (const DatabaseChange::Edit& edit : change.edits()) {
        if (edit.list == DatabaseListId::Images) imagesRead.wait();
        list(edit.list).Apply(edit);
        changed[static_cast<std::size_t>(edit.list)] = true;
    }
}

Status TDatabase::Data::WriteLists() {
    if (!writable) return {};
    for (const DatabaseListId id : ListFile::all) {
        bool& isNew = changed[static_cast<std::size_t>(id)];
        if (!isNew && QFile::exists(folder + "/" + ListFile::Name(id))) continue;
        if (id == DatabaseListId::Images && !imagesRead.get()) return imagesRead.get();
        if (Status written = ListFile::Write(folder, id, list(id)); !written) return written;
        isNew = false;
    }
    log.Clear();
    return {};
}

void TDatabase::Data::Close() {
    // When this fails the log still holds every change.
    (void)WriteLists();
    imagesRead.wait();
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
    m->changed = {};
    const Status locked = access == Access::ReadWrite ? m->Lock() : Status();
    if (Status loaded = m->Load(); !loaded) return loaded;
    if (!locked || access == Access::ReadOnly) return locked;
    if (Status opened = m->log.Open(m->folder); !opened) return opened;
    m->writable = true;
    return m->WriteLists();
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
    if (!m->imagesRead.get()) return m->imagesRead.get();
    if (Status written = m->log.Append(clean); !written) return written;
    m->Apply(clean);
    return {};
}

Status TDatabase::waitForImages() const {
    const std::shared_lock guard(m->mutex);
    return m->imagesRead.get();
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
    m->list(DatabaseListId::Studies).ForEach(study, [&](const DatabaseRow& row) { AddRecord(studies, row); });
    return studies;
}

QList<TSeries> TDatabase::loadSeriesData(const QString& study, const QString& series) const {
    const std::shared_lock guard(m->mutex);
    QList<TSeries> found;
    m->list(DatabaseListId::Series).ForEach(study, [&](const DatabaseRow& row) {
        if (IsSeries(row, series)) AddRecord(found, row);
    });
    return found;
}

QList<TDoctorInfo> TDatabase::loadDoctorData() const {
    const std::shared_lock guard(m->mutex);
    QList<TDoctorInfo> doctors;
    m->list(DatabaseListId::Doctors).ForEach("*", [&](const DatabaseRow& row) { AddRecord(doctors, row); });
    return doctors;
}

QStringList TDatabase::loadImageData(const QString& study, const QString& series, const QString& prefix) const {
    std::vector<std::pair<int, QString>> images;
    {
        const std::shared_lock guard(m->mutex);
        m->Images().ForEach(study, [&](const DatabaseRow& row) {
            if (IsSeries(row, series))
                images.emplace_back(row.value("image_instance_number").toInt(), prefix + row.value("image_filename"));
        });
    }
    std::sort(images.begin(), images.end());
    QStringList files;
    for (const auto& [number, file] : images) files.append(file);
    return files;
}

bool TDatabase::loadStudiesDom(const QString& study) const {
    return !returnStudyDom(study).isEmpty();
}

bool TDatabase::loadSeriesDom(const QString& study, const QString& series) const {
    return !returnSeriesDom(study, series).isEmpty();
}

bool TDatabase::loadDataDom(const QString& study, const QString& series, const QString& fileName) const {
    const std::shared_lock guard(m->mutex);
    return m->Images().Find({study, series, fileName}) != nullptr;
}

DatabaseRow TDatabase::returnStudyDom(const QString& study) const {
    const std::shared_lock guard(m->mutex);
    const DatabaseRow* row = m->list(DatabaseListId::Studies).Find({study});
    return row ? *row : DatabaseRow();
}

DatabaseRow TDatabase::returnSeriesDom(const QString& study, const QString& series) const {
    const std::shared_lock guard(m->mutex);
    const DatabaseRow* row = m->list(DatabaseListId::Series).Find({study, series});
    return row ? *row : DatabaseRow();
}

Status TDatabase::backupDBFiles(TBackupPoint point) {
    const std::unique_lock guard(m->mutex);
    if (!m->writable) return tl::unexpected(IoFailure("The patient database can only be looked at."));
    if (Status written = m->WriteLists(); !written) return written;
    const QString backup = m->folder + "/backup";
    QDir().mkpath(backup);
    for (const DatabaseListId id : ListFile::all) {
        const QString name = ListFile::Name(id);
        const QString copy = backup + "/" + name + (point == BackupPreImport ? ".preimport" : ".bak");
        const std::filesystem::path from = (m->folder + "/" + name).toStdString(), to = copy.toStdString();
        const std::filesystem::path temporary = to.string() + ".new";
        // Lists are replaced, never changed in place, so another name for the file keeps its content.
        std::error_code error;
        std::filesystem::remove(temporary, error);
        std::filesystem::create_hard_link(from, temporary, error);
        if (error) std::filesystem::copy_file(from, temporary, error);
        if (!error) std::filesystem::rename(temporary, to, error);
        if (error) return tl::unexpected(IoFailure("The backup " + copy + " can't be written."));
    }
    return {};
}

Status TDatabase::restoreDBFiles(const QString& path) {
    const QString folder = QDir::cleanPath(path);
    {
        const std::unique_lock guard(m->mutex);
        m->imagesRead.wait();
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
    for (const DatabaseListId id : ListFile::all) {
        const QString copy = folder + "/backup/" + ListFile::Name(id) + ".preimport";
        if (QFileInfo(copy).size() == 0) continue;
        ok = ok && setAside(ListFile::Name(id)) && QFile::copy(copy, folder + "/" + ListFile::Name(id));
        restored = true;
    }
    if (restored) ok = ok && setAside(ChangeLog::Name());
    const Status opened = initDom(folder);
    if (!ok) return tl::unexpected(IoFailure("The backup of the patient lists can't be restored."));
    return opened;
}
