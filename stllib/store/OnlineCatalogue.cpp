/*
 * Compares the server's catalogue with the downloaded one and brings a manufacturer into the store
 * on request. `Find` keeps the catalogue it has read in `m_catalogue`, and `Fetch` works from that
 * copy, so a `Find` must have succeeded first. Meshes go into a temporary folder, then into the
 * store, and the records are saved last.
 */
#include "stllib/store/OnlineCatalogue.h"

#include <QTemporaryDir>

#include "foundation/cloud/OnlineLibraries.h"
#include "stllib/store/files.h"
#include "stllib/store/merge.h"

namespace stllib::impl::store {

namespace {

/// A mesh that isn't the one that the catalogue means would be planned with the wrong size.
::Result<QByteArray> FetchMesh(const STLFileRef& ref) {
    // The mesh's own progress stays out of the caller's job, which counts whole meshes. Cancelling
    // therefore takes effect between two meshes.
    Job silent;
    auto bytes = OnlineLibraries::installed().mesh(ref.stlDataId, silent);
    const auto isRight = [&] {
        return ref.sha256Hash.isEmpty() || Sha256(*bytes).compare(ref.sha256Hash, Qt::CaseInsensitive) == 0;
    };
    // `isRight` reads `*bytes`, so it may run only once `bytes` is known to hold a value. An empty
    // mesh is refused even when the catalogue gives no hash; a failed download keeps its own
    // error.
    if (bytes && (bytes->isEmpty() || !isRight()))
        return Fail(Failure::Kind::BadFile, "A mesh of the library has arrived damaged.");
    return bytes;
}

auto NotWritten() {
    return Fail(Failure::Kind::Io, "The library can't be written.");
}

}  // namespace

::Result<QStringList> OnlineCatalogue::Find(const STLLibraryStore& store, Job& job) {
    const auto json = OnlineLibraries::installed().catalogue(job);
    if (!json) return tl::unexpected(json.error());
    auto catalogue = STLLibraryStore::parseCatalogueJson(*json);
    if (!catalogue) return Fail(Failure::Kind::BadFile, "The server's answer can't be read.");
    STLLibraryStore::Catalogue here;
    // When there is no readable downloaded catalogue, `here` stays empty and the makers of the
    // server count as new or changed.
    store.loadRemoteCatalogue(here);
    QStringList names;
    for (const ssc::stlapi::STLManufacturer& one : catalogue->manufacturers) {
        if (job.IsCancelled()) return Cancelled();
        // Comparing the serialized text finds a change in whatever field the serializer writes,
        // without a comparison for each record type.
        const auto records = [&](const auto& all) {
            return STLLibraryStore::serializeCatalogueJson(store.filterCatalogueForManufacturer(all, one.id));
        };
        if (store.getManufacturerFileRefs(*catalogue, one.id).empty()) continue;
        if (!store.isManufacturerCached(*catalogue, one.id) || records(*catalogue) != records(here)) names << one.name;
    }
    names.sort(Qt::CaseInsensitive);
    const std::lock_guard lock(m_mutex);
    m_catalogue = std::make_shared<const STLLibraryStore::Catalogue>(std::move(*catalogue));
    return names;
}

Status OnlineCatalogue::Fetch(STLLibraryStore& store, const QString& manufacturer, Job& job) {
    // The lock covers just the copying of the pointer. A `Find` that runs meanwhile puts another
    // catalogue in its place, while this one lives on until the fetch ends.
    const auto catalogue = [this] {
        const std::lock_guard lock(m_mutex);
        return m_catalogue;
    }();
    const auto& makers = catalogue->manufacturers;
    const auto maker =
        std::find_if(makers.begin(), makers.end(), [&](const auto& one) { return one.name == manufacturer; });
    if (maker == makers.end()) return Fail(Failure::Kind::NotFound, "The server doesn't have this any more.");

    // The store changes when everything has arrived.
    const QTemporaryDir arrived;
    std::vector<STLFileRef> missing = store.getManufacturerFileRefs(*catalogue, maker->id);
    // A mesh is skipped only if both its revision and its content tag agree with the catalogue.
    std::erase_if(missing, [&](const STLFileRef& ref) {
        return store.isStlFileCached(ref.stlDataId, ref.revisionId, {}) &&
               store.stlFileTag(ref.stlDataId) == ref.sha256Hash;
    });
    const auto path = [&](const STLFileRef& ref) { return arrived.filePath(QString::number(ref.stlDataId)); };
    for (std::size_t i = 0; i < missing.size(); ++i) {
        if (job.IsCancelled()) return Cancelled();
        // Reported before each download: with four meshes 0, 0.25, 0.5 and 0.75.
        job.Report(static_cast<double>(i) / static_cast<double>(missing.size()));
        const auto bytes = FetchMesh(missing[i]);
        if (!bytes) return tl::unexpected(bytes.error());
        if (!WriteWhole(path(missing[i]), *bytes)) return NotWritten();
    }
    store.beginManifestBatch();
    bool isStored = true;
    for (const STLFileRef& ref : missing) {
        const auto bytes = ReadWhole(path(ref));
        isStored = isStored && bytes && store.storeStlFile(ref.stlDataId, ref.revisionId, ref.sha256Hash, *bytes);
    }
    // The batch is ended on the left of the condition, so that it is closed even when a mesh
    // couldn't be stored.
    if (!store.endManifestBatchAndFlush() || !isStored) return NotWritten();
    STLLibraryStore::Catalogue here;
    store.loadRemoteCatalogue(here);
    // The maker's old records go before the merge, or items that the server has dropped would come
    // back from `here`.
    RemoveManufacturers(here, [&](const auto& one) { return one.id == maker->id; });
    const auto own = store.filterCatalogueForManufacturer(*catalogue, maker->id);
    if (!store.saveRemoteCatalogue(mergeCataloguePreferPrimary(own, here))) return NotWritten();
    return {};
}

}  // namespace stllib::impl::store
