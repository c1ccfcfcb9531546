/*
 * Reads the text at the start of a PLY file into a Header. ReadHeader goes line by line and
 * chooses by the first word; a property always joins the element declared last, so the order of
 * the lines decides the layout of the records. The position after the end line is kept, for the
 * records start there. The small functions for types and names serve this and the later reading of
 * records.
 */
#include "VexelCAD/io/meshes/assemble.h"
#include "VexelCAD/io/meshes/ply.h"
#include "VexelCAD/io/stl/TextCursor.h"

namespace xFileUtils::ply {
namespace {

// Both families of names lead to the same types; an unknown name gives None, which callers treat
// as damage.
Type TypeOf(std::string_view name) {
    static const std::map<std::string_view, Type> types{
        {"char", Type::Int8},   {"int8", Type::Int8},     {"uchar", Type::UInt8},   {"uint8", Type::UInt8},
        {"short", Type::Int16}, {"int16", Type::Int16},   {"ushort", Type::UInt16}, {"uint16", Type::UInt16},
        {"int", Type::Int32},   {"int32", Type::Int32},   {"uint", Type::UInt32},   {"uint32", Type::UInt32},
        {"float", Type::Float}, {"float32", Type::Float}, {"double", Type::Double}, {"float64", Type::Double}};
    const auto found = types.find(name);
    return found == types.end() ? Type::None : found->second;
}

// Reads what follows the word "property". For "list uchar int vertex_indices" the count is UInt8
// and the type Int32.
bool ReadProperty(TextCursor& line, Element& element) {
    Property property;
    std::string_view type = line.Word();
    if (type == "list") {
        property.count = TypeOf(line.Word());
        // The length of a list must be an integer; Float and Double come last in the enum.
        if (property.count == Type::None || property.count >= Type::Float) return false;
        type = line.Word();
    }
    property.type = TypeOf(type);
    property.name = line.Word();
    // Files use either spelling, so one is kept and readers look for that alone.
    if (property.name == "vertex_index") property.name = "vertex_indices";
    element.properties.push_back(std::move(property));
    return element.properties.back().type != Type::None;
}

}  // namespace

int WidthOf(Type type) {
    // In the order of the enum, so a new type needs its width at the same place.
    constexpr int widths[]{0, 1, 1, 2, 2, 4, 4, 4, 8};
    return widths[static_cast<int>(type)];
}

int Element::Find(std::string_view property) const {
    // The first one wins when a name occurs twice.
    for (std::size_t i = 0; i < properties.size(); ++i)
        if (properties[i].name == property) return static_cast<int>(i);
    return -1;
}

bool Element::Has(std::initializer_list<std::string_view> names) const {
    return std::all_of(names.begin(), names.end(), [&](std::string_view name) { return Find(name) >= 0; });
}

Result<Header> ReadHeader(std::string_view file) {
    Header header;
    TextCursor line(file);
    if (line.Word() != "ply") return Damaged("it doesn't begin as a PLY file");
    // The rest of each line is skipped, whatever was read of it, and lines with unknown first
    // words are passed over.
    for (line.SkipLine(); !line.AtEnd(); line.SkipLine()) {
        const std::string_view word = line.Word();
        bool good = true;
        if (word == "format") {
            const std::string_view format = line.Word();
            good = format == "ascii" || format == "binary_big_endian" || format == "binary_little_endian";
            header.format = format == "ascii"               ? Format::Ascii
                            : format == "binary_big_endian" ? Format::BigEndian
                                                            : Format::LittleEndian;
        } else if (word == "element") {
            Element& element = header.elements.emplace_back();
            element.name = line.Word();
            good = line.Number(element.count);
        } else if (word == "property") {
            // A property before any element has nowhere to go and counts as damage.
            good = !header.elements.empty() && ReadProperty(line, header.elements.back());
        } else if (word == "comment") {
            // Read through a copy, so the loop's own cursor stays on this line until it is
            // skipped.
            TextCursor text = line;
            const std::string_view comment = text.Rest();
            header.comments << QString::fromUtf8(comment.data(), static_cast<int>(comment.size()));
        } else if (word == "end_header") {
            line.SkipLine();
            // An offset from the beginning of the file, the first byte after the line of
            // "end_header".
            header.size = static_cast<std::size_t>(line.At() - file.data());
            return header;
        }
        if (!good) return Damaged("its header is damaged");
    }
    return Damaged("its header has no end");
}

}  // namespace xFileUtils::ply
