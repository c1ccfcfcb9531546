/*
 * Packs blocks of bytes into one container and unpacks it into a single buffer. Writing joins the
 * blocks, splits the result into chunks and compresses those, so the borders of the original
 * blocks aren't kept. The container holds the magic number, the number of chunks, the compressed
 * sizes, the original sizes and then the frames, with each number as 8 bytes in the machine's own
 * order. Reading walks through the same layout and checks the sizes before it takes memory for the
 * content.
 */
#include "VexelCAD/io/blocks/CompressedBlocks.h"

#include <QDataStream>

#include "VexelCAD/io/blocks/cursor.h"
#include "foundation/archive/xCompressionLibrary.h"
#include "foundation/files/xFileUtilsCommon.h"

using xCompressionLibrary::Bytes;
using xCompressionLibrary::WritableBytes;

namespace {

constexpr std::uint64_t kMagic = 0x01B69B4BACD05F15;
constexpr int kChunks = 10;

ml::buffer<char> Join(std::vector<ml::buffer<char>>& blocks, bool clearSources) {
    // Each block's place, with the total at the end: sizes 3, 5 and 2 give 0, 3, 8 and 10. The
    // tasks below write to separate ranges and so need no lock.
    std::vector<std::size_t> starts{0};
    for (const auto& block : blocks) starts.push_back(starts.back() + block.size());
    ml::buffer<char> joined(starts.back());
    ml::alg::parallel_for(
        static_cast<long>(blocks.size()),
        [&](long i) {
            std::copy(blocks[i].begin(), blocks[i].end(), joined.begin() + static_cast<long>(starts[i]));
            if (clearSources) blocks[i] = {};
        },
        1);
    return joined;
}

}  // namespace

bool xFileUtils::WriteCompressed(QDataStream& stream, std::vector<ml::buffer<char>>& blocks, bool clearSources) {
    const ml::buffer<char> joined = Join(blocks, clearSources);
    const std::vector<Bytes> chunks = xCompressionLibrary::SplitDataIntoChunks(std::as_bytes(std::span(joined)),
                                                                               xCompressionLibrary::NumChunks{kChunks});
    const auto& settings = xCompressionLibrary::DefaultConfiguration;
    const auto frames = xCompressionLibrary::Compress(chunks, settings.level, settings.threads);

    // The count written is kChunks, so the split has to yield exactly that many; the header is
    // then 22 numbers or 176 bytes.
    std::vector<std::uint64_t> header{kMagic, kChunks};
    for (const auto& frame : frames) header.push_back(frame.size());
    for (const Bytes chunk : chunks) header.push_back(chunk.size());
    return xFileUtilsCommon::WriteRawData(stream, std::as_bytes(std::span(header))) &&
           std::all_of(frames.begin(), frames.end(),
                       [&](const Bytes frame) { return xFileUtilsCommon::WriteRawData(stream, frame); });
}

bool xFileUtils::ReadCompressed(std::span<const char> input, ml::buffer<char>& output) {
    ReadCursor in(input);
    const auto magic = in.Get<std::uint64_t>();
    // Each chunk needs two sizes, 16 bytes. A count that the rest of the input can't hold fails
    // here, before the vectors are sized by it.
    const long long count = in.Count<std::uint64_t>(2 * sizeof(std::uint64_t));
    if (!in.Good() || magic != kMagic) return false;
    std::vector<std::uint64_t> packed(static_cast<std::size_t>(count)), sizes(packed.size());
    for (auto& size : packed) size = in.Get<std::uint64_t>();
    for (auto& size : sizes) size = in.Get<std::uint64_t>();

    std::vector<Bytes> frames;
    std::size_t total = 0;
    for (std::size_t i = 0; i < packed.size(); ++i) {
        // A size of 2^63 or more turns negative in the cast, and Take refuses it.
        const auto frame = in.Take(static_cast<long long>(packed[i]), 1);
        if (!in.Good()) return false;
        frames.push_back(std::as_bytes(frame));
        // Throws for a frame that can't hold as much as it says, before memory is taken.
        if (xCompressionLibrary::InitialSize(frames.back()) != sizes[i]) return false;
        total += sizes[i];
    }
    // Sized before the views are made, as a later resize could move the memory under them.
    output.resize(total);
    std::vector<WritableBytes> places;
    std::size_t start = 0;
    for (const std::uint64_t size : sizes) {
        places.push_back(std::as_writable_bytes(std::span(output)).subspan(start, size));
        start += size;
    }
    if (!frames.empty())
        xCompressionLibrary::Decompress(frames, places, xCompressionLibrary::DefaultConfiguration.threads);
    return true;
}
