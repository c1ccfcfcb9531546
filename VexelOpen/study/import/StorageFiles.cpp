/*
 * Copies files in such a way that an import can still be undone. A copy is written beside its
 * target and then renamed; where a file is there already, the new content waits as ".new". The
 * order is `Copy`, `Flush`, writing the lists that name the files, then `Keep`; without `Keep` the
 * destructor removes the copies. Two sets of names hold this state, and `Flush` and `Keep` read
 * them without the lock, so no `Copy` may still be running then.
 */
#include "VexelOpen/study/import/StorageFiles.h"

#include <QDir>
#include <QFileInfo>
#include <filesystem>
#include <set>

#include "VexelOpen/study/ForEach.h"
#include "VexelOpen/study/database/Renames.h"
#include "platform/flush.h"

namespace fs = std::filesystem;

namespace {

constexpr char oldSuffix[] = ".old", newSuffix[] = ".new";

}  // namespace

Status StorageFiles::MakeFolder(const QString& folder) {
    std::error_code error;
    const fs::path path = folder.toStdString();
    if (fs::is_directory(path, error)) return {};
    // Missing parents are made one at a time through this function, since `create_directories`
    // alone would leave those in between with default permissions. The recursion ends at the root.
    if (path.has_relative_path() && !fs::exists(path.parent_path(), error))
        if (Status made = MakeFolder(QString::fromStdString(path.parent_path().string())); !made) return made;
    // `create_directories` also returns false when the folder has come into being meanwhile,
    // perhaps through another thread, hence the second question.
    if (fs::create_directories(path, error) || fs::is_directory(path)) {
        fs::permissions(path, fs::perms::owner_all, error);
        if (!error) return {};
    }
    return Fail(Failure::Kind::Io, ("Can not create folder:" + folder).toStdString() + "\n" + error.message());
}

Status StorageFiles::Copy(const QString& from, const QString& to) {
    const fs::path source = from.toStdString(), target = to.toStdString(), part = target.string() + ".part";
    std::error_code error;
    // Reading from a pipe or a device may never end.
    if (!fs::is_regular_file(source, error) && !error) error = std::make_error_code(std::errc::not_supported);
    if (!error) fs::copy_file(source, part, fs::copy_options::overwrite_existing, error);
    if (!error) fs::permissions(part, fs::perms::owner_read | fs::perms::owner_write, error);
    // On a full disk the copy ends early without an error. Others may have given room back since.
    constexpr std::uintmax_t nearlyFull = 64 << 20;
    const auto size = error ? 0 : fs::file_size(source, error);
    // A short copy counts as a full disk when less than the file's size plus 64 MiB is free. For a
    // file of 10 MiB, 70 MiB of room gives "no space" and 80 MiB an input/output error.
    if (!error && fs::file_size(part, error) != size && !error)
        error = std::make_error_code(fs::space(part).available < size + nearlyFull ? std::errc::no_space_on_device
                                                                                   : std::errc::io_error);
    const bool isThere = !error && fs::exists(target, error);
    if (!error) fs::rename(part, isThere ? target.string() + newSuffix : target.string(), error);
    if (error) {
        // The text is taken first because `remove` overwrites `error`.
        const std::string why = error.message();
        fs::remove(part, error);
        return Fail(Failure::Kind::Io, ("Can not copy file:" + from + "\nto file:" + to + "\n").toStdString() + why);
    }
    // The lock covers the sets alone, so long copies don't hold each other up.
    const std::lock_guard guard(m_mutex);
    (isThere ? m_replaced : m_copied).insert(to);
    return {};
}

/// Together this takes one write of the disk's journal; after each copy it would take hundreds.
Status StorageFiles::Flush() const {
    std::vector<fs::path> files;
    std::set<fs::path> folders;
    for (const QString& file : m_copied) files.emplace_back(file.toStdString());
    for (const QString& file : m_replaced) files.emplace_back(file.toStdString() + newSuffix);
    // A folder may be new itself, and so may be those around it.
    const std::string database = m_database.toStdString();
    // With the database in "/db", the file "/db/Storage/7/a" adds "/db/Storage/7", "/db/Storage"
    // and "/db". The set keeps a folder that many files share from being flushed more than once.
    for (const fs::path& file : files)
        for (fs::path folder = file.parent_path(); folder.native().rfind(database, 0) == 0;
             folder = folder.parent_path())
            folders.insert(folder);
    const auto flush = [](const fs::path& path) -> Status {
        if (platform::Flush(path)) return {};
        return Fail(Failure::Kind::Io, "The disk can't store this: " + path.string());
    };
    const auto flushFile = [&](std::size_t i) { return flush(files[i]); };
    if (Status flushed = ForEach(files.size(), flushFile, Job::Silent()); !flushed) return flushed;
    for (const fs::path& folder : folders)
        if (Status flushed = flush(folder); !flushed) return flushed;
    return {};
}

/// A project that is half the old and half the new one would be worse than either.
Status StorageFiles::Keep() {
    // From here on the destructor leaves the new files alone, even if a rename below fails.
    m_copied.clear();
    Renames renames(m_database);
    for (const QString& file : m_replaced) {
        if (QFile::exists(file + oldSuffix) && !QFile::remove(file + oldSuffix))
            return Fail(Failure::Kind::Io, ("The file " + file + oldSuffix + " can't be removed.").toStdString());
        // The old content moves aside before the new one takes its name, so it still exists if a
        // later rename fails.
        renames.Add(file, file + oldSuffix);
        renames.Add(file + newSuffix, file);
    }
    if (!m_replaced.empty())
        if (Status renamed = renames.Run(); !renamed) return renamed;
    for (const QString& file : m_replaced) QFile::remove(file + oldSuffix);
    m_replaced.clear();
    return {};
}

StorageFiles::~StorageFiles() {
    for (const QString& file : m_replaced) QFile::remove(file + newSuffix);
    for (const QString& file : m_copied) {
        QFile::remove(file);
        // Folders go with their last file.
        const QString series = QFileInfo(file).path();
        // `rmdir` removes empty folders only, so one with other files stays. The parent is tried
        // once its child is gone.
        if (QDir().rmdir(series)) QDir().rmdir(QFileInfo(series).path());
    }
}
