/*
 * Turns the reference names that implants and pins carry into record ids, and those ids into
 * copies of the records. Names come first: Rebind looks them up in the collection's indexes and
 * rewrites an item's id lists and defaults. The fill methods then copy the records behind those
 * ids into the resolved lists and, where sleeveString or modelString is empty, derive it from the
 * default. Both steps read the shared indexes, so ensureIndexesBuilt has to run before either.
 */
#include "stllib/collection/ParallelFor.h"
#include "stllib/collection/STLLibraryCollection.h"

namespace stllib {

namespace {

// A missing key and a value that does not convert both give an empty list, which Rebind takes as a
// sign to leave the ids alone.
QStringList getMetaStringList(const QHash<QString, QVariant>& data, const QString& key) {
    const QVariant value = data.value(key);
    return value.canConvert<QStringList>() && value.type() != QVariant::Bool ? value.toStringList() : QStringList();
}

// The result refers into the record passed in, so it must not outlive that record.
const QString& ReferenceName(const STLSleeve& sleeve) {
    return sleeve.originalName.isEmpty() ? sleeve.name : sleeve.originalName;
}
const QString& ReferenceName(const STLExtrusion& extrusion) {
    return extrusion.referenceName.isEmpty() ? extrusion.name : extrusion.referenceName;
}

// Leaves id in the list exactly once, at the front, whether it was absent, present or repeated: 7
// in {3, 7, 5, 7} gives {7, 3, 5}.
void MoveToFront(Ids& ids, quint64 id) {
    ids.erase(std::remove(ids.begin(), ids.end(), id), ids.end());
    ids.insert(ids.begin(), id);
}

void AddOnce(Ids& ids, quint64 id) {
    if (std::find(ids.begin(), ids.end(), id) == ids.end()) ids.push_back(id);
}

// Keeps the order of ids and skips those the index lacks, so output can end up shorter than ids.
template <class Record, class Output>
void resolveIds(const CollectionIndex::ById& byId, const Ids& ids, const std::vector<Record>& records, Output& output) {
    output.clear();
    output.reserve(ids.size());
    for (const quint64 id : ids) {
        const auto found = byId.find(id);
        // Read as signed, an id with its top bit set is negative and is skipped even if the index
        // holds it.
        if (static_cast<std::int64_t>(id) >= 0 && found != byId.end()) output.emplace_back(records[found->second]);
    }
}

template <class Record>
QString DefaultName(const std::optional<quint64>& id, const CollectionIndex::ById& byId,
                    const std::vector<Record>& records, const std::vector<Record>& resolved) {
    // No id, an id the index lacks and a record without a name all fall back to the first resolved
    // record; if there is none, the result is empty.
    const auto found = id ? byId.find(*id) : byId.end();
    const QString name = found == byId.end() ? QString() : ReferenceName(records[found->second]);
    return name.isEmpty() && !resolved.empty() ? ReferenceName(resolved.front()) : name;
}

}  // namespace

/// A sleeve of the kind asked for wins over one of the other kind, and the hinted one over its equals.
const STLSleeve* STLLibraryCollection::ResolveSleeve(const QString& name, int kind, std::optional<quint64> hint) const {
    const auto named = index.sleevesByReference.find(name.trimmed());
    if (named == index.sleevesByReference.end()) return nullptr;
    const STLSleeve* best = nullptr;
    int bestRank = -1;
    for (const std::size_t position : named->second) {
        const STLSleeve& sleeve = sleeves[position];
        // The kind counts 2 and the hint 1, so a hinted sleeve of the wrong kind (1) loses to an
        // unhinted one of the right kind (2). Only a higher rank replaces best, so a tie goes to
        // the position listed first.
        const int rank = 2 * (sleeve.type == kind) + (hint && sleeve.id == *hint);
        if (rank > bestRank) best = &sleeve, bestRank = rank;
    }
    return best;
}

template <class Item>
void STLLibraryCollection::Rebind(Item& item, int sleeveKind, const Index::ByName& extrusionByName,
                                  const std::vector<STLExtrusion>& extrusions) const {
    const QStringList sleeveNames = getMetaStringList(item.jsonData, QStringLiteral("sleeveReferenceNames"));
    if (!sleeveNames.isEmpty()) {
        // The old ids are set aside and serve as hints by position: the second old id helps to
        // choose among sleeves that share the second name. Names that match no sleeve are dropped.
        const Ids previous = std::exchange(item.sleeveIds, {});
        for (int i = 0; i < sleeveNames.size(); ++i) {
            const auto hint = i < static_cast<int>(previous.size()) ? std::optional(previous[i]) : std::nullopt;
            if (const STLSleeve* sleeve = ResolveSleeve(sleeveNames[i], sleeveKind, hint))
                AddOnce(item.sleeveIds, sleeve->id);
        }
    }
    const QStringList extrusionNames = getMetaStringList(item.jsonData, QStringLiteral("extrusionReferenceNames"));
    if (!extrusionNames.isEmpty()) item.extrusionIds.clear();
    for (const QString& name : extrusionNames) {
        const auto found = extrusionByName.find(name);
        if (found != extrusionByName.end()) AddOnce(item.extrusionIds, extrusions[found->second].id);
    }
    // Defaults come after the lists, because rebuilding a list would drop the id put in front
    // here. A name that resolves to nothing leaves both the default and the list as they are.
    if (!item.sleeveString.isEmpty()) {
        if (const STLSleeve* sleeve = ResolveSleeve(item.sleeveString, sleeveKind, item.defaultSleeveId)) {
            item.defaultSleeveId = sleeve->id;
            MoveToFront(item.sleeveIds, sleeve->id);
        }
    }
    const auto found = item.modelString.isEmpty() ? extrusionByName.end() : extrusionByName.find(item.modelString);
    if (found != extrusionByName.end()) {
        item.defaultExtrusionId = extrusions[found->second].id;
        MoveToFront(item.extrusionIds, *item.defaultExtrusionId);
    }
}

void STLLibraryCollection::rebindImplantReferenceNames(STLImplant& implant) const {
    ensureIndexesBuilt();
    Rebind(implant, 1, index.implantExtrusionByName, implantExtrusions);
}

void STLLibraryCollection::rebindPinReferenceNames(STLPin& pin) const {
    ensureIndexesBuilt();
    Rebind(pin, 0, index.pinExtrusionByName, pinExtrusions);
}

void STLLibraryCollection::rebindReferenceNames() {
    ensureIndexesBuilt();
    // Each call writes just its own implant and reads the indexes built above, so the items can be
    // handled in parallel.
    ParallelFor(implants.size(), [&](std::size_t i) { rebindImplantReferenceNames(implants[i]); });
    ParallelFor(pins.size(), [&](std::size_t i) { rebindPinReferenceNames(pins[i]); });
}

template <class Item>
void STLLibraryCollection::FillSleevesAndExtrusions(Item& item, const Index::ById& extrusionById,
                                                    const std::vector<STLExtrusion>& extrusions) const {
    // The resolved lists must be filled first, as DefaultName falls back on their front. A string
    // filled in below is no longer empty, so the next Rebind resolves it like one that was given.
    resolveIds(index.sleeveById, item.sleeveIds, sleeves, item.resolvedSleeves);
    resolveIds(extrusionById, item.extrusionIds, extrusions, item.resolvedExtrusions);
    if (item.sleeveString.isEmpty())
        item.sleeveString = DefaultName(item.defaultSleeveId, index.sleeveById, sleeves, item.resolvedSleeves);
    if (item.modelString.isEmpty())
        item.modelString = DefaultName(item.defaultExtrusionId, extrusionById, extrusions, item.resolvedExtrusions);
}

void STLLibraryCollection::fillImplantReferences(STLImplant& implant) const {
    // Rebinding first settles the ids copied below and sees to the indexes that the following
    // lines read directly.
    rebindImplantReferenceNames(implant);
    resolveIds(index.abutmentById, implant.abutmentIds, abutments, implant.resolvedAbutments);
    resolveIds(index.scanAbutmentById, implant.scanAbutmentIds, scanAbutments, implant.resolvedScanAbutments);
    FillSleevesAndExtrusions(implant, index.implantExtrusionById, implantExtrusions);
}

void STLLibraryCollection::fillPinReferences(STLPin& pin) const {
    rebindPinReferenceNames(pin);
    FillSleevesAndExtrusions(pin, index.pinExtrusionById, pinExtrusions);
}

}  // namespace stllib
