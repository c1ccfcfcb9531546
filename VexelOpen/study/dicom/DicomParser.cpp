/*
 * Walks the elements of a DICOM stream once and stores short values and the place of the pixels in
 * a DicomElements. ReadMeta must come first for a file with a meta part, as it leaves the position
 * at the dataset; ReadDataset then guesses the encoding and loops until the pixels or the end.
 * Open sequences and items are kept in m_levels, whose innermost entry decides how the next
 * element is read and whether it is kept. All bytes come through Look, which holds a window of the
 * device.
 */
#include "VexelOpen/study/dicom/DicomParser.h"

#include <QIODevice>
#include <algorithm>
#include <string_view>

namespace {

constexpr std::uint32_t undefinedLength = 0xFFFFFFFF;
// The end of a level whose length isn't known and that has none around it; only a delimiter closes
// it.
constexpr std::int64_t open = std::numeric_limits<std::int64_t>::max();
constexpr DicomTag item = 0xFFFEE000, itemEnd = 0xFFFEE00D, sequenceEnd = 0xFFFEE0DD;
constexpr DicomTag sharedFrames = 0x52009229, perFrame = 0x52009230, pixelData = 0x7FE00010;

bool IsVr(const std::uint8_t* bytes) {
    return bytes[0] >= 'A' && bytes[0] <= 'Z' && bytes[1] >= 'A' && bytes[1] <= 'Z';
}

/// Types whose length takes four bytes.
bool IsLong(std::string_view vr) {
    static constexpr std::string_view types[] = {"OB", "OW", "OF", "OD", "OL", "OV", "SQ",
                                                 "UC", "UR", "UT", "UN", "SV", "UV"};
    return std::find(std::begin(types), std::end(types), vr) != std::end(types);
}

}  // namespace

DicomParser::DicomParser(DicomElements& out, QIODevice& device) : m_out(out), m_device(device), m_size(device.size()) {}

// The pointer leads into m_window and is valid only until the next call, which may refill the
// window. At least 8192 bytes are fetched at once, so that short headers don't each cost a read.
const std::uint8_t* DicomParser::Look(std::int64_t position, int count) {
    // Subtracting instead of adding keeps a huge position from overflowing.
    if (position < 0 || count > m_size - position) return nullptr;
    if (position < m_windowStart || position + count > m_windowStart + m_window.size()) {
        if (!m_device.seek(position)) return nullptr;
        m_window = m_device.read(std::max(count, 8192));
        m_windowStart = position;
        if (m_window.size() < count) return nullptr;
    }
    return reinterpret_cast<const std::uint8_t*>(m_window.constData()) + (position - m_windowStart);
}

std::uint32_t DicomParser::Number(const std::uint8_t* bytes, int count) const {
    std::uint32_t number = 0;
    // For the bytes 12 34 in a big-endian file, i = 0 takes 34 and i = 1 puts 12 above it: 0x1234.
    for (int i = 0; i < count; ++i) number |= std::uint32_t{bytes[m_out.m_bigEndian ? count - 1 - i : i]} << (8 * i);
    return number;
}

// Doesn't move m_position; the caller steps over the header and value. False means that the stream
// ends within the header.
bool DicomParser::ReadElement(Element& element, bool implicitVr) {
    const std::uint8_t* head = Look(m_position, 8);
    if (!head) return false;
    element = {};
    element.tag = Number(head, 2) << 16 | Number(head + 2, 2);
    // Delimiters never carry a type. An element without a readable type is taken as implicit too,
    // with its length in four bytes right behind the tag.
    if (element.tag >> 16 == 0xFFFE || implicitVr || !IsVr(head + 4)) {
        element.length = Number(head + 4, 4);
        element.isUnknown = true;
        return true;
    }
    const std::string_view vr(reinterpret_cast<const char*>(head) + 4, 2);
    if (!IsLong(vr)) {
        element.length = Number(head + 6, 2);
        return true;
    }
    // `vr` points into the window, so it has to be compared before the next Look.
    element.isWords = vr == "OW";
    element.isSequence = vr == "SQ";
    element.isUnknown = vr == "UN";
    const std::uint8_t* length = Look(m_position + 8, 4);
    if (!length) return false;
    element.length = Number(length, 4);
    // Tag 4, type 2, unused 2 and length 4 bytes.
    element.headerSize = 12;
    return true;
}

