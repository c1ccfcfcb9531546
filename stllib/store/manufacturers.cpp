/*
 * Answers which records and mesh files belong to a manufacturer, and which manufacturers have
 * meshes on disk. buildManufacturerIndex does the selecting by following parent ids downwards, and
 * the filter and file reference methods are views of its result. isManufacturerCached builds on
 * those references and asks for all files, while getCachedManufacturerIds goes the other way, from
 * the manifest entries up to the manufacturers, and is content with one file.
 */
#include <QDir>
#include <QSet>

#include "stllib/store/STLLibraryStore.h"
#include "stllib/store/merge.h"

namespace stllib::impl::store {

using namespace ssc::stlapi;

namespace {

// Collects into a list owned by the caller. Overloading picks the sleeve version for sleeves and
// the base version for the other record types.
struct Refs {
    std::vector<STLFileRef>& refs;

    // Id 0 means that there is no mesh, so it gives no reference.
    void Add(Id id, Id revision, const QString& hash, const QString& object) {
        if (id != 0) refs.push_back({static_cast<quint64>(id), static_cast<quint64>(revision), hash, object});
    }
    void operator()(const STLExtendedData& item) {
        Add(item.stlDataId, item.revisionId, item.sha256Hash, item.s3ObjectRef);
    }
    // A sleeve can give two references, its own mesh and the inverse one, both with the sleeve's
    // revision. The cast is needed to reach the base overload; without it the call would go to
    // this same method without end.
    void operator()(const STLSleeve& sleeve) {
        (*this)(static_cast<const STLExtendedData&>(sleeve));
        if (!sleeve.stl_negative_file_guid.trimmed().isEmpty())
            Add(sleeve.inverseStlDataId, sleeve.revisionId, sleeve.inverseSha256Hash, sleeve.inverses3ObjectRef);
    }
};

/// The records below the given parents.
template <class Record>
QList<Record> Below(const QList<Record>& records, const std::unordered_set<Id>& parents) {
    // Goes down one level only and keeps the order. Implants and abutments hang below models, so
    // they take a second call with the ids of the models.
    QList<Record> result;
    for (const Record& record : records)
        if (parents.count(record.pId)) result.append(record);
    return result;
}

template <class Record>
std::unordered_set<Id> IdsOf(const QList<Record>& records) {
    std::unordered_set<Id> ids;
    for (const Record& record : records) ids.insert(record.id);
    return ids;
}

}  // namespace

// A negative id stands for the whole catalogue and counts as found. The flag always decides
// whether sleeves, extrusions and pins give file references, but it leaves them out of the
// catalogue only when a single manufacturer is asked for.
STLLibraryStore::ManufacturerIndex STLLibraryStore::buildManufacturerIndex(const Catalogue& all, Id id,
                                                                           bool includeSleevesExtrusionsPins) const {
    ManufacturerIndex result;
    Catalogue& own = result.catalogue;
    if (id < 0) {
        own = all;
        result.found = true;
    } else {
        const std::unordered_set<Id> manufacturer = {id};
        for (const STLManufacturer& record : all.manufacturers) {
            if (record.id != id) continue;
            own.manufacturers.append(record);
            result.found = true;
            break;
        }
        own.implantModels = Below(all.implantModels, manufacturer);
        own.abutmentModels = Below(all.abutmentModels, manufacturer);
        own.implants = Below(all.implants, IdsOf(own.implantModels));
        own.abutments = Below(all.abutments, IdsOf(own.abutmentModels));
        own.scanAbuts = Below(all.scanAbuts, manufacturer);
        own.secAbuts = Below(all.secAbuts, manufacturer);
        own.secScanAbuts = Below(all.secScanAbuts, manufacturer);
        if (includeSleevesExtrusionsPins) {
            own.sleeves = Below(all.sleeves, manufacturer);
            own.extrusions = Below(all.extrusions, manufacturer);
            own.pins = Below(all.pins, manufacturer);
        }
    }
    Refs add{result.fileRefs};
    const auto addAll = [&](const auto& items) {
        for (const auto& item : items) add(item);
    };
    addAll(own.implants);
    addAll(own.abutments);
    addAll(own.scanAbuts);
    addAll(own.secAbuts);
    addAll(own.secScanAbuts);
    if (includeSleevesExtrusionsPins) {
        addAll(own.sleeves);
        addAll(own.extrusions);
        addAll(own.pins);
    }
    return result;
}

STLLibraryStore::Catalogue STLLibraryStore::filterCatalogueForManufacturer(const Catalogue& all, Id id) const {
    return buildManufacturerIndex(all, id, true).catalogue;
}
std::vector<STLFileRef> STLLibraryStore::getManufacturerFileRefs(const Catalogue& all, Id id) const {
    return buildManufacturerIndex(all, id, true).fileRefs;
}
std::vector<STLFileRef> STLLibraryStore::getManufacturerCoreFileRefs(const Catalogue& all, Id id) const {
    return buildManufacturerIndex(all, id, false).fileRefs;
}

// True only if every file is there, those of sleeves, extrusions and pins included. The check for
// an empty list is needed because all_of is true for one, and a manufacturer without files would
// count as cached.
bool STLLibraryStore::isManufacturerCached(const Catalogue& all, Id id) const {
    if (id <= 0) return false;
    const auto refs = getManufacturerFileRefs(all, id);
    return !refs.empty() && std::all_of(refs.begin(), refs.end(), [&](const STLFileRef& ref) {
        return isStlFileCached(ref.stlDataId, ref.revisionId, ref.sha256Hash);
    });
}

// One cached mesh is enough to list a manufacturer. Only implants and the four kinds of abutment
// records are looked at, so one that has nothing but cached sleeves, extrusions or pins isn't in
// the result.
std::unordered_set<quint64> STLLibraryStore::getCachedManufacturerIds(const Catalogue& all) const {
    std::unordered_set<quint64> result;
    if (m_config.payloadRoot.isEmpty() || !ensureManifestLoaded()) return result;
    std::unordered_set<Id> cached;
    {
        // One listing in place of a question for each of thousands of files.
        const QStringList files = QDir(m_config.payloadRoot).entryList(QDir::Files, QDir::Unsorted);
        const QSet<QString> present(files.begin(), files.end());
        // Guards the walk over m_entries and ends with this block. The set is asked first, so the
        // disk is touched only for names that the listing doesn't hold.
        const std::lock_guard lock(m_mutex);
        for (const ManifestEntry& entry : m_entries)
            if (present.contains(entry.filename) || QFile::exists(resolveReadablePayloadFilePath(entry.filename)))
                cached.insert(static_cast<Id>(entry.stlDataId));
    }
    // Resolving the id also finds meshes of records that have only a UUID.
    const auto add = [&](const STLExtendedData& item, Id manufacturer) {
        if (manufacturer >= 1 && cached.count(resolveStlDataId(item)))
            result.insert(static_cast<quint64>(manufacturer));
    };
    // The map from model to manufacturer saves a search through the models for each item. Items
    // whose model is unknown are passed over.
    const auto addByModel = [&](const auto& items, const auto& models) {
        std::unordered_map<Id, Id> manufacturerOf;
        for (const auto& model : models) manufacturerOf[model.id] = model.pId;
        for (const auto& item : items) {
            const auto found = manufacturerOf.find(item.pId);
            if (found != manufacturerOf.end()) add(item, found->second);
        }
    };
    addByModel(all.implants, all.implantModels);
    addByModel(all.abutments, all.abutmentModels);
    for (const auto* items : {&all.scanAbuts, &all.secAbuts, &all.secScanAbuts})
        for (const STLExtendedData& item : *items) add(item, item.pId);
    return result;
}

}  // namespace stllib::impl::store
