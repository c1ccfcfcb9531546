#pragma once

#include <filesystem>

namespace platform {

/// Brings a file, or the names in a folder, safely onto the disk. False when the disk reports a failure.
bool Flush(const std::filesystem::path& path);

}  // namespace platform
