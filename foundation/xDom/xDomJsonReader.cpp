/*
 * Parses JSON text in one pass by recursive descent and builds the tree as it goes. Parse starts
 * at Value, which calls Object and Array for nesting; Object creates the children and gives each
 * string value to Data. Data decodes short values at once and queues the others with views into
 * the text, so the text must outlive the queue. A false result from a method ends the whole parse,
 * and m_damaged then tells a bad value from bad JSON.
 */
#include <simdjson.h>

#include <charconv>
#include <cstring>

#include "foundation/xDom/Base64.h"
#include "foundation/xDom/xDomJson.h"

namespace xDomSerialization {
namespace {

/// Shorter values cost less to decode than to hand to another thread.
constexpr std::size_t kLong = 4096;

/// Reads the text once and where it lies. A general parser would first build an index, or a tree of
/// its own, that is larger than the document.
class JsonParser {
public:
    JsonParser(std::string_view text, std::vector<PendingValue>& pending, std::deque<std::string>& escaped)
        : m_at(text.data()), m_end(text.data() + text.size()), m_pending(pending), m_escaped(escaped) {}

    // Text whose top value isn't an object is still checked to the end, without a node, so
    // NotAnObject is returned only for JSON that parsed. Anything but space after the value makes
    // it NotJson.
    TextOutcome Parse(xDomValue& root) {
        SkipSpace();
        const bool isObject = m_at < m_end && *m_at == '{';
        if (!Value(isObject ? &root : nullptr, 0)) return m_damaged ? TextOutcome::DamagedValue : TextOutcome::NotJson;
        SkipSpace();
        if (m_at != m_end) return TextOutcome::NotJson;
        return isObject ? TextOutcome::Good : TextOutcome::NotAnObject;
    }

private:
    void SkipSpace() {
        while (m_at < m_end && (*m_at == ' ' || *m_at == '\n' || *m_at == '\r' || *m_at == '\t')) ++m_at;
    }

    bool Take(char c) {
        SkipSpace();
        if (m_at == m_end || *m_at != c) return false;
        ++m_at;
        return true;
    }

    /// Any JSON value. What belongs in the document goes into `node`, everything else is only checked.
    bool Value(xDomValue* node, int level) {
        // The limit equals the one in the writer, so a document that could be written isn't too
        // deep to read.
        if (level > kDeepest || m_at == m_end) return false;
        switch (*m_at) {
            case '{':
                return Object(node, level);
            case '[':
                return Array(level);
            case '"': {
                std::string_view ignored;
                return String(ignored);
            }
            case 't':
                return Word("true");
            case 'f':
                return Word("false");
            case 'n':
                return Word("null");
            default:
                return Number();
        }
    }

    bool Object(xDomValue* node, int level) {
        ++m_at;
        if (Take('}')) return true;
        do {
            std::string_view name;
            SkipSpace();
            if (!String(name) || !IsText(name) || !Take(':')) return false;
            SkipSpace();
            if (m_at == m_end) return false;
            if (node && *m_at == '"') {
                // The value may use the memory of an escaped name.
                xDomValue* child = node->CreateElement(name);
                if (!Data(*child)) return false;
            } else if (!Value(node && *m_at == '{' ? node->CreateElement(name) : nullptr, level + 1)) {
                return false;
            }
        } while (Take(','));
        return Take('}');
    }

    bool Array(int level) {
        ++m_at;
        if (Take(']')) return true;
        do {
            SkipSpace();
            if (!Value(nullptr, level + 1)) return false;
        } while (Take(','));
        return Take(']');
    }

    bool Data(xDomValue& node) {
        std::string_view text;
        if (!String(text)) return false;
        const TypedValue value = parseDataType(text);
        // Plain Base64 of up to 4096 characters is decoded here; longer payloads and other types
        // wait in m_pending.
        if (value.type != DataType::Base64 || value.payload.size() > kLong) {
            if (text.data() == m_unescaped.data()) {
                // An unescaped text lies in m_unescaped, which the next escaped string overwrites,
                // so it is copied. The deque keeps its strings in place as it grows, and the copy
                // is parsed again so that the payload points into it.
                const std::string_view kept = m_escaped.emplace_back(text);
                m_pending.push_back({&node, parseDataType(kept)});
            } else {
                m_pending.push_back({&node, value});
            }
            return true;
        }
        std::vector<char> bytes;
        m_damaged = !Base64::base64_decode(value.payload, bytes);
        node.SetData(std::move(bytes));
        return !m_damaged;
    }

