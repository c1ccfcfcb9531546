#pragma once

#include <QString>
#include <mutex>

#include "stllib/manager/STLLibraryReadInterface.h"
#include "stllib/store/STLLibraryStore.h"

namespace stllib::impl {

/// The library of the local store. Any thread may call.
class LocalLibrary : public STLLibraryReadInterface {
public:
    /// `legacyFolder` holds the sleeves and models of older installations; it may be missing.
    LocalLibrary(const QString& folder, const QString& legacyFolder);

    std::shared_ptr<STLFileTask> getSTLFile(const QUuid& uuid) override;
    bool isLibraryLoaded() const override;
    std::shared_ptr<CollectionTask> loadLibrary() override;
    std::shared_ptr<CollectionTask> reloadLibrary() override;
    std::shared_ptr<STLLibraryCollection> getCachedLibrary() override;
    std::unordered_set<quint64> getCachedManufacturerIds() override;

    store::STLLibraryStore& Store() { return m_store; }
    /// The next query reads the store again.
    void Forget();

private:
    struct Loaded {
        std::shared_ptr<STLLibraryCollection> collection;
        std::unordered_set<quint64> manufacturers;
    };
    Loaded Load();

    store::STLLibraryStore m_store;
    QString m_legacyFolder;
    mutable std::mutex m_mutex;
    Loaded m_loaded;
};

}  // namespace stllib::impl
