/*
 * Loads and saves the downloaded and the imported catalogue, each a sealed JSON file, and joins
 * them for use. Loading runs through reading, opening and parsing, saving the other way round, and
 * the first stage that fails ends the chain. The joined catalogue is made anew at each call and
 * isn't written back.
 */
#include "stllib/store/STLLibraryStore.h"
#include "stllib/store/files.h"
#include "stllib/store/merge.h"

namespace stllib::impl::store {

bool STLLibraryStore::LoadCatalogue(bool local, Catalogue& out) const {
    const auto sealed = ReadWhole(cataloguePath(local));
    const auto json = sealed ? decryptAndDecompress(*sealed) : std::nullopt;
    auto catalogue = json ? parseCatalogueJson(*json) : std::nullopt;
    // `out` changes only on success, so callers may pass an empty catalogue and use it without
    // asking for the result.
    if (catalogue) out = std::move(*catalogue);
    return catalogue.has_value();
}

bool STLLibraryStore::SaveCatalogue(bool local, const Catalogue& catalogue) const {
    ensureDirectories();
    const auto json = serializeCatalogueJson(catalogue);
    const auto sealed = json ? compressAndEncrypt(*json) : std::nullopt;
    return sealed && WriteWhole(cataloguePath(local), *sealed);
}

std::optional<STLLibraryStore::Catalogue> STLLibraryStore::loadMergedCatalogue() const {
    Catalogue remote, local;
    const bool hasRemote = loadRemoteCatalogue(remote);
    if (!loadLocalCatalogue(local)) return hasRemote ? std::optional(remote) : std::nullopt;
    applyImportedManufacturerNames(local);
    if (!hasRemote) return local;

    Catalogue merged = mergeCataloguePreferPrimary(local, remote);
    QHash<Id, QString> byId;
    QHash<QString, QString> byName;
    for (const auto& manufacturer : local.manufacturers) {
        // An imported manufacturer without a source of his own counts as `kLocalSourceImported`.
        const QString source = Source(manufacturer).isEmpty() ? kLocalSourceImported : Source(manufacturer);
        const QString name = NameKey(manufacturer.name);
        // Ids below 1 identify nobody, so such a manufacturer is found by name alone. Of
        // duplicates the first one counts.
        if (manufacturer.id >= 1 && !byId.contains(manufacturer.id)) byId.insert(manufacturer.id, source);
        if (!name.isEmpty() && !byName.contains(name)) byName.insert(name, source);
    }
    for (auto& manufacturer : merged.manufacturers) {
        // The id decides; the name helps when the merged record has an id that no local
        // manufacturer has.
        const QString source = byId.value(manufacturer.id, byName.value(NameKey(manufacturer.name)));
        if (!source.isEmpty()) manufacturer.jsonData.insert(kLocalSourceKey, source);
    }
    return merged;
}

bool STLLibraryStore::removeManufacturer(Id manufacturerId, const QString& name) {
    const QString key = NameKey(name);
    const auto isMeant = [&](const ssc::stlapi::STLManufacturer& manufacturer) {
        return (manufacturerId > 0 && manufacturer.id == manufacturerId) ||
               (!key.isEmpty() && NameKey(manufacturer.name) == key);
    };
    // The imported catalogue is tried first, and one call changes at most one of the two. The
    // meshes stay in the store. A catalogue that can't be loaded is passed over, and finding
    // nobody counts as success.
    for (const bool local : {true, false})
        if (Catalogue catalogue; LoadCatalogue(local, catalogue) && RemoveManufacturers(catalogue, isMeant))
            return SaveCatalogue(local, catalogue);
    return true;
}

}  // namespace stllib::impl::store
