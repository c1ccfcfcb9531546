/*
 * Runs a library for the program: takes in catalogues, hands out items and meshes, and tells
 * listeners when something changed. Readers go through getReadInterface(), which first takes in
 * the generic catalogue, once. importCatalogue(), fetchOnline() and deleteLibrary() write to the
 * store under the `importing` mutex and on success call Changed(), which drops the collection in
 * memory and emits the signal. The generic import takes that mutex too, and it isn't recursive, so
 * the first getReadInterface() must not happen while it is held.
 */
#include "stllib/manager/STLLibraryManager.h"

#include <QCoreApplication>
#include <QDebug>
#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>
#include <future>

#include "foundation/archive/ArchiveUtil.h"
#include "foundation/paths/Paths.h"
#include "foundation/paths/folders.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/legacy/Version2Library.h"
#include "stllib/manager/LocalLibrary.h"
#include "stllib/manager/PlanMeshes.h"
#include "stllib/manager/catalogueFolder.h"
#include "stllib/store/OnlineCatalogue.h"
#include "stllib/store/files.h"

using stllib::impl::store::ImportReport;

// The order of the members matters: `planMeshes` refers to the store inside `library`, so it comes
// after it. `prepared` must stay last, because members go in reverse order and a future from
// std::async waits for its task when it is destroyed.
struct STLLibraryManager::Private {
    Private(const QString& folder, const QString& generic)
        : folder(folder),
          generic(generic),
          library(folder, HOMEDIR),
          planMeshes(library.Store(), QDir(folder).filePath("plans")) {}

    QString folder;
    QString generic;
    stllib::impl::LocalLibrary library;
    stllib::PlanMeshes planMeshes;
    stllib::impl::store::OnlineCatalogue online;
    std::once_flag genericTaken;
    std::mutex importing;        ///< one import or removal at a time
    std::future<void> prepared;  ///< ends before the rest goes
};

namespace {

/// The edition of the generic catalogue that the library has taken in.
constexpr char kGenericMark[] = "generic.edition";

QString ProgramCatalogue() {
    return QDir(QCoreApplication::applicationDirPath()).filePath("../Resources/stllib/generic");
}

}  // namespace

STLLibraryManager::STLLibraryManager(const QString& folder, const QString& generic, QObject* parent)
    : QObject(parent), m(std::make_unique<Private>(folder, generic)) {}

STLLibraryManager::STLLibraryManager(QObject* parent) : STLLibraryManager(getSTLApiDir(), ProgramCatalogue(), parent) {}

STLLibraryManager::~STLLibraryManager() = default;

/// A newer program brings a newer catalogue; a removed one doesn't come back before.
void STLLibraryManager::TakeInGeneric() {
    if (m->generic.isEmpty()) return;
    const auto found = stllib::findCatalogue(m->generic);
    const auto json = found ? stllib::impl::store::ReadWhole(found->catalogueFile) : std::nullopt;
    if (!json) {
        qWarning() << "The generic catalogue isn't there:" << m->generic;
        return;
    }
    const QString mark = QDir(m->folder).filePath(kGenericMark);
    // The mark holds the hash of the catalogue file. A missing mark compares as unequal, so the
    // first start imports.
    const QByteArray edition = stllib::impl::store::Sha256(*json).toLatin1();
    if (stllib::impl::store::ReadWhole(mark) == edition) return;
    ImportReport report;
    const std::lock_guard lock(m->importing);
    // The mark is written only after the import has succeeded, so that a failed one is tried again
    // at the next start.
    if (m->library.Store().importLocalCatalogue(found->catalogueFile, found->stlFolder, &report))
        stllib::impl::store::WriteWhole(mark, edition);
    else
        qWarning() << "The generic catalogue can't be taken in:" << report.problems;
}

void STLLibraryManager::prepare() {
    // With the default policy the task could wait for a get() that nobody calls;
    // std::launch::async starts it at once. A second call does nothing.
    if (!m->prepared.valid()) m->prepared = std::async(std::launch::async, [this] { getCachedCollection(); });
}

std::shared_ptr<stllib::STLLibraryCollection> STLLibraryManager::getCachedCollection() {
    return getReadInterface()->getCachedLibrary();
}

stllib::STLLibraryReadInterface* STLLibraryManager::getReadInterface() {
    std::call_once(m->genericTaken, [this] { TakeInGeneric(); });
    return &m->library;
}

std::shared_ptr<stllib::STLFileTask> STLLibraryManager::getSTLFile(const QUuid& uuid) const {
    return const_cast<STLLibraryManager*>(this)->getReadInterface()->getSTLFile(uuid);
}

Result<STLLibraryManager::Mesh> STLLibraryManager::takeMesh(const QUuid& uuid) {
    const auto file = getSTLFile(uuid)->run();
    if (!file.success) return Fail(Failure::Kind::NotFound, "The library has no mesh for this item.");
    const auto bytes = (*file.value)->getFileContents();
    const QByteArray stl(reinterpret_cast<const char*>(bytes.data()), static_cast<int>(bytes.size()));
    return Mesh{stl, m->planMeshes.Keep(stl)};
}

