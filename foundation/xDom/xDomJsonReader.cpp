#include <simdjson.h>

#include <QFile>
#include <cstring>

#include "foundation/xDom/xDomJson.h"

namespace xDomSerialization {

using namespace simdjson;

char* JsonText::Room(std::size_t size) {
    m_size = size;
    m_text.resize(size + SIMDJSON_PADDING);
    char* text = reinterpret_cast<char*>(m_text.data());
    std::memset(text + size, 0, SIMDJSON_PADDING);
    return text;
}

bool JsonText::Read(const std::filesystem::path& path) {
    QFile file(QString::fromStdString(path.string()));
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) return false;
    const qint64 size = file.size();
    char* text = Room(static_cast<std::size_t>(size));
    return file.read(text, size) == size;
}

void JsonText::Take(const std::vector<char>& text) {
    std::copy(text.begin(), text.end(), Room(text.size()));
}

class JsonText::Walker {
public:
    Walker(JsonText& text, ondemand::parser& parser) : m_text(text), m_parser(parser) {}

    /// Throws on anything that isn't JSON.
    void Walk(ondemand::object object, xDomValue& node, int level) {
        if (level > kDeepest) throw simdjson_error(DEPTH_ERROR);
        for (ondemand::field field : object) {
            const std::string_view name = field.unescaped_key();
            ondemand::value& value = field.value();
            const ondemand::json_type type = value.type();
            if (type == ondemand::json_type::object)
                Walk(value.get_object(), *node.CreateElement(name), level + 1);
            else if (type == ondemand::json_type::string)
                m_text.m_values.push_back({node.CreateElement(name), parseDataType(String(value))});
        }
    }

private:
    /// Values are long and hardly ever escaped: they are read where they lie.
    std::string_view String(ondemand::value& value) {
        const ondemand::raw_json_string raw = value.get_raw_json_string();
        const char* start = raw.raw();
        const char* end = static_cast<const char*>(std::memchr(start, '"', Left(start)));
        if (!end) throw simdjson_error(UNCLOSED_STRING);
        if (!std::memchr(start, '\\', static_cast<std::size_t>(end - start)))
            return {start, static_cast<std::size_t>(end - start)};
        return Unescape(raw);
    }

    std::size_t Left(const char* start) const {
        return static_cast<std::size_t>(reinterpret_cast<const char*>(m_text.m_text.data()) + m_text.m_size - start);
    }

    std::string_view Unescape(ondemand::raw_json_string raw) {
        const char* start = raw.raw();
        const char* end = start;
        while (*end != '"') end += *end == '\\' ? 2 : 1;
        std::string& text = m_text.m_unescaped.emplace_back(end - start + SIMDJSON_PADDING, '\0');
        auto* out = reinterpret_cast<std::uint8_t*>(text.data());
        const std::string_view value = m_parser.unescape(raw, out);
        return value;
    }

    JsonText& m_text;
    ondemand::parser& m_parser;
};

JsonText::Outcome JsonText::Parse(xDomValue& root) {
    try {
        ondemand::parser parser;
        ondemand::document document =
            parser.iterate(padded_string_view(reinterpret_cast<const char*>(m_text.data()), m_size, m_text.size()));
        if (document.type() != ondemand::json_type::object) return Outcome::NotAnObject;
        Walker(*this, parser).Walk(document.get_object(), root, 0);
        return document.current_location().error() == OUT_OF_BOUNDS ? Outcome::Good : Outcome::NotJson;
    } catch (const simdjson_error&) {
        return Outcome::NotJson;
    }
}

}  // namespace xDomSerialization
