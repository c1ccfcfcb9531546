/*
 * Enciphers and deciphers buffers and files with a password in the salted CBC layout. Key and IV
 * are derived from the password and the salt that the buffer carries, then the data runs through
 * Update and a final OpenSSL call. The overloads end in one encrypting and one decrypting
 * function. The file functions read everything, convert it in memory and write only a complete
 * result.
 */
#include <openssl/rand.h>

#include <QFile>
#include <algorithm>

#include "foundation/crypto/Cipher.h"
#include "foundation/files/WriteFile.h"

namespace CryptoUtil {
namespace {

constexpr std::size_t kBlock = 16;
// Matters only for PBKDF2. The count isn't stored in the buffer, so both directions must share it.
constexpr int kCbcIterations = 1;

std::optional<Bytes> ReadWhole(const std::string& path) {
    QFile file(QString::fromStdString(path));
    if (!file.open(QIODevice::ReadOnly)) return std::nullopt;
    const qint64 size = file.size();
    Bytes bytes(static_cast<std::size_t>(size));
    // A short read counts as failure; an empty file gives an empty buffer.
    if (file.read(reinterpret_cast<char*>(bytes.data()), size) != size) return std::nullopt;
    return bytes;
}

bool WriteWhole(const std::string& path, const std::optional<Bytes>& bytes) {
    // Without bytes the target isn't touched.
    return bytes &&
           WriteFile(QString::fromStdString(path), {reinterpret_cast<const char*>(bytes->data()), bytes->size()});
}

}  // namespace

const std::string& GetMagicHeader() {
    static const std::string header = "Salted__";
    return header;
}

std::optional<Bytes> encryptBytesAes256(const unsigned char* data, unsigned long size, const std::string& password,
                                        KeyHashAlgorithm algorithm) {
    const std::string& magic = GetMagicHeader();
    const std::size_t start = magic.size() + kSaltLength;
    // Padding always adds 1 to 16 bytes: 20 bytes of data become 32 after the 16-byte header, 48
    // in all, and 32 bytes become 48, so 64 in all.
    Bytes out(start + (size / kBlock + 1) * kBlock);
    std::copy(magic.begin(), magic.end(), out.begin());
    unsigned char* salt = out.data() + magic.size();
    const CipherContext context = NewContext();
    // The salt is drawn straight into the output and must be there before the key is derived from
    // it.
    if (!context || RAND_bytes(salt, kSaltLength) != 1) return std::nullopt;
    const auto pair = DeriveKey(algorithm, password, salt, kCbcIterations, EVP_aes_256_cbc());
    if (!pair || EVP_EncryptInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, pair->key, pair->iv) != 1)
        return std::nullopt;
    const auto written = Update(context.get(), data, size, out.data() + start);
    int last = 0;
    // The last, padded block goes behind what Update wrote.
    if (!written || EVP_EncryptFinal_ex(context.get(), out.data() + start + *written, &last) != 1) return std::nullopt;
    return out;
}

std::optional<Bytes> encryptBytesAes256(const Bytes& data, const std::string& password, KeyHashAlgorithm algorithm) {
    return encryptBytesAes256(data.data(), data.size(), password, algorithm);
}

// On failure `out` may already hold deciphered bytes, since the padding is checked last.
std::optional<unsigned long> decryptBytesAes256(const unsigned char* data, unsigned long size, unsigned char* out,
                                                const std::string& password, KeyHashAlgorithm algorithm) {
    const std::string& magic = GetMagicHeader();
    const std::size_t start = magic.size() + kSaltLength;
    if (size < start || !std::equal(magic.begin(), magic.end(), data)) return std::nullopt;
    const CipherContext context = NewContext();
    const auto pair = DeriveKey(algorithm, password, data + magic.size(), kCbcIterations, EVP_aes_256_cbc());
    if (!context || !pair || EVP_DecryptInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, pair->key, pair->iv) != 1)
        return std::nullopt;
    // OpenSSL may need room for a block more than the ciphertext; the 16 header bytes left out
    // here make `size` bytes enough.
    const auto written = Update(context.get(), data + start, size - start, out);
    int last = 0;
    if (!written || EVP_DecryptFinal_ex(context.get(), out + *written, &last) != 1) return std::nullopt;
    return *written + static_cast<unsigned long>(last);
}

std::optional<Bytes> decryptBytesAes256(const unsigned char* data, unsigned long size, const std::string& password,
                                        KeyHashAlgorithm algorithm) {
    Bytes out(size);
    const auto written = decryptBytesAes256(data, size, out.data(), password, algorithm);
    if (!written) return std::nullopt;
    // Drops the room that header and padding took.
    out.resize(*written);
    return out;
}

std::optional<Bytes> decryptBytesAes256(const Bytes& data, const std::string& password, KeyHashAlgorithm algorithm) {
    return decryptBytesAes256(data.data(), data.size(), password, algorithm);
}

bool encryptFileAes256(const std::string& input, const std::string& output, const std::string& password,
                       KeyHashAlgorithm algorithm) {
    const auto bytes = ReadWhole(input);
    return bytes && WriteWhole(output, encryptBytesAes256(*bytes, password, algorithm));
}

bool decryptFileAes256(const std::string& input, const std::string& output, const std::string& password,
                       KeyHashAlgorithm algorithm) {
    const auto bytes = ReadWhole(input);
    return bytes && WriteWhole(output, decryptBytesAes256(*bytes, password, algorithm));
}

}  // namespace CryptoUtil
