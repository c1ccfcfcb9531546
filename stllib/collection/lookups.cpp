/*
 * Answers the collection's read-only questions. Each getter finds positions in the index, or scans
 * the records where it compares parents directly, and hands out copies, so callers can change a
 * result without touching the library. Lists come back sorted by name, and an unknown id gives an
 * empty optional or list. Getters that read the index make sure it is built first, either
 * themselves or through another getter they call. Some also fill in the references of the implants
 * or pins they return, which the stored records don't get.
 */
#include "stllib/collection/STLLibraryCollection.h"

namespace stllib {

namespace {

// The position is used unchecked, so the table must have been built from this very vector and must
// be up to date.
template <class Table, class Key, class Record>
std::optional<Record> Lookup(const Table& table, const Key& key, const std::vector<Record>& records) {
    const auto found = table.find(key);
    return found == table.end() ? std::nullopt : std::optional(records[found->second]);
}

// Here the table gives a list of positions for each parent. They are in record order, hence the
// sort at the end.
template <class Record>
std::vector<Record> lookupMany(const CollectionIndex::ByParent& table, quint64 key,
                               const std::vector<Record>& records) {
    std::vector<Record> result;
    const auto found = table.find(key);
    if (found == table.end()) return result;
    result.reserve(found->second.size());
    for (const std::size_t position : found->second) result.push_back(records[position]);
    sortByName(result);
    return result;
}

// Runs through all the records, for conditions that no single table answers.
template <class Record, class F>
std::vector<Record> Select(const std::vector<Record>& records, F&& wanted) {
    std::vector<Record> result;
    std::copy_if(records.begin(), records.end(), std::back_inserter(result), wanted);
    sortByName(result);
    return result;
}

// Compares the parent id stored in the record itself, so it works without the index.
template <class Record>
std::vector<Record> ChildrenOf(quint64 id, const std::vector<Record>& records) {
    return Select(records, [id](const Record& record) { return record.pId == id; });
}

// Ids that lead to no record are skipped, so the result may be shorter than the list. An id listed
// twice gives the record twice, and the order of the ids is lost to the sort by name.
template <class Record>
std::vector<Record> Named(const Ids& ids, const CollectionIndex::ById& byId, const std::vector<Record>& records) {
    std::vector<Record> result;
    for (const quint64 id : ids)
        if (auto record = Lookup(byId, id, records)) result.push_back(std::move(*record));
    sortByName(result);
    return result;
}

}  // namespace

// Fills a copy of the whole vector, so every call pays for copying and resolving all implants.
std::vector<STLImplant> STLLibraryCollection::getImplantsWithReferences() const {
    std::vector<STLImplant> result = implants;
    for (STLImplant& implant : result) fillImplantReferences(implant);
    sortByName(result);
    return result;
}

std::optional<STLManufacturer> STLLibraryCollection::getManufacturer(quint64 id) const {
    ensureIndexesBuilt();
    return Lookup(index.manufacturerById, id, manufacturers);
}
// The name has to match exactly, including case and surrounding blanks. Of several manufacturers
// with one name, the last is returned.
std::optional<STLManufacturer> STLLibraryCollection::getManufacturerByName(const QString& name) const {
    ensureIndexesBuilt();
    return Lookup(index.manufacturerByName, name, manufacturers);
}
std::optional<STLImplantModel> STLLibraryCollection::getImplantModel(quint64 id) const {
    ensureIndexesBuilt();
    return Lookup(index.implantModelById, id, implantModels);
}
std::optional<STLImplant> STLLibraryCollection::getImplant(quint64 id) const {
    ensureIndexesBuilt();
    auto implant = Lookup(index.implantById, id, implants);
    // Works on the copy made by Lookup; the stored implant keeps its own lists.
    if (implant) fillImplantReferences(*implant);
    return implant;
}
// A null UUID finds nothing, since such implants are not entered in the table.
std::optional<STLImplant> STLLibraryCollection::getImplantByUUID(const QUuid& uuid) const {
    ensureIndexesBuilt();
    auto implant = Lookup(index.implantByUuid, uuid, implants);
    if (implant) fillImplantReferences(*implant);
    return implant;
}
std::optional<STLAbutmentModel> STLLibraryCollection::getAbutmentModel(quint64 id) const {
    ensureIndexesBuilt();
    return Lookup(index.abutmentModelById, id, abutmentModels);
}
std::optional<STLAbutment> STLLibraryCollection::getAbutment(quint64 id) const {
    ensureIndexesBuilt();
    return Lookup(index.abutmentById, id, abutments);
}
std::optional<STLScanAbutment> STLLibraryCollection::getScanAbutment(quint64 id) const {
    ensureIndexesBuilt();
    return Lookup(index.scanAbutmentById, id, scanAbutments);
}
std::optional<STLSecondaryAbutment> STLLibraryCollection::getSecondaryAbutment(quint64 id) const {
    ensureIndexesBuilt();
    return Lookup(index.secondaryAbutmentById, id, secondaryAbutments);
}
std::optional<STLSecondaryScanAbutment> STLLibraryCollection::getSecondaryScanAbutment(quint64 id) const {
    ensureIndexesBuilt();
    return Lookup(index.secondaryScanAbutmentById, id, secondaryScanAbutments);
}
std::optional<STLSleeve> STLLibraryCollection::getSleeve(quint64 id) const {
    ensureIndexesBuilt();
    return Lookup(index.sleeveById, id, sleeves);
}
// Finds a sleeve by its original name or its plain name, as both are keys of the same table. The
// name is not trimmed here.
std::optional<STLSleeve> STLLibraryCollection::getSleeveByName(const QString& name) const {
    ensureIndexesBuilt();
    return Lookup(index.sleeveByName, name, sleeves);
}
std::optional<STLPinModel> STLLibraryCollection::getPinModel(quint64 id) const {
    ensureIndexesBuilt();
    return Lookup(index.pinModelById, id, pinModels);
}
std::optional<STLPin> STLLibraryCollection::getPin(quint64 id) const {
    ensureIndexesBuilt();
    auto pin = Lookup(index.pinById, id, pins);
    if (pin) fillPinReferences(*pin);
    return pin;
}
std::optional<STLPin> STLLibraryCollection::getPinByUUID(const QUuid& uuid) const {
    ensureIndexesBuilt();
    auto pin = Lookup(index.pinByUuid, uuid, pins);
    if (pin) fillPinReferences(*pin);
    return pin;
}
// The key may be the extrusion's name or its reference name. Pin extrusions have a table of their
// own, so the same name can lead to a different record there.
std::optional<STLExtrusion> STLLibraryCollection::getImplantExtrusionByName(const QString& name) const {
    ensureIndexesBuilt();
    return Lookup(index.implantExtrusionByName, name, implantExtrusions);
}
std::optional<STLExtrusion> STLLibraryCollection::getPinExtrusionsByName(const QString& name) const {
    ensureIndexesBuilt();
    return Lookup(index.pinExtrusionByName, name, pinExtrusions);
}

std::vector<STLImplantModel> STLLibraryCollection::getImplantModelsByManufacturer(quint64 id) const {
    ensureIndexesBuilt();
    return lookupMany(index.implantModelsByManufacturer, id, implantModels);
}
// The implants come without resolved references, unlike those from getImplant.
std::vector<STLImplant> STLLibraryCollection::getImplantsForModel(quint64 id) const {
    ensureIndexesBuilt();
    return lookupMany(index.implantsByModel, id, implants);
}
// An implant knows only its model, so the manufacturer is one step further. With id 3, an implant
// whose parent is model 7 is taken if model 7 has 3 as its parent. Implants with an unknown model
// are left out.
std::vector<STLImplant> STLLibraryCollection::getImplantsByManufacturer(quint64 id) const {
    ensureIndexesBuilt();
    return Select(implants, [&](const STLImplant& implant) {
        const auto model = index.implantModelById.find(implant.pId);
        return model != index.implantModelById.end() && implantModels[model->second].pId == id;
    });
}
std::vector<STLAbutmentModel> STLLibraryCollection::getAbutmentModelsForManufacturer(quint64 id) const {
    ensureIndexesBuilt();
    return lookupMany(index.abutmentModelsByManufacturer, id, abutmentModels);
}
std::vector<STLAbutment> STLLibraryCollection::getAbutmentsForModel(quint64 id) const {
    ensureIndexesBuilt();
    return lookupMany(index.abutmentsByModel, id, abutments);
}
// Scan abutments and both secondary kinds have the manufacturer as their direct parent, so there
// is no model to go through.
std::vector<STLScanAbutment> STLLibraryCollection::getScanAbutmentsForManufacturer(quint64 id) const {
    return ChildrenOf(id, scanAbutments);
}
std::vector<STLSecondaryAbutment> STLLibraryCollection::getSecondaryAbutmentsForManufacturer(quint64 id) const {
    return ChildrenOf(id, secondaryAbutments);
}
std::vector<STLSecondaryScanAbutment> STLLibraryCollection::getSecondaryScanAbutmentsForManufacturer(quint64 id) const {
    return ChildrenOf(id, secondaryScanAbutments);
}
std::vector<STLSecondaryAbutment> STLLibraryCollection::getSecondaryAbutmentsForAbutment(quint64 id) const {
    // This call also builds the index, and so has to come before the table is read below.
    const auto abutment = getAbutment(id);
    if (!abutment) return {};
    return Named(abutment->secondaryAbutmentIds, index.secondaryAbutmentById, secondaryAbutments);
}
std::vector<STLSecondaryScanAbutment> STLLibraryCollection::getSecondaryScanAbutmentsForAbutment(quint64 id) const {
    const auto abutment = getAbutment(id);
    if (!abutment) return {};
    return Named(abutment->secondaryScanAbutmentIds, index.secondaryScanAbutmentById, secondaryScanAbutments);
}
// The id is that of a sleeve model as made in populate.cpp, not a manufacturer's: for manufacturer
// 21 and kind 1 it is 2^62 + 43.
std::vector<STLSleeve> STLLibraryCollection::getSleevesForModel(quint64 id) const {
    ensureIndexesBuilt();
    return lookupMany(index.sleevesByModel, id, sleeves);
}
std::vector<STLPinModel> STLLibraryCollection::getPinModelsByManufacturer(quint64 id) const {
    return ChildrenOf(id, pinModels);
}
std::vector<STLPin> STLLibraryCollection::getPinsForModel(quint64 id) const {
    ensureIndexesBuilt();
    std::vector<STLPin> result = lookupMany(index.pinsByModel, id, pins);
    // Filling the references after the sort is fine, as it is done in place and the order stays.
    for (STLPin& pin : result) fillPinReferences(pin);
    return result;
}
// Goes from the pin to its model and on to the manufacturer. Models made in populate.cpp have the
// same number as id and parent, so there a pin with parent 5 is found under 5. The references stay
// unresolved, unlike in getPinsForModel.
std::vector<STLPin> STLLibraryCollection::getPinsByManufacturer(quint64 id) const {
    return Select(pins, [&](const STLPin& pin) {
        const auto model = getPinModel(pin.pId);
        return model && model->pId == id;
    });
}
std::vector<STLAbutment> STLLibraryCollection::getAbutmentsForImplant(quint64 id) const {
    // getImplant builds the index before abutmentById is read. An unknown implant gives an empty
    // list, just like one that names no abutments.
    const auto implant = getImplant(id);
    return implant ? Named(implant->abutmentIds, index.abutmentById, abutments) : std::vector<STLAbutment>();
}
std::vector<STLScanAbutment> STLLibraryCollection::getScanAbutmentForImplant(quint64 id) const {
    const auto implant = getImplant(id);
    return implant ? Named(implant->scanAbutmentIds, index.scanAbutmentById, scanAbutments)
                   : std::vector<STLScanAbutment>();
}

// A manufacturer must pass the restriction, if there is one, and also have parts of an included
// kind. With the restriction on and no ids given, nothing is returned; the same holds when both
// include flags are off. Pins and sleeves don't count, so a manufacturer that has only those is
// left out.
std::vector<STLManufacturer> STLLibraryCollection::getManufacturers(const STLLibraryFilter& filter) const {
    ensureIndexesBuilt();
    return Select(manufacturers, [&](const STLManufacturer& manufacturer) {
        const quint64 id = manufacturer.id;
        return (!filter.restrictToManufacturers || filter.manufacturerIds.count(id)) &&
               ((filter.includeImplants && index.implantManufacturerIds.count(id)) ||
                (filter.includeAbutments && index.abutmentManufacturerIds.count(id)));
    });
}
std::vector<STLManufacturer> STLLibraryCollection::getAbutmentManufacturers(const STLLibraryFilter& filter) const {
    // Works on a copy, so the caller's filter stays as it was. Its other settings still apply: if
    // it excludes abutments, the result is empty.
    STLLibraryFilter abutmentsOnly = filter;
    abutmentsOnly.includeImplants = false;
    return getManufacturers(abutmentsOnly);
}

}  // namespace stllib
