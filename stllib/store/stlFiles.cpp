/*
 * Keeps the sealed mesh files of a library and the manifest that lists them, with one entry per
 * data id. Storing writes the payload first and its entry after; reading looks up the entry and
 * then opens the payload it names. The manifest is loaded on first use into m_entries, with
 * m_positions as the index by data id, both guarded by m_mutex. Changes are saved at once unless a
 * batch is open; then the end of the batch saves them.
 */
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>
#include <simdjson.h>

#include <QDir>

#include "stllib/store/STLLibraryStore.h"
#include "stllib/store/files.h"

namespace stllib::impl::store {

namespace {

// A missing key, a negative number, a fraction or a text reads as 0, which for a data id means
// none.
quint64 readJsonUint64(simdjson::dom::object object, const char* key) {
    std::uint64_t value = 0;
    return object[key].get_uint64().get(value) ? 0 : value;
}

QString ReadText(simdjson::dom::object object, const char* key) {
    simdjson::dom::element value;
    if (object[key].get(value)) return {};
    // value() throws if the element isn't a text; loadManifestUnlocked catches that and takes the
    // manifest as unreadable.
    const std::string_view text = value.get_string().value();
    return QString::fromUtf8(text.data(), static_cast<int>(text.size()));
}

/// The data id in a payload's name, s_ID.res; 0 for other names.
quint64 IdOfPayload(const QString& filename) {
    const QString name = filename.trimmed();
    // The 6 counts the two characters of s_ and the four of .res, so s_42.res gives 42. A middle
    // part that isn't a number gives 0 too.
    return name.startsWith("s_") && name.endsWith(".res") ? name.mid(2, name.size() - 6).toULongLong() : 0;
}

void RemovePayload(const QString& path) {
    QFile::remove(path);
    QFile::remove(path + QStringLiteral(".metadata"));
}

}  // namespace

bool STLLibraryStore::storeStlFile(quint64 stlDataId, quint64 revisionId, const QString& etag,
                                   const QByteArray& bytes) {
    ensureDirectories();
    if (stlDataId == 0 || m_config.payloadRoot.isEmpty()) return false;
    const auto sealed = compressAndEncrypt(bytes);
    const QString name = QStringLiteral("s_%1.res").arg(stlDataId);
    // The payload goes to disk before its entry is made, so a failed write adds no entry that
    // leads nowhere.
    if (!sealed || !WriteWhole(payloadFilePath(name), *sealed)) return false;
    return recordStlFile(stlDataId, revisionId, etag.isEmpty() ? Sha256(bytes) : etag, name,
                         static_cast<quint64>(sealed->size()));
}

bool STLLibraryStore::recordStlFile(quint64 stlDataId, quint64 revisionId, const QString& etag, const QString& filename,
                                    quint64 size) {
    // Loading comes before the lock because ensureManifestLoaded takes m_mutex itself.
    if (stlDataId == 0 || filename.isEmpty() || !ensureManifestLoaded()) return false;
    const std::lock_guard lock(m_mutex);
    PutLocked({stlDataId, revisionId, etag, filename, size});
    m_savePending = true;
    // Within a batch, true means that the entry is in memory, not that it is on disk.
    return m_batch || saveManifestLocked();
}

void STLLibraryStore::beginManifestBatch() {
    const std::lock_guard lock(m_mutex);
    m_batch = true;
}

bool STLLibraryStore::endManifestBatchAndFlush() {
    const std::lock_guard lock(m_mutex);
    m_batch = false;
    // If this save fails, m_savePending stays set, so the next change or batch end writes the
    // entries.
    return !m_savePending || saveManifestLocked();
}

void STLLibraryStore::PutLocked(const ManifestEntry& entry) const {
    // The size is taken before the push and is thus the index the new entry gets. A known id keeps
    // its place and has its entry overwritten, so ids stay unique.
    const auto [position, isNew] = m_positions.try_emplace(entry.stlDataId, m_entries.size());
    if (isNew)
        m_entries.push_back(entry);
    else
        m_entries[position->second] = entry;
}

// The pointer leads into m_entries, so use it only while holding the lock; a later PutLocked may
// move the storage.
const STLLibraryStore::ManifestEntry* STLLibraryStore::FindLocked(quint64 stlDataId) const {
    const auto found = m_positions.find(stlDataId);
    return found == m_positions.end() ? nullptr : &m_entries[found->second];
}

bool STLLibraryStore::ensureManifestLoaded() const {
    const std::lock_guard lock(m_mutex);
    if (m_loaded) return true;
    if (!loadManifestUnlocked()) {
        // When loading fails, the entries are rebuilt from the payloads and saved. m_loaded stays
        // false until that save succeeds, so the next call starts over.
        SetAside(manifestPath());
        RebuildManifestLocked();
        m_loaded = saveManifestLocked();
        return m_loaded;
    }
    return m_loaded = true;
}

bool STLLibraryStore::loadManifestUnlocked() const {
    m_entries.clear();
    m_positions.clear();
    const auto sealed = ReadWhole(manifestPath());
    const auto json = sealed ? decryptAndDecompress(*sealed) : std::nullopt;
    if (!json) return false;
    try {
        simdjson::dom::parser parser;
        const simdjson::dom::element root = parser.parse(json->constData(), static_cast<std::size_t>(json->size()));
        simdjson::dom::array files;
        if (root["files"].get(files)) return true;
        bool changed = false;
        for (const simdjson::dom::object file : files) {
            ManifestEntry entry{readJsonUint64(file, "stlDataId"), readJsonUint64(file, "revisionId"),
                                ReadText(file, "etag"), ReadText(file, "filename"), readJsonUint64(file, "size")};
            // The id in the file name wins over the stored one, as in a rebuild: an entry with id
            // 5 and s_7.res becomes 7. Names of another shape keep the stored id.
            const quint64 named = IdOfPayload(entry.filename);
            changed |= named != 0 && named != entry.stlDataId;
            if (named != 0) entry.stlDataId = named;
            const bool usable = entry.stlDataId != 0 && !entry.filename.isEmpty();
            // Corrected, dropped and doubled entries mark the list as changed, and it is saved
            // once after the loop. Of two entries with the same id the later one wins.
            changed |= !usable || m_positions.count(entry.stlDataId);
            if (usable) PutLocked(entry);
        }
        return !changed || saveManifestLocked();
    } catch (const simdjson::simdjson_error&) {
        return false;
    }
}

/// The payloads tell what they are: their names hold the data ids, their content gives the tags.
void STLLibraryStore::RebuildManifestLocked() const {
    m_entries.clear();
    m_positions.clear();
    if (m_config.payloadRoot.isEmpty()) return;
    for (const QString& name : QDir(m_config.payloadRoot).entryList({"s_*.res"}, QDir::Files)) {
        const auto sealed = ReadWhole(payloadFilePath(name));
        const auto bytes = sealed ? decryptAndDecompress(*sealed) : std::nullopt;
        const quint64 id = IdOfPayload(name);
        // Payloads that can't be opened are left out. The revision can't be read from a payload,
        // so 1 is entered; the tag is the hash storeStlFile uses when it is given none.
        if (bytes && id != 0) PutLocked({id, 1, Sha256(*bytes), name, static_cast<quint64>(sealed->size())});
    }
}

bool STLLibraryStore::saveManifestLocked() const {
    ensureDirectories();
    rapidjson::StringBuffer buffer;
    rapidjson::Writer out(buffer);
    const auto text = [&](const char* key, const QString& value) {
        const QByteArray utf8 = value.toUtf8();
        out.Key(key);
        out.String(utf8.constData(), static_cast<unsigned>(utf8.size()));
    };
    const auto number = [&](const char* key, quint64 value) {
        out.Key(key);
        out.Uint64(value);
    };
    out.StartObject();
    out.Key("files");
    out.StartArray();
    for (const ManifestEntry& entry : m_entries) {
        out.StartObject();
        text("etag", entry.etag);
        text("filename", entry.filename);
        number("revisionId", entry.revisionId);
        number("size", entry.size);
        number("stlDataId", entry.stlDataId);
        out.EndObject();
    }
    out.EndArray();
    number("version", 1);
    out.EndObject();
    const auto sealed = compressAndEncrypt(QByteArray(buffer.GetString(), static_cast<int>(buffer.GetSize())));
    const bool saved = sealed && WriteWhole(manifestPath(), *sealed);
    // Cleared only after the file is written, so a failed save isn't forgotten.
    if (saved) m_savePending = false;
    return saved;
}

std::optional<QByteArray> STLLibraryStore::readStlFile(quint64 stlDataId, const QString& etag) const {
    if (m_config.payloadRoot.isEmpty() || !ensureManifestLoaded()) return std::nullopt;
    QString name;
    {
        const std::lock_guard lock(m_mutex);
        const ManifestEntry* entry = FindLocked(stlDataId);
        // An empty tag accepts whichever version is stored.
        if (!entry || (!etag.isEmpty() && entry->etag != etag)) return std::nullopt;
        // The name is copied out so that the lock needn't be held while a large file is read and
        // unsealed.
        name = entry->filename;
    }
    const auto sealed = ReadWhole(resolveReadablePayloadFilePath(name));
    return sealed ? decryptAndDecompress(*sealed) : std::nullopt;
}

std::optional<QString> STLLibraryStore::materializeStlFile(quint64 stlDataId, quint64 revisionId,
                                                           const QString& etag) const {
    auto bytes = readStlFile(stlDataId, etag);
    // An older version is better than none.
    if (!bytes && !etag.isEmpty()) bytes = readStlFile(stlDataId);
    if (!bytes) return std::nullopt;
    ensureDirectories();
    // The path follows the revision asked for, also when the fallback above supplied the bytes.
    const QString path = decryptedFilePath(stlDataId, revisionId);
    return WriteWhole(path, *bytes) ? std::optional(path) : std::nullopt;
}

bool STLLibraryStore::isStlFileCached(quint64 stlDataId, quint64 revisionId, const QString&) const {
    if (stlDataId == 0 || m_config.payloadRoot.isEmpty() || !ensureManifestLoaded()) return false;
    const std::lock_guard lock(m_mutex);
    const ManifestEntry* entry = FindLocked(stlDataId);
    // Revision 0 matches any revision. An entry alone isn't enough: its payload must be on disk as
    // well.
    return entry && (revisionId == 0 || entry->revisionId == revisionId) &&
           QFile::exists(resolveReadablePayloadFilePath(entry->filename));
}

bool STLLibraryStore::isStlFilePresent(quint64 stlDataId) const {
    return isStlFileCached(stlDataId, 0, {});
}

QString STLLibraryStore::stlFileTag(quint64 stlDataId) const {
    if (!isStlFilePresent(stlDataId)) return {};
    const std::lock_guard lock(m_mutex);
    // The lock was released between the check above and this lookup, so the entry may be gone by
    // now.
    const ManifestEntry* entry = FindLocked(stlDataId);
    return entry ? entry->etag : QString();
}

bool STLLibraryStore::removeStlFiles(const std::vector<STLFileRef>& refs) {
    if (refs.empty()) return true;
    if (!ensureManifestLoaded()) return false;
    std::unordered_set<quint64> ids;
    for (const STLFileRef& ref : refs) ids.insert(ref.stlDataId);
    // 0 stands for no mesh, so references without one remove nothing.
    ids.erase(0);
    const std::lock_guard lock(m_mutex);
    std::vector<ManifestEntry> kept;
    for (const ManifestEntry& entry : m_entries) {
        if (!ids.count(entry.stlDataId)) {
            kept.push_back(entry);
            continue;
        }
        if (!m_config.payloadRoot.isEmpty()) {
            RemovePayload(payloadFilePath(entry.filename));
            if (!entry.filename.contains('/')) RemovePayload(legacyPayloadFilePath(entry.filename));
        }
        if (!m_config.decryptRoot.isEmpty()) QFile::remove(decryptedFilePath(entry.stlDataId, entry.revisionId));
    }
    if (kept.size() == m_entries.size()) return true;
    m_entries.clear();
    m_positions.clear();
    // Indexes shift when entries leave, so m_positions is built anew through PutLocked.
    for (const ManifestEntry& entry : kept) PutLocked(entry);
    m_savePending = true;
    return m_batch || saveManifestLocked();
}

}  // namespace stllib::impl::store
