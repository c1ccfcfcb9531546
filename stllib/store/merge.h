#pragma once

#include <QUuid>
#include <array>
#include <unordered_map>
#include <unordered_set>

#include "stllib/catalogue/STLCatalogue.h"

namespace stllib {
class STLLibraryCollection;
}

/// Small steps that the store's imports and merges are made of.
namespace stllib::impl::store {

class STLLibraryStore;
using ssc::stlapi::Id;
using ssc::stlapi::IdList;
using ssc::stlapi::STLCatalogue;

inline const QString kLocalSourceKey = QStringLiteral("source");
inline const QString kLocalSourceImported = QStringLiteral("local_import");
inline const QString kLocalSourceV2Imported = QStringLiteral("v2_import");
inline const QString kImportedManufacturerNameSuffix = QStringLiteral(" [Imported]");

/// Names that differ only in case and in blanks around them are the same manufacturer.
inline QString NameKey(const QString& name) {
    return name.trimmed().toCaseFolded();
}
/// How a manufacturer came here; empty for a downloaded one.
QString Source(const ssc::stlapi::STLManufacturer& manufacturer);
void applyImportedManufacturerNames(STLCatalogue& catalogue);

template <class List, class F>
void RemoveIf(List& list, F&& unwanted) {
    list.erase(std::remove_if(list.begin(), list.end(), unwanted), list.end());
}

/// Keeps of the secondary list what the primary one doesn't have. Records without an id are always kept.
template <class Record>
QList<Record> mergeByIdPreferPrimary(const QList<Record>& primary, const QList<Record>& secondary) {
    QList<Record> result = primary;
    std::unordered_set<Id> seen;
    seen.reserve(static_cast<std::size_t>(primary.size() + secondary.size()));
    for (const Record& record : primary)
        if (record.id >= 1) seen.insert(record.id);
    for (const Record& record : secondary)
        if (record.id < 1 || seen.insert(record.id).second) result.append(record);
    return result;
}
/// A manufacturer of the primary catalogue replaces the secondary one of the same name with all that belongs to it.
STLCatalogue mergeCataloguePreferPrimary(const STLCatalogue& primary, const STLCatalogue& secondary);

/// Removes the manufacturers that `matches` and everything below them; returns whether there were any.
bool RemoveManufacturers(STLCatalogue& catalogue,
                         const std::function<bool(const ssc::stlapi::STLManufacturer&)>& matches);

/// The next free id of each list for imported records, far above those of the server.
std::array<Id, 11> buildImportedIdCounters(const std::optional<STLCatalogue>& existing);
using IdMap = std::unordered_map<quint64, Id>;
void remapIdList(IdList& ids, const IdMap& map);
/// Gives imported records ids that the local catalogue doesn't use, and lets their references follow. Where the
/// catalogue was made from a collection, the old ids and references are read there, by position.
void normalizeImportedCatalogueIds(STLCatalogue& imported, const std::optional<STLCatalogue>& local,
                                   const STLLibraryCollection* collection);

/// An id from 1 up, always the same for the same text.
Id stableHash64(const QByteArray& text);
/// 0 for the null UUID.
Id hashUuidToId(const QUuid& uuid);
/// The mesh of an item; one without a mesh id may have one under its UUID. 0 for none.
Id resolveStlDataId(const ssc::stlapi::STLExtendedData& item);

void filterIdList(IdList& ids, const std::unordered_set<Id>& kept);
/// Clears every reference to a record that the catalogue doesn't hold.
void DropDanglingReferences(STLCatalogue& catalogue);
/// Drops the items whose mesh isn't in the store; returns how many.
int pruneCatalogueToCachedStlFiles(STLCatalogue& catalogue, const STLLibraryStore& store);

}  // namespace stllib::impl::store
