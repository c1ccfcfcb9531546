/*
 * Fetches one frame of pixel data at a time and hands it back as plain samples. Read takes one of
 * two paths: compressed frames are gathered by Packed and go through Unpack, others are read by
 * ReadPlain straight into the caller's buffer. Both paths share one device and seek before they
 * read, so frames can be asked for in any order, but not by two threads at once. Colour frames
 * pass through ToRgb at the end.
 */
#include "VexelOpen/study/dicom/FrameReader.h"

#include <QIODevice>

#include "VexelOpen/study/dicom/Colours.h"
#include "VexelOpen/study/dicom/DicomElements.h"
#include "VexelOpen/study/dicom/Unpack.h"

namespace {

// A short read counts as a failure, so no caller goes on with a half-filled buffer.
bool ReadAt(QIODevice& device, std::int64_t offset, std::uint8_t* bytes, std::int64_t count) {
    return device.seek(offset) && device.read(reinterpret_cast<char*>(bytes), count) == count;
}

auto Unreadable() {
    return Fail(Failure::Kind::Io, "The file can't be read to its end.");
}

}  // namespace

FrameReader::FrameReader(const DicomElements& elements, const PixelFormat& format)
    : m_elements(elements), m_format(format), m_device(elements.Open()) {}
FrameReader::~FrameReader() = default;

Status FrameReader::Read(int frame, std::vector<std::uint8_t>& bytes) {
    if (!m_device) return Unreadable();
    if (frame < 0 || frame >= m_format.frames) return Fail(Failure::Kind::Internal, "The file has no such frame.");
    // A copy for this frame alone: Unpack changes the layout and colours it is given, and m_format
    // must still describe the file for the next frame.
    PixelFormat format = m_format;
    if (m_elements.pixels().encapsulated) {
        Result<std::vector<std::uint8_t>> packed = Packed(frame);
        if (!packed) return tl::unexpected(packed.error());
        if (Status unpacked = Unpack(*packed, m_elements.transferSyntax(), format, bytes); !unpacked) return unpacked;
    } else if (Status read = ReadPlain(frame, bytes); !read) {
        return read;
    }
    if (!format.IsGrey()) return ToRgb(m_elements, format, bytes);
    return {};
}

Status FrameReader::ReadPlain(int frame, std::vector<std::uint8_t>& bytes) {
    // YBR_FULL_422 shares its colour samples between neighbouring pixels, so a pixel takes 2 bytes
    // instead of 3: 512 x 512 pixels give 524288 bytes, not 786432.
    const std::int64_t size = m_format.colours == "YBR_FULL_422" ? m_format.Pixels() * 2 : m_format.FrameBytes();
    bytes.resize(static_cast<std::size_t>(size));
    if (!ReadAt(*m_device, m_elements.pixels().offset + frame * size, bytes.data(), size)) return Unreadable();
    // 8-bit samples need the swap too if they were written as words. An odd last byte stays where
    // it is.
    if (m_elements.bigEndian() && (m_format.allocated == 16 || m_elements.pixels().isWords))
        for (std::size_t i = 0; i + 1 < bytes.size(); i += 2) std::swap(bytes[i], bytes[i + 1]);
    return {};
}

/// The fragments of one frame, joined.
Result<std::vector<std::uint8_t>> FrameReader::Packed(int frame) {
    const DicomElements::Pixels& pixels = m_elements.pixels();
    const auto& parts = pixels.fragments;
    const auto frames = static_cast<std::size_t>(m_format.frames);
    std::size_t first = 0, last = parts.size();
    // With one fragment for each frame the offset table isn't needed. A file with a single frame
    // skips both branches and joins all its fragments.
    if (frames > 1 && parts.size() == frames) {
        first = static_cast<std::size_t>(frame);
        last = first + 1;
    } else if (frames > 1) {
        if (pixels.table.size() != frames)
            return Fail(Failure::Kind::BadFile, "The file is damaged: frames are missing.");
        // Table entries count from the first fragment. With entries 0, 5000 and 9000, frame 1
        // takes the fragments that start at 5000 or later but before 9000; the last frame has no
        // upper end.
        const std::int64_t begin = parts[0].offset + pixels.table[static_cast<std::size_t>(frame)];
        const std::int64_t end = static_cast<std::size_t>(frame) + 1 < frames
                                     ? parts[0].offset + pixels.table[static_cast<std::size_t>(frame) + 1]
                                     : std::numeric_limits<std::int64_t>::max();
        while (first < parts.size() && parts[first].offset < begin) ++first;
        last = first;
        while (last < parts.size() && parts[last].offset < end) ++last;
    }
    std::vector<std::uint8_t> bytes;
    for (std::size_t i = first; i < last; ++i) {
        const std::size_t old = bytes.size();
        bytes.resize(old + static_cast<std::size_t>(parts[i].length));
        if (!ReadAt(*m_device, parts[i].offset, bytes.data() + old, parts[i].length)) return Unreadable();
    }
    // No fragments, or only empty ones, end here and not in a decoder.
    if (bytes.empty()) return Fail(Failure::Kind::BadFile, "The file is damaged: frames are missing.");
    return bytes;
}
