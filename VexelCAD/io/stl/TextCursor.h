#pragma once

#include <fast_float/fast_float.h>

#include <charconv>
#include <string_view>
#include <vector>

namespace xFileUtils {

/// Walks through a text, value by value within a line and line by line. A backslash joins a line with the next.
class TextCursor {
public:
    explicit TextCursor(std::string_view text) : TextCursor(text.data(), text.data() + text.size()) {}
    TextCursor(const char* at, const char* end) : m_at(at), m_end(end) {}

    bool AtEnd() const { return m_at == m_end; }
    const char* At() const { return m_at; }

    /// The next word of the line; empty at its end.
    std::string_view Word() {
        SkipBlanks();
        const char* const start = m_at;
        while (m_at != m_end && !IsBlank(*m_at) && *m_at != '\n') ++m_at;
        return {start, static_cast<std::size_t>(m_at - start)};
    }
    /// A number right here or behind blanks. What follows it isn't looked at.
    template <class T>
    bool Number(T& value) {
        SkipBlanks();
        if (m_at != m_end && *m_at == '+') ++m_at;
        const char* after = nullptr;
        if constexpr (std::is_floating_point_v<T>) {
            const auto read = fast_float::from_chars(m_at, m_end, value);
            if (read.ptr == m_at) return false;
            after = read.ptr;
        } else {
            const auto read = std::from_chars(m_at, m_end, value);
            if (read.ec != std::errc()) return false;
            after = read.ptr;
        }
        m_at = after;
        return true;
    }
    bool AtBlank() const { return m_at == m_end || IsBlank(*m_at) || *m_at == '\n'; }
    /// Takes this character if it comes next.
    bool Take(char c) {
        if (m_at == m_end || *m_at != c) return false;
        ++m_at;
        return true;
    }
    /// What is left of the line, without the blanks around it.
    std::string_view Rest() {
        SkipBlanks();
        const char* const start = m_at;
        SkipLine();
        const char* last = m_at;
        while (last != start && (IsBlank(last[-1]) || last[-1] == '\n')) --last;
        return {start, static_cast<std::size_t>(last - start)};
    }
    void SkipLine();
    bool AtLineEnd() {
        SkipBlanks();
        return m_at == m_end || *m_at == '\n';
    }

private:
    static bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\v' || c == '\f'; }
    void SkipBlanks() {
        while (m_at != m_end && (IsBlank(*m_at) || (*m_at == '\\' && SkipJoint()))) ++m_at;
    }
    bool SkipJoint();

    const char* m_at;
    const char* m_end;
};

/// Cuts a text at line ends into pieces for the task pool.
std::vector<std::string_view> CutText(std::string_view text);

}  // namespace xFileUtils
