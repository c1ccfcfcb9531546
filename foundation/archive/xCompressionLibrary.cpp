/*
 * Turns bytes into zstd frames and back. A call with bytes handles one frame through a context
 * that belongs to the calling thread; a call with a vector runs these single-frame calls in
 * parallel, one task for each chunk. Compression stores the content's size and checksum in the
 * frame, so decompression can size its output from the header with InitialSize and then insist on
 * exactly that many bytes. The splitters return views without copying, so their source has to
 * outlive the chunks.
 */
#include "foundation/archive/xCompressionLibrary.h"

#include <zstd.h>

#include <algorithm>
#include <cstring>
#include <thread>

#include "foundation/archive/ParallelFor.h"

namespace xCompressionLibrary {
namespace {

// zstd returns a size or an error code in the same integer, so a result has to pass through here
// before it serves as a length.
std::size_t Checked(std::size_t result) {
    if (ZSTD_isError(result)) throw CompressionException(ZSTD_getErrorName(result));
    return result;
}

void CheckThreads(int threads) {
    if (threads < 1) throw CompressionException("Invalid number of threads.");
}

// Documents compress thousands of small values, so each thread keeps its contexts.
ZSTD_CCtx* Compressor() {
    static thread_local const std::unique_ptr<ZSTD_CCtx, decltype(&ZSTD_freeCCtx)> context(ZSTD_createCCtx(),
                                                                                           &ZSTD_freeCCtx);
    if (!context) throw CompressionException("Failed to create ZSTD compression context.");
    // The context outlives the call, so without the reset the level, checksum flag and worker
    // count of the previous call would still apply.
    ZSTD_CCtx_reset(context.get(), ZSTD_reset_session_and_parameters);
    return context.get();
}

ZSTD_DCtx* Decompressor() {
    static thread_local const std::unique_ptr<ZSTD_DCtx, decltype(&ZSTD_freeDCtx)> context(ZSTD_createDCtx(),
                                                                                           &ZSTD_freeDCtx);
    if (!context) throw CompressionException("Failed to create ZSTD decompression context.");
    return context.get();
}

template <class Work>
void ForEachChunk(std::size_t count, int threads, const Work& work) {
    // Checked before the arena is made, because TBB takes -1 as its automatic thread count instead
    // of refusing it.
    CheckThreads(threads);
    tbb::task_arena arena(threads);
    // Returns after the last task; an exception thrown by a task reaches the caller here.
    arena.execute([&] { tbb::parallel_for(std::size_t{0}, count, work); });
}

}  // namespace

const Configuration DefaultConfiguration = [] {
    // An unknown hardware count is 0 and gives one thread, as do 1 to 3; 4 gives 2 and 8 gives 6.
    const int threads = static_cast<int>(std::thread::hardware_concurrency());
    return Configuration{3, threads >= 4 ? threads - 2 : 1};
}();

void Buffer::resize(std::size_t size) {
    if (size > m_capacity) {
        m_data = std::make_unique_for_overwrite<std::byte[]>(size);
        m_capacity = size;
    }
    m_size = size;
}

Buffer Compress(Bytes data, int level, int threads) {
    CheckThreads(threads);
    ZSTD_CCtx* context = Compressor();
    Checked(ZSTD_CCtx_setParameter(context, ZSTD_c_compressionLevel, level));
    Checked(ZSTD_CCtx_setParameter(context, ZSTD_c_checksumFlag, 1));
    // With one thread the worker count stays 0 and zstd compresses on the calling thread.
    if (threads > 1) Checked(ZSTD_CCtx_setParameter(context, ZSTD_c_nbWorkers, threads));
    // The bound is the worst case, so the frame fits at once; the resize below only lowers the
    // size and keeps the allocation.
    Buffer out(ZSTD_compressBound(data.size()));
    out.resize(Checked(ZSTD_compress2(context, out.data(), out.size(), data.data(), data.size())));
    return out;
}

std::vector<Buffer> Compress(const std::vector<Bytes>& chunks, int level, int threads) {
    std::vector<Buffer> out(chunks.size());
    // Each task writes only its own slot, which needs no lock and keeps the order of the chunks.
    // One thread for each frame leaves the parallelism to the arena.
    ForEachChunk(chunks.size(), threads, [&](std::size_t i) { out[i] = Compress(chunks[i], level, 1); });
    return out;
}

Buffer Decompress(Bytes data) {
    return Decompress(data, InitialSize(data));
}

Buffer Decompress(Bytes data, std::size_t originalSize) {
    Buffer out(originalSize);
    Decompress(data, WritableBytes(out));
    return out;
}

void Decompress(Bytes data, Buffer& out, std::size_t originalSize) {
    out.resize(originalSize);
    Decompress(data, WritableBytes(out));
}

void Decompress(Bytes data, WritableBytes out) {
    // Too small an output makes zstd fail, as does a wrong checksum; too large a one is caught by
    // the comparison below.
    const std::size_t size =
        Checked(ZSTD_decompressDCtx(Decompressor(), out.data(), out.size(), data.data(), data.size()));
    if (size != out.size()) throw CompressionException("Decompressed size does not match expected size!");
}

std::vector<Buffer> Decompress(const std::vector<Bytes>& chunks, int threads) {
    std::vector<std::size_t> sizes;
    // Every header is read before any output is allocated, so one bad chunk stops the call early.
    for (const Bytes chunk : chunks) sizes.push_back(InitialSize(chunk));
    return Decompress(chunks, sizes, threads);
}

std::vector<Buffer> Decompress(const std::vector<Bytes>& chunks, const std::vector<std::size_t>& originalSizes,
                               int threads) {
    if (chunks.size() != originalSizes.size())
        throw CompressionException("Data and original sizes must have the same size!");
    std::vector<Buffer> out;
    for (const std::size_t size : originalSizes) out.emplace_back(size);
    Decompress(chunks, std::vector<WritableBytes>(out.begin(), out.end()), threads);
    return out;
}

void Decompress(const std::vector<Bytes>& chunks, const std::vector<WritableBytes>& outs, int threads) {
    if (chunks.size() != outs.size()) throw CompressionException("Data and original sizes must have the same size!");
    // The tasks write at the same time, so the outputs must not overlap.
    ForEachChunk(chunks.size(), threads, [&](std::size_t i) { Decompress(chunks[i], outs[i]); });
}

std::size_t InitialSize(Bytes data) {
    // For 12 bytes of data the limit is 3 whole blocks: a stated size of 524287 passes, 524288 is
    // refused.
    const unsigned long long size = ZSTD_getFrameContentSize(data.data(), data.size());
    if (size == ZSTD_CONTENTSIZE_UNKNOWN)
        throw CompressionException("Original size not embedded in the compressed data!");
    // The densest block takes four bytes for 128 KiB; a header that claims more would only cost memory.
    if (size == ZSTD_CONTENTSIZE_ERROR || size / ZSTD_BLOCKSIZE_MAX > data.size() / 4)
        throw CompressionException("Invalid compressed data!");
    return size;
}

std::vector<Bytes> SplitDataIntoChunks(Bytes data, ChunkSize size) {
    std::vector<Bytes> chunks;
    // 10 bytes in chunks of 4 give 4, 4 and 2; empty data give no chunk at all.
    for (std::size_t start = 0; start < data.size(); start += size.bytes)
        chunks.push_back(data.subspan(start, std::min<std::size_t>(size.bytes, data.size() - start)));
    return chunks;
}

std::vector<Bytes> SplitDataIntoChunks(Bytes data, NumChunks chunks) {
    const std::size_t count = static_cast<std::size_t>(chunks.count);
    std::vector<Bytes> out;
    std::size_t start = 0;
    for (std::size_t i = 0; i < count; ++i) {
        // The remainder goes to the first chunks: 10 bytes in 4 give 3, 3, 2, 2. With 2 bytes the
        // last two chunks are empty, so the count still holds.
        const std::size_t length = data.size() / count + (i < data.size() % count);
        out.push_back(data.subspan(start, length));
        start += length;
    }
    return out;
}

bool IsCompressed(Bytes data) {
    constexpr unsigned char kMark[] = {0x15, 0x5F, 0xD0, 0xAC, 0x4B, 0x9B, 0xB6, 0x01};
    // The size is tested first so that memcmp can't read past short data. Frames from Compress
    // begin with zstd's own magic number and give false.
    return data.size() >= sizeof kMark && std::memcmp(data.data(), kMark, sizeof kMark) == 0;
}

}  // namespace xCompressionLibrary

namespace xZstd {

using xCompressionLibrary::Bytes;

std::vector<char> ZstdCompress(const char* bytes, std::size_t count) {
    const xCompressionLibrary::Buffer frame =
        xCompressionLibrary::Compress(std::as_bytes(std::span(bytes, count)), 1, 1);
    const char* start = reinterpret_cast<const char*>(frame.data());
    return {start, start + frame.size()};
}

std::vector<char> ZstdCompress(const std::string& text) {
    return ZstdCompress(text.data(), text.size());
}

std::vector<char> ZstdDecompress(const char* bytes, std::size_t count) {
    const Bytes frame = std::as_bytes(std::span(bytes, count));
    // The exact size is needed up front, since Decompress refuses an output with room to spare.
    std::vector<char> out(xCompressionLibrary::InitialSize(frame));
    xCompressionLibrary::Decompress(frame, std::as_writable_bytes(std::span(out)));
    return out;
}

std::vector<char> ZstdDecompress(const std::string& text) {
    return ZstdDecompress(text.data(), text.size());
}

}  // namespace xZstd
