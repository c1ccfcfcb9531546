/*
 * Stores values at paths of the tree as text or bytes and reads them back. Apart from the one that
 * takes a CXml, the setters turn their value into bytes that SetBytes puts into a node. The
 * readers get the stored string through Bytes and convert it, and a number that can't be read
 * leaves the caller's variable as it was.
 */
#include <QString>
#include <charconv>
#include <cstring>
#include <limits>
#include <new>
#include <stdexcept>

#include "foundation/xml/CXml.h"

namespace STLLibrary {
namespace {

// Numbers are written and read without the user's locale: its decimal comma would spoil the files.
std::string ToText(double value, int digits) {
    char text[64];
    return {text, std::to_chars(text, text + sizeof text, value, std::chars_format::general, digits).ptr};
}

// The function from_chars takes neither leading blanks nor a plus sign. A plus before a minus
// stays, so that +-5 is refused and not read as -5.
std::string_view FromNumber(std::string_view text) {
    const std::size_t start = text.find_first_not_of(" \t\r\n\v\f");
    text.remove_prefix(start == text.npos ? text.size() : start);
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    return text;
}

// Reads as far as it can: 12mm gives 12, and 3.7 gives 3 for an int. On failure or overflow value
// keeps what it had.
template <class T>
bool ReadNumber(std::string_view text, T& value) {
    text = FromNumber(text);
    return std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc();
}

template <class T>
T Narrow(double value) {
    if constexpr (std::is_integral_v<T>) {
        // Negated so that NaN takes this branch too and gives 0, as casting it to an integer is
        // undefined. Values outside the range are clamped to its ends.
        if (!(value > std::numeric_limits<T>::min())) return value < 0 ? std::numeric_limits<T>::min() : 0;
        if (value >= std::numeric_limits<T>::max()) return std::numeric_limits<T>::max();
    }
    return static_cast<T>(value);
}

// Words are split at blanks. From the text 1 2, a count of 3 fills two values and then returns -1,
// so the array may be partly overwritten. An unreadable word counts as 0.
template <class T>
int ReadVector(const std::string* text, T* values, int count) {
    if (!text || count < 0) return -1;
    std::string_view rest = *text;
    for (int i = 0; i < count; ++i) {
        if (rest.empty()) return -1;
        rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
        double number = 0;
        ReadNumber(rest, number);
        values[i] = Narrow<T>(number);
        rest.remove_prefix(std::min(rest.find(' '), rest.size()));
    }
    return 0;
}

/// Adds (`sign` 1) or takes off (-1) the key's pattern.
void Scramble(std::string& bytes, std::string_view key, int sign) {
    std::size_t a = 0;
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        // Depends on key and position alone, so sign -1 undoes sign 1 exactly. Key AB gives the
        // shifts 65, 66, 67, 68, with a at 0, 0, 1, 1.
        const int shift = static_cast<int>((static_cast<unsigned char>(key[a]) - a + i) & 255);
        bytes[i] = static_cast<char>(bytes[i] + sign * shift);
        // The key must not be empty because of this division; both callers check.
        a = (a + i) % key.size();
    }
}

}  // namespace

// Leaves the node with a value and no children. The size limit lets GetData tell the length as an
// int.
int CXml::SetBytes(const char* path, std::string_view bytes) {
    if (bytes.size() >= static_cast<std::size_t>(std::numeric_limits<int>::max())) return -1;
    CXml* node = ManageCXmlHierarchy(path, 3, false);
    if (!node) return -1;
    try {
        // Copied first: if memory runs out, the node keeps its old value and children.
        node->m_data = std::string(bytes);
    } catch (const std::bad_alloc&) {
        throw std::runtime_error(
            "Not enough memory - Xml allocation error!\nPlease call support to optimize your system!");
    }
    DeleteChain(std::exchange(node->m_child, nullptr));
    return 0;
}

