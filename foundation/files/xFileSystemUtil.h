#pragma once

#include <filesystem>
#include <fstream>
#include <string>

/// Paths as UTF-8 texts.
namespace xFileSystemUtil {

std::string Utf8String(const std::filesystem::path& path);
/// The first text followed by the second; no separator is added.
std::filesystem::path ConcatPaths(const std::filesystem::path& first, const std::filesystem::path& second);
std::filesystem::path NativePath(const std::string& utf8);
std::ifstream ifstream(const std::string& path, std::ios_base::openmode mode = std::ios_base::in);
std::ofstream ofstream(const std::string& path, std::ios_base::openmode mode = std::ios_base::out);

}  // namespace xFileSystemUtil

/// Whether the path leads to a regular file. Never throws.
bool FileExists(const std::filesystem::path& path);
