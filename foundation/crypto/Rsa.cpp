/*
 * Seals data for the holder of a private key and opens it again. OpenSSL draws a random AES key
 * and IV and enciphers that key with the public one; the data itself goes through Update. The
 * result is two 32-bit lengths in the machine's byte order, the sealed key, the IV and the
 * ciphertext. Decryption checks the lengths before it follows them.
 */
#include <openssl/bio.h>
#include <openssl/pem.h>

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "foundation/crypto/Cipher.h"

namespace CryptoUtil {
namespace {

constexpr std::int32_t kIvLength = 16;
constexpr std::size_t kBlock = 16;
constexpr std::size_t kHeader = 2 * sizeof(std::int32_t);

}  // namespace

std::optional<RsaKey> readRsaKey(const std::string& key, bool isPublic) {
    // The BIO reads `key` in place without a copy, so it must not outlive that string.
    const std::unique_ptr<BIO, decltype(&BIO_free)> text(BIO_new_mem_buf(key.data(), static_cast<int>(key.size())),
                                                         &BIO_free);
    if (!text) return std::nullopt;
    // An empty passphrase, so that OpenSSL never asks for one on the terminal.
    char none[] = "";
    EVP_PKEY* read = isPublic ? PEM_read_bio_PUBKEY(text.get(), nullptr, nullptr, none)
                              : PEM_read_bio_PrivateKey(text.get(), nullptr, nullptr, none);
    if (!read) return std::nullopt;
    return RsaKey(read, &EVP_PKEY_free);
}

std::optional<Bytes> encryptBytesRsa(const unsigned char* data, unsigned long size, const std::string& publicKey) {
    const auto key = readRsaKey(publicKey, true);
    const CipherContext context = NewContext();
    if (!key || !context) return std::nullopt;
    // The largest size that a sealed key can have; the real one comes back in `sealedLength`.
    Bytes sealed(static_cast<std::size_t>(EVP_PKEY_size(key->get())));
    unsigned char iv[EVP_MAX_IV_LENGTH];
    unsigned char* target = sealed.data();
    std::int32_t sealedLength = 0;
    EVP_PKEY* keys[] = {key->get()};
    // On success this returns the number of keys, here 1.
    if (EVP_SealInit(context.get(), EVP_aes_256_cbc(), &target, &sealedLength, iv, keys, 1) != 1) return std::nullopt;

    // With a 2048-bit key this is 8 + 256 + 16 = 280; 20 bytes of data are padded to 32, so 312 in
    // all.
    const std::size_t start = kHeader + static_cast<std::size_t>(sealedLength) + kIvLength;
    Bytes out(start + (size / kBlock + 1) * kBlock);
    std::memcpy(out.data(), &sealedLength, sizeof sealedLength);
    std::memcpy(out.data() + sizeof sealedLength, &kIvLength, sizeof kIvLength);
    std::copy_n(sealed.begin(), sealedLength, out.begin() + kHeader);
    std::copy_n(iv, kIvLength, out.data() + start - kIvLength);
    const auto written = Update(context.get(), data, size, out.data() + start);
    int last = 0;
    if (!written || EVP_SealFinal(context.get(), out.data() + start + *written, &last) != 1) return std::nullopt;
    return out;
}

std::optional<Bytes> encryptBytesRsa(const Bytes& data, const std::string& publicKey) {
    return encryptBytesRsa(data.data(), data.size(), publicKey);
}

std::optional<Bytes> decryptBytesRsa(const unsigned char* data, unsigned long size, const std::string& privateKey) {
    const auto key = readRsaKey(privateKey, false);
    const CipherContext context = NewContext();
    if (!key || !context || size < kHeader) return std::nullopt;
    std::int32_t lengths[2];
    std::memcpy(lengths, data, kHeader);
    // OpenSSL reads 16 bytes of IV, so a shorter one is refused; the excess of a longer one is
    // skipped through `start`.
    if (lengths[0] < 0 || lengths[1] < kIvLength) return std::nullopt;
    const std::size_t ivAt = kHeader + static_cast<std::size_t>(lengths[0]);
    const std::size_t start = ivAt + static_cast<std::size_t>(lengths[1]);
    // Up to this test nothing past the two lengths is read.
    if (start > size) return std::nullopt;
    // Success may be any positive number here, not just 1.
    if (EVP_OpenInit(context.get(), EVP_aes_256_cbc(), data + kHeader, lengths[0], data + ivAt, key->get()) <= 0)
        return std::nullopt;
    // Deciphering may need room for a block more than the input; the resize below drops that and
    // the padding.
    Bytes out(size - start + kBlock);
    const auto written = Update(context.get(), data + start, size - start, out.data());
    int last = 0;
    if (!written || EVP_OpenFinal(context.get(), out.data() + *written, &last) != 1) return std::nullopt;
    out.resize(*written + static_cast<std::size_t>(last));
    return out;
}

std::optional<Bytes> decryptBytesRsa(const Bytes& data, const std::string& privateKey) {
    return decryptBytesRsa(data.data(), data.size(), privateKey);
}

}  // namespace CryptoUtil
