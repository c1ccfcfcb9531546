/*
 * Keeps implants, abutments, sleeves, pins and their manufacturers in flat lists whose records
 * refer to each other by id, and answers queries on them. Names are resolved through the index, so
 * rebuildIndexes() has to come before rebindReferenceNames(), and filling references needs the ids
 * that binding sets. The lists are public, and nothing keeps the index in step with them. Queries
 * offer the stored lists by reference, sorted copies, single records as optionals, and trees built
 * for a filter or an implant.
 */
#pragma once

#include "stllib/collection/CollectionIndex.h"
#include "stllib/collection/NaturalCompare.h"
#include "stllib/collection/records.h"
#include "stllib/collection/trees.h"

namespace stllib {

/// The whole library in memory. Its loader fills the lists, builds the index and binds the references, and then shares
/// it; from then on it is only read, by any thread. Queries return copies, sorted by name, and nothing where a key is
/// unknown.
class STLLibraryCollection {
public:
    using Index = CollectionIndex;

    // Its positions count into the lists below. Inserting, removing or sorting records shifts
    // them, and a lookup would then hit the wrong record.
    Index index;
    // Not reset by a change of a list: the lists are plain vectors, so a true here doesn't prove
    // that the index still fits them.
    bool indexesBuilt = false;
    std::vector<STLManufacturer> manufacturers;
    std::vector<STLImplant> implants;
    std::vector<STLImplantModel> implantModels;
    std::vector<STLAbutment> abutments;
    std::vector<STLAbutmentModel> abutmentModels;
    std::vector<STLScanAbutment> scanAbutments;
    std::vector<STLSecondaryAbutment> secondaryAbutments;
    std::vector<STLSecondaryScanAbutment> secondaryScanAbutments;
    // Implants and pins have separate extrusion lists, so a position is meaningful only together
    // with its own list.
    std::vector<STLExtrusion> implantExtrusions;
    std::vector<STLExtrusion> pinExtrusions;
    std::vector<STLBaseData> implantSleeveModels;
    std::vector<STLBaseData> pinSleeveModels;
    // Sleeves for implants and for pins share this one list, while their models are kept in the
    // two lists above.
    std::vector<STLSleeve> sleeves;
    std::vector<STLPinModel> pinModels;
    std::vector<STLPin> pins;

    STLLibraryCollection() = default;
    // Declaring the moves takes away copying, so a large library can't be duplicated by accident.
    // A move keeps the order of the lists, and with it the positions in the index.
    STLLibraryCollection(STLLibraryCollection&&) = default;
    STLLibraryCollection& operator=(STLLibraryCollection&&) = default;

    /// Needed again after a change of a list.
    void rebuildIndexes();
    // Being const, it is no replacement for rebuildIndexes() after a change of a list.
    void ensureIndexesBuilt() const;

    // References by name become ids of this collection; a record keeps those it has when it names none.
    void rebindReferenceNames();
    // The collection is const here and only the implant passed in changes, so this also serves a
    // copy or a record that isn't in the lists.
    void rebindImplantReferenceNames(STLImplant& implant) const;
    void rebindPinReferenceNames(STLPin& pin) const;
    /// Also copies the records referred to into the implant or pin.
    void fillImplantReferences(STLImplant& implant) const;
    void fillPinReferences(STLPin& pin) const;

    // The lists as they are stored.
    const auto& getImplants() const { return implants; }
    // These return references into the collection, so the caller must keep the collection alive
    // while using them. Their order is the one that the index counts in.
    const auto& getImplantModels() const { return implantModels; }
    const auto& getAbutments() const { return abutments; }
    const auto& getAbutmentModels() const { return abutmentModels; }
    // Without an argument this is the whole list; the overload with an id gives a single record.
    const auto& getScanAbutment() const { return scanAbutments; }
    const auto& getSecondaryAbutments() const { return secondaryAbutments; }
    const auto& getSecondaryScanAbutment() const { return secondaryScanAbutments; }
    const auto& getImplantExtrusions() const { return implantExtrusions; }
    const auto& getPinExtrusions() const { return pinExtrusions; }
    const auto& getImplantSleeveModels() const { return implantSleeveModels; }
    const auto& getPinSleevesModels() const { return pinSleeveModels; }
    const auto& getPinModels() const { return pinModels; }
    const auto& getPins() const { return pins; }

