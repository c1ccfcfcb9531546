#pragma once

#include <QString>
#include <QStringList>
#include <string>
#include <vector>

#include "VexelCAD/io/blocks/StreamData.h"
#include "VexelCAD/library/ml/buffer.h"
#include "foundation/Result.h"

/// The parts of a PLY file: a header that describes elements, and their records.
namespace xFileUtils::ply {

enum class Type : char { None, Int8, UInt8, Int16, UInt16, Int32, UInt32, Float, Double };
int WidthOf(Type type);

struct Property {
    std::string name;
    Type type = Type::None;
    Type count = Type::None;  ///< of a list; None for a single value
};

struct Element {
    std::string name;
    std::size_t count = 0;
    std::vector<Property> properties;

    /// -1 when there is none of that name.
    int Find(std::string_view property) const;
    bool Has(std::initializer_list<std::string_view> names) const;
};

enum class Format { Ascii, BigEndian, LittleEndian };

struct Header {
    Format format = Format::Ascii;
    std::vector<Element> elements;
    QStringList comments;
    std::size_t size = 0;  ///< the records begin here
};
Result<Header> ReadHeader(std::string_view file);

}  // namespace xFileUtils::ply
