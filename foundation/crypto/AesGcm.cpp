/*
 * Enciphers and deciphers a buffer with a password and an authentication tag. Marker, salt, IV,
 * tag and ciphertext lie at fixed offsets; encryption fills them in, and decryption takes salt, IV
 * and tag back from the same places. Either direction returns a buffer only when all its OpenSSL
 * steps succeeded.
 */
#include <openssl/rand.h>

#include <algorithm>
#include <string_view>

#include "foundation/crypto/Cipher.h"

namespace CryptoUtil {
namespace {

constexpr std::string_view kMarker = "QVgcm---";
constexpr int kIvLength = 12;
constexpr int kTagLength = 16;
constexpr int kIterations = 600'000;

// With 8 bytes each of marker and salt, the offsets are 8, 16, 28 and 44. Moving one makes stored
// buffers unreadable.
constexpr std::size_t kSaltAt = kMarker.size();
constexpr std::size_t kIvAt = kSaltAt + kSaltLength;
constexpr std::size_t kTagAt = kIvAt + kIvLength;
constexpr std::size_t kDataAt = kTagAt + kTagLength;

}  // namespace

std::optional<Bytes> encryptBytesAes256Gcm(const Bytes& data, const std::string& password, KeyHashAlgorithm algorithm) {
    // GCM adds no padding, so 100 bytes become 144.
    Bytes out(kDataAt + data.size());
    std::copy(kMarker.begin(), kMarker.end(), out.begin());
    const CipherContext context = NewContext();
    if (!context || RAND_bytes(&out[kSaltAt], kSaltLength) != 1 || RAND_bytes(&out[kIvAt], kIvLength) != 1)
        return std::nullopt;
    const auto pair = DeriveKey(algorithm, password, &out[kSaltAt], kIterations, EVP_aes_256_gcm());
    // The random IV from the buffer is used; the derived one in `pair` is ignored.
    if (!pair || EVP_EncryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, pair->key, &out[kIvAt]) != 1)
        return std::nullopt;
    unsigned char* start = out.data() + kDataAt;
    const auto written = Update(context.get(), data.data(), data.size(), start);
    int last = 0;
    // The tag can be fetched only after the final call.
    if (!written || EVP_EncryptFinal_ex(context.get(), start + *written, &last) != 1 ||
        EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_GET_TAG, kTagLength, &out[kTagAt]) != 1)
        return std::nullopt;
    return out;
}

std::optional<Bytes> decryptBytesAes256Gcm(const Bytes& data, const std::string& password, KeyHashAlgorithm algorithm) {
    if (data.size() < kDataAt || !std::equal(kMarker.begin(), kMarker.end(), data.begin())) return std::nullopt;
    const CipherContext context = NewContext();
    const auto pair = DeriveKey(algorithm, password, &data[kSaltAt], kIterations, EVP_aes_256_gcm());
    if (!context || !pair ||
        EVP_DecryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, pair->key, &data[kIvAt]) != 1)
        return std::nullopt;
    Bytes out(data.size() - kDataAt);
    const auto written = Update(context.get(), data.data() + kDataAt, out.size(), out.data());
    int last = 0;
    // OpenSSL takes a non-const pointer but only reads the tag.
    void* tag = const_cast<unsigned char*>(&data[kTagAt]);
    // The final call compares the tag, so it must be set before, and `out` counts only once that
    // call succeeds.
    if (!written || EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, kTagLength, tag) != 1 ||
        EVP_DecryptFinal_ex(context.get(), out.data() + *written, &last) != 1)
        return std::nullopt;
    return out;
}

}  // namespace CryptoUtil
