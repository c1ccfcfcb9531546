#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

struct evp_pkey_st;

/// Encryption and digests of buffers and files. Nothing here throws or logs: a failure is an empty
/// result. Paths are UTF-8.
namespace CryptoUtil {

using Bytes = std::vector<unsigned char>;

/// How a password and a salt become a key.
enum class KeyHashAlgorithm : int { MD5, SHA256, PBKDF2 };

struct FileHash {
    std::string file;
    std::string hash;
};

/// Settings of the installation, read once. In the group "Encryption" of the settings; without
/// one the installation makes up its own. Computers that exchange enciphered files need the same ones.
const std::string& GetCADEncryptionPassword();
const std::string& GetCADESTLEncryptionPassword();
const std::string& GetVarororAzerudiPrivKey();
const std::string& GetVarororAzerudiPubKey();
inline KeyHashAlgorithm GetCADEncryptionAlgorithm() {
    return KeyHashAlgorithm::PBKDF2;
}

/// Opens every buffer of the CBC format, which is that of `openssl enc -aes-256-cbc`.
const std::string& GetMagicHeader();

/// AES-256-CBC: the marker, 8 bytes of salt, the ciphertext. A wrong password is noticed only by the
/// padding, so rarely it gives wrong bytes.
std::optional<Bytes> encryptBytesAes256(const unsigned char* data, unsigned long size, const std::string& password,
                                        KeyHashAlgorithm algorithm);
std::optional<Bytes> encryptBytesAes256(const Bytes& data, const std::string& password, KeyHashAlgorithm algorithm);
/// `out` needs room for `size` bytes; returns how many were written.
std::optional<unsigned long> decryptBytesAes256(const unsigned char* data, unsigned long size, unsigned char* out,
                                                const std::string& password, KeyHashAlgorithm algorithm);
std::optional<Bytes> decryptBytesAes256(const unsigned char* data, unsigned long size, const std::string& password,
                                        KeyHashAlgorithm algorithm);
std::optional<Bytes> decryptBytesAes256(const Bytes& data, const std::string& password, KeyHashAlgorithm algorithm);

/// The output may be the input; after a failure it is as it was.
bool encryptFileAes256(const std::string& input, const std::string& output, const std::string& password,
                       KeyHashAlgorithm algorithm);
bool decryptFileAes256(const std::string& input, const std::string& output, const std::string& password,
                       KeyHashAlgorithm algorithm);

/// AES-256-GCM, which notices every change and a wrong password. Takes a fifth of a second with PBKDF2.
std::optional<Bytes> encryptBytesAes256Gcm(const Bytes& data, const std::string& password, KeyHashAlgorithm algorithm);
std::optional<Bytes> decryptBytesAes256Gcm(const Bytes& data, const std::string& password, KeyHashAlgorithm algorithm);

using RsaKey = std::unique_ptr<evp_pkey_st, void (*)(evp_pkey_st*)>;
/// From a PEM text.
std::optional<RsaKey> readRsaKey(const std::string& key, bool isPublic);

/// A random AES-256-CBC key, sealed with the public key, before what it encrypts.
std::optional<Bytes> encryptBytesRsa(const unsigned char* data, unsigned long size, const std::string& publicKey);
std::optional<Bytes> encryptBytesRsa(const Bytes& data, const std::string& publicKey);
std::optional<Bytes> decryptBytesRsa(const unsigned char* data, unsigned long size, const std::string& privateKey);
std::optional<Bytes> decryptBytesRsa(const Bytes& data, const std::string& privateKey);

/// Lowercase hexadecimal digits, two a byte.
std::string toHex(const unsigned char* bytes, int count);
/// SHA-256 as hexadecimal text.
std::optional<std::string> dataToSha256(const Bytes& data);
std::string getContentHash(const Bytes& data);
/// Both members are empty when the file can't be read.
FileHash getFileHash(const std::string& path);
/// The visible files directly in the folder, by name without regard to case.
std::vector<FileHash> getFileListHashInFolder(const std::string& folder);

}  // namespace CryptoUtil
