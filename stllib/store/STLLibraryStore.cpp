/*
 * Sets up the folders and the key of the library, and turns bytes into the sealed form on the disk
 * and back. Sealing puts a mark and the plain size before a zstd frame and encrypts the whole;
 * opening undoes this in reverse and checks each stage. The catalogue methods here only translate
 * between JSON and records. Whoever changes the layout must change both directions together, or
 * files already written can't be read.
 */
#include "stllib/store/STLLibraryStore.h"

#include <zstd.h>

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <QtEndian>

#include "foundation/crypto/CryptoUtil.h"
#include "stllib/catalogue/parseCatalogue.h"
#include "stllib/catalogue/serializeCatalogue.h"

namespace stllib::impl::store {

namespace {

constexpr QLatin1String kDecryptDirName("decrypted");
constexpr QLatin1String kCatalogueFile("catalogue.rje");
constexpr QLatin1String kLocalCatalogueFile("local_catalogue.rje");
constexpr QLatin1String kManifestFile("manifest.rje");

constexpr char kCompressionHeader[] = "QVZSTD1";
// The array ends with a zero byte that isn't written: 8 - 1 = 7 bytes of mark, and with the 8
// bytes of the size the header has 15.
constexpr int kMarkLength = sizeof(kCompressionHeader) - 1;
constexpr int kHeaderLength = kMarkLength + 8;
// The key is long and random, so one round of hashing is enough.
constexpr auto kDerivation = CryptoUtil::KeyHashAlgorithm::SHA256;

// The temporary folder serves only when the system names no data folder.
QString DefaultCacheRoot() {
    const QString data = QStandardPaths::writableLocation(QStandardPaths::AppLocalDataLocation);
    return data.isEmpty() ? QDir::tempPath() + "/stl_cache" : QDir(data).filePath("stl_cache");
}

}  // namespace

STLLibraryStore::STLLibraryStore(const STLLibraryStoreConfig& config) : m_config(config) {
    // The cache root comes first, since the default decrypt root lies in it: "/data/lib" gives
    // "/data/lib/decrypted".
    if (m_config.cacheRoot.isEmpty()) m_config.cacheRoot = DefaultCacheRoot();
    if (m_config.decryptRoot.isEmpty()) m_config.decryptRoot = QDir(m_config.cacheRoot).filePath(kDecryptDirName);
    if (m_config.masterKey.empty()) m_config.masterKey = CryptoUtil::GetCADESTLEncryptionPassword();
}

// Forgets the manifest in memory, so that it is loaded anew from the other folder. Entries of an
// open batch are dropped unsaved. The decrypt root stays where it was, even if it came from the
// old cache root.
void STLLibraryStore::setCacheRoot(const QString& folder) {
    m_config.cacheRoot = folder;
    const std::lock_guard lock(m_mutex);
    m_loaded = m_batch = m_savePending = false;
    m_entries.clear();
    m_positions.clear();
}

QString STLLibraryStore::cataloguePath(bool local) const {
    return QDir(m_config.cacheRoot).filePath(local ? kLocalCatalogueFile : kCatalogueFile);
}
QString STLLibraryStore::manifestPath() const {
    return QDir(m_config.cacheRoot).filePath(kManifestFile);
}
QString STLLibraryStore::decryptedFilePath(quint64 stlDataId, quint64 revisionId) const {
    return QDir(m_config.decryptRoot).filePath(QStringLiteral("%1_%2.stl").arg(stlDataId).arg(revisionId));
}
QString STLLibraryStore::payloadFilePath(const QString& name) const {
    return QDir(m_config.payloadRoot).filePath(name);
}
QString STLLibraryStore::legacyPayloadFilePath(const QString& name) const {
    return QDir(m_config.payloadRoot).filePath(QStringLiteral("payload/%1").arg(name));
}
// Looks in the payload root first and then in its "payload" subfolder. A name with a slash already
// states its folder and isn't tried there. If neither file exists, the result is the first path,
// so a path doesn't prove that there is a file.
QString STLLibraryStore::resolveReadablePayloadFilePath(const QString& name) const {
    const QString path = payloadFilePath(name);
    if (QFileInfo::exists(path) || name.contains('/')) return path;
    const QString legacy = legacyPayloadFilePath(name);
    return QFileInfo::exists(legacy) ? legacy : path;
}

void STLLibraryStore::ensureDirectories() const {
    for (const QString& folder : {m_config.cacheRoot, m_config.payloadRoot, m_config.decryptRoot})
        if (!folder.isEmpty()) QDir().mkpath(folder);
}

std::optional<QByteArray> STLLibraryStore::compressAndEncrypt(const QByteArray& plain) const {
    if (m_config.masterKey.empty()) return std::nullopt;
    const std::size_t size = static_cast<std::size_t>(plain.size());
    // Room for the worst case, as zstd may make small or random data longer. The unused end is cut
    // off after compressing.
    CryptoUtil::Bytes packed(kHeaderLength + ZSTD_compressBound(size));
    std::memcpy(packed.data(), kCompressionHeader, kMarkLength);
    // A fixed byte order keeps the files readable on another kind of machine.
    qToLittleEndian<qint64>(plain.size(), packed.data() + kMarkLength);
    const std::size_t written =
        ZSTD_compress(packed.data() + kHeaderLength, packed.size() - kHeaderLength, plain.constData(), size, 3);
    if (ZSTD_isError(written)) return std::nullopt;
    packed.resize(kHeaderLength + written);
    // Encryption comes after compression, because encrypted bytes hardly shrink.
    const auto sealed = CryptoUtil::encryptBytesAes256Gcm(packed, m_config.masterKey, kDerivation);
    if (!sealed) return std::nullopt;
    return QByteArray(reinterpret_cast<const char*>(sealed->data()), static_cast<int>(sealed->size()));
}

std::optional<QByteArray> STLLibraryStore::decryptAndDecompress(const QByteArray& sealed) const {
    if (m_config.masterKey.empty()) return std::nullopt;
    // GCM verifies the bytes while it decrypts, so a wrong key or a changed file ends here with no
    // value.
    const auto packed =
        CryptoUtil::decryptBytesAes256Gcm({sealed.begin(), sealed.end()}, m_config.masterKey, kDerivation);
    // The length is tested before the mark and the size are read, or a short text would be read
    // past its end.
    if (!packed || packed->size() < kHeaderLength || std::memcmp(packed->data(), kCompressionHeader, kMarkLength) != 0)
        return std::nullopt;
    const qint64 size = qFromLittleEndian<qint64>(packed->data() + kMarkLength);
    const auto* frame = packed->data() + kHeaderLength;
    const std::size_t frameSize = packed->size() - kHeaderLength;
    // Gives an empty array that isn't null, so empty content remains distinct from a failure,
    // which has no value.
    if (size == 0) return QByteArray("");
    // The frame states its size too, so a false header can't ask for memory.
    if (size < 0 || size >= std::numeric_limits<int>::max() ||
        ZSTD_getFrameContentSize(frame, frameSize) != static_cast<unsigned long long>(size))
        return std::nullopt;
    QByteArray plain(static_cast<int>(size), Qt::Uninitialized);
    const std::size_t read = ZSTD_decompress(plain.data(), static_cast<std::size_t>(size), frame, frameSize);
    // On an error zstd returns a code near the top of the range of `size_t`. It can't equal
    // `size`, so this one comparison covers errors and short output.
    return read == static_cast<std::size_t>(size) ? std::optional(plain) : std::nullopt;
}

std::optional<STLLibraryStore::Catalogue> STLLibraryStore::parseCatalogueJson(const QByteArray& json,
                                                                              QStringList* skipped) {
    if (json.isEmpty()) return std::nullopt;
    return ssc::stlapi::simdjson_parser::parseCatalogue(json.constData(), static_cast<std::size_t>(json.size()),
                                                        skipped);
}

std::optional<QByteArray> STLLibraryStore::serializeCatalogueJson(const Catalogue& catalogue) {
    return ssc::stlapi::rapidjson_serializer::serializeCatalogue(catalogue);
}

}  // namespace stllib::impl::store