Status DicomParser::ReadMeta() {
    const std::uint8_t* magic = Look(128, 4);
    m_isMarked = magic && std::string_view(reinterpret_cast<const char*>(magic), 4) == "DICM";
    // Without the mark behind the 128-byte preamble, elements are expected from the very start.
    m_position = m_isMarked ? 132 : 0;
    Element element;
    // The first element outside group 2 ends the loop, and m_position stays on it.
    while (ReadElement(element, false) && element.tag >> 16 == 2) {
        if (element.length > m_size - m_position - element.headerSize)
            return Fail(Failure::Kind::BadFile, "The file is damaged: its header ends too early.");
        // Zero padding is removed so that the syntax can be compared as a whole.
        if (element.tag == 0x00020010 && element.length <= 64)
            if (const std::uint8_t* value = Look(m_position + element.headerSize, static_cast<int>(element.length)))
                m_out.m_syntax = QByteArray(reinterpret_cast<const char*>(value), static_cast<int>(element.length))
                                     .replace('\0', "")
                                     .trimmed();
        m_position += element.headerSize + element.length;
    }
    return {};
}

/// Headers don't always tell the truth about what follows them, so the first element decides.
void DicomParser::GuessEncoding() {
    const std::uint8_t* head = Look(m_position, 8);
    if (!head) return;
    // Datasets begin with a low group: 0x0008 is written 08 00 in little-endian and 00 08 in
    // big-endian order. Set only now, because the meta part before it is read as little-endian.
    m_out.m_bigEndian = head[0] == 0 && head[1] != 0;
    m_implicitVr = !IsVr(head + 4);
}

Status DicomParser::ReadDataset() {
    GuessEncoding();
    Element element;
    // Only a trial: the position doesn't move, so the loop reads this element again. A file with
    // the mark is accepted even if the trial fails.
    const bool isPlausible = ReadElement(element, m_implicitVr) && element.tag >> 16 <= 0x0040 && element.tag != 0;
    if (!isPlausible && !m_isMarked) return Fail(Failure::Kind::BadFile, "This isn't a DICOM file.");
    for (;;) {
        CloseLevels();
        const bool implicitVr = m_levels.empty() ? m_implicitVr : m_levels.back().implicitVr;
        // Running out of elements is no error; a file without pixels ends here.
        if (!ReadElement(element, implicitVr)) return {};
        if (element.tag >> 16 == 0xFFFE) {
            // Pixels inside a sequence, such as those of a small preview, don't count. Nothing
            // behind the real ones is read.
            ReadDelimiter(element);
        } else if (element.tag == pixelData && m_levels.empty()) {
            ReadPixels(element);
            return {};
        } else if (element.length == undefinedLength || (element.isSequence && InFrames()) ||
                   element.tag == sharedFrames || element.tag == perFrame ||
                   (element.isUnknown && InFrames() && HoldsItem(element))) {
            EnterSequence(element);
        } else {
            Keep(element);
            // Without the wider type the sum could wrap at 32 bits and send the position
            // backwards.
            m_position += element.headerSize + std::int64_t{element.length};
        }
        // Bounds the nesting and the memory, at 64 MiB of kept values.
        if (m_levels.size() > 64 || m_kept > 64 << 20)
            return Fail(Failure::Kind::BadFile, "The file is damaged: its header has no end.");
    }
}

void DicomParser::CloseLevels() {
    while (!m_levels.empty() && m_levels.back().end <= m_position) {
        // An element that claims more than its level holds is cut off: if the level ends at 100
        // and the element at 140, reading goes on at 100.
        m_position = m_levels.back().end;
        m_levels.pop_back();
    }
}

/// Without types a sequence shows only by what it holds.
bool DicomParser::HoldsItem(const Element& element) {
    const std::uint8_t* value = element.length >= 8 ? Look(m_position + element.headerSize, 4) : nullptr;
    return value && (Number(value, 2) << 16 | Number(value + 2, 2)) == item;
}

