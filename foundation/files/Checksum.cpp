/*
 * Feeds bytes piece by piece into one XXH3 state and turns its 128-bit digest into text.
 */
#include "foundation/files/Checksum.h"

#define XXH_INLINE_ALL
#include <xxhash.h>

#include "foundation/crypto/CryptoUtil.h"

struct Checksum::State {
    XXH3_state_t Hash;
};

Checksum::Checksum() : m_state(std::make_unique<State>()) {
    XXH3_128bits_reset(&m_state->Hash);
}
Checksum::~Checksum() = default;

void Checksum::Add(const void* bytes, std::size_t count) {
    XXH3_128bits_update(&m_state->Hash, bytes, count);
}

std::string Checksum::Text() const {
    XXH128_canonical_t digits;
    // The canonical form has a fixed byte order, so the digits don't depend on the processor's
    // own.
    XXH128_canonicalFromHash(&digits, XXH3_128bits_digest(&m_state->Hash));
    return CryptoUtil::toHex(digits.digest, sizeof digits.digest);
}
