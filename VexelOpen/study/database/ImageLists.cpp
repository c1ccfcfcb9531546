/*
 * Holds the image list of each study in memory, read at the first request and shared by pointer
 * afterwards. A change takes three steps: `ListsFor` loads every list it touches and may fail
 * while nothing is changed yet, `Apply` edits them in memory and marks them, and `Write` copies
 * the old files aside before it replaces them. Marked lists stay in memory until they are written,
 * because the disk doesn't have their contents. The mutex covers the loading and listing that
 * readers do; the changing steps don't hold it.
 */
#include "VexelOpen/study/database/ImageLists.h"

#include <QDir>

#include "VexelOpen/study/database/ListFile.h"
#include "VexelOpen/study/database/copyListFile.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "VexelOpen/study/studyNames.h"

namespace {

constexpr int mostKept = 64;  // lists in memory

const QString& FileName() {
    static const QString name = ListFile::Name(DatabaseListId::Images);
    return name;
}

QString CopyFolder(const QString& folder) {
    return folder + "/backup/images";
}

QString StudyOf(const DatabaseRow& row) {
    return row.value("study_instance_UID");
}

}  // namespace

// Changes that weren't written are dropped too.
void ImageLists::Open(const QString& folder) {
    m_folder = folder;
    m_lists.clear();
}

Result<ImageLists::List> ImageLists::Of(const QString& study) const {
    const std::lock_guard guard(m_mutex);
    if (const auto known = m_lists.constFind(study); known != m_lists.constEnd()) return known->list;
    auto list = std::make_shared<DatabaseList>(DatabaseListId::Images);
    // An id that can't name a folder gets an empty list, which isn't kept, and no path is made
    // from it.
    if (!isFolderName(study)) return list;
    if (Status read = ListFile::Read(Folder(study), DatabaseListId::Images, *list); !read)
        return tl::unexpected(read.error());
    // Makes room before the new list goes in, so that this one stays. With 64 lists of which 3 are
    // changed, those 3 remain and the new one is the fourth. Whoever still holds a dropped list
    // keeps it alive through the pointer.
    if (m_lists.size() >= mostKept) Forget();
    m_lists.insert(study, {list});
    return list;
}

/// Drops the lists that are on the disk as they are here.
void ImageLists::Forget() const {
    for (auto entry = m_lists.begin(); entry != m_lists.end();)
        entry = entry->isChanged ? std::next(entry) : m_lists.erase(entry);
}

QStringList ImageLists::Studies() const {
    QStringList studies;
    for (const QString& study : QDir(m_folder + "/Storage").entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        if (QFile::exists(Folder(study) + '/' + FileName())) studies << study;
    const std::lock_guard guard(m_mutex);
    // A study whose first images aren't written yet has no file, so only its entry in memory tells
    // of it.
    for (auto entry = m_lists.cbegin(); entry != m_lists.cend(); ++entry)
        if (entry->isChanged && !studies.contains(entry.key())) studies << entry.key();
    return studies;
}

Result<ImageLists::Lists> ImageLists::ListsFor(const DatabaseChange& change) const {
    Lists lists;
    for (const DatabaseChange::Edit& edit : change.edits()) {
        const QString study = StudyOf(edit.row);
        // One load for each study is enough, however many edits name it.
        if (edit.list != DatabaseListId::Images || lists.contains(study)) continue;
        if (!isFolderName(study)) return Fail(Failure::Kind::BadInput, "An image belongs to no study.");
        const Result<List> list = Of(study);
        if (!list) return tl::unexpected(list.error());
        lists.insert(study, *list);
    }
    return lists;
}

// The lists have to come from `ListsFor` for the same change: an edit whose study isn't among them
// would find a null pointer.
void ImageLists::Apply(const DatabaseChange& change, const Lists& lists) {
    for (const DatabaseChange::Edit& edit : change.edits())
        if (edit.list == DatabaseListId::Images) lists[StudyOf(edit.row)]->Apply(edit);
    // Puts the entries in again instead of only marking them, because `ListsFor` may load more
    // lists than are kept, and loading the later ones may have dropped the earlier ones.
    for (auto list = lists.cbegin(); list != lists.cend(); ++list) m_lists.insert(list.key(), {*list, true});
}

Status ImageLists::Write() {
    for (auto entry = m_lists.begin(); entry != m_lists.end(); ++entry) {
        if (!entry->isChanged) continue;
        const QString& study = entry.key();
        // Has to come before the file is replaced or removed. On a failure this entry and those
        // not reached stay marked, so the next call takes them up again.
        if (Status copied = Copy(study); !copied) return copied;
        const QString folder = Folder(study);
        // A missing file reads as an empty list, so an empty list needs none.
        if (entry->list->isEmpty()) {
            QFile::remove(folder + '/' + FileName());
        } else {
            if (Status made = StorageFiles::MakeFolder(folder); !made) return made;
            if (Status written = ListFile::Write(folder, DatabaseListId::Images, *entry->list); !written)
                return written;
        }
        entry->isChanged = false;
    }
    if (m_lists.size() >= mostKept) Forget();
    return {};
}

Status ImageLists::TakeOver(const DatabaseList& whole) {
    DatabaseChange rows;
    whole.ForEach("*", [&](const DatabaseRow& row) {
        // Left out here, because a single such row would make `ListsFor` refuse them all.
        if (isFolderName(StudyOf(row))) rows.addNodeToDom(row);
    });
    const Result<Lists> lists = ListsFor(rows);
    if (!lists) return tl::unexpected(lists.error());
    Apply(rows, *lists);
    return {};
}

Status ImageLists::BeginCopies() {
    if (QDir(CopyFolder(m_folder)).removeRecursively()) return {};
    return Fail(Failure::Kind::Io, ("The backup " + CopyFolder(m_folder) + " can't be written.").toStdString());
}

Status ImageLists::Copy(const QString& study) const {
    const QString copy = CopyFolder(m_folder) + '/' + study, list = Folder(study) + '/' + FileName();
    // The first copy since `BeginCopies` stays. A second write of the same study would otherwise
    // replace it with a later state.
    if (QFile::exists(copy)) return {};
    if (Status made = StorageFiles::MakeFolder(CopyFolder(m_folder)); !made) return made;
    if (QFile::exists(list)) return copyListFile(list, copy);
    // There was no list, and an empty file records that.
    if (QFile(copy).open(QIODevice::WriteOnly)) return {};
    return Fail(Failure::Kind::Io, ("The backup " + copy + " can't be written.").toStdString());
}

std::vector<std::pair<QString, QString>> ImageLists::Copies() const {
    std::vector<std::pair<QString, QString>> copies;
    for (const QFileInfo& copy : QDir(CopyFolder(m_folder)).entryInfoList(QDir::Files))
        copies.emplace_back(copy.filePath(), Folder(copy.fileName()) + '/' + FileName());
    return copies;
}
