/*
 * Measures, deletes and copies folder trees, reporting errors as values of `Status`, apart from
 * `dirSize`, which returns what it has added up. Both ways of replacing a folder go through
 * `Replace`, which checks the paths, clears the target with `rmDir` and fills it with `Copy`.
 * Copying without overwriting calls `Copy` directly and adds to what is there.
 */
#include "VexelOpen/study/studyFolders.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace {

fs::path Path(const QString& text) {
    return text.toStdString();
}

Failure IoFailure(const std::string& what, const std::error_code& error) {
    return {Failure::Kind::Io, what + "\n" + error.message()};
}

// `skipped` is compared with the parent path as it is written, so it must be spelled with the same
// beginning as `source`. Only files directly in it are left out; the folder itself is still
// created, and files in its subfolders are copied.
Status Copy(const fs::path& source, const fs::path& target, bool overwrite, const fs::path& skipped) {
    std::error_code error;
    for (fs::recursive_directory_iterator entry(source, error), end; !error && entry != end; entry.increment(error)) {
        const fs::path to = target / fs::relative(entry->path(), source, error);
        if (entry->is_directory())
            fs::create_directories(to, error);
        else if (entry->path().parent_path() != skipped && (overwrite || !fs::exists(to)))
            fs::copy_file(entry->path(), to, fs::copy_options::overwrite_existing, error);
        if (error) return tl::unexpected(IoFailure("Can not copy file:" + entry->path().string(), error));
    }
    if (error) return tl::unexpected(IoFailure("Can not copy folder:" + source.string(), error));
    return {};
}

/// A target inside the source would be copied into itself without end.
Status Replace(const QString& source, const QString& target, const QString& skipped) {
    // The slash at the end makes whole names count: "/a/bc" begins with "/a/b", but "/a/bc/"
    // doesn't begin with "/a/b/". This has to come before `rmDir`, because a target equal to the
    // source would delete the source.
    const std::string from = fs::weakly_canonical(Path(source)).string() + "/";
    if ((fs::weakly_canonical(Path(target)).string() + "/").rfind(from, 0) == 0)
        return Fail(Failure::Kind::BadInput, "A folder can't be copied into itself.");
    if (Status removed = rmDir(target); !removed) return removed;
    std::error_code error;
    fs::create_directories(Path(target), error);
    if (error) return tl::unexpected(IoFailure("Can not create folder:" + target.toStdString(), error));
    return Copy(Path(source), Path(target), true, Path(skipped));
}

}  // namespace

qint64 dirSize(const QString& folder) {
    qint64 size = 0;
    std::error_code error;
    for (fs::recursive_directory_iterator entry(Path(folder), error), end; !error && entry != end;
         entry.increment(error)) {
        // Kept apart from `error`, which ends the loop: an entry that can't be queried doesn't
        // stop the walk.
        std::error_code unreadable;
        if (entry->is_regular_file(unreadable)) size += static_cast<qint64>(entry->file_size(unreadable));
    }
    return size;
}

// Each folder gets its owner's rights before the iterator steps into it, so the walk can go down
// into folders that were closed.
Status rmDir(const QString& folder) {
    if (folder.isEmpty()) return Fail(Failure::Kind::Internal, "No folder was named.");
    std::error_code error;
    // Nothing can be deleted from a folder that is read-only.
    for (fs::recursive_directory_iterator entry(Path(folder), error), end; !error && entry != end;
         entry.increment(error))
        if (entry->is_directory() && !entry->is_symlink())
            fs::permissions(entry->path(), fs::perms::owner_all, fs::perm_options::add, error);
    // Sets `error` anew, so only the deletion decides the outcome. A walk that found no folder
    // doesn't count as a failure.
    fs::remove_all(Path(folder), error);
    if (error)
        return tl::unexpected(
            IoFailure("Unable to remove one or more directories: \n\n" + folder.toStdString() +
                          "\nPlease check file permissions (e.g. they might be read only).\n\nAborting.",
                      error));
    return {};
}

Status copyDirectory(const QString& source, const QString& target, bool overwrite) {
    if (overwrite) return Replace(source, target, {});
    if (!fs::is_directory(Path(target))) return Fail(Failure::Kind::NotFound, "The target folder doesn't exist.");
    return Copy(Path(source), Path(target), false, {});
}

Status copyDirectorySkip(const QString& source, const QString& target, const QString& skipped) {
    return Replace(source, target, skipped);
}
