/*
 * Unpacks one run-length coded frame. A 64-byte header gives the number of segments and where each
 * starts. Each segment is written to every n-th byte of the output, n being the number of
 * segments, so the samples come out pixel by pixel with their low byte first and need no second
 * pass.
 */
#include <algorithm>

#include "VexelOpen/study/dicom/PixelFormat.h"
#include "VexelOpen/study/dicom/Unpack.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

// Joins four bytes, the lowest first. The caller makes sure that all four exist.
std::size_t Number(const Bytes& bytes, std::size_t at) {
    return bytes[at] | std::size_t{bytes[at + 1]} << 8 | std::size_t{bytes[at + 2]} << 16 |
           std::size_t{bytes[at + 3]} << 24;
}

/// Writes every `step`-th byte of `out`; false when the segment holds too little.
bool UnpackSegment(const std::uint8_t* from, const std::uint8_t* end, std::uint8_t* out, std::size_t step,
                   std::size_t count) {
    while (count > 0 && from < end) {
        // From 0 up, code + 1 bytes follow to be copied; below 0, the next byte is repeated 1 -
        // code times. So 2 copies 3 bytes, and 254, read as -2, repeats one byte 3 times.
        const int code = static_cast<std::int8_t>(*from++);
        if (code == -128) continue;
        const bool isRun = code < 0;
        // Cut to what the output still needs, so a run that is too long can't write past it.
        const std::size_t length = std::min(count, static_cast<std::size_t>(isRun ? 1 - code : code + 1));
        if (static_cast<std::size_t>(end - from) < (isRun ? 1 : length)) return false;
        for (std::size_t i = 0; i < length; ++i, out += step) *out = from[isRun ? 0 : i];
        from += isRun ? 1 : length;
        count -= length;
    }
    return count == 0;
}

}  // namespace

/// Each byte of each sample has a segment of its own, the highest byte first.
Status UnpackRunLength(const Bytes& packed, PixelFormat& format, Bytes& out) {
    const auto damaged = Fail(Failure::Kind::BadFile, "The file is damaged: its image can't be unpacked.");
    constexpr std::size_t headerSize = 64;
    const auto depth = static_cast<std::size_t>(format.allocated / 8);
    const std::size_t segments = depth * static_cast<std::size_t>(format.samples);
    if (packed.size() < headerSize || Number(packed, 0) != segments) return damaged;
    out.resize(static_cast<std::size_t>(format.FrameBytes()));
    for (std::size_t i = 0; i < segments; ++i) {
        const std::size_t start = Number(packed, 4 + 4 * i);
        // A segment ends where the next one starts, the last one with the data.
        const std::size_t end = i + 1 < segments ? Number(packed, 8 + 4 * i) : packed.size();
        if (start < headerSize || start > end || end > packed.size()) return damaged;
        // For 16-bit grey, segment 0 goes to byte 1 of each sample and segment 1 to byte 0. For
        // 8-bit colours, segments 0, 1 and 2 start at offsets 0, 1 and 2.
        const std::size_t sample = i / depth, byte = depth - 1 - i % depth;
        if (!UnpackSegment(packed.data() + start, packed.data() + end, out.data() + sample * depth + byte, segments,
                           static_cast<std::size_t>(format.Pixels())))
            return damaged;
    }
    format.planar = false;
    return {};
}
