/*
 * Turns passwords into keys and pushes data through OpenSSL contexts. DeriveKey picks one of two
 * derivations, each of which fills a key and an IV sized for the given cipher, and Update feeds a
 * context that the caller has initialised. The caller still has to make the final call.
 */
#include "foundation/crypto/Cipher.h"

#include <openssl/crypto.h>

#include <algorithm>

namespace CryptoUtil {

KeyPair::~KeyPair() {
    // A plain memset could be optimised away just before the object dies; this call isn't. Each
    // copy of a pair wipes itself.
    OPENSSL_cleanse(this, sizeof *this);
}

std::optional<KeyPair> getSimplePair(const std::string& password, const unsigned char* salt, const EVP_CIPHER* cipher,
                                     const EVP_MD* digest) {
    KeyPair pair;
    const auto* text = reinterpret_cast<const unsigned char*>(password.data());
    if (EVP_BytesToKey(cipher, digest, salt, text, static_cast<int>(password.size()), 1, pair.key, pair.iv) <= 0)
        return std::nullopt;
    return pair;
}

std::optional<KeyPair> getPBKDF2Pair(const std::string& password, const unsigned char* salt, int saltLength,
                                     int iterations, const EVP_CIPHER* cipher) {
    const int keyLength = EVP_CIPHER_key_length(cipher);
    const int ivLength = EVP_CIPHER_iv_length(cipher);
    unsigned char derived[EVP_MAX_KEY_LENGTH + EVP_MAX_IV_LENGTH];
    if (PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()), salt, saltLength, iterations,
                          EVP_sha256(), keyLength + ivLength, derived) != 1)
        return std::nullopt;
    KeyPair pair;
    // Key and IV are cut from one output: for AES-256-CBC bytes 0 to 31 and 32 to 47.
    std::copy_n(derived, keyLength, pair.key);
    std::copy_n(derived + keyLength, ivLength, pair.iv);
    OPENSSL_cleanse(derived, sizeof derived);
    return pair;
}

std::optional<KeyPair> DeriveKey(KeyHashAlgorithm algorithm, const std::string& password, const unsigned char* salt,
                                 int iterations, const EVP_CIPHER* cipher) {
    switch (algorithm) {
        case KeyHashAlgorithm::MD5:
            return getSimplePair(password, salt, cipher, EVP_md5());
        case KeyHashAlgorithm::SHA256:
            return getSimplePair(password, salt, cipher, EVP_sha256());
        case KeyHashAlgorithm::PBKDF2:
            return getPBKDF2Pair(password, salt, kSaltLength, iterations, cipher);
    }
    // Reached only by a number cast to the enum that matches none of its values.
    return std::nullopt;
}

std::optional<std::size_t> Update(EVP_CIPHER_CTX* context, const unsigned char* in, std::size_t size,
                                  unsigned char* out) {
    // OpenSSL counts in `int`.
    constexpr std::size_t kStep = std::size_t{1} << 30;
    std::size_t written = 0;
    // 2.5 GiB go through in three steps, of 1, 1 and 0.5 GiB; empty input makes no call and gives
    // 0.
    for (std::size_t done = 0; done < size; done += kStep) {
        int length = 0;
        if (EVP_CipherUpdate(context, out + written, &length, in + done,
                             static_cast<int>(std::min(kStep, size - done))) != 1)
            return std::nullopt;
        // This may lag behind the input, as CBC holds back a block until the final call.
        written += static_cast<std::size_t>(length);
    }
    return written;
}

}  // namespace CryptoUtil
