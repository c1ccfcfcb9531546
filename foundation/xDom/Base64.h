#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

/// The standard alphabet with "=" padding, without line breaks.
namespace Base64 {

std::string base64_encode(std::string_view bytes);
inline std::string base64_encode(const char* bytes, std::size_t count) {
    return base64_encode({bytes, count});
}
inline std::size_t EncodedSize(std::size_t bytes) {
    return (bytes + 2) / 3 * 4;
}
/// Writes `EncodedSize(bytes.size())` characters.
void Encode(std::string_view bytes, char* out);

/// Decodes up to the first character that isn't in the alphabet.
std::string base64_decode(std::string_view text);
inline std::string base64_decode(const char* text, std::size_t count) {
    return base64_decode({text, count});
}
/// False when something else than the padding follows the decoded characters.
bool base64_decode(std::string_view text, std::vector<char>& out);

}  // namespace Base64
