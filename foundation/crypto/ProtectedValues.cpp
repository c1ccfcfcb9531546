/*
 * Keeps named texts in one enciphered JSON file, with the random key in a file elsewhere. Both
 * public functions take the mutex and load the whole store through ReadStore; writing then changes
 * one entry, enciphers everything again and replaces the file. The helpers don't lock, so they
 * must be called with the mutex held.
 */
#include "foundation/crypto/ProtectedValues.h"

#include <openssl/rand.h>

#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSaveFile>
#include <mutex>

#include "foundation/crypto/CryptoUtil.h"
#include "foundation/paths/folders.h"
#include "platform/folders.h"

namespace {

constexpr int kKeyLength = 32;

std::mutex mutex;

QString StorePath() {
    return getUserTempDir() + "protected.dat";
}
QString KeyPath() {
    return platform::ConfigFolder() + "/quvero-keys/protected.key";
}

QByteArray ReadWhole(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

bool WritePrivate(const QString& path, const QByteArray& bytes) {
    // QSaveFile replaces the target only at commit, so a failure before that leaves the old file.
    // The permissions are set before any content is written.
    QSaveFile file(path);
    return platform::MakePrivateFolder(QFileInfo(path).path()) && file.open(QIODevice::WriteOnly) &&
           file.setPermissions(QFile::ReadOwner | QFile::WriteOwner) && file.write(bytes) == bytes.size() &&
           file.flush() && file.commit();
}

/// Empty when there is none and none can be made.
std::string Key(bool create) {
    QByteArray key = ReadWhole(KeyPath());
    // A file of another length counts as no key; only with `create` is a new one made.
    if (key.size() != kKeyLength && create) {
        key.resize(kKeyLength);
        if (RAND_bytes(reinterpret_cast<unsigned char*>(key.data()), kKeyLength) != 1 || !WritePrivate(KeyPath(), key))
            return {};
    }
    return key.size() == kKeyLength ? key.toStdString() : std::string();
}

// The key is random already, so one round of hashing is enough.
constexpr auto kDerivation = CryptoUtil::KeyHashAlgorithm::SHA256;

// Nothing when store or key is missing or the two don't fit; a store without entries is an empty
// object. WriteProtectedValue relies on the difference.
std::optional<QJsonObject> ReadStore() {
    const QByteArray bytes = ReadWhole(StorePath());
    const std::string key = Key(false);
    if (bytes.isEmpty() || key.empty()) return std::nullopt;
    // The derivation isn't recorded in the file, so it must be the one used for writing.
    const auto plain = CryptoUtil::decryptBytesAes256Gcm({bytes.begin(), bytes.end()}, key, kDerivation);
    if (!plain) return std::nullopt;
    const auto* text = reinterpret_cast<const char*>(plain->data());
    return QJsonDocument::fromJson(QByteArray(text, static_cast<int>(plain->size()))).object();
}

}  // namespace

QString ReadProtectedValue(const QString& key) {
    const std::lock_guard lock(mutex);
    return ReadStore().value_or(QJsonObject()).value(key).toString();
}

bool WriteProtectedValue(const QString& key, const QString& value) {
    const std::lock_guard lock(mutex);
    std::optional<QJsonObject> values = ReadStore();
    if (!values) {
        // Not legible now doesn't mean never: a restored key would open it again.
        if (QFileInfo(StorePath()).size() > 0 &&
            !QFile::rename(StorePath(), StorePath() + QDateTime::currentDateTime().toString(".yyyyMMdd-hhmmsszzz")))
            return false;
        // Starts anew once the illegible store, if there was one, is out of the way.
        values.emplace();
    }
    if (value.isEmpty())
        values->remove(key);
    else
        values->insert(key, value);
    const QByteArray text = QJsonDocument(*values).toJson(QJsonDocument::Compact);
    // Comes after the old store is read or moved aside, since it may replace the key file.
    const std::string secret = Key(true);
    if (secret.empty()) return false;
    const auto bytes = CryptoUtil::encryptBytesAes256Gcm({text.begin(), text.end()}, secret, kDerivation);
    return bytes && WritePrivate(StorePath(), QByteArray(reinterpret_cast<const char*>(bytes->data()),
                                                         static_cast<int>(bytes->size())));
}
