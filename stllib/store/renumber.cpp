/*
 * Gives the records of an imported catalogue fresh ids and carries the change through to all
 * references between them. Each list is numbered anew and yields a map from old to new ids.
 * Parents come before children, since a child's parent id is looked up in the parent's map. Once
 * all maps exist, the reference lists and defaults of implants, abutments and pins are translated.
 */
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/store/merge.h"

namespace stllib::impl::store {

namespace api = ssc::stlapi;

// Each list has its own starting point: slot 2 begins at 1,200,000,000. If the local catalogue
// already holds 1,200,000,004 in that list, the next id is 1,200,000,005; if its highest is 57,
// the start stays.
std::array<Id, 11> buildImportedIdCounters(const std::optional<STLCatalogue>& existing) {
    std::array<Id, 11> counters;
    for (std::size_t i = 0; i < counters.size(); ++i) counters[i] = 1'000'000'000 + static_cast<Id>(i) * 100'000'000;
    if (!existing) return counters;
    std::size_t i = 0;
    // The slot is simply the count of lists visited, so the order of ForEachList has to agree with
    // the slots that normalizeImportedCatalogueIds uses, and it may visit 11 lists at most.
    api::ForEachList(*existing, [&](const char*, const auto& list) {
        for (const auto& record : list) counters[i] = std::max(counters[i], record.id + 1);
        ++i;
    });
    return counters;
}

namespace {

// 0 stays 0, and an id that the map doesn't know is returned unchanged.
Id Mapped(Id id, const IdMap& map) {
    const auto found = id == 0 ? map.end() : map.find(static_cast<quint64>(id));
    return found == map.end() ? id : found->second;
}

void Remap(std::optional<Id>& id, const IdMap& map) {
    if (id) *id = Mapped(*id, map);
}

/// The collection's record at a position, as long as it has one there.
template <class Record>
const Record* At(const std::vector<Record>* records, int i) {
    // Gives null without a collection or past the end of its list, and callers then fall back to
    // the record itself.
    return records && static_cast<std::size_t>(i) < records->size() ? &(*records)[static_cast<std::size_t>(i)]
                                                                    : nullptr;
}

struct OldIds {
    Id id;
    Id parent;
};

/// Numbers a list anew. `old(record, position)` tells what its ids were.
template <class Record, class F>
IdMap Renumber(QList<Record>& records, Id next, const IdMap* parents, F&& old) {
    // With `next` at 1,000,000,000, old ids 7 and 9 become 1,000,000,000 and 1,000,000,001, and
    // the map leads from the one pair to the other. If an old id occurs twice, the map keeps the
    // later record.
    IdMap map;
    map.reserve(static_cast<std::size_t>(records.size()));
    for (int i = 0; i < records.size(); ++i) {
        Record& record = records[i];
        // Must be read before the id is overwritten, because `old` may take it from this very
        // record.
        const OldIds was = old(record, i);
        record.id = next++;
        // Manufacturers come without a parent map and keep their parent id.
        if (parents) record.pId = Mapped(was.parent, *parents);
        if (was.id != 0) map[static_cast<quint64>(was.id)] = record.id;
    }
    return map;
}

/// Reads old ids from the collection's list where there is one.
template <class Source>
auto From(const std::vector<Source>* source) {
    return [source](const auto& record, int i) {
        const Source* known = At(source, i);
        return known ? OldIds{static_cast<Id>(known->id), static_cast<Id>(known->pId)} : OldIds{record.id, record.pId};
    };
}

// For lists whose positions don't follow one list of the collection: the extrusions are joined
// from two, and sleeves already have their manufacturer as parent.
OldIds Own(const api::STLBaseData& record, int) {
    return {record.id, record.pId};
}

IdList ToList(const Ids& ids) {
    IdList list;
    list.reserve(static_cast<int>(ids.size()));
    for (const quint64 id : ids) list.append(static_cast<Id>(id));
    return list;
}

std::optional<Id> ToOptional(const std::optional<quint64>& id) {
    return id ? std::optional(static_cast<Id>(*id)) : std::nullopt;
}

}  // namespace

void remapIdList(IdList& ids, const IdMap& map) {
    for (Id& id : ids) id = Mapped(id, map);
}

void normalizeImportedCatalogueIds(STLCatalogue& c, const std::optional<STLCatalogue>& local,
                                   const STLLibraryCollection* s) {
    // The slot belongs to the list, not to the order of the calls, so the abutment models take 3
    // before the implants take 2.
    const auto next = buildImportedIdCounters(local);
    const IdMap manufacturers = Renumber(c.manufacturers, next[0], nullptr, From(s ? &s->manufacturers : nullptr));
    const IdMap implantModels =
        Renumber(c.implantModels, next[1], &manufacturers, From(s ? &s->implantModels : nullptr));
    const IdMap abutmentModels =
        Renumber(c.abutmentModels, next[3], &manufacturers, From(s ? &s->abutmentModels : nullptr));
    Renumber(c.implants, next[2], &implantModels, From(s ? &s->implants : nullptr));
    const IdMap abutments = Renumber(c.abutments, next[4], &abutmentModels, From(s ? &s->abutments : nullptr));
    const IdMap scanAbuts = Renumber(c.scanAbuts, next[5], &manufacturers, From(s ? &s->scanAbutments : nullptr));
    const IdMap secAbuts = Renumber(c.secAbuts, next[6], &manufacturers, From(s ? &s->secondaryAbutments : nullptr));
    const IdMap secScanAbuts =
        Renumber(c.secScanAbuts, next[7], &manufacturers, From(s ? &s->secondaryScanAbutments : nullptr));
    const IdMap sleeves = Renumber(c.sleeves, next[8], &manufacturers, Own);
    const IdMap extrusions = Renumber(c.extrusions, next[9], &manufacturers, Own);
    // A collection's pin hangs below a pin model, which hangs below the manufacturer.
    Renumber(c.pins, next[10], &manufacturers, [&](const api::STLPin& record, int i) {
        const stllib::STLPin* known = At(s ? &s->pins : nullptr, i);
        if (!known) return Own(record, i);
        const auto model = s->getPinModel(known->pId);
        // The old id is given as 0 because no map of the pins is needed. If the model isn't found,
        // the pin's own parent id is looked up among the manufacturers.
        return OldIds{0, static_cast<Id>(model ? model->pId : known->pId)};
    });

    // Runs after all the numbering, as it needs the finished maps. The old references are taken
    // afresh from the collection where it has the record, and each id is translated once.
    for (int i = 0; i < c.implants.size(); ++i) {
        api::STLImplant& implant = c.implants[i];
        if (const stllib::STLImplant* known = At(s ? &s->implants : nullptr, i)) {
            implant.abutmentIds = ToList(known->abutmentIds);
            implant.scanAbutmentIds = ToList(known->scanAbutmentIds);
            implant.sleeveIds = ToList(known->sleeveIds);
            implant.extrusionIds = ToList(known->extrusionIds);
            implant.defaultSleeveId = ToOptional(known->defaultSleeveId);
            implant.defaultExtrusionId = ToOptional(known->defaultExtrusionId);
        }
        remapIdList(implant.abutmentIds, abutments);
        remapIdList(implant.scanAbutmentIds, scanAbuts);
        remapIdList(implant.sleeveIds, sleeves);
        remapIdList(implant.extrusionIds, extrusions);
        Remap(implant.defaultSleeveId, sleeves);
        Remap(implant.defaultExtrusionId, extrusions);
    }
    for (int i = 0; i < c.abutments.size(); ++i) {
        api::STLAbutment& abutment = c.abutments[i];
        if (const stllib::STLAbutment* known = At(s ? &s->abutments : nullptr, i)) {
            abutment.secondaryAbutmentIds = ToList(known->secondaryAbutmentIds);
            abutment.secondaryScanAbutmentIds = ToList(known->secondaryScanAbutmentIds);
        }
        remapIdList(abutment.secondaryAbutmentIds, secAbuts);
        remapIdList(abutment.secondaryScanAbutmentIds, secScanAbuts);
    }
    for (int i = 0; i < c.pins.size(); ++i) {
        api::STLPin& pin = c.pins[i];
        if (const stllib::STLPin* known = At(s ? &s->pins : nullptr, i)) {
            pin.sleeveIds = ToList(known->sleeveIds);
            pin.extrusionIds = ToList(known->extrusionIds);
            // The default model of a pin holds an extrusion's id, which is why it is translated
            // with the extrusions' map below.
            pin.defaultModelId = ToOptional(known->defaultExtrusionId);
            pin.defaultSleeveId = ToOptional(known->defaultSleeveId);
        }
        remapIdList(pin.sleeveIds, sleeves);
        remapIdList(pin.extrusionIds, extrusions);
        Remap(pin.defaultModelId, extrusions);
        Remap(pin.defaultSleeveId, sleeves);
    }
}

}  // namespace stllib::impl::store
