#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

/// Packs files into archives and unpacks them, on the calling thread. Paths are UTF-8.
///
/// An output exists whole or stays as it was; failures are told in the Qt message log. `progress`
/// may be empty; what it throws ends the work and reaches the caller.
namespace ArchiveUtil {

enum class ArchiveType : int { Tar, TarGz, Zip };
using Progress = std::function<void(int done, int total)>;

/// The files directly in the folder.
bool archiveFilesInFolder(ArchiveType type, const std::string& folder, const std::string& archivePath,
                          const Progress& progress);
/// The folder's whole tree, hidden entries too, under names relative to it.
bool archiveFolder(ArchiveType type, const std::string& folder, const std::string& archivePath,
                   const Progress& progress);
/// Files under their names, folders with their trees under theirs. What doesn't exist is left out.
bool archivePaths(ArchiveType type, const std::vector<std::string>& paths, const std::string& archivePath,
                  const Progress& progress);

struct ExtractOptions {
    bool restorePermissions = true;
    bool ensureOwnerAccess = false;
    /// Most bytes to unpack; 0 for as much as an honest archive of that size could hold.
    std::uint64_t largest = 0;
};

/// Unpacks only files and folders, and only below `folder`; any other entry refuses the archive.
/// Existing files are replaced once the whole archive has been read.
bool extractArchive(ArchiveType type, const std::string& archivePath, const std::string& folder,
                    const ExtractOptions& options, const Progress& progress);
bool extractArchive(ArchiveType type, const std::string& archivePath, const std::string& folder,
                    const Progress& progress);

}  // namespace ArchiveUtil
