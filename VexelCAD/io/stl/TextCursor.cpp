/*
 * Moves over line ends and cuts a text for parallel reading; both treat lines joined by a
 * backslash as one, so that a cut doesn't fall within them.
 */
#include "VexelCAD/io/stl/TextCursor.h"

namespace xFileUtils {

void TextCursor::SkipLine() {
    while (m_at != m_end) {
        const auto* const line =
            static_cast<const char*>(std::memchr(m_at, '\n', static_cast<std::size_t>(m_end - m_at)));
        if (!line) {
            m_at = m_end;
            return;
        }
        const char* last = line;
        if (last != m_at && last[-1] == '\r') --last;
        const bool joined = last != m_at && last[-1] == '\\';
        m_at = line + 1;
        if (!joined) return;
    }
}

// Expects the cursor on a backslash. It stops on the line feed, not behind it, as SkipBlanks takes
// one more step itself.
bool TextCursor::SkipJoint() {
    const char* next = m_at + 1;
    if (next != m_end && *next == '\r') ++next;
    if (next == m_end || *next != '\n') return false;
    m_at = next;
    return true;
}

std::vector<std::string_view> CutText(std::string_view text) {
    constexpr std::ptrdiff_t kPiece = 1 << 18;
    std::vector<std::string_view> pieces;
    const char* const end = text.data() + text.size();
    for (const char* at = text.data(); at != end;) {
        // From the line's start on, so that no joint is overlooked.
        const char* middle = at + std::min(kPiece, end - at);
        while (middle != at && middle[-1] != '\n') --middle;
        // A line longer than 262144 bytes leaves the middle at the start; skipping a line there
        // still moves on.
        TextCursor cursor(middle, end);
        cursor.SkipLine();
        pieces.emplace_back(at, static_cast<std::size_t>(cursor.At() - at));
        at = cursor.At();
    }
    return pieces;
}

}  // namespace xFileUtils