Result<STLLibraryManager::Mesh> STLLibraryManager::planMesh(const QUuid& uuid, const QString& sha256) {
    // Text that is no hash, such as an empty one, finds nothing here. The mesh of the fallback
    // carries its own hash, by which the caller can tell whether it is the one asked for.
    if (const auto stl = m->planMeshes.Find(sha256)) return Mesh{*stl, sha256};
    return takeMesh(uuid);
}

Result<ImportReport> STLLibraryManager::importCatalogue(const QString& path, Job& job) {
    // Must live until the import ends: for an archive, the paths found below lie in it, and its
    // destructor deletes the folder.
    QTemporaryDir unpacked;
    QString folder = path;
    if (path.endsWith(QStringLiteral(".json"), Qt::CaseInsensitive)) {
        folder = QFileInfo(path).path();
    } else if (QFileInfo(path).isFile()) {
        folder = unpacked.path();
        // An archive may hold one manufacturer's files without a folder around them.
        const QString inside = unpacked.filePath(QStringLiteral("library"));
        // An exception is what ends the extraction on cancelling; the catch below turns it into
        // Cancelled().
        const auto progress = [&](int, int) {
            if (job.IsCancelled()) throw std::runtime_error("cancelled");
        };
        try {
            if (!unpacked.isValid() || !QDir().mkpath(inside) ||
                !ArchiveUtil::extractArchive(ArchiveUtil::ArchiveType::Zip, path.toStdString(), inside.toStdString(),
                                             progress))
                return Fail(Failure::Kind::BadFile, "Could not unzip STL library archive.");
        } catch (const std::exception&) {
            return Cancelled();
        }
    }
    const auto found = stllib::findCatalogue(folder);
    const auto older = found ? Result<QString>() : stllib::legacy::findVersion2Library(folder);
    // Two JSON files side by side give BadInput, which says more than that no older library is
    // there either. So the second error is used only when the first was NotFound.
    if (!found && !older)
        return tl::unexpected(found.error().kind == Failure::Kind::NotFound ? older.error() : found.error());
    // Called before the lock, since the generic import needs the same one.
    getReadInterface();
    ImportReport report;
    const auto take = [&] {
        auto& store = m->library.Store();
        if (found) return store.importLocalCatalogue(found->catalogueFile, found->stlFolder, &report, job);
        stllib::legacy::Version2Library library(*older);
        return store.importFromReadInterface(library, &report, job);
    };
    {
        const std::lock_guard lock(m->importing);
        if (!take())
            return job.IsCancelled() ? Cancelled()
                                     : Fail(Failure::Kind::BadFile, "The catalogue can't be read or can't be kept.");
    }
    // Comes after the lock is released: a directly connected slot may start an import or removal,
    // which would otherwise wait for it forever.
    Changed();
    return report;
}

Result<QStringList> STLLibraryManager::findOnline(Job& job) {
    getReadInterface();
    return m->online.Find(m->library.Store(), job);
}

Status STLLibraryManager::fetchOnline(const QString& manufacturer, Job& job) {
    {
        const std::lock_guard lock(m->importing);
        if (Status fetched = m->online.Fetch(m->library.Store(), manufacturer, job); !fetched) return fetched;
    }
    Changed();
    return {};
}

bool STLLibraryManager::deleteLibrary(const QString& name) {
    const auto manufacturer = getCachedCollection()->getManufacturerByName(name);
    if (!manufacturer) return true;
    auto& store = m->library.Store();
    {
        const std::lock_guard lock(m->importing);
        const auto id = static_cast<std::int64_t>(manufacturer->id);
        const auto before = store.loadMergedCatalogue();
        // First the records: a mesh without one does no harm, a record without a mesh would.
        if (!before || !store.removeManufacturer(id, name)) return false;
        // Manufacturers may share meshes. With 7 and 8 among the removed one's refs and 8 still in
        // `used`, only 7 goes.
        std::unordered_set<quint64> used;
        if (const auto after = store.loadMergedCatalogue())
            for (const auto& ref : store.getManufacturerFileRefs(*after, -1)) used.insert(ref.stlDataId);
        std::vector<stllib::impl::store::STLFileRef> unused;
        for (const auto& ref : store.getManufacturerFileRefs(*before, id))
            if (!used.count(ref.stlDataId)) unused.push_back(ref);
        store.removeStlFiles(unused);
    }
    Changed();
    return true;
}

void STLLibraryManager::readOwnTools() {
    // The older sleeves and models are merged in at each load, so dropping the collection is
    // enough to read them again.
    Changed();
}

void STLLibraryManager::Changed() {
    // First forget, then tell: a slot that asks for the collection at once must not get the old
    // one.
    m->library.Forget();
    emit collectionUpdated();
}

STLLibraryManager& assetLibrary() {
    static QPointer<STLLibraryManager> manager;
    // The application object owns the manager and deletes it; the QPointer then turns null, and a
    // later call makes a new one.
    if (!manager) {
        manager = new STLLibraryManager(QCoreApplication::instance());
        manager->prepare();
    }
    return *manager;
}
