/*
 * Names the files of a document and swaps a prepared save in by renaming. Commit sets the old
 * folder aside, moves the new folder in and the new text last; that last rename decides which
 * version counts. Recover reads the state from which files exist, and RemoveOldData finishes
 * either way.
 */
#include "foundation/xDom/xDomFiles.h"

#include "foundation/xDom/xDomJson.h"
#include "foundation/xDom/xDomLogger.h"

namespace xDomSerialization {

namespace fs = std::filesystem;

namespace {

fs::path With(const fs::path& path, std::string_view suffix) {
    fs::path longer = path;
    return longer += suffix;
}

bool Move(const fs::path& from, const fs::path& to) {
    std::error_code error;
    fs::rename(from, to, error);
    return !error;
}

bool Exists(const fs::path& path) {
    std::error_code error;
    return fs::exists(path, error);
}

void RemoveAll(const fs::path& path) {
    std::error_code error;
    fs::remove_all(path, error);
}

}  // namespace

DocumentFiles::DocumentFiles(const fs::path& document)
    : folder(document.parent_path()),
      name(document.filename()),
      json(With(document, ".json")),
      newJson(With(json, ".new")),
      data(With(document, kDataSuffix)),
      newData(With(data, ".new")),
      oldData(With(data, ".old")),
      sideFile(With(document, ".bin")) {}

std::optional<fs::path> DocumentFiles::Resolve(std::string_view value) const {
    std::string text(value);
    const std::string own = name.string();
    // The search goes on behind the inserted name, so a project name that contains the placeholder
    // itself can't loop forever.
    for (std::size_t at = 0; (at = text.find(kFileName, at)) != text.npos; at += own.size())
        text.replace(at, kFileName.size(), own);
    // Normalizing first brings hidden steps upwards to the front: "a/../../x" becomes "../x" and
    // is refused below.
    const fs::path relative = fs::path(text).lexically_normal();
    if (relative.empty() || relative.is_absolute() || *relative.begin() == "..") return std::nullopt;
    // After an interrupted save the folder in place may be the new one, while the text still
    // belongs to the old.
    if (*relative.begin() == data.filename() && WasInterrupted())
        return oldData / relative.lexically_relative(data.filename());
    return folder / relative;
}

bool DocumentFiles::WasInterrupted() const {
    return Exists(oldData) && Exists(newJson);
}

// The new text goes only after the old folder is back. If the program ends between these steps,
// WasInterrupted still holds and the next call repeats them.
void DocumentFiles::Recover() const {
    if (WasInterrupted()) {
        RemoveAll(data);
        Move(oldData, data);
    }
    RemoveOldData();
    RemoveAll(newJson);
    RemoveAll(newData);
}

bool DocumentFiles::Commit(bool hasBinaries) const {
    const bool hadData = Exists(data);
    if (hadData && !Move(data, oldData)) return false;
    if ((!hasBinaries || Move(newData, data)) && Move(newJson, json)) {
        RemoveOldData();
        return true;
    }
    // Undone in reverse order: the new folder has to leave the place before the old one can
    // return. If it never got there, this move just fails.
    if (hasBinaries) Move(data, newData);
    if (hadData) Move(oldData, data);
    return false;
}

void DocumentFiles::RemoveOldData() const {
    std::error_code error;
    if (!fs::is_directory(oldData, error)) return;
    for (const fs::directory_entry& entry : fs::directory_iterator(oldData, error)) {
        if (!entry.is_regular_file(error)) continue;
        xDomLogger::LogDebug("deleting unused file " + (data / entry.path().filename()).string());
        fs::remove(entry.path(), error);
    }
    // Removes the folder only if it is empty, so success means that nothing but plain files was in
    // it.
    if (fs::remove(oldData, error)) return;
    // Somebody keeps folders of their own in there.
    xDomLogger::LogWarning("bin directory not empty");
    fs::create_directory(data, error);
    for (const fs::directory_entry& entry : fs::directory_iterator(oldData, error))
        Move(entry.path(), data / entry.path().filename());
    fs::remove(oldData, error);
}

}  // namespace xDomSerialization
