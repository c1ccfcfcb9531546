#pragma once

#include <QMultiHash>

#include "foundation/Result.h"
#include "stllib/manager/STLLibraryReadInterface.h"

namespace stllib::legacy {

/// The folder at or below this one whose own folders are a manufacturer's each. Of several, the one that lies highest.
::Result<QString> findVersion2Library(const QString& folder);

/// A library as older installations kept it: a folder for each manufacturer, with its records as tagged text and its
/// meshes packed. It is read once, to be imported, by one thread.
class Version2Library : public STLLibraryReadInterface {
public:
    explicit Version2Library(const QString& folder) : m_folder(folder) {}

    std::shared_ptr<STLFileTask> getSTLFile(const QUuid& uuid) override;
    bool isLibraryLoaded() const override { return m_collection != nullptr; }
    std::shared_ptr<CollectionTask> loadLibrary() override;
    std::shared_ptr<CollectionTask> reloadLibrary() override;
    std::shared_ptr<STLLibraryCollection> getCachedLibrary() override;
    std::unordered_set<quint64> getCachedManufacturerIds() override;

private:
    QString m_folder;
    std::shared_ptr<STLLibraryCollection> m_collection;
    QMultiHash<QUuid, QString> m_meshes;  ///< where an item's mesh may lie
};

}  // namespace stllib::legacy
