/*
 * Merges, trims and cleans catalogues, and derives the stable ids that meshes are stored under.
 * Removal works from the top down: the ids of removed parents select the children to remove.
 * Removing records can leave ids in other records that lead nowhere, so RemoveManufacturers and
 * the pruning end with DropDanglingReferences. The functions change the catalogue they are given,
 * except for the merge, which works on a copy.
 */
#include "stllib/store/merge.h"

#include <QCryptographicHash>
#include <QSet>
#include <QtEndian>
#include <functional>

#include "stllib/store/STLLibraryStore.h"

namespace stllib::impl::store {

using namespace ssc::stlapi;

// Trimmed and in lower case, so that it compares equal to the source constants. A missing key
// gives an empty string.
QString Source(const STLManufacturer& manufacturer) {
    return manufacturer.jsonData.value(kLocalSourceKey).toString().trimmed().toLower();
}

// Can run again without harm, since a name that already ends in the suffix gets no second one:
// "Acme " becomes "Acme [Imported]" and then stays so. Manufacturers from other sources aren't
// even trimmed.
void applyImportedManufacturerNames(STLCatalogue& catalogue) {
    for (STLManufacturer& manufacturer : catalogue.manufacturers) {
        const QString source = Source(manufacturer);
        if (source != kLocalSourceImported && source != kLocalSourceV2Imported) continue;
        manufacturer.name = manufacturer.name.trimmed();
        if (!manufacturer.name.isEmpty() &&
            !manufacturer.name.endsWith(kImportedManufacturerNameSuffix, Qt::CaseInsensitive))
            manufacturer.name += kImportedManufacturerNameSuffix;
    }
}

namespace {

using IdSet = std::unordered_set<Id>;

/// Removes the records below the given parents and returns their ids.
template <class Record>
IdSet RemoveBelow(QList<Record>& records, const IdSet& parents) {
    // The predicate fills the set while it filters. This works because remove_if asks once for
    // each record, and copies of the lambda share the set by reference.
    IdSet removed;
    RemoveIf(records, [&](const Record& record) {
        const bool below = parents.count(record.pId) > 0;
        if (below) removed.insert(record.id);
        return below;
    });
    return removed;
}

// The inner call removes the models and hands their ids to the outer one, which removes what hung
// below them. The manufacturers' own records are left to the caller.
void RemoveContent(STLCatalogue& catalogue, const IdSet& manufacturers) {
    RemoveBelow(catalogue.implants, RemoveBelow(catalogue.implantModels, manufacturers));
    RemoveBelow(catalogue.abutments, RemoveBelow(catalogue.abutmentModels, manufacturers));
    RemoveBelow(catalogue.scanAbuts, manufacturers);
    RemoveBelow(catalogue.secAbuts, manufacturers);
    RemoveBelow(catalogue.secScanAbuts, manufacturers);
    RemoveBelow(catalogue.sleeves, manufacturers);
    RemoveBelow(catalogue.extrusions, manufacturers);
    RemoveBelow(catalogue.pins, manufacturers);
}

template <class Record>
IdSet IdsOf(const QList<Record>& records) {
    IdSet ids;
    ids.reserve(static_cast<std::size_t>(records.size()));
    for (const Record& record : records) ids.insert(record.id);
    return ids;
}

}  // namespace

// Works in two steps, by name and then by id. If the primary has "Acme" with id 5 and the
// secondary " ACME" with id 9, then 9 goes with everything below it, although the ids differ. What
// remains of the secondary is added where its id isn't taken.
STLCatalogue mergeCataloguePreferPrimary(const STLCatalogue& primary, const STLCatalogue& secondary) {
    QSet<QString> names;
    for (const STLManufacturer& manufacturer : primary.manufacturers) names.insert(NameKey(manufacturer.name));
    // Manufacturers without a name must not count as the same one.
    names.remove(QString());
    STLCatalogue rest = secondary;
    IdSet replaced;
    RemoveIf(rest.manufacturers, [&](const STLManufacturer& manufacturer) {
        const bool known = names.contains(NameKey(manufacturer.name));
        if (known) replaced.insert(manufacturer.id);
        return known;
    });
    if (!replaced.empty()) RemoveContent(rest, replaced);
    STLCatalogue result;
    result.manufacturers = mergeByIdPreferPrimary(primary.manufacturers, rest.manufacturers);
    result.implantModels = mergeByIdPreferPrimary(primary.implantModels, rest.implantModels);
    result.implants = mergeByIdPreferPrimary(primary.implants, rest.implants);
    result.abutmentModels = mergeByIdPreferPrimary(primary.abutmentModels, rest.abutmentModels);
    result.abutments = mergeByIdPreferPrimary(primary.abutments, rest.abutments);
    result.scanAbuts = mergeByIdPreferPrimary(primary.scanAbuts, rest.scanAbuts);
    result.secAbuts = mergeByIdPreferPrimary(primary.secAbuts, rest.secAbuts);
    result.secScanAbuts = mergeByIdPreferPrimary(primary.secScanAbuts, rest.secScanAbuts);
    result.sleeves = mergeByIdPreferPrimary(primary.sleeves, rest.sleeves);
    result.extrusions = mergeByIdPreferPrimary(primary.extrusions, rest.extrusions);
    result.pins = mergeByIdPreferPrimary(primary.pins, rest.pins);
    return result;
}

bool RemoveManufacturers(STLCatalogue& catalogue, const std::function<bool(const STLManufacturer&)>& matches) {
    IdSet removed;
    const int before = catalogue.manufacturers.size();
    RemoveIf(catalogue.manufacturers, [&](const STLManufacturer& manufacturer) {
        const bool match = matches(manufacturer);
        // A manufacturer without a valid id is removed alone. Its id would otherwise select
        // records that have no parent at all.
        if (match && manufacturer.id >= 1) removed.insert(manufacturer.id);
        return match;
    });
    if (!removed.empty()) {
        RemoveContent(catalogue, removed);
        // Records of the remaining manufacturers may refer to sleeves, abutments or extrusions
        // that have just gone.
        DropDanglingReferences(catalogue);
    }
    return catalogue.manufacturers.size() != before;
}

// Takes the first eight bytes of the SHA-256 digest in a fixed byte order, so the id is the same
// on every machine. The top bit is cleared to keep the signed id from being negative. A digest
// that starts with 80 and seven zero bytes would thus give 0, which means no id, and becomes 1.
Id stableHash64(const QByteArray& text) {
    const QByteArray digest = QCryptographicHash::hash(text, QCryptographicHash::Sha256);
    const quint64 id = qFromBigEndian<quint64>(digest.constData()) & ~(quint64(1) << 63);
    return id == 0 ? 1 : static_cast<Id>(id);
}

// The text form is part of the id: with braces or in another case the same UUID would get another
// number, and meshes stored under the old one wouldn't be found.
Id hashUuidToId(const QUuid& uuid) {
    return uuid.isNull() ? 0 : stableHash64(uuid.toString(QUuid::WithoutBraces).toUtf8());
}

Id resolveStlDataId(const STLExtendedData& item) {
    if (item.stlDataId > 0) return item.stlDataId;
    // Text that isn't a UUID parses to the null one and so ends as 0.
    return hashUuidToId(QUuid::fromString(item.uuid.trimmed()));
}

void filterIdList(IdList& ids, const IdSet& kept) {
    RemoveIf(ids, [&](Id id) { return !kept.count(id); });
}

// One pass is enough, since it clears ids but removes no records. Parent ids aren't checked. A
// default that leads nowhere becomes unset rather than 0.
void DropDanglingReferences(STLCatalogue& catalogue) {
    const IdSet abutments = IdsOf(catalogue.abutments), scanAbuts = IdsOf(catalogue.scanAbuts),
                secAbuts = IdsOf(catalogue.secAbuts), secScanAbuts = IdsOf(catalogue.secScanAbuts),
                sleeves = IdsOf(catalogue.sleeves), extrusions = IdsOf(catalogue.extrusions);
    const auto filterDefault = [](std::optional<Id>& id, const IdSet& kept) {
        if (id && !kept.count(*id)) id.reset();
    };
    for (STLImplant& implant : catalogue.implants) {
        filterIdList(implant.abutmentIds, abutments);
        filterIdList(implant.scanAbutmentIds, scanAbuts);
        filterIdList(implant.sleeveIds, sleeves);
        filterIdList(implant.extrusionIds, extrusions);
        filterDefault(implant.defaultSleeveId, sleeves);
        filterDefault(implant.defaultExtrusionId, extrusions);
    }
    for (STLAbutment& abutment : catalogue.abutments) {
        filterIdList(abutment.secondaryAbutmentIds, secAbuts);
        filterIdList(abutment.secondaryScanAbutmentIds, secScanAbuts);
    }
    for (STLPin& pin : catalogue.pins) {
        filterIdList(pin.sleeveIds, sleeves);
        filterIdList(pin.extrusionIds, extrusions);
        filterDefault(pin.defaultModelId, extrusions);
        filterDefault(pin.defaultSleeveId, sleeves);
    }
}

// Manufacturers and models stay, even when nothing is left below them.
int pruneCatalogueToCachedStlFiles(STLCatalogue& catalogue, const STLLibraryStore& store) {
    int dropped = 0;
    const auto keepItemsWithCachedPrimaryStl = [&](auto& items) {
        RemoveIf(items, [&](const STLExtendedData& item) {
            const Id id = resolveStlDataId(item);
            // An item without any mesh id can't have a file and is dropped as well.
            if (id != 0 && store.isStlFilePresent(static_cast<quint64>(id))) return false;
            ++dropped;
            return true;
        });
    };
    keepItemsWithCachedPrimaryStl(catalogue.implants);
    keepItemsWithCachedPrimaryStl(catalogue.abutments);
    keepItemsWithCachedPrimaryStl(catalogue.scanAbuts);
    keepItemsWithCachedPrimaryStl(catalogue.secAbuts);
    keepItemsWithCachedPrimaryStl(catalogue.secScanAbuts);
    keepItemsWithCachedPrimaryStl(catalogue.sleeves);
    keepItemsWithCachedPrimaryStl(catalogue.extrusions);
    keepItemsWithCachedPrimaryStl(catalogue.pins);
    // A missing inverse mesh doesn't cost the sleeve its place, nor does it add to the count. The
    // fields that describe the inverse are cleared together, and with its id at 0 it gives no file
    // reference either.
    for (STLSleeve& sleeve : catalogue.sleeves) {
        if (sleeve.inverseStlDataId == 0 || store.isStlFilePresent(static_cast<quint64>(sleeve.inverseStlDataId)))
            continue;
        sleeve.inverseStlDataId = 0;
        sleeve.inverses3ObjectRef.clear();
        sleeve.inverseSha256Hash.clear();
        sleeve.inverseStlBoundingBox.clear();
    }
    // Comes last because the items dropped above may still be named in the lists of those that
    // stayed.
    DropDanglingReferences(catalogue);
    return dropped;
}

}  // namespace stllib::impl::store