    /// `text` is valid until the next call.
    bool String(std::string_view& text) {
        if (m_at == m_end || *m_at != '"') return false;
        const char* start = ++m_at;
        // This may find an escaped quote, but then a backslash stands before it and Unescape reads
        // the string again from m_at, which is still at its start.
        const auto* quote = static_cast<const char*>(std::memchr(start, '"', static_cast<std::size_t>(m_end - start)));
        if (!quote) return false;
        text = {start, static_cast<std::size_t>(quote - start)};
        if (text.find('\\') != text.npos) return Unescape(text);
        m_at = quote + 1;
        return true;
    }

    // Rebuilds the string in m_unescaped up to the first quote that isn't escaped, and moves m_at
    // behind that quote.
    bool Unescape(std::string_view& text) {
        m_unescaped.clear();
        while (m_at < m_end && *m_at != '"') {
            if (*m_at != '\\') {
                m_unescaped += *m_at++;
                continue;
            }
            if (m_end - m_at < 2) return false;
            constexpr std::string_view kCodes = "\"\\/bfnrt";
            constexpr std::string_view kMeant = "\"\\/\b\f\n\r\t";
            const char code = m_at[1];
            m_at += 2;
            if (code == 'u') {
                if (!CodePoint()) return false;
            } else if (const std::size_t known = kCodes.find(code); known != kCodes.npos) {
                m_unescaped += kMeant[known];
            } else {
                return false;
            }
        }
        text = m_unescaped;
        // False if the text ended before a closing quote.
        return m_at++ < m_end;
    }

    // Needs exactly four hex digits; from_chars stops early at anything else, and its end pointer
    // shows that.
    bool Hex(char32_t& unit) {
        unsigned value = 0;
        if (m_end - m_at < 4 || std::from_chars(m_at, m_at + 4, value, 16).ptr != m_at + 4) return false;
        m_at += 4;
        unit = value;
        return true;
    }

    bool CodePoint() {
        char32_t code = 0;
        if (!Hex(code)) return false;
        if (code >= 0xD800 && code < 0xE000) {
            char32_t low = 0;
            if (code >= 0xDC00 || m_end - m_at < 2 || *m_at++ != '\\' || *m_at++ != 'u' || !Hex(low) || low < 0xDC00 ||
                low >= 0xE000)
                return false;
            code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
        }
        const auto put = [&](char32_t bits) { m_unescaped += static_cast<char>(bits); };
        if (code < 0x80) return put(code), true;
        if (code < 0x800) {
            put(0xC0 | code >> 6);
        } else {
            if (code < 0x10000) {
                put(0xE0 | code >> 12);
            } else {
                put(0xF0 | code >> 18);
                put(0x80 | (code >> 12 & 0x3F));
            }
            put(0x80 | (code >> 6 & 0x3F));
        }
        put(0x80 | (code & 0x3F));
        return true;
    }

    // Names in plain ASCII, the usual case, skip the full check.
    static bool IsText(std::string_view name) {
        for (const char c : name)
            if (static_cast<signed char>(c) < 0) return simdjson::validate_utf8(name);
        return true;
    }

    // What follows the word is left to the caller: in "truex" the "x" is neither a comma nor a
    // bracket, so the parse fails there.
    bool Word(std::string_view word) {
        if (!std::string_view(m_at, static_cast<std::size_t>(m_end - m_at)).starts_with(word)) return false;
        m_at += word.size();
        return true;
    }

    bool Number() {
        const char* digits = m_at + (*m_at == '-');
        // A digit is required because from_chars would also take "inf", "nan" or a second minus.
        if (digits == m_end || *digits < '0' || *digits > '9') return false;
        double ignored = 0;
        // Only the end matters. A number too large for a double still moves m_at past its digits.
        m_at = std::from_chars(digits, m_end, ignored).ptr;
        return true;
    }

    const char* m_at;
    const char* m_end;
    std::vector<PendingValue>& m_pending;
    std::deque<std::string>& m_escaped;
    // Shared by names and values, so a view of it lasts only until the next escaped string.
    std::string m_unescaped;
    bool m_damaged = false;
};

}  // namespace

TextOutcome ParseJson(std::string_view text, xDomValue& root, std::vector<PendingValue>& pending,
                      std::deque<std::string>& escaped) {
    return JsonParser(text, pending, escaped).Parse(root);
}

}  // namespace xDomSerialization
