/*
 * Finds where each record of an element begins, so that records can be read in any order and by
 * many threads. Text has one record a line. Binary records are either equally long, where a start
 * and a stride suffice, or are walked through once to note every start. Elements must be asked for
 * in the header's order, as each call moves on from the last.
 */
#include "VexelCAD/io/meshes/plyRecords.h"

#include <atomic>

#include "VexelCAD/io/meshes/lines.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xFileUtils::ply {

Records::Records(const Header& header, std::string_view file)
    : m_format(header.format), m_at(file.data() + header.size), m_end(file.data() + file.size()) {
    if (m_format == Format::Ascii) m_lines = FindLines(file.substr(header.size));
}

bool Records::Next(const Element& element) {
    m_count = element.count;
    // Empty starts tell At to use the stride.
    m_starts.clear();
    if (m_format == Format::Ascii) return NextLines(element);
    m_first = m_at;
    if (m_count == 0 || element.properties.empty()) return true;
    Values first(m_format, m_at, m_end);
    // Reading the first record measures it: a one-byte count and three ints make 13 bytes.
    first.Each(element, [](int, double, long long) {});
    m_stride = static_cast<std::size_t>(first.At() - m_at);
    const auto left = static_cast<std::size_t>(m_end - m_at);
    if (!first.Good()) return false;
    // Dividing avoids an overflow by a huge count, and must come before AreUniform, which reads
    // that far.
    if (m_stride > 0 && m_count <= left / m_stride && AreUniform(element, m_stride)) {
        m_at += m_count * m_stride;
        return true;
    }
    // A list may be empty, so only its count is sure. This bounds the memory for the starts by the
    // file's size.
    std::size_t least = 0;
    for (const Property& property : element.properties)
        least += static_cast<std::size_t>(WidthOf(property.count == Type::None ? property.type : property.count));
    if (m_count > left / least) return false;
    m_starts.resize(m_count);
    for (std::size_t i = 0; i < m_count; ++i) {
        m_starts[i] = m_at;
        Values record(m_format, m_at, m_end);
        record.Each(element, [](int, double, long long) {});
        if (!record.Good()) return false;
        m_at = record.At();
    }
    return true;
}

bool Records::NextLines(const Element& element) {
    if (m_count > m_lines.size() - m_line) return false;
    const auto begin = m_lines.begin() + static_cast<long>(m_line);
    m_starts.assign(begin, begin + static_cast<long>(m_count));
    m_line += m_count;
    return !element.properties.empty() || m_count == 0;
}

bool Records::AreUniform(const Element& element, std::size_t length) const {
    const bool hasLists = std::any_of(element.properties.begin(), element.properties.end(),
                                      [](const Property& property) { return property.count != Type::None; });
    // Without lists every record has the same length, so nothing needs reading.
    std::atomic<bool> uniform{true};
    if (hasLists)
        ml::alg::parallel_for(static_cast<long>(m_count), [&](long i) {
            const char* const start = m_at + static_cast<std::size_t>(i) * length;
            Values record(m_format, start, start + length);
            record.Each(element, [](int, double, long long) {});
            // If each record fills exactly its assumed place, all assumed starts are right.
            if (!record.Good() || record.At() != start + length) uniform = false;
        });
    return uniform;
}

}  // namespace xFileUtils::ply
