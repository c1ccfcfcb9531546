/*
 * Passes path texts through unchanged, taking a path's native form as UTF-8, and opens streams by
 * such texts.
 */
#include "foundation/files/xFileSystemUtil.h"

std::string xFileSystemUtil::Utf8String(const std::filesystem::path& path) {
    return path.native();
}

std::filesystem::path xFileSystemUtil::ConcatPaths(const std::filesystem::path& first,
                                                   const std::filesystem::path& second) {
    // Joined as text: "/tmp/a" and ".bak" give "/tmp/a.bak", where operator/ would put a separator
    // between them.
    return first.native() + second.native();
}

std::filesystem::path xFileSystemUtil::NativePath(const std::string& utf8) {
    return utf8;
}

std::ifstream xFileSystemUtil::ifstream(const std::string& path, std::ios_base::openmode mode) {
    return std::ifstream(NativePath(path), mode);
}

std::ofstream xFileSystemUtil::ofstream(const std::string& path, std::ios_base::openmode mode) {
    return std::ofstream(NativePath(path), mode);
}

bool FileExists(const std::filesystem::path& path) {
    // With the error code, a failed query gives false instead of an exception.
    std::error_code error;
    return std::filesystem::is_regular_file(path, error);
}
