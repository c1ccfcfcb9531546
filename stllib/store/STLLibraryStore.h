#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <functional>
#include <mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/Job.h"
#include "stllib/catalogue/STLCatalogue.h"
#include "stllib/store/StlFileRef.h"

namespace stllib {
class STLLibraryCollection;
class STLLibraryReadInterface;
}  // namespace stllib

namespace stllib::impl::store {

/// Texts left empty get defaults, but for the payload root: without one there are no meshes.
struct STLLibraryStoreConfig {
    QString cacheRoot;    ///< catalogues and manifest
    QString decryptRoot;  ///< meshes in clear, for use
    QString payloadRoot;  ///< meshes as they are kept
    std::string masterKey;
};

/// What an import took and what it had to leave out, by name.
struct ImportReport {
    int items = 0;
    QStringList problems;
};

/// The library on the disk: the downloaded catalogue, the imported one, and the meshes of both, compressed and sealed.
/// Nothing here throws; a failure is false or no value. Every file is replaced as a whole, so a program that ends in
/// the middle of its work leaves the library as it was. One import or removal at a time; the rest may run on any
/// thread.
class STLLibraryStore {
public:
    using Catalogue = ssc::stlapi::STLCatalogue;

    STLLibraryStore() : STLLibraryStore(STLLibraryStoreConfig{}) {}
    explicit STLLibraryStore(const STLLibraryStoreConfig& config);

    void setCacheRoot(const QString& folder);
    void setDecryptRoot(const QString& folder) { m_config.decryptRoot = folder; }
    void setPayloadRoot(const QString& folder) { m_config.payloadRoot = folder; }
    void setMasterKey(const std::string& key) { m_config.masterKey = key; }

    QString cataloguePath(bool local) const;
    QString manifestPath() const;
    QString decryptedDirPath() const { return m_config.decryptRoot; }
    QString decryptedFilePath(quint64 stlDataId, quint64 revisionId) const;
    QString payloadFilePath(const QString& name) const;
    QString legacyPayloadFilePath(const QString& name) const;
    QString resolveReadablePayloadFilePath(const QString& name) const;
    void ensureDirectories() const;

    std::optional<QByteArray> compressAndEncrypt(const QByteArray& plain) const;
    std::optional<QByteArray> decryptAndDecompress(const QByteArray& sealed) const;

    static std::optional<Catalogue> parseCatalogueJson(const QByteArray& json, QStringList* skipped = nullptr);
    static std::optional<QByteArray> serializeCatalogueJson(const Catalogue& catalogue);

    // Catalogues. The local one holds what was imported; where both name a manufacturer, it wins.
    bool loadRemoteCatalogue(Catalogue& out) const { return LoadCatalogue(false, out); }
    bool loadLocalCatalogue(Catalogue& out) const { return LoadCatalogue(true, out); }
    bool saveRemoteCatalogue(const Catalogue& catalogue) const { return SaveCatalogue(false, catalogue); }
    bool saveLocalCatalogue(const Catalogue& catalogue) const { return SaveCatalogue(true, catalogue); }
    std::optional<Catalogue> loadMergedCatalogue() const;

    // Meshes. An empty `etag` stands for the SHA-256 of the bytes.
    bool storeStlFile(quint64 stlDataId, quint64 revisionId, const QString& etag, const QByteArray& bytes);
    bool recordStlFile(quint64 stlDataId, quint64 revisionId, const QString& etag, const QString& filename,
                       quint64 size);
    /// Between the two the manifest is written once, at the end.
    void beginManifestBatch();
    bool endManifestBatchAndFlush();
    /// The bytes as they were stored. With an `etag` only that version counts.
    std::optional<QByteArray> readStlFile(quint64 stlDataId, const QString& etag = {}) const;
    /// Writes the mesh in clear and gives the path.
    std::optional<QString> materializeStlFile(quint64 stlDataId, quint64 revisionId, const QString& etag) const;
    /// Whether this revision is there; 0 stands for any.
    bool isStlFileCached(quint64 stlDataId, quint64 revisionId, const QString& etag) const;
    bool isStlFilePresent(quint64 stlDataId) const;
    /// The content tag of a mesh that is there, else empty.
    QString stlFileTag(quint64 stlDataId) const;
    bool removeStlFiles(const std::vector<STLFileRef>& refs);
    bool ensureManifestLoaded() const;

