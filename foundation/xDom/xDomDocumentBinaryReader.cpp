#include "foundation/xDom/xDomDocumentBinaryReader.h"

#include <QFile>
#include <cstdint>
#include <cstring>

#include "foundation/archive/xCompressionLibrary.h"

namespace {

/// The mapping lives as long as `file`.
tl::expected<std::string_view, std::string> Map(QFile& file) {
    const qint64 size = file.size();
    const uchar* bytes = file.map(0, size);
    if (!bytes) return tl::unexpected("binary reader mmap error " + file.errorString().toStdString());
    return std::string_view(reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(size));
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
    reader.m_file = std::make_unique<QFile>(QString::fromStdString(path.string()));
    if (!reader.m_file->open(QIODevice::ReadOnly)) return tl::unexpected("error reading binary file: " + path.string());
    const auto mapped = Map(*reader.m_file);
    if (!mapped) return tl::unexpected(mapped.error());
    reader.m_bytes = *mapped;
    if (!compressed) return reader;
    auto data = Decompress(*mapped);
    if (!data) return tl::unexpected(data.error());
    reader.m_data = std::move(*data);
    reader.m_bytes = {reader.m_data.data(), reader.m_data.size()};
    return reader;
}

std::optional<std::vector<char>> xDomDocumentBinaryReader::GetArray(long long offset) const {
    std::int64_t length = 0;
    if (offset < 0 || static_cast<std::size_t>(offset) > m_bytes.size()) return std::nullopt;
    const std::string_view rest = m_bytes.substr(static_cast<std::size_t>(offset));
    if (rest.size() < sizeof length) return std::nullopt;
    std::memcpy(&length, rest.data(), sizeof length);
    if (length < 0 || static_cast<std::size_t>(length) > rest.size() - sizeof length) return std::nullopt;
    const char* start = rest.data() + sizeof length;
    return std::vector<char>(start, start + length);
}

tl::expected<std::vector<char>, std::string> xDomDocumentBinaryReader::ReadFile(const std::filesystem::path& path,
                                                                                bool decompress) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) return tl::unexpected("file does not exist: " + path.string());
    QFile file(QString::fromStdString(path.string()));
    if (!file.open(QIODevice::ReadOnly)) return tl::unexpected("error reading binary file: " + path.string());
    const auto mapped = Map(file);
    if (!mapped) return tl::unexpected(mapped.error());
    if (decompress) return Decompress(*mapped);
    return std::vector<char>(mapped->begin(), mapped->end());
}
