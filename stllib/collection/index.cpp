/*
 * Builds the tables that let the collection find records by id, name, UUID, parent or manufacturer
 * without scanning. They hold positions in the record vectors, not copies or pointers, so adding,
 * removing or reordering records makes them stale until rebuildIndexes runs again. Models are
 * walked before the implants and abutments that belong to them, because the manufacturer of such a
 * part is found through the model's table. The lookups call ensureIndexesBuilt, which does the
 * work once and then relies on a flag.
 */
#include "stllib/collection/STLLibraryCollection.h"

namespace stllib {

namespace {

using Index = CollectionIndex;

// When two records share an id, the later one wins in byId, yet `more` still runs for both, so
// lists by parent hold both positions.
template <class Records, class F>
void Walk(const Records& records, Index::ById& byId, F&& more) {
    byId.reserve(records.size());
    for (std::size_t i = 0; i < records.size(); ++i) {
        byId[records[i].id] = i;
        more(records[i], i);
    }
}

// Without this check all unnamed records would compete for the empty key. A name used twice leads
// to the later record.
void AddName(Index::ByName& names, const QString& name, std::size_t position) {
    if (!name.isEmpty()) names[name] = position;
}

void AddManufacturer(std::unordered_set<quint64>& ids, quint64 id) {
    if (id != 0) ids.insert(id);
}

/// The manufacturer of an implant or abutment is that of its model.
template <class Models>
void AddModelsManufacturer(std::unordered_set<quint64>& ids, const Index::ById& byId, const Models& models,
                           quint64 model) {
    // A part whose model is unknown adds no manufacturer.
    const auto found = byId.find(model);
    if (found != byId.end()) AddManufacturer(ids, models[found->second].pId);
}

void IndexExtrusions(const std::vector<STLExtrusion>& extrusions, Index::ById& byId, Index::ByName& byName) {
    Walk(extrusions, byId, [&](const STLExtrusion& extrusion, std::size_t i) {
        AddName(byName, extrusion.name, i);
        AddName(byName, extrusion.referenceName, i);
    });
}

}  // namespace

void STLLibraryCollection::rebuildIndexes() {
    // Starting from empty tables matters, since the lists by parent are appended to and would
    // otherwise hold each position twice.
    index = {};
    Walk(manufacturers, index.manufacturerById,
         [&](const auto& record, std::size_t i) { index.manufacturerByName[record.name] = i; });
    Walk(implantModels, index.implantModelById,
         [&](const auto& record, std::size_t i) { index.implantModelsByManufacturer[record.pId].push_back(i); });
    index.implantByUuid.reserve(implants.size());
    Walk(implants, index.implantById, [&](const auto& record, std::size_t i) {
        // Null UUIDs are left out, so a search for one can't hit an arbitrary implant.
        if (!record.uuid.isNull()) index.implantByUuid[record.uuid] = i;
        index.implantsByModel[record.pId].push_back(i);
        AddModelsManufacturer(index.implantManufacturerIds, index.implantModelById, implantModels, record.pId);
    });
    Walk(abutmentModels, index.abutmentModelById,
         [&](const auto& record, std::size_t i) { index.abutmentModelsByManufacturer[record.pId].push_back(i); });
    Walk(abutments, index.abutmentById, [&](const auto& record, std::size_t i) {
        index.abutmentsByModel[record.pId].push_back(i);
        AddModelsManufacturer(index.abutmentManufacturerIds, index.abutmentModelById, abutmentModels, record.pId);
    });
    // Loose parts have no model: their parent is the manufacturer itself. One that offers nothing
    // but scan abutments therefore still counts as an abutment manufacturer.
    const auto loose = [&](const auto& record, std::size_t) {
        AddManufacturer(index.abutmentManufacturerIds, record.pId);
    };
    Walk(scanAbutments, index.scanAbutmentById, loose);
    Walk(secondaryAbutments, index.secondaryAbutmentById, loose);
    Walk(secondaryScanAbutments, index.secondaryScanAbutmentById, loose);
    Walk(sleeves, index.sleeveById, [&](const auto& record, std::size_t i) {
        AddName(index.sleeveByName, record.originalName, i);
        AddName(index.sleeveByName, record.name, i);
        const QString original = record.originalName.trimmed();
        // The original name is preferred and the plain name is the fallback, both trimmed. Unlike
        // sleeveByName, this table keeps every sleeve with the same reference.
        const QString reference = original.isEmpty() ? record.name.trimmed() : original;
        if (!reference.isEmpty()) index.sleevesByReference[reference].push_back(i);
        index.sleevesByModel[record.pId].push_back(i);
    });
    IndexExtrusions(implantExtrusions, index.implantExtrusionById, index.implantExtrusionByName);
    IndexExtrusions(pinExtrusions, index.pinExtrusionById, index.pinExtrusionByName);
    Walk(pinModels, index.pinModelById,
         [&](const auto& record, std::size_t i) { index.pinModelsByManufacturer[record.pId].push_back(i); });
    Walk(pins, index.pinById, [&](const auto& record, std::size_t i) {
        if (!record.uuid.isNull()) index.pinByUuid[record.uuid] = i;
        index.pinsByModel[record.pId].push_back(i);
    });
    // The flag doesn't notice later changes to the vectors; whoever makes them has to rebuild.
    indexesBuilt = true;
}

void STLLibraryCollection::ensureIndexesBuilt() const {
    // Only before the collection is shared, so nobody else is looking.
    if (!indexesBuilt) const_cast<STLLibraryCollection*>(this)->rebuildIndexes();
}

}  // namespace stllib