/// Where a level ends. It can't reach beyond the one around it; so no byte is read as a header twice.
std::int64_t DicomParser::End(std::int64_t start, std::uint32_t length) const {
    const std::int64_t outer = m_levels.empty() ? open : m_levels.back().end;
    // With an outer end at 500, a start at 300 and a length of 400, the level ends at 500 and not
    // at 700.
    return length == undefinedLength ? outer : std::min(outer, start + length);
}

bool DicomParser::InFrames() const {
    return !m_levels.empty() && m_levels.back().keep;
}

void DicomParser::ReadDelimiter(const Element& element) {
    const std::int64_t value = m_position + 8;
    m_position = value;
    if (element.tag == item && !m_levels.empty() && !m_levels.back().isItem) {
        // An item inherits the sequence, encoding and keep flag of the level that it sits in.
        Level level = m_levels.back();
        level.isItem = true;
        level.end = End(value, element.length);
        // Checked before the push, so only items directly in the outermost sequence count as
        // frames. m_frame starts at -1, which makes the first one 0.
        if (m_levels.size() == 1 && level.sequence == perFrame) ++m_frame;
        m_levels.push_back(level);
    } else if (element.tag == itemEnd || element.tag == sequenceEnd) {
        // A missing end of an item is forgiven when its sequence ends.
        while (!m_levels.empty()) {
            // An end of a sequence closes an open item and then the sequence itself. An end of an
            // item with no item on top changes nothing.
            const bool ends = m_levels.back().isItem == (element.tag == itemEnd);
            if (!ends && element.tag == itemEnd) break;
            m_levels.pop_back();
            if (ends) break;
        }
    }
}

void DicomParser::EnterSequence(const Element& element) {
    const bool inherited = m_levels.empty() ? m_implicitVr : m_levels.back().implicitVr;
    Level level{};
    // The outermost tag is passed down, so deeper levels still know whether they belong to the
    // frames.
    level.sequence = m_levels.empty() ? element.tag : m_levels.front().sequence;
    level.keep = level.sequence == sharedFrames || level.sequence == perFrame;
    // Once a level has no types, everything within it is read without them.
    level.implicitVr = inherited || element.isUnknown;
    m_position += element.headerSize;
    level.end = End(m_position, element.length);
    m_levels.push_back(level);
}

void DicomParser::Keep(const Element& element) {
    constexpr std::uint32_t longest = 1 << 17;  // a table of 65,536 colours
    const bool ofFile = m_levels.empty();
    if ((!ofFile && !InFrames()) || element.length > longest) return;
    const std::uint8_t* bytes = Look(m_position + element.headerSize, static_cast<int>(element.length));
    if (!bytes) return;
    auto& values = ofFile ? m_out.m_values : m_levels.front().sequence == perFrame ? m_out.m_frames : m_out.m_shared;
    values.push_back({element.tag, m_frame, {reinterpret_cast<const char*>(bytes), static_cast<int>(element.length)}});
    // The extra 64 make even empty values count towards the limit.
    m_kept += element.length + 64;
}

void DicomParser::ReadPixels(const Element& element) {
    DicomElements::Pixels& pixels = m_out.m_pixels;
    pixels.present = true;
    m_position += element.headerSize;
    if (element.length != undefinedLength) {
        pixels.isWords = element.isWords;
        pixels.offset = m_position;
        // A file that was cut short yields the length that is really there.
        pixels.length = std::min<std::int64_t>(element.length, m_size - m_position);
        return;
    }
    pixels.encapsulated = true;
    constexpr std::size_t mostParts = 1 << 20;
    bool first = true;
    Element part;
    while (pixels.fragments.size() < mostParts && ReadElement(part, true) && part.tag == item) {
        const std::int64_t start = m_position + 8;
        const std::int64_t length = std::min<std::int64_t>(part.length, m_size - start);
        // The first item is the table of offsets, even when it is empty, and never becomes a
        // fragment.
        if (first) {
            for (std::int64_t i = 0; i + 4 <= length && pixels.table.size() < mostParts; i += 4)
                if (const std::uint8_t* bytes = Look(start + i, 4)) pixels.table.push_back(Number(bytes, 4));
        } else {
            pixels.fragments.push_back({start, length});
        }
        first = false;
        m_position = start + length;
    }
}
