/*
 * Computes SHA-256 digests of buffers and files as hexadecimal text. One loop pulls the content
 * through a callback until an empty part comes; a buffer arrives as one part, a file in pieces, so
 * that a large file never lies in memory whole. A failure is an empty optional inside, which the
 * public functions pass on, turn into empty text or leave out.
 */
#include <openssl/evp.h>

#include <QDir>
#include <QFile>
#include <functional>

#include "foundation/crypto/CryptoUtil.h"

namespace CryptoUtil {
namespace {

/// `next` hands over the content part by part; an empty part ends it, no part is an error.
std::optional<std::string> Sha256(const std::function<std::optional<std::string_view>()>& next) {
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
    if (!context || EVP_DigestInit_ex(context.get(), EVP_sha256(), nullptr) != 1) return std::nullopt;
    for (;;) {
        const std::optional<std::string_view> part = next();
        if (!part) return std::nullopt;
        if (part->empty()) break;
        if (EVP_DigestUpdate(context.get(), part->data(), part->size()) != 1) return std::nullopt;
    }
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int length = 0;
    if (EVP_DigestFinal_ex(context.get(), digest, &length) != 1) return std::nullopt;
    return toHex(digest, static_cast<int>(length));
}

std::optional<std::string> HashFile(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) return std::nullopt;
    // 256 KiB, refilled by each call; the digest has taken in one part before it asks for the
    // next.
    std::vector<char> buffer(std::size_t{1} << 18);
    return Sha256([&]() -> std::optional<std::string_view> {
        const qint64 read = file.read(buffer.data(), static_cast<qint64>(buffer.size()));
        if (read < 0) return std::nullopt;
        return std::string_view(buffer.data(), static_cast<std::size_t>(read));
    });
}

}  // namespace

std::string toHex(const unsigned char* bytes, int count) {
    constexpr char kDigits[] = "0123456789abcdef";
    std::string text;
    for (int i = 0; i < count; ++i) {
        // High half first: 63 gives 3 and 15, so "3f".
        text += kDigits[bytes[i] >> 4];
        text += kDigits[bytes[i] & 15];
    }
    return text;
}

std::optional<std::string> dataToSha256(const Bytes& data) {
    std::string_view rest(reinterpret_cast<const char*>(data.data()), data.size());
    // The first call gives all the data, the second an empty part. Empty data ends at once, with
    // the digest of nothing.
    return Sha256([&] { return std::exchange(rest, std::string_view()); });
}

std::string getContentHash(const Bytes& data) {
    return dataToSha256(data).value_or("");
}

FileHash getFileHash(const std::string& path) {
    const auto hash = HashFile(QString::fromStdString(path));
    return hash ? FileHash{path, *hash} : FileHash{};
}

std::vector<FileHash> getFileListHashInFolder(const std::string& folder) {
    std::vector<FileHash> hashes;
    // An empty path would make QDir use the current folder.
    if (folder.empty()) return hashes;
    const QDir dir(QString::fromStdString(folder));
    // Files that can't be read are left out, and the names come without the folder.
    for (const QString& name : dir.entryList(QDir::Files, QDir::Name | QDir::IgnoreCase))
        if (const auto hash = HashFile(dir.filePath(name))) hashes.push_back({name.toStdString(), *hash});
    return hashes;
}

}  // namespace CryptoUtil
