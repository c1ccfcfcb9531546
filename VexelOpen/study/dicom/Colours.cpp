/*
 * Turns a decoded frame into red, green and blue bytes within the caller's buffer. ToRgb picks the
 * way by the format: one sample per pixel goes through the file's palette, YBR with halved colours
 * is expanded pair by pair, and the rest is put into triples and then, if it is YBR, converted in
 * place. The last way needs pixels * 3 bytes to be there already.
 */
#include "VexelOpen/study/dicom/Colours.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VexelOpen/study/dicom/DicomElements.h"
#include "VexelOpen/study/dicom/PixelFormat.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

std::uint8_t Clamp(double value) {
    return static_cast<std::uint8_t>(std::clamp(std::lround(value), 0L, 255L));
}

std::array<std::uint8_t, 3> FromYbr(std::uint8_t y, std::uint8_t b, std::uint8_t r) {
    return {Clamp(y + 1.402 * (r - 128)), Clamp(y - 0.344136 * (b - 128) - 0.714136 * (r - 128)),
            Clamp(y + 1.772 * (b - 128))};
}

/// Pairs of pixels that share their colour: Y Y B R.
Bytes FromHalfColours(const Bytes& in) {
    Bytes out;
    out.reserve(in.size() * 3 / 2);
    for (std::size_t i = 0; i + 3 < in.size(); i += 4)
        for (const std::uint8_t y : {in[i], in[i + 1]})
            for (const std::uint8_t part : FromYbr(y, in[i + 2], in[i + 3])) out.push_back(part);
    return out;
}

Result<Bytes> FromPalette(const DicomElements& elements, const PixelFormat& format, const Bytes& in) {
    const auto entries = elements.word(0x00281101);
    std::array<QByteArray, 3> tables;
    for (int i = 0; i < 3; ++i)
        tables[static_cast<std::size_t>(i)] = elements.bytes(0x00281201u + static_cast<DicomTag>(i));
    // The count has 16 bits, so 65536 entries are written as 0. A missing count becomes 0 here and
    // fails in the loop below.
    const int count = !entries ? 0 : *entries == 0 ? 65536 : *entries;
    // The first table decides the width for all three: with 256 entries, 512 bytes mean two bytes
    // per entry.
    const bool wide = tables[0].size() >= 2 * count;
    for (const QByteArray& table : tables)
        if (count == 0 || table.size() < (wide ? 2 : 1) * count)
            return Fail(Failure::Kind::BadFile, "The file is damaged: its colours are missing.");
    const auto pixels = static_cast<std::size_t>(format.Pixels());
    const std::size_t step = static_cast<std::size_t>(format.allocated / 8);
    // Of a wide entry only the high byte is used: entry 5 takes byte 11 in a little-endian file,
    // byte 10 in a big-endian one.
    const int high = elements.bigEndian() ? 0 : 1;
    Bytes out(pixels * 3);
    for (std::size_t i = 0; i < pixels; ++i) {
        const int sample = step == 1 ? in[i] : in[2 * i] | in[2 * i + 1] << 8;
        // Samples beyond the table take its last entry.
        const int entry = std::min(sample, count - 1);
        for (std::size_t part = 0; part < 3; ++part)
            out[3 * i + part] = static_cast<std::uint8_t>(tables[part].at(wide ? 2 * entry + high : entry));
    }
    return out;
}

}  // namespace

Status ToRgb(const DicomElements& elements, const PixelFormat& format, Bytes& bytes) {
    if (format.samples == 1) {
        Result<Bytes> colours = FromPalette(elements, format, bytes);
        if (!colours) return tl::unexpected(colours.error());
        bytes = std::move(*colours);
        return {};
    }
    const auto pixels = static_cast<std::size_t>(format.Pixels());
    // A buffer that already holds three bytes per pixel goes on to the YBR step below instead.
    if (format.colours == "YBR_FULL_422" && bytes.size() < pixels * 3) {
        bytes = FromHalfColours(bytes);
        bytes.resize(pixels * 3);
        return {};
    }
    // Must come before the YBR step, which expects a pixel's parts side by side. With 4 pixels,
    // part 1 of pixel 2 moves from byte 6 to byte 7.
    if (format.planar) {
        Bytes mixed(pixels * 3);
        for (std::size_t i = 0; i < pixels; ++i)
            for (std::size_t part = 0; part < 3; ++part) mixed[3 * i + part] = bytes[part * pixels + i];
        bytes = std::move(mixed);
    }
    if (format.colours.startsWith("YBR_FULL"))
        for (std::size_t i = 0; i < pixels; ++i) {
            const auto rgb = FromYbr(bytes[3 * i], bytes[3 * i + 1], bytes[3 * i + 2]);
            std::copy(rgb.begin(), rgb.end(), bytes.begin() + static_cast<std::ptrdiff_t>(3 * i));
        }
    return {};
}
