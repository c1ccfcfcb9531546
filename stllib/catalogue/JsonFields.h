#pragma once

#include <simdjson.h>

#include "stllib/catalogue/STLCatalogue.h"

namespace ssc::stlapi::simdjson_parser {

/// What is kept between records: memory, a parser for documents inside texts, and the keys met.
struct Scratch {
    std::vector<simdjson::dom::key_value_pair> members;
    simdjson::dom::parser embedded;
    std::vector<char> padded;
    std::vector<std::pair<std::string, QString>> keys;
    std::size_t lastKey = 0;

    /// Records have the same keys in the same order, so the next key is mostly the one after the last.
    const QString& Key(std::string_view key);
};

/// Ends at the first NUL.
QString ToText(std::string_view text);

/// The members of one JSON object, until the next is read. Of a repeated key the first counts. A value of the wrong
/// kind throws simdjson::simdjson_error.
class JsonFields {
public:
    JsonFields(simdjson::dom::object object, Scratch& scratch);

    Id Integer(std::string_view key) const { return OptionalInteger(key).value_or(0); }
    std::optional<Id> OptionalInteger(std::string_view key) const;
    QString Text(std::string_view key) const;
    IdList Ids(std::string_view key) const;
    QList<float> Numbers(std::string_view key) const;
    /// An object, or a text that holds one.
    Metadata Map(std::string_view key) const;

private:
    /// Null for an absent member and for JSON's null.
    const simdjson::dom::element* Find(std::string_view key) const;

    Scratch& m_scratch;
};

}  // namespace ssc::stlapi::simdjson_parser
