#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <tl/expected.hpp>
#include <vector>

#include "foundation/files/FileBytes.h"

/// Reads the files of `xDomDocumentBinaryWriter`. Failures are told as a text. An open reader may be
/// used from several threads.
class xDomDocumentBinaryReader {
public:
    static tl::expected<xDomDocumentBinaryReader, std::string> New(const std::filesystem::path& file, bool compressed);
    xDomDocumentBinaryReader(xDomDocumentBinaryReader&&) noexcept;
    ~xDomDocumentBinaryReader();

    /// The record that starts at `offset`; nothing when it doesn't lie wholly inside the file.
    std::optional<std::vector<char>> GetArray(long long offset) const;

    /// The content of a whole file.
    static tl::expected<std::vector<char>, std::string> ReadFile(const std::filesystem::path& file, bool decompress);

private:
    xDomDocumentBinaryReader() = default;

    FileBytes m_file;
    std::vector<char> m_data;
    std::string_view m_bytes;  ///< of the file or of `m_data`
};
