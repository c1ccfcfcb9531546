/*
 * Turns a library that a read interface offers into a store catalogue and saves it along with its
 * meshes. The collection is first converted record by record in its own order, because the
 * renumbering that follows matches catalogue and collection by position. Then the records get new
 * ids, the manufacturers are tagged and renamed, and the meshes are fetched, checked and stored
 * one at a time. The catalogue is saved last, once the manifest is flushed, so a cancelled run
 * doesn't save one.
 */
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/collection/convertBack.h"
#include "stllib/manager/STLLibraryReadInterface.h"
#include "stllib/store/STLLibraryStore.h"
#include "stllib/store/merge.h"
#include "stllib/store/stl.h"

namespace stllib::impl::store {

namespace api = ssc::stlapi;

namespace {

using Names = QHash<quint64, QString>;

QString ReferenceName(const STLSleeve& sleeve) {
    return sleeve.originalName.isEmpty() ? sleeve.name : sleeve.originalName;
}
QString ReferenceName(const STLExtrusion& extrusion) {
    return extrusion.referenceName.isEmpty() ? extrusion.name : extrusion.referenceName;
}

// Keyed by record id. Where two records share an id, the name of the later one stays.
template <class Record>
Names NamesOf(const std::vector<Record>& records) {
    Names names;
    for (const Record& record : records) names[record.id] = ReferenceName(record);
    return names;
}

// Looks the ids up in their given order. An id without a record, or with a nameless one, is left
// out, so the list can be shorter than `ids` and positions in the two needn't match.
QVariantList buildReferenceNameList(const Ids& ids, const Names& names) {
    QVariantList list;
    for (const quint64 id : ids) {
        const QString name = names.value(id);
        if (!name.isEmpty()) list.append(name);
    }
    return list;
}

/// The names stay true whatever ids the records get elsewhere.
void Attach(api::Metadata& data, const QString& key, const QVariantList& names) {
    if (!names.isEmpty()) data.insert(key, names);
}

/// A mesh without an id gets the one of its UUID.
Id MeshId(const STLExtendedData& item) {
    return item.stlDataId != 0 ? item.stlDataId : hashUuidToId(item.uuid);
}
// Revision 0 counts as unset and becomes 1. The import stores the mesh under this same value, so
// record and file agree.
Id MeshRevision(const STLExtendedData& item) {
    return item.revisionId != 0 ? item.revisionId : 1;
}

// Appends rather than replaces, which lets implant and pin extrusions go into one list. Mesh id
// and revision are set after `convert` and override what it gave, so that they match the ones the
// mesh is stored under.
template <class Out, class In, class F>
void AppendAll(QList<Out>& out, const std::vector<In>& in, F&& convert) {
    out.reserve(out.size() + static_cast<int>(in.size()));
    for (const In& record : in) {
        Out converted = convert(record);
        converted.stlDataId = MeshId(record);
        converted.revisionId = MeshRevision(record);
        out.append(converted);
    }
}

/// A record's manufacturer through the model that the collection put between them.
template <class Model>
void SkipModel(Id& parent, const std::vector<Model>& models) {
    // Without a match the parent stays as it is. The return is needed because the parent has
    // changed by then, and the loop could match its new value against a later model.
    for (const Model& model : models) {
        if (model.id != static_cast<quint64>(parent)) continue;
        parent = static_cast<Id>(model.pId);
        return;
    }
}

}  // namespace

STLLibraryStore::Catalogue STLLibraryStore::buildCatalogueFromCollection(const STLLibraryCollection& in) {
    Catalogue out;
    const Names sleeveNames = NamesOf(in.sleeves), extrusionNames = NamesOf(in.implantExtrusions),
                pinExtrusionNames = NamesOf(in.pinExtrusions);
    const QString sleeveKey = QStringLiteral("sleeveReferenceNames"),
                  extrusionKey = QStringLiteral("extrusionReferenceNames");
    // Sleeves name their manufacturer by text, so the lookup goes by lower-case name.
    QHash<QString, Id> manufacturerIds;
    for (const STLManufacturer& manufacturer : in.manufacturers) {
        out.manufacturers.append(convertToApi(manufacturer));
        manufacturerIds[manufacturer.name.toLower()] = static_cast<Id>(manufacturer.id);
    }
    for (const STLImplantModel& model : in.implantModels) out.implantModels.append(convertToApiModel(model));
    for (const STLAbutmentModel& model : in.abutmentModels) out.abutmentModels.append(convertToApiModel(model));
    AppendAll(out.implants, in.implants, [&](const STLImplant& implant) {
        api::STLImplant record = convertToApi(implant);
        Attach(record.jsonData, sleeveKey, buildReferenceNameList(implant.sleeveIds, sleeveNames));
        Attach(record.jsonData, extrusionKey, buildReferenceNameList(implant.extrusionIds, extrusionNames));
        return record;
    });
    AppendAll(out.abutments, in.abutments, [](const STLAbutment& record) { return convertToApi(record); });
    const auto extended = [](const STLExtendedData& record) { return convertToApi(record); };
    AppendAll(out.scanAbuts, in.scanAbutments, extended);
    AppendAll(out.secAbuts, in.secondaryAbutments, extended);
    AppendAll(out.secScanAbuts, in.secondaryScanAbutments, extended);
    AppendAll(out.pins, in.pins, [&](const STLPin& pin) {
        api::STLPin record = convertToApi(pin);
        Attach(record.jsonData, sleeveKey, buildReferenceNameList(pin.sleeveIds, sleeveNames));
        Attach(record.jsonData, extrusionKey, buildReferenceNameList(pin.extrusionIds, pinExtrusionNames));
        SkipModel(record.pId, in.pinModels);
        return record;
    });
    AppendAll(out.sleeves, in.sleeves, [&](const STLSleeve& sleeve) {
        api::STLSleeve record = convertToApi(sleeve);
        // An unknown name gives 0, which counts as false, and the sleeve then looks for its parent
        // through the models.
        if (const Id manufacturer = manufacturerIds.value(sleeve.manufacturerName.toLower())) {
            record.pId = manufacturer;
        } else {
            SkipModel(record.pId, in.implantSleeveModels);
            SkipModel(record.pId, in.pinSleeveModels);
        }
        return record;
    });
    AppendAll(out.extrusions, in.implantExtrusions,
              [](const STLExtrusion& record) { return convertToApiExtrusion(record, 1); });
    AppendAll(out.extrusions, in.pinExtrusions,
              [](const STLExtrusion& record) { return convertToApiExtrusion(record, 0); });
    return out;
}

// A missing or unreadable mesh doesn't fail the import: it adds a line to the report and the
// record stays. False comes from a failed load, a failed flush, a cancelled job or a failed save.
bool STLLibraryStore::importFromReadInterface(STLLibraryReadInterface& source, ImportReport* report, Job& job) {
    const auto load = source.loadLibrary();
    if (!load || !load->run().success) return false;
    const auto collection = source.getCachedLibrary();
    if (!collection) return false;

    Catalogue imported = buildCatalogueFromCollection(*collection);
    // Sleeves and extrusions are left out here, and their meshes aren't collected below. Their
    // names live on in the jsonData of the implants and pins.
    imported.sleeves.clear();
    imported.extrusions.clear();
    const std::optional<Catalogue> local = LocalForImport();
    // Has to run while the remaining lists still have the length and order of the collection's
    // lists.
    normalizeImportedCatalogueIds(imported, local, collection.get());
    // The tag must be set before applyImportedManufacturerNames, which passes over manufacturers
    // without an import source.
    for (auto& manufacturer : imported.manufacturers)
        manufacturer.jsonData.insert(kLocalSourceKey, kLocalSourceV2Imported);
    applyImportedManufacturerNames(imported);

    ImportReport unread;
    ImportReport& told = report ? *report : unread;
    // These point into the collection's own vectors, so `collection` must stay alive and unchanged
    // until the loop is done.
    std::vector<const STLExtendedData*> all;
    const auto collect = [&](const auto& items) {
        for (const STLExtendedData& item : items) all.push_back(&item);
    };
    collect(collection->implants);
    collect(collection->abutments);
    collect(collection->scanAbutments);
    collect(collection->secondaryAbutments);
    collect(collection->secondaryScanAbutments);
    collect(collection->pins);
    beginManifestBatch();
    for (std::size_t i = 0; i < all.size() && !job.IsCancelled(); ++i) {
        const STLExtendedData& item = *all[i];
        const auto task = item.uuid.isNull() ? nullptr : source.getSTLFile(item.uuid);
        const auto file = task ? task->run() : Result<std::shared_ptr<STLFile>>();
        const auto bytes = file.success ? (*file.value)->getFileContents() : std::vector<std::uint8_t>();
        const QByteArray mesh(reinterpret_cast<const char*>(bytes.data()), static_cast<int>(bytes.size()));
        // Parsing serves only as a check: the triangles are dropped and the bytes are stored as
        // they came.
        if (mesh.isEmpty())
            told.problems.append(item.name + ": its mesh is missing");
        else if (const auto triangles = readStl(mesh); !triangles)
            told.problems.append(item.name + ": " + QString::fromStdString(triangles.error().text));
        else
            storeStlFile(static_cast<quint64>(MeshId(item)), static_cast<quint64>(MeshRevision(item)), {}, mesh);
        job.Report(static_cast<double>(i + 1) / static_cast<double>(all.size()));
    }
    // The flush stands first so that the batch is closed after a cancel too; the save runs only if
    // both conditions before it hold.
    return endManifestBatchAndFlush() && !job.IsCancelled() && SaveImported(imported, local, &told);
}

}  // namespace stllib::impl::store