    // Each of these calls copies a whole list and sorts the copy, so fetch the result once and not
    // inside a loop. Positions in it don't match the index.
    auto getImplantsSorted() const { return Sorted(implants); }
    auto getImplantModelsSorted() const { return Sorted(implantModels); }
    auto getAbutmentsSorted() const { return Sorted(abutments); }
    auto getAbutmentModelsSorted() const { return Sorted(abutmentModels); }
    auto getScanAbutmentSorted() const { return Sorted(scanAbutments); }
    auto getSecondaryAbutmentsSorted() const { return Sorted(secondaryAbutments); }
    auto getSecondaryScanAbutmentSorted() const { return Sorted(secondaryScanAbutments); }
    auto getImplantExtrusionsSorted() const { return Sorted(implantExtrusions); }
    auto getPinExtrusionsSorted() const { return Sorted(pinExtrusions); }
    auto getImplantSleeveModelsSorted() const { return Sorted(implantSleeveModels); }
    auto getPinSleevesModelsSorted() const { return Sorted(pinSleeveModels); }
    auto getPinModelsSorted() const { return Sorted(pinModels); }
    auto getPinsSorted() const { return Sorted(pins); }
    std::vector<STLImplant> getImplantsWithReferences() const;

    // One record. Names are compared without regard to case. Implants and pins come with their references filled.
    std::optional<STLManufacturer> getManufacturer(quint64 id) const;
    std::optional<STLManufacturer> getManufacturerByName(const QString& name) const;
    std::optional<STLImplantModel> getImplantModel(quint64 id) const;
    std::optional<STLImplant> getImplant(quint64 id) const;
    std::optional<STLImplant> getImplantByUUID(const QUuid& uuid) const;
    // The same as getImplant(), which already fills the references.
    std::optional<STLImplant> getImplantWithReference(quint64 id) const { return getImplant(id); }
    std::optional<STLAbutmentModel> getAbutmentModel(quint64 id) const;
    std::optional<STLAbutment> getAbutment(quint64 id) const;
    std::optional<STLScanAbutment> getScanAbutment(quint64 id) const;
    std::optional<STLSecondaryAbutment> getSecondaryAbutment(quint64 id) const;
    std::optional<STLSecondaryScanAbutment> getSecondaryScanAbutment(quint64 id) const;
    std::optional<STLSleeve> getSleeve(quint64 id) const;
    // Gives one sleeve at most, even if several share the name. ResolveSleeve() can also go by the
    // kind.
    std::optional<STLSleeve> getSleeveByName(const QString& name) const;
    std::optional<STLPinModel> getPinModel(quint64 id) const;
    std::optional<STLPin> getPin(quint64 id) const;
    std::optional<STLPin> getPinByUUID(const QUuid& uuid) const;
    std::optional<STLExtrusion> getImplantExtrusionByName(const QString& name) const;
    std::optional<STLExtrusion> getPinExtrusionsByName(const QString& name) const;

    // What belongs to a manufacturer, model or item.
    std::vector<STLImplantModel> getImplantModelsByManufacturer(quint64 id) const;
    std::vector<STLImplant> getImplantsForModel(quint64 id) const;
    // The index has no table from manufacturers to implants; the way leads through the
    // manufacturer's models and implantsByModel.
    std::vector<STLImplant> getImplantsByManufacturer(quint64 id) const;
    std::vector<STLAbutmentModel> getAbutmentModelsForManufacturer(quint64 id) const;
    std::vector<STLAbutment> getAbutmentsForModel(quint64 id) const;
    std::vector<STLScanAbutment> getScanAbutmentsForManufacturer(quint64 id) const;
    std::vector<STLSecondaryAbutment> getSecondaryAbutmentsForManufacturer(quint64 id) const;
    std::vector<STLSecondaryScanAbutment> getSecondaryScanAbutmentsForManufacturer(quint64 id) const;
    std::vector<STLSecondaryAbutment> getSecondaryAbutmentsForAbutment(quint64 id) const;
    std::vector<STLSecondaryScanAbutment> getSecondaryScanAbutmentsForAbutment(quint64 id) const;
    std::vector<STLSleeve> getSleevesForModel(quint64 id) const;
    std::vector<STLPinModel> getPinModelsByManufacturer(quint64 id) const;
    std::vector<STLPin> getPinsForModel(quint64 id) const;
    // As with implants, the index knows pins only by their model, and models by their
    // manufacturer.
    std::vector<STLPin> getPinsByManufacturer(quint64 id) const;
    std::vector<STLAbutment> getAbutmentsForImplant(quint64 id) const;
    std::vector<STLScanAbutment> getScanAbutmentForImplant(quint64 id) const;

