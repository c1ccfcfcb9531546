/*
 * Hashes a string in one of four ways, chosen by its length. Up to 64 bytes, reads from both ends
 * overlap, so no length needs padding. Longer strings start their state from the last 64 bytes and
 * then take blocks of 64 from the front. Stored hashes depend on each constant, rotation and order
 * of steps here.
 */
#include "VexelCAD/library/ml/city_hash.h"

#include <bit>
#include <cstdint>
#include <cstring>
#include <utility>

namespace ml {
namespace {

using u64 = std::uint64_t;
using pair = std::pair<u64, u64>;
constexpr u64 K0 = 0xc3a5c85c97cb3127u, K1 = 0xb492b66fbe98f273u, K2 = 0x9ae16a3b2f90404fu, K3 = 0xc949d7c7509e6557u;

u64 Load(const char* s) {
    u64 value;
    // A copy works at any alignment. The number follows the byte order of the machine, and so does
    // the hash.
    std::memcpy(&value, s, sizeof value);
    return value;
}
u64 Load4(const char* s) {
    std::uint32_t value;
    std::memcpy(&value, s, sizeof value);
    return value;
}
u64 Mix(u64 x) {
    // Brings the top 17 bits down to the lowest ones, which a multiplication alone can't do, as it
    // carries only upwards.
    return x ^ x >> 47;
}
u64 Join(u64 u, u64 v) {
    constexpr u64 Factor = 0x9ddfea08eb382d69u;
    // Not symmetric: `v` enters a second time, so swapped arguments give another hash.
    return Mix((v ^ Mix((u ^ v) * Factor)) * Factor) * Factor;
}

u64 UpTo16(const char* s, std::size_t size) {
    if (size > 8) {
        const u64 last = Load(s + size - 8);
        return Join(Load(s), std::rotr(last + size, static_cast<int>(size))) ^ last;
    }
    // Loses the three highest bits, and so do the hashes in stored files.
    if (size >= 4) return Join(size + static_cast<std::uint32_t>(Load4(s) << 3), Load4(s + size - 4));
    if (size == 0) return K2;
    // Through unsigned char, or bytes above 127 would become huge numbers where char is signed.
    const auto at = [&](std::size_t i) { return u64{static_cast<unsigned char>(s[i])}; };
    return Mix((at(0) + (at(size / 2) << 8)) * K2 ^ (size + (at(size - 1) << 2)) * K3) * K2;
}

u64 UpTo32(const char* s, std::size_t size) {
    // With 17 bytes the reads begin at 0, 8, 9 and 1, so they overlap but stay inside.
    const u64 a = Load(s) * K1, b = Load(s + 8), c = Load(s + size - 8) * K2, d = Load(s + size - 16) * K0;
    return Join(std::rotr(a - b, 43) + std::rotr(c, 30) + d, a + std::rotr(b ^ K3, 20) - c + size);
}

u64 UpTo64(const char* s, std::size_t size) {
    const auto half = [](u64 a, u64 z, u64 second, u64 third) -> pair {
        u64 b = std::rotr(a + z, 52), c = std::rotr(a, 37);
        a += second;
        c += std::rotr(a, 7);
        a += third;
        return {a + z, b + std::rotr(a, 31) + c};
    };
    const char* const end = s + size;
    const u64 z = Load(s + 24);
    const pair v = half(Load(s) + (size + Load(end - 16)) * K0, z, Load(s + 8), Load(s + 16));
    const pair w = half(Load(s + 16) + Load(end - 32), z + Load(end - 8), Load(end - 24), Load(end - 16));
    return Mix(Mix((v.first + w.second) * K2 + (w.first + v.second) * K0) * K0 + v.second) * K2;
}

pair Weak32(const char* s, u64 a, u64 b) {
    const u64 last = Load(s + 24);
    a += Load(s);
    b = std::rotr(b + a + last, 21);
    const u64 c = a;
    a += Load(s + 8) + Load(s + 16);
    return {a + last, b + std::rotr(a, 44) + c};
}

}  // namespace

unsigned long long city_hash64(std::string_view text) {
    const char* s = text.data();
    const std::size_t size = text.size();
    if (size <= 16) return UpTo16(s, size);
    if (size <= 32) return UpTo32(s, size);
    if (size <= 64) return UpTo64(s, size);
    const char* const end = s + size;
    u64 x = Load(end - 40), y = Load(end - 16) + Load(end - 56), z = Join(Load(end - 48) + size, Load(end - 24));
    pair v = Weak32(end - 64, size, z), w = Weak32(end - 32, y + K1, x);
    x = x * K1 + Load(s);
    // The end of the text is already in the state, so a full last block is left out: 128 bytes
    // take one round, 129 take two.
    for (const char* const last = s + ((size - 1) & ~std::size_t{63}); s != last; s += 64) {
        x = std::rotr(x + y + v.first + Load(s + 8), 37) * K1;
        y = std::rotr(y + v.second + Load(s + 48), 42) * K1;
        x ^= w.second;
        y += v.first + Load(s + 40);
        z = std::rotr(z + w.first, 33) * K1;
        // Must come before `w` changes, as it needs the value from the round before.
        v = Weak32(s, v.second * K1, x + w.first);
        w = Weak32(s + 32, z + w.second, y + Load(s + 16));
        std::swap(z, x);
    }
    return Join(Join(v.first, w.first) + Mix(y) * K1 + z, Join(v.second, w.second) + x);
}

}  // namespace ml
