/*
 * Builds side files in memory and writes them so that a failure leaves the older file alone.
 * AddArray collects records and hands out their offsets, and WriteFile passes views of them to
 * WriteWhole, so they aren't joined in memory first. WriteSingleArray takes the same way with a
 * single part and no length. WriteWhole owns the file and turns exceptions of the compression into
 * texts.
 */
#include "foundation/xDom/xDomDocumentBinaryWriter.h"

#include <zstd.h>

#include <QSaveFile>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string_view>

#include "foundation/archive/xCompressionLibrary.h"

namespace {

// 16 MiB; only larger inputs get worker threads.
constexpr std::size_t kWorthThreads = std::size_t{16} << 20;

bool Write(QSaveFile& file, std::string_view bytes) {
    const auto size = static_cast<qint64>(bytes.size());
    return file.write(bytes.data(), size) == size;
}

/// Compresses straight into the file: a volume of gigabytes isn't held twice.
bool WriteFrame(QSaveFile& file, const std::vector<std::string_view>& parts, std::size_t size) {
    const std::unique_ptr<ZSTD_CCtx, decltype(&ZSTD_freeCCtx)> context(ZSTD_createCCtx(), &ZSTD_freeCCtx);
    if (!context) throw xCompressionLibrary::CompressionException("Failed to create ZSTD compression context.");
    ZSTD_CCtx_setParameter(context.get(), ZSTD_c_compressionLevel, 1);
    ZSTD_CCtx_setParameter(context.get(), ZSTD_c_checksumFlag, 1);
    if (size > kWorthThreads)
        ZSTD_CCtx_setParameter(context.get(), ZSTD_c_nbWorkers, xCompressionLibrary::DefaultConfiguration.threads);
    // The size must be the exact sum of the parts, or zstd reports an error when the frame ends.
    ZSTD_CCtx_setPledgedSrcSize(context.get(), size);
    // A small input gets a buffer of its worst compressed size instead of a full stream buffer.
    std::vector<char> buffer(std::min(ZSTD_compressBound(size), ZSTD_CStreamOutSize()));
    // One round more than there are parts: the last brings no input and only ends the frame.
    for (std::size_t i = 0; i <= parts.size(); ++i) {
        const bool last = i == parts.size();
        const std::string_view part = last ? std::string_view() : parts[i];
        ZSTD_inBuffer in{part.data(), part.size(), 0};
        std::size_t left = 0;
        do {
            ZSTD_outBuffer out{buffer.data(), buffer.size(), 0};
            // With ZSTD_e_continue the result is only a hint, so in.pos tells when a part is used
            // up. With ZSTD_e_end it is what still has to be flushed, and 0 means that the frame
            // is complete.
            left = ZSTD_compressStream2(context.get(), &out, &in, last ? ZSTD_e_end : ZSTD_e_continue);
            if (ZSTD_isError(left)) throw xCompressionLibrary::CompressionException(ZSTD_getErrorName(left));
            if (!Write(file, {buffer.data(), out.pos})) return false;
        } while (last ? left > 0 : in.pos < in.size);
    }
    return true;
}

tl::expected<void, std::string> WriteWhole(const std::filesystem::path& path,
                                           const std::vector<std::string_view>& parts, std::size_t size,
                                           bool compress) {
    QSaveFile file(QString::fromStdString(path.string()));
    if (!file.open(QIODevice::WriteOnly)) return tl::unexpected("error opening file for writing: " + path.string());
    try {
        bool written = true;
        if (compress)
            written = WriteFrame(file, parts, size);
        else
            for (const std::string_view part : parts) written = written && Write(file, part);
        // QSaveFile writes to a temporary file that commit renames over the target. Leaving
        // without a commit drops it.
        if (written && file.flush() && file.commit()) return {};
    } catch (const std::exception& error) {
        return tl::unexpected(std::string(error.what()));
    }
    return tl::unexpected("error writing file: " + path.string());
}

}  // namespace

// Copies the bytes, so the caller needn't keep them. Arrays of 3 and 5 bytes return 0 and 11 and
// leave m_size at 24, because each has 8 bytes of length before it.
long long xDomDocumentBinaryWriter::AddArray(const char* bytes, std::size_t count) {
    const auto length = static_cast<std::int64_t>(count);
    std::vector<char> record(sizeof length + count);
    std::memcpy(record.data(), &length, sizeof length);
    std::copy_n(bytes, count, record.data() + sizeof length);
    m_records.push_back(std::move(record));
    const long long offset = m_size;
    m_size += static_cast<long long>(sizeof length + count);
    return offset;
}

tl::expected<void, std::string> xDomDocumentBinaryWriter::WriteFile(const std::filesystem::path& file,
                                                                    bool compress) const {
    std::vector<std::string_view> parts;
    for (const std::vector<char>& record : m_records) parts.emplace_back(record.data(), record.size());
    return WriteWhole(file, parts, static_cast<std::size_t>(m_size), compress);
}

tl::expected<void, std::string> xDomDocumentBinaryWriter::WriteSingleArray(const char* bytes, std::size_t count,
                                                                           const std::filesystem::path& file,
                                                                           bool compress) {
    return WriteWhole(file, {std::string_view(bytes, count)}, count, compress);
}
