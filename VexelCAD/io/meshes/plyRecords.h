#pragma once

#include "VexelCAD/io/meshes/ply.h"
#include "VexelCAD/io/stl/TextCursor.h"
#include "VexelCAD/library/ml/buffer.h"

namespace xFileUtils::ply {

/// The values of one record, in the order of the file.
class Values {
public:
    Values(Format format, const char* at, const char* end) : m_format(format), m_text(at, end), m_at(at), m_end(end) {}

    /// The next value of that type; 0 when the record ends too early.
    double Get(Type type) {
        double value = 0;
        if (m_format == Format::Ascii) {
            m_good = m_text.Number(value) && m_good;
            return value;
        }
        const int width = WidthOf(type);
        if (m_end - m_at < width) {
            m_good = false;
            return 0;
        }
        char bytes[8];
        std::memcpy(bytes, m_at, static_cast<std::size_t>(width));
        if (m_format == Format::BigEndian) std::reverse(bytes, bytes + width);
        m_at += width;
        switch (type) {
            case Type::Int8:
                return As<std::int8_t>(bytes);
            case Type::UInt8:
                return As<std::uint8_t>(bytes);
            case Type::Int16:
                return As<std::int16_t>(bytes);
            case Type::UInt16:
                return As<std::uint16_t>(bytes);
            case Type::Int32:
                return As<std::int32_t>(bytes);
            case Type::UInt32:
                return As<std::uint32_t>(bytes);
            case Type::Float:
                return static_cast<double>(As<float>(bytes));
            case Type::Double:
                return As<double>(bytes);
            case Type::None:
                break;
        }
        return 0;
    }
    /// Calls use(property, value, place in its list) for every value.
    template <class Use>
    void Each(const Element& element, Use&& use) {
        for (std::size_t p = 0; p < element.properties.size(); ++p) {
            const Property& property = element.properties[p];
            const long long count = property.count == Type::None ? 1 : static_cast<long long>(Get(property.count));
            for (long long i = 0; i < count && m_good; ++i) use(static_cast<int>(p), Get(property.type), i);
        }
    }
    bool Good() const { return m_good; }
    const char* At() const { return m_at; }

private:
    template <class T>
    static T As(const char* bytes) {
        T value;
        std::memcpy(&value, bytes, sizeof value);
        return value;
    }
    Format m_format;
    TextCursor m_text;
    const char* m_at;
    const char* m_end;
    bool m_good = true;
};

/// Where the records of the elements begin.
class Records {
public:
    Records(const Header& header, std::string_view file);

    /// Finds the records of the next element, in the order of the header. False when the file ends before them.
    bool Next(const Element& element);
    std::size_t Count() const { return m_count; }
    Values At(long i) const {
        return {m_format, m_starts.empty() ? m_first + static_cast<std::size_t>(i) * m_stride : m_starts[i], m_end};
    }

private:
    bool NextLines(const Element& element);
    /// Whether all records are as long as the first one, which most files' are.
    bool AreUniform(const Element& element, std::size_t length) const;

    Format m_format;
    const char* m_at;
    const char* m_end;
    ml::buffer<const char*> m_lines;
    std::size_t m_line = 0;

    const char* m_first = nullptr;
    std::size_t m_stride = 0, m_count = 0;
    ml::buffer<const char*> m_starts;
};

}  // namespace xFileUtils::ply
