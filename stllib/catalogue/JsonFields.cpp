/*
 * Gives typed access to the members of one parsed JSON object. The constructor copies the members
 * into the shared Scratch and the getters search them there, so making another JsonFields on the
 * same Scratch ends the use of the earlier one. Absent and null members give an empty result, and
 * value() throws where simdjson finds another kind.
 */
#include "stllib/catalogue/JsonFields.h"

#include <cstring>

namespace ssc::stlapi::simdjson_parser {

using simdjson::dom::element;
using simdjson::dom::element_type;

// The reference holds until a new key is added, which may move the whole vector.
const QString& Scratch::Key(std::string_view key) {
    const std::size_t count = keys.size();
    for (std::size_t i = 1; i <= count; ++i) {
        // Goes round from the key after the last one: with 3 keys and lastKey 2 it tries 0, 1, 2.
        // Without keys the loop doesn't run, so there is no division by zero.
        const std::size_t candidate = (lastKey + i) % count;
        if (keys[candidate].first == key) return keys[lastKey = candidate].second;
    }
    keys.emplace_back(key, ToText(key));
    return keys[lastKey = count].second;
}

QString ToText(std::string_view text) {
    // Without a NUL, find() returns npos, the largest value, and the size wins.
    const std::size_t end = std::min(text.find('\0'), text.size());
    return QString::fromUtf8(text.data(), static_cast<int>(end));
}

namespace {

// Whole numbers become doubles too, which are exact up to 2^53. Null becomes an invalid QVariant.
QVariant ToVariant(element value) {
    switch (value.type()) {
        case element_type::INT64:
        case element_type::UINT64:
        case element_type::DOUBLE:
            return value.get_double().value();
        case element_type::BOOL:
            return value.get_bool().value();
        case element_type::STRING:
            return ToText(value.get_string().value());
        default:
            return {};
    }
}

QVariantList ToList(simdjson::dom::array values) {
    QVariantList list;
    for (const element value : values)
        if (!value.is_array() && !value.is_object()) list.append(ToVariant(value));
    return list;
}

}  // namespace

JsonFields::JsonFields(simdjson::dom::object object, Scratch& scratch) : m_scratch(scratch) {
    m_scratch.members.clear();
    for (const auto& member : object) m_scratch.members.push_back(member);
}

// The search stops at the first match even if that is null, so a later duplicate isn't considered.
const element* JsonFields::Find(std::string_view key) const {
    for (const auto& member : m_scratch.members)
        if (member.key == key) return member.value.is_null() ? nullptr : &member.value;
    return nullptr;
}

std::optional<Id> JsonFields::OptionalInteger(std::string_view key) const {
    const element* value = Find(key);
    return value ? std::optional<Id>(value->get_int64().value()) : std::nullopt;
}

QString JsonFields::Text(std::string_view key) const {
    const element* value = Find(key);
    return value ? ToText(value->get_string().value()) : QString();
}

IdList JsonFields::Ids(std::string_view key) const {
    IdList ids;
    const element* value = Find(key);
    // Something other than an array counts as absent, but an element that isn't an integer throws.
    if (!value || !value->is_array()) return ids;
    const simdjson::dom::array array = value->get_array().value();
    ids.reserve(static_cast<int>(array.size()));
    for (const element id : array) ids.append(id.get_int64().value());
    return ids;
}

QList<float> JsonFields::Numbers(std::string_view key) const {
    QList<float> numbers;
    const element* value = Find(key);
    if (!value || !value->is_array()) return numbers;
    const simdjson::dom::array array = value->get_array().value();
    for (const element number : array) numbers.append(static_cast<float>(number.get_double().value()));
    return numbers;
}

Metadata JsonFields::Map(std::string_view key) const {
    Metadata map;
    const element* value = Find(key);
    if (!value) return map;
    element root = *value;
    if (root.is_string()) {
        const std::string_view text = root.get_string().value();
        // simdjson may read past the end of its input by this padding. With the padding in place,
        // parse() can be told by `false` not to make its own copy.
        m_scratch.padded.resize(text.size() + simdjson::SIMDJSON_PADDING);
        std::memcpy(m_scratch.padded.data(), text.data(), text.size());
        // Text that isn't valid JSON gives an empty map, while valid JSON other than an object
        // throws.
        if (m_scratch.embedded.parse(m_scratch.padded.data(), text.size(), false).get(root)) return map;
        if (!root.is_object()) throw simdjson::simdjson_error(simdjson::INCORRECT_TYPE);
    }
    if (!root.is_object()) return map;
    const simdjson::dom::object object = root.get_object().value();
    for (const auto& member : object) {
        // Nested objects are left out. insert() replaces, so here the last of a repeated key
        // counts, unlike in Find().
        if (member.value.is_object()) continue;
        map.insert(m_scratch.Key(member.key),
                   member.value.is_array() ? ToList(member.value.get_array().value()) : ToVariant(member.value));
    }
    return map;
}

}  // namespace ssc::stlapi::simdjson_parser
