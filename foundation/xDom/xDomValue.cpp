/*
 * Implements a document node whose variant holds nothing, a list of children or bytes. Writing
 * converts the node to the kind that is needed and drops the old content, while reading the wrong
 * kind logs a warning and yields nothing. Converting between object and data also resets the
 * choice of where the data are stored.
 */
#include "foundation/xDom/xDomValue.h"

#include <algorithm>

#include "foundation/xDom/xDomLogger.h"

namespace {
constexpr std::size_t kLongestInline = 128;
}

void xDomValue::Clear() {
    m_content = std::monostate();
    m_storeAsBinary = Automatic;
}

xDomValue* xDomValue::CreateElement(std::string_view name) {
    if (GetType() == Data) {
        xDomLogger::LogWarning("xDomValue: converting data node to object");
        Clear();
    }
    if (GetType() == Empty) m_content = Elements();
    // The child is appended even when the name exists already. It lives behind a unique_ptr, so
    // the returned address stays good while the list grows.
    return std::get<Elements>(m_content).emplace_back(name, std::make_unique<xDomValue>()).second.get();
}

xDomValue* xDomValue::GetElement(std::string_view name) const {
    if (GetType() == Data) xDomLogger::LogWarning("xDomValue: trying to read data node as value");
    for (const Element& element : GetElements())
        if (element.first == name) return element.second.get();
    return nullptr;
}

const xDomValue::Elements& xDomValue::GetElements() const {
    static const Elements none;
    const Elements* elements = std::get_if<Elements>(&m_content);
    return elements ? *elements : none;
}

void xDomValue::RemoveElement(std::string_view name) {
    // Removes all children of that name, not just the one GetElement would find, and leaves an
    // object even when none remain.
    if (Elements* elements = std::get_if<Elements>(&m_content))
        std::erase_if(*elements, [&](const Element& element) { return element.first == name; });
}

const std::vector<char>* xDomValue::GetData() const {
    if (GetType() == Object) xDomLogger::LogWarning("xDomValue: trying to read data from object node");
    return std::get_if<std::vector<char>>(&m_content);
}

std::optional<std::string_view> xDomValue::GetString() const {
    if (GetType() == Object) xDomLogger::LogWarning("xDomValue: trying to read string from object node");
    const auto* bytes = std::get_if<std::vector<char>>(&m_content);
    // Empty data give an empty view, not nullopt. The view is valid only until the bytes change.
    return bytes ? std::optional(std::string_view(bytes->data(), bytes->size())) : std::nullopt;
}

void xDomValue::SetData(std::vector<char>&& bytes) {
    if (GetType() == Object) {
        xDomLogger::LogWarning("xDomValue: converting object node to data");
        // A node that is empty or holds data keeps its setting, so SetStoreAsBinary may be called
        // before SetData.
        m_storeAsBinary = Automatic;
    }
    m_content = std::move(bytes);
}

bool xDomValue::GetStoreAsBinary() const {
    // An explicit choice overrides the size. Otherwise 128 bytes stay inline and 129 go to a file.
    if (m_storeAsBinary != Automatic) return m_storeAsBinary == Always;
    const auto* bytes = std::get_if<std::vector<char>>(&m_content);
    return bytes && bytes->size() > kLongestInline;
}
