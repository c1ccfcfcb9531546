#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

namespace xDomSerialization {

/// Where the parts of one document lie.
///
/// A save prepares the new text and folder under names of their own and then moves them in. The old
/// folder is set aside for that moment; as long as the new text waits beside it, the old one counts.
struct DocumentFiles {
    explicit DocumentFiles(const std::filesystem::path& document);

    /// The file that a value names; nothing for one outside the document's folder.
    std::optional<std::filesystem::path> Resolve(std::string_view name) const;
    /// Whether the program ended while the new files were moved in.
    bool WasInterrupted() const;
    /// Brings the old document back after an interrupted save, and clears what saves left behind.
    void Recover() const;
    /// Puts the prepared files in place. False, with the old ones in place, when that fails.
    bool Commit(bool hasBinaries) const;

    std::filesystem::path folder;
    std::filesystem::path name;
    std::filesystem::path json;
    std::filesystem::path newJson;
    std::filesystem::path data;
    std::filesystem::path newData;
    std::filesystem::path oldData;
    std::filesystem::path sideFile;

private:
    void RemoveOldData() const;
};

}  // namespace xDomSerialization
