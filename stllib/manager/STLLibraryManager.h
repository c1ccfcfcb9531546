#pragma once

#include <QByteArray>
#include <QObject>
#include <QUuid>
#include <memory>

#include "foundation/Job.h"
#include "foundation/Result.h"

namespace stllib {
class STLLibraryCollection;
class STLLibraryReadInterface;
class STLFile;
template <class T>
class Task;
namespace impl {
class LocalLibrary;
}
namespace impl::store {
struct ImportReport;
}
}  // namespace stllib

/// The program's library of implants, abutments, sleeves, pins and analogs. It works without an account: the first use
/// takes in the generic catalogue that comes with the program; others are imported from a folder or an archive, or
/// fetched from the cloud server.
class STLLibraryManager : public QObject {
    Q_OBJECT

public:
    /// `folder` keeps the library. `generic` is the folder of the catalogue to begin with; empty for none.
    STLLibraryManager(const QString& folder, const QString& generic, QObject* parent = nullptr);
    /// The user's own folder and the program's catalogue.
    explicit STLLibraryManager(QObject* parent = nullptr);
    ~STLLibraryManager() override;

    /// Reads the library in the background, so that the first window that needs it opens at once.
    void prepare();
    /// Any thread may ask. The first call reads the library, and on the first start takes in the generic catalogue.
    std::shared_ptr<stllib::STLLibraryCollection> getCachedCollection();
    stllib::STLLibraryReadInterface* getReadInterface();
    std::shared_ptr<stllib::Task<std::shared_ptr<stllib::STLFile>>> getSTLFile(const QUuid& uuid) const;

    struct Mesh {
        QByteArray stl;
        QString sha256;
    };
    /// The item's mesh, for use in a plan. It is kept from then on, whatever becomes of the catalogue.
    Result<Mesh> takeMesh(const QUuid& uuid);
    /// The mesh that a plan was made with. Without a hash, or when that mesh was never here, the item's present one.
    Result<Mesh> planMesh(const QUuid& uuid, const QString& sha256);

    /// From a folder or a ZIP archive that holds one catalogue file and its meshes, or a library of older
    /// installations. The report names what was left out.
    Result<stllib::impl::store::ImportReport> importCatalogue(const QString& path, Job& job = Job::Silent());

    /// The user has changed his own sleeves and models.
    void readOwnTools();

    /// The manufacturers whom the server offers and who aren't here, or not in that edition.
    Result<QStringList> findOnline(Job& job = Job::Silent());
    /// Fetches one of them with all his meshes.
    Status fetchOnline(const QString& manufacturer, Job& job = Job::Silent());

    /// Removes an imported or fetched manufacturer. False when that can't be written.
    bool deleteLibrary(const QString& name);

signals:
    void collectionUpdated();

private:
    void Changed();
    void TakeInGeneric();

    struct Private;
    std::unique_ptr<Private> m;
};

/// The one library of the running program, made and prepared on first use. For the GUI thread.
STLLibraryManager& assetLibrary();