    std::vector<STLManufacturer> getManufacturers(const STLLibraryFilter& filter) const;
    std::vector<STLManufacturer> getAbutmentManufacturers(const STLLibraryFilter& filter) const;

    std::vector<tree::ImplantManufacturer> getImplantManufacturerTree(const STLLibraryFilter& filter) const;
    std::vector<tree::AbutmentManufacturer> getAbutmentManufacturersTree(const STLLibraryFilter& filter) const;
    std::optional<tree::AbutmentManufacturer> getAbutmentManufacturerTree(quint64 id,
                                                                          const STLLibraryFilter& filter) const;
    /// What the implant refers to, and nothing else.
    std::vector<tree::AbutmentManufacturer> getReferencedAbutmentManufacturerTreeForImplant(const QUuid& uuid) const;
    std::vector<tree::AbutmentManufacturer> getReferencedAbutmentManufacturerTreeForImplant(quint64 id) const;
    /// Everything, the manufacturers that the implant refers to on top.
    std::vector<tree::AbutmentManufacturer> getAbutmentManufacturersTreeForImplantReferencesFirst(
        const QUuid& uuid, const STLLibraryFilter& filter) const;
    std::vector<tree::AbutmentManufacturer> getAbutmentManufacturersTreeForImplantReferencesFirst(
        quint64 id, const STLLibraryFilter& filter) const;
    std::optional<ImplantTree> getImplantTreeById(quint64 id) const;
    std::optional<ImplantTree> getImplantTreeByUUID(const QUuid& uuid) const;
    std::optional<AbutmentTree> getAbutmentTreeById(quint64 id) const;

private:
    // Takes the list by value, so the sort works on a copy and the stored order, which the index
    // relies on, stays as it is.
    template <class Record>
    static std::vector<Record> Sorted(std::vector<Record> records) {
        // std::sort isn't stable, so records whose names compare equal come in no promised order.
        sortByName(records);
        return records;
    }
    // Several sleeves may answer to one name, hence the kind and the id given as a hint. The
    // result is a pointer, so it must not be kept beyond a change of the list.
    const STLSleeve* ResolveSleeve(const QString& name, int kind, std::optional<quint64> hint) const;
    // One template for implants and pins, which name their reference fields alike.
    // `extrusionByName` and `extrusions` must belong to the same kind: positions from the implant
    // table would pick wrong records from the pin list.
    template <class Item>
    void Rebind(Item& item, int sleeveKind, const Index::ByName& extrusionByName,
                const std::vector<STLExtrusion>& extrusions) const;
    // Looks extrusions up by id where Rebind() does so by name, so an item that refers by name has
    // to be bound first. The table and the list must again be a matching pair.
    template <class Item>
    void FillSleevesAndExtrusions(Item& item, const Index::ById& extrusionById,
                                  const std::vector<STLExtrusion>& extrusions) const;
    tree::AbutmentManufacturer AbutmentBranch(const STLManufacturer& manufacturer) const;
    // Takes an optional, so that the overloads by UUID and by id can both pass on the result of
    // their lookup, found or not.
    std::vector<tree::AbutmentManufacturer> ReferencedTree(const std::optional<STLImplant>& implant) const;
    std::vector<tree::AbutmentManufacturer> ReferencesFirst(std::vector<tree::AbutmentManufacturer> referenced,
                                                            const STLLibraryFilter& filter) const;
};

}  // namespace stllib
