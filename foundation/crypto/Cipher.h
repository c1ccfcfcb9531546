#pragma once

#include <openssl/evp.h>

#include <memory>
#include <optional>
#include <string>

#include "foundation/crypto/CryptoUtil.h"

namespace CryptoUtil {

inline constexpr int kSaltLength = 8;

struct KeyPair {
    unsigned char key[EVP_MAX_KEY_LENGTH] = {};
    unsigned char iv[EVP_MAX_IV_LENGTH] = {};
    ~KeyPair();
};

using CipherContext = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;
inline CipherContext NewContext() {
    return {EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free};
}

/// One round over the password and 8 bytes of salt.
std::optional<KeyPair> getSimplePair(const std::string& password, const unsigned char* salt, const EVP_CIPHER* cipher,
                                     const EVP_MD* digest);
std::optional<KeyPair> getPBKDF2Pair(const std::string& password, const unsigned char* salt, int saltLength,
                                     int iterations, const EVP_CIPHER* cipher);
std::optional<KeyPair> DeriveKey(KeyHashAlgorithm algorithm, const std::string& password, const unsigned char* salt,
                                 int iterations, const EVP_CIPHER* cipher);

/// Runs the whole input through an initialised context; returns how many bytes came out.
std::optional<std::size_t> Update(EVP_CIPHER_CTX* context, const unsigned char* in, std::size_t size,
                                  unsigned char* out);

}  // namespace CryptoUtil
