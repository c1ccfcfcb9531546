#pragma once

#include <filesystem>
#include <string>
#include <tl/expected.hpp>
#include <vector>

/// Collects byte strings for one side file, each behind its length as a 64-bit number.
/// Files are written whole, as they are or as one Zstandard frame; after a failure, which is told as
/// a text, an older file is as it was.
class xDomDocumentBinaryWriter {
public:
    /// Returns where the record starts.
    long long AddArray(const char* bytes, std::size_t count);
    long long GetSize() const { return m_size; }
    tl::expected<void, std::string> WriteFile(const std::filesystem::path& file, bool compress) const;

    /// A file of one byte string, without a length before it.
    static tl::expected<void, std::string> WriteSingleArray(const char* bytes, std::size_t count,
                                                            const std::filesystem::path& file, bool compress);

private:
    std::vector<std::vector<char>> m_records;
    long long m_size = 0;
};
