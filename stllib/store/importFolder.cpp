/*
 * Takes a catalogue file and a folder of meshes into the imported catalogue. The records get UUIDs
 * and ids that fit the existing ones, then the meshes are checked and stored in parallel, and the
 * records are pointed at the ids under which the meshes were stored. Merging, pruning and saving
 * the catalogue come last, so a cancelled import leaves its records unsaved.
 */
#include <QDir>
#include <QFileInfo>

#include "stllib/collection/ParallelFor.h"
#include "stllib/store/STLLibraryStore.h"
#include "stllib/store/files.h"
#include "stllib/store/identity.h"
#include "stllib/store/merge.h"
#include "stllib/store/stl.h"

namespace stllib::impl::store {

using namespace ssc::stlapi;

namespace {

std::optional<QByteArray> ReadMesh(const QString& folder, const STLFileRef& ref) {
    const QDir dir(folder);
    const QString path = dir.filePath(QStringLiteral("%1_%2.stl").arg(ref.stlDataId).arg(ref.revisionId));
    // The name with the revision goes first: for mesh 12 in revision 3 "12_3.stl", then "12.stl".
    return ReadWhole(QFile::exists(path) ? path : dir.filePath(QStringLiteral("%1.stl").arg(ref.stlDataId)));
}

/// Why an item can't have the mesh that the catalogue means; empty when it can. Without bytes a mesh of that tag is
/// there already, or none.
QString Damage(const std::optional<QByteArray>& bytes, const QString& tag, const QString& expected) {
    if (tag.isEmpty()) return QStringLiteral("its mesh is missing");
    // Only a checksum as long as the tag can be compared. An empty one, or one of 32 digits
    // against the 64 of a SHA-256, is passed over.
    if (expected.size() == tag.size() && expected.compare(tag, Qt::CaseInsensitive) != 0)
        return QStringLiteral("its mesh differs from the checksum");
    // Without bytes there is nothing to parse; the default result holds a value and so counts as
    // no error.
    const auto triangles = bytes ? readStl(*bytes) : ::Result<std::vector<StlTriangle>>();
    return triangles ? QString() : QString::fromStdString(triangles.error().text);
}

/// Calls `change` for each data id of a mesh, inverse ones included.
template <class F>
void ForEachDataId(STLCatalogue& catalogue, F&& change) {
    const auto items = [&](auto& list) {
        for (STLExtendedData& item : list) change(item.stlDataId, item.name);
    };
    items(catalogue.implants);
    items(catalogue.abutments);
    items(catalogue.scanAbuts);
    items(catalogue.secAbuts);
    items(catalogue.secScanAbuts);
    items(catalogue.sleeves);
    items(catalogue.extrusions);
    items(catalogue.pins);
    // A sleeve has a second mesh, so it is visited twice and can appear twice among the problems.
    for (STLSleeve& sleeve : catalogue.sleeves) change(sleeve.inverseStlDataId, sleeve.name);
}

int CountItems(const STLCatalogue& c) {
    return c.implants.size() + c.abutments.size() + c.scanAbuts.size() + c.secAbuts.size() + c.secScanAbuts.size() +
           c.sleeves.size() + c.extrusions.size() + c.pins.size();
}

/// No mesh has this id, so what refers to it is left out.
constexpr Id kNoMesh = -1;

}  // namespace

std::unordered_map<quint64, STLLibraryStore::StoredMesh> STLLibraryStore::StoreMeshes(
    const std::vector<STLFileRef>& refs, const QString& folder, Job& job) {
    // Each id is handled once, by its first reference, so two threads never store the same
    // requested id. The pointers lead into `refs`, which must outlive the work.
    std::vector<const STLFileRef*> meshes;
    std::unordered_set<quint64> seen;
    for (const STLFileRef& ref : refs)
        if (seen.insert(ref.stlDataId).second) meshes.push_back(&ref);
    std::unordered_map<quint64, StoredMesh> stored;
    std::mutex mutex;
    std::atomic<std::size_t> done = 0;
    beginManifestBatch();
    const auto store = [&](std::size_t i) {
        // Meshes not yet begun get no entry in the result, so after a cancel it is incomplete.
        if (job.IsCancelled()) return;
        const STLFileRef& ref = *meshes[i];
        const auto bytes = ReadMesh(folder, ref);
        const QString known = stlFileTag(ref.stlDataId);
        // A mesh that isn't in the folder may already be in the store; then its stored tag is
        // checked against the catalogue instead.
        const QString tag = bytes ? Sha256(*bytes) : known;
        StoredMesh mesh{ref.stlDataId, Damage(bytes, tag, ref.sha256Hash)};
        if (bytes && mesh.problem.isEmpty()) {
            // Another catalogue, or an earlier edition that plans still use, may have given this id to another mesh.
            if (!known.isEmpty() && known != tag) mesh.id = static_cast<quint64>(stableHash64(tag.toLatin1()));
            // The new id comes from the content, so importing the same mesh again leads to the
            // same id, where the equal tag spares the writing.
            if (stlFileTag(mesh.id) != tag && !storeStlFile(mesh.id, ref.revisionId, tag, *bytes))
                mesh.problem = QStringLiteral("its mesh can't be written");
        }
        // Reading, hashing and storing run outside this lock; it guards the map and keeps the
        // progress in order.
        const std::lock_guard lock(mutex);
        stored[ref.stlDataId] = mesh;
        job.Report(static_cast<double>(++done) / static_cast<double>(meshes.size()));
    };
    ParallelFor(meshes.size(), store, 1);
    endManifestBatchAndFlush();
    return stored;
}

std::optional<STLLibraryStore::Catalogue> STLLibraryStore::LocalForImport() const {
    Catalogue local;
    if (!loadLocalCatalogue(local)) {
        // A missing file is left at that, while an unreadable one is moved away before the import
        // writes a new catalogue under its name.
        SetAside(cataloguePath(true));
        return std::nullopt;
    }
    applyImportedManufacturerNames(local);
    return local;
}

bool STLLibraryStore::SaveImported(const Catalogue& imported, const std::optional<Catalogue>& local,
                                   ImportReport* report) {
    // The imported records are the primary ones, so they win over those from earlier imports.
    Catalogue result = local ? mergeCataloguePreferPrimary(imported, *local) : imported;
    // Pruning needs the meshes in the store and their final ids in the records, so it can't come
    // before `StoreMeshes`.
    const int dropped = pruneCatalogueToCachedStlFiles(result, *this);
    if (report) report->items = CountItems(imported) - dropped;
    return saveLocalCatalogue(result);
}

bool STLLibraryStore::importLocalCatalogue(const QString& catalogueFilePath, const QString& stlFolderPath,
                                           ImportReport* report, Job& job) {
    ImportReport unread;
    // Without a report from the caller the problems go into a local one, so the code below needs
    // no null checks.
    ImportReport& told = report ? *report : unread;
    const auto json = ReadWhole(catalogueFilePath);
    auto imported = json ? parseCatalogueJson(*json, &told.problems) : std::nullopt;
    if (!imported) return false;

    const std::optional<Catalogue> local = LocalForImport();
    // The UUIDs are made while the manufacturers still have the names from the file, before
    // `applyImportedManufacturerNames` runs.
    completeUuids(*imported);
    normalizeImportedCatalogueIds(*imported, local, nullptr);
    for (STLManufacturer& manufacturer : imported->manufacturers)
        manufacturer.jsonData.insert(kLocalSourceKey, kLocalSourceImported);
    applyImportedManufacturerNames(*imported);

    // The references are collected after the ids were normalized, so the files in the folder are
    // looked up by the ids that the records have now.
    const auto stored = StoreMeshes(buildManufacturerIndex(*imported, -1, true).fileRefs, stlFolderPath, job);
    // Meshes stored up to here remain in the store, but no record is saved for them.
    if (job.IsCancelled()) return false;
    ForEachDataId(*imported, [&](Id& id, const QString& name) {
        const auto found = stored.find(static_cast<quint64>(id));
        // An id without an entry wasn't among the references and stays as it is.
        if (found == stored.end()) return;
        const StoredMesh& mesh = found->second;
        // Items that share a mesh all follow it to its new id. If the mesh has a problem, each of
        // them is reported and loses its reference.
        id = mesh.problem.isEmpty() ? static_cast<Id>(mesh.id) : kNoMesh;
        if (!mesh.problem.isEmpty()) told.problems.append(name + ": " + mesh.problem);
    });
    return SaveImported(*imported, local, &told);
}

}  // namespace stllib::impl::store