    // Manufacturers. A negative id stands for all of them.
    struct ManufacturerIndex {
        Catalogue catalogue;
        std::vector<STLFileRef> fileRefs;
        bool found = false;
    };
    ManufacturerIndex buildManufacturerIndex(const Catalogue& catalogue, ssc::stlapi::Id manufacturerId,
                                             bool includeSleevesExtrusionsPins) const;
    Catalogue filterCatalogueForManufacturer(const Catalogue& catalogue, ssc::stlapi::Id manufacturerId) const;
    std::vector<STLFileRef> getManufacturerFileRefs(const Catalogue& catalogue, ssc::stlapi::Id manufacturerId) const;
    std::vector<STLFileRef> getManufacturerCoreFileRefs(const Catalogue& catalogue,
                                                        ssc::stlapi::Id manufacturerId) const;
    bool isManufacturerCached(const Catalogue& catalogue, ssc::stlapi::Id manufacturerId) const;
    std::unordered_set<quint64> getCachedManufacturerIds(const Catalogue& catalogue) const;
    bool removeManufacturer(ssc::stlapi::Id manufacturerId, const QString& name);

    /// Takes a catalogue file and the folder of its meshes, named ID_REVISION.stl or ID.stl, into the local catalogue.
    /// A manufacturer replaces the one of the same name from an earlier import. False when nothing was taken.
    bool importLocalCatalogue(const QString& catalogueFilePath, const QString& stlFolderPath,
                              ImportReport* report = nullptr, Job& job = Job::Silent());
    /// The same for all that another library offers, but for its sleeves and extrusions.
    bool importFromReadInterface(STLLibraryReadInterface& source, ImportReport* report = nullptr,
                                 Job& job = Job::Silent());
    static Catalogue buildCatalogueFromCollection(const STLLibraryCollection& collection);

private:
    struct ManifestEntry {
        quint64 stlDataId = 0;
        quint64 revisionId = 0;
        QString etag;
        QString filename;
        quint64 size = 0;
    };

    bool LoadCatalogue(bool local, Catalogue& out) const;
    bool SaveCatalogue(bool local, const Catalogue& catalogue) const;
    /// Merges the imported catalogue over the local one, drops what has no mesh and saves.
    bool SaveImported(const Catalogue& imported, const std::optional<Catalogue>& local, ImportReport* report);
    std::optional<Catalogue> LocalForImport() const;
    struct StoredMesh {
        quint64 id = 0;   ///< another than asked for when that one stands for another mesh
        QString problem;  ///< empty when the mesh is there
    };
    /// Stores the meshes of the folder; the result is by the ids asked for.
    std::unordered_map<quint64, StoredMesh> StoreMeshes(const std::vector<STLFileRef>& refs, const QString& folder,
                                                        Job& job);

    // With the mutex held.
    bool loadManifestUnlocked() const;
    bool saveManifestLocked() const;
    void RebuildManifestLocked() const;
    void PutLocked(const ManifestEntry& entry) const;
    const ManifestEntry* FindLocked(quint64 stlDataId) const;

    STLLibraryStoreConfig m_config;
    mutable std::mutex m_mutex;
    mutable bool m_loaded = false;
    mutable std::vector<ManifestEntry> m_entries;
    mutable std::unordered_map<quint64, std::size_t> m_positions;
    mutable bool m_batch = false;
    mutable bool m_savePending = false;
};

}  // namespace stllib::impl::store
