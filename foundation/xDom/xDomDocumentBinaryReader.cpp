/*
 * Reads side files back, record by record or as a whole. New sets m_bytes to the plain content,
 * whether that lies in the file or in the decompressed m_data, so GetArray needn't know which.
 * ReadFile uses the same Read and Decompress but returns a vector of its own. Exceptions of the
 * decompressor become texts here.
 */
#include "foundation/xDom/xDomDocumentBinaryReader.h"

#include <cstdint>
#include <cstring>

#include "foundation/archive/xCompressionLibrary.h"

namespace {

// An empty file counts as a failure, whether or not it should be decompressed.
tl::expected<FileBytes, std::string> Read(const std::filesystem::path& path) {
    auto file = FileBytes::Read(QString::fromStdString(path.string()));
    if (!file) return tl::unexpected(file.error().text);
    if (file->View().empty()) return tl::unexpected("the file is empty: " + path.string());
    return std::move(*file);
}

tl::expected<std::vector<char>, std::string> Decompress(std::string_view bytes) {
    try {
        return xZstd::ZstdDecompress(bytes.data(), bytes.size());
    } catch (const std::exception& error) {
        return tl::unexpected(std::string(error.what()));
    }
}

}  // namespace

xDomDocumentBinaryReader::xDomDocumentBinaryReader(xDomDocumentBinaryReader&&) noexcept = default;
xDomDocumentBinaryReader::~xDomDocumentBinaryReader() = default;

tl::expected<xDomDocumentBinaryReader, std::string> xDomDocumentBinaryReader::New(const std::filesystem::path& path,
                                                                                  bool compressed) {
    xDomDocumentBinaryReader reader;
    auto file = Read(path);
    if (!file) return tl::unexpected(file.error());
    reader.m_file = std::move(*file);
    // The view is taken only once the file has its place in the reader; the view of m_data below
    // keeps to the same order.
    reader.m_bytes = reader.m_file.View();
    if (!compressed) return reader;
    auto data = Decompress(reader.m_bytes);
    if (!data) return tl::unexpected(data.error());
    reader.m_data = std::move(*data);
    reader.m_bytes = {reader.m_data.data(), reader.m_data.size()};
    return reader;
}

// Offsets count uncompressed bytes, as AddArray returned them. With records of 3 and 5 bytes the
// file has 24 bytes and the second starts at 11: 13 bytes are left, the length reads 5, and the
// last 5 bytes are returned.
std::optional<std::vector<char>> xDomDocumentBinaryReader::GetArray(long long offset) const {
    std::int64_t length = 0;
    if (offset < 0 || static_cast<std::size_t>(offset) > m_bytes.size()) return std::nullopt;
    const std::string_view rest = m_bytes.substr(static_cast<std::size_t>(offset));
    if (rest.size() < sizeof length) return std::nullopt;
    std::memcpy(&length, rest.data(), sizeof length);
    // The size check above keeps this subtraction from wrapping.
    if (length < 0 || static_cast<std::size_t>(length) > rest.size() - sizeof length) return std::nullopt;
    const char* start = rest.data() + sizeof length;
    return std::vector<char>(start, start + length);
}

tl::expected<std::vector<char>, std::string> xDomDocumentBinaryReader::ReadFile(const std::filesystem::path& path,
                                                                                bool decompress) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) return tl::unexpected("file does not exist: " + path.string());
    const auto file = Read(path);
    if (!file) return tl::unexpected(file.error());
    const std::string_view bytes = file->View();
    if (decompress) return Decompress(bytes);
    return std::vector<char>(bytes.begin(), bytes.end());
}
