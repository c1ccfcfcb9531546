#include "foundation/xDom/Base64.h"

#include <array>
#include <cstdint>

namespace Base64 {
namespace {

constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::uint32_t kForeign = 0xFF000000;

/// The two characters of each 12-bit group.
constexpr auto kPairs = [] {
    std::array<std::array<char, 2>, 4096> pairs{};
    for (std::size_t i = 0; i < pairs.size(); ++i) pairs[i] = {kAlphabet[i >> 6], kAlphabet[i & 63]};
    return pairs;
}();

/// For each place in a group of four, the character's bits where they belong in the 24.
constexpr auto kBits = [] {
    std::array<std::array<std::uint32_t, 256>, 4> bits{};
    for (auto& place : bits) place.fill(kForeign);
    for (std::uint32_t i = 0; i < 64; ++i)
        for (std::size_t place = 0; place < 4; ++place)
            bits[place][static_cast<unsigned char>(kAlphabet[i])] = i << (18 - 6 * place);
    return bits;
}();

/// Returns the number of bytes written; `used` becomes the number of characters decoded.
std::size_t Decode(std::string_view text, char* out, std::size_t& used) {
    const auto* in = reinterpret_cast<const unsigned char*>(text.data());
    const char* start = out;
    std::size_t i = 0;
    for (; i + 4 <= text.size(); i += 4, out += 3) {
        const std::uint32_t bits = kBits[0][in[i]] | kBits[1][in[i + 1]] | kBits[2][in[i + 2]] | kBits[3][in[i + 3]];
        if (bits & kForeign) break;
        out[0] = static_cast<char>(bits >> 16);
        out[1] = static_cast<char>(bits >> 8);
        out[2] = static_cast<char>(bits);
    }
    std::uint32_t bits = 0;
    int count = 0;
    for (; i < text.size() && !(kBits[3][in[i]] & kForeign); ++i) {
        bits = bits << 6 | kBits[3][in[i]];
        count += 6;
        if (count >= 8) {
            count -= 8;
            *out++ = static_cast<char>(bits >> count);
        }
    }
    used = i;
    return static_cast<std::size_t>(out - start);
}

}  // namespace

void Encode(std::string_view bytes, char* out) {
    const auto* in = reinterpret_cast<const unsigned char*>(bytes.data());
    const auto put = [&](std::uint32_t bits) {
        out[0] = kPairs[bits >> 12][0];
        out[1] = kPairs[bits >> 12][1];
        out[2] = kPairs[bits & 4095][0];
        out[3] = kPairs[bits & 4095][1];
        out += 4;
    };
    std::size_t i = 0;
    for (; i + 3 <= bytes.size(); i += 3) put(std::uint32_t{in[i]} << 16 | std::uint32_t{in[i + 1]} << 8 | in[i + 2]);
    const std::size_t rest = bytes.size() - i;
    if (rest == 0) return;
    put(std::uint32_t{in[i]} << 16 | (rest == 2 ? std::uint32_t{in[i + 1]} << 8 : 0));
    out[-1] = '=';
    if (rest == 1) out[-2] = '=';
}

std::string base64_encode(std::string_view bytes) {
    std::string text(EncodedSize(bytes.size()), '\0');
    Encode(bytes, text.data());
    return text;
}

std::string base64_decode(std::string_view text) {
    std::size_t used = 0;
    std::string out(text.size() / 4 * 3 + 3, '\0');
    out.resize(Decode(text, out.data(), used));
    return out;
}

bool base64_decode(std::string_view text, std::vector<char>& out) {
    std::size_t used = 0;
    out.resize(text.size() / 4 * 3 + 3);
    out.resize(Decode(text, out.data(), used));
    const std::string_view rest = text.substr(used);
    return text.size() % 4 == 0 && (rest.empty() || rest == "=" || rest == "==");
}

}  // namespace Base64
