#pragma once

#include <QString>
#include <optional>
#include <string>
#include <vector>

namespace CompressUtil {

/// Packs those of the files and folders that exist into "archive.zip" in a new private folder, which
/// the caller removes. Nothing when that fails.
std::optional<QString> CompressQVProjectFiles(const std::vector<std::string>& files);

}  // namespace CompressUtil