int CXml::SetData(const char* path, const char* text) {
    return text ? SetBytes(path, text) : -1;
}

int CXml::SetData(const char* path, const char* bytes, int length, const char* key) {
    if (length < 0 || (!bytes && length > 0)) return -1;
    const std::string_view plain(bytes, static_cast<std::size_t>(length));
    if (!key || !*key) return SetBytes(path, plain);
    std::string scrambled(plain);
    Scramble(scrambled, key, 1);
    return SetBytes(path, scrambled);
}

int CXml::SetData(const char* path, int value) {
    return SetBytes(path, std::to_string(value));
}
int CXml::SetData(const char* path, double value) {
    // 15 digits keep 0.1 short, where SetVector's 17 digits write 0.10000000000000001 but bring
    // back the exact double.
    return SetBytes(path, ToText(value, 15));
}
int CXml::SetData(const char* path, float value) {
    return SetBytes(path, ToText(value, 6));
}

int CXml::SetData(const char* path, const CXml* source) {
    int counter = 0;
    return AddXMLObject(path, source, 1, counter, false);
}

int CXml::SetData(const QString& path, const QString& text) {
    const QByteArray bytes = text.toUtf8();
    return SetData(path.toUtf8().constData(), bytes.constData(), bytes.size());
}

int CXml::SetVector(const char* path, const int* values, int count) {
    std::string text;
    for (int i = 0; i < count; ++i) text += (i ? " " : "") + std::to_string(values[i]);
    return SetBytes(path, text);
}

int CXml::SetVector(const char* path, const double* values, int count) {
    std::string text;
    for (int i = 0; i < count; ++i) text += (i ? " " : "") + ToText(values[i], 17);
    return SetBytes(path, text);
}

// Null both for a missing node and for one without a value.
const std::string* CXml::Bytes(const char* path) const {
    const CXml* node = GetObjectPtr(path);
    return node && node->m_data ? &*node->m_data : nullptr;
}

int CXml::GetData(const char* path, char*& data) {
    int length = 0;
    return GetData(path, data, length);
}

// Without a key, data points at the stored value itself; with one, at Area().text, which the next
// such reading overwrites. On failure data is null and length unchanged.
int CXml::GetData(const char* path, char*& data, int& length, const char* key) {
    std::string* bytes = const_cast<std::string*>(Bytes(path));
    data = nullptr;
    if (!bytes) return -1;
    if (key && *key) {
        // The stored value stays as it is, so that a second reading gives the same.
        Area().text = *bytes;
        bytes = &Area().text;
        Scramble(*bytes, key, -1);
    }
    data = bytes->data();
    length = static_cast<int>(bytes->size());
    return 0;
}

int CXml::GetData(const char* path, int& value) const {
    const std::string* text = Bytes(path);
    return text && ReadNumber(*text, value) ? 0 : -1;
}

int CXml::GetData(const char* path, double& value) const {
    const std::string* text = Bytes(path);
    return text && ReadNumber(*text, value) ? 0 : -1;
}

int CXml::GetData(const char* path, float& value) const {
    double number = 0;
    if (GetData(path, number) != 0) return -1;
    value = static_cast<float>(number);
    return 0;
}

int CXml::GetData(const QString& path, QString& text) const {
    const std::string* bytes = Bytes(path.toUtf8().constData());
    if (!bytes) return -1;
    text = QString::fromUtf8(bytes->data(), static_cast<int>(bytes->size()));
    return 0;
}

// Reads through double, so 1e3 gives 1000 here, where GetData with an int stops at the e and gives
// 1.
int CXml::GetVector(const char* path, int* values, int count) const {
    return ReadVector(Bytes(path), values, count);
}
int CXml::GetVector(const char* path, float* values, int count) const {
    return ReadVector(Bytes(path), values, count);
}
int CXml::GetVector(const char* path, double* values, int count) const {
    return ReadVector(Bytes(path), values, count);
}

}  // namespace STLLibrary
