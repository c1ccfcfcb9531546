/*
 * Serves the local store as a library held in memory. The first query reads the merged catalogue,
 * adds the older sleeves and models, builds the indexes and keeps the result under a mutex; later
 * queries share that collection until Forget() drops it. Meshes aren't part of it: a task looks up
 * the item in the collection, then reads its bytes from the store. Tasks hold a plain pointer to
 * this object, so it must outlive them.
 */
#include "stllib/manager/LocalLibrary.h"

#include <QDir>

#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/collection/convert.h"
#include "stllib/legacy/mergeLegacy.h"
#include "stllib/store/merge.h"

namespace stllib::impl {

namespace {

// Holds the mesh bytes themselves, so reading the contents doesn't need the store. The path is
// made only on request, and then the store must still be there.
class StoredFile : public STLFile {
public:
    StoredFile(store::STLLibraryStore& store, quint64 id, quint64 revision, QByteArray bytes)
        : m_store(store), m_id(id), m_revision(revision), m_bytes(std::move(bytes)) {}
    std::vector<std::uint8_t> getFileContents() const override { return {m_bytes.begin(), m_bytes.end()}; }
    std::string getFilePath() const override {
        return m_store.materializeStlFile(m_id, m_revision, {}).value_or(QString()).toStdString();
    }

private:
    store::STLLibraryStore& m_store;
    quint64 m_id, m_revision;
    QByteArray m_bytes;
};

store::STLLibraryStoreConfig Config(const QString& folder) {
    return {folder, {}, QDir(folder).filePath(QStringLiteral("meshes")), {}};
}

/// The item of any kind that has this UUID.
const STLExtendedData* FindItem(const STLLibraryCollection& library, const QUuid& uuid) {
    const STLExtendedData* found = nullptr;
    const auto look = [&](const auto& items) {
        for (const STLExtendedData& item : items)
            if (!found && item.uuid == uuid) found = &item;
    };
    // Implants have an index from UUID to position; the other kinds are searched one by one, and
    // the first match wins. The pointer goes into the collection, so the caller must hold that
    // while using it.
    const auto implant = library.index.implantByUuid.find(uuid);
    if (implant != library.index.implantByUuid.end()) return &library.implants[implant->second];
    look(library.pins);
    look(library.abutments);
    look(library.scanAbutments);
    look(library.secondaryAbutments);
    look(library.secondaryScanAbutments);
    look(library.sleeves);
    look(library.implantExtrusions);
    look(library.pinExtrusions);
    return found;
}

}  // namespace

LocalLibrary::LocalLibrary(const QString& folder, const QString& legacyFolder)
    : m_store(Config(folder)), m_legacyFolder(legacyFolder) {}

std::shared_ptr<STLFileTask> LocalLibrary::getSTLFile(const QUuid& uuid) {
    return std::make_shared<STLFileTask>([this, uuid] {
        Result<std::shared_ptr<STLFile>> result;
        const auto library = getCachedLibrary();
        const STLExtendedData* item = uuid.isNull() ? nullptr : FindItem(*library, uuid);
        // An item without a positive data id has its mesh under the hash of its UUID. An unknown
        // item gives 0, and for 0 the store isn't asked.
        const quint64 id = !item                 ? 0
                           : item->stlDataId > 0 ? static_cast<quint64>(item->stlDataId)
                                                 : static_cast<quint64>(store::hashUuidToId(uuid));
        if (auto bytes = id == 0 ? std::nullopt : m_store.readStlFile(id)) {
            result.success = true;
            result.value = std::make_shared<StoredFile>(m_store, id, static_cast<quint64>(item->revisionId), *bytes);
        } else {
            result.errorMessage = QStringLiteral("Null STL file");
            result.errorCode = QStringLiteral("NullResult");
        }
        return result;
    });
}

bool LocalLibrary::isLibraryLoaded() const {
    const std::lock_guard lock(m_mutex);
    return m_loaded.collection != nullptr;
}

std::shared_ptr<CollectionTask> LocalLibrary::loadLibrary() {
    return std::make_shared<CollectionTask>([this] {
        return Result<std::shared_ptr<STLLibraryCollection>>{true, {}, {}, getCachedLibrary()};
    });
}

std::shared_ptr<CollectionTask> LocalLibrary::reloadLibrary() {
    return std::make_shared<CollectionTask>([this] {
        // Another thread may load between these two calls; its collection was also read after the
        // reset, so it serves as well.
        Forget();
        return Result<std::shared_ptr<STLLibraryCollection>>{true, {}, {}, getCachedLibrary()};
    });
}

LocalLibrary::Loaded LocalLibrary::Load() {
    // Held for the whole load, so that threads asking meanwhile wait and share one result.
    const std::lock_guard lock(m_mutex);
    if (m_loaded.collection) return m_loaded;
    auto collection = std::make_shared<STLLibraryCollection>();
    // Without a catalogue the collection is still set below, so it counts as loaded and the store
    // isn't read again before Forget().
    if (const auto catalogue = m_store.loadMergedCatalogue()) {
        TypeConverter::populateLibraryFromCatalogue(*collection, *catalogue);
        m_loaded.manufacturers = m_store.getCachedManufacturerIds(*catalogue);
    }
    legacy::mergeLegacySleevesAndModels(*collection, m_legacyFolder);
    // The indexes hold positions in the lists, so they are built after the lists have been filled.
    collection->rebuildIndexes();
    collection->rebindReferenceNames();
    m_loaded.collection = std::move(collection);
    return m_loaded;
}

std::shared_ptr<STLLibraryCollection> LocalLibrary::getCachedLibrary() {
    return Load().collection;
}

std::unordered_set<quint64> LocalLibrary::getCachedManufacturerIds() {
    return Load().manufacturers;
}

void LocalLibrary::Forget() {
    const std::lock_guard lock(m_mutex);
    m_loaded = {};
}

}  // namespace stllib::impl
