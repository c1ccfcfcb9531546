/*
 * Builds trees of manufacturer, model and item by copying records out of the collection. The full
 * trees walk down from a filtered list of manufacturers, while the lookups by id climb from an
 * item through its pId to the model and the manufacturer. ReferencedTree joins the two: it climbs
 * from each abutment an implant refers to and regroups the results into branches. ReferencesFirst
 * then uses those branches to decide which manufacturers lead the full tree.
 */
#include "stllib/collection/trees.h"

#include <map>

#include "stllib/collection/STLLibraryCollection.h"

namespace stllib {

namespace {

using Branches = std::vector<tree::AbutmentManufacturer>;

// Since id is narrowed to int, two branches can share one: 1 and 4294967297 both give 1. Code that
// matches branches has to compare manufacturer.id, as ReferencesFirst does.
template <class Branch>
Branch NewBranch(const STLManufacturer& manufacturer) {
    Branch branch;
    branch.id = static_cast<int>(manufacturer.id);
    branch.name = manufacturer.name;
    branch.manufacturer = manufacturer;
    return branch;
}

}  // namespace

tree::AbutmentManufacturer toTreeManufacturer(const STLManufacturer& manufacturer) {
    return NewBranch<tree::AbutmentManufacturer>(manufacturer);
}

std::vector<tree::ImplantManufacturer> STLLibraryCollection::getImplantManufacturerTree(
    const STLLibraryFilter& filter) const {
    // The copy keeps the caller's restriction to manufacturers and changes the abutment flag
    // alone.
    STLLibraryFilter implantsOnly = filter;
    implantsOnly.includeAbutments = false;
    std::vector<tree::ImplantManufacturer> result;
    for (const STLManufacturer& manufacturer : getManufacturers(implantsOnly)) {
        auto branch = NewBranch<tree::ImplantManufacturer>(manufacturer);
        for (const STLImplantModel& model : getImplantModelsByManufacturer(manufacturer.id))
            branch.models.push_back({model, getImplantsForModel(model.id)});
        result.push_back(std::move(branch));
    }
    return result;
}

// Scan abutments hang directly on the manufacturer, with no model in between, so they are fetched
// once per branch and not per model.
tree::AbutmentManufacturer STLLibraryCollection::AbutmentBranch(const STLManufacturer& manufacturer) const {
    tree::AbutmentManufacturer branch = toTreeManufacturer(manufacturer);
    for (const STLAbutmentModel& model : getAbutmentModelsForManufacturer(manufacturer.id))
        branch.models.push_back({model, getAbutmentsForModel(model.id)});
    branch.scanAbutments = getScanAbutmentsForManufacturer(manufacturer.id);
    return branch;
}

Branches STLLibraryCollection::getAbutmentManufacturersTree(const STLLibraryFilter& filter) const {
    Branches result;
    for (const STLManufacturer& manufacturer : getAbutmentManufacturers(filter))
        result.push_back(AbutmentBranch(manufacturer));
    return result;
}

std::optional<tree::AbutmentManufacturer> STLLibraryCollection::getAbutmentManufacturerTree(
    quint64 id, const STLLibraryFilter& filter) const {
    // Searching the filtered list means that an id the filter leaves out gives nullopt even if the
    // manufacturer exists. Only the match has its models and items copied.
    for (const STLManufacturer& manufacturer : getAbutmentManufacturers(filter))
        if (manufacturer.id == id) return AbutmentBranch(manufacturer);
    return std::nullopt;
}

// Holds just what the implant refers to, so a manufacturer's other models and items are absent.
// Without an implant the tree is empty.
Branches STLLibraryCollection::ReferencedTree(const std::optional<STLImplant>& implant) const {
    if (!implant) return {};
    std::map<quint64, tree::AbutmentManufacturer> branches;
    const auto branchOf = [&](const STLManufacturer& manufacturer) -> tree::AbutmentManufacturer& {
        // try_emplace keeps a branch that is already there, so all items of one manufacturer
        // gather in it. The returned reference stays valid as the map grows.
        return branches.try_emplace(manufacturer.id, toTreeManufacturer(manufacturer)).first->second;
    };
    for (const STLBaseData& reference : implant->resolvedAbutments) {
        const auto chain = getAbutmentTreeById(reference.id);
        // A reference whose abutment, model or manufacturer cannot be found is left out, and the
        // rest of the tree is still built.
        if (!chain) continue;
        auto& models = branchOf(chain->manufacturer).models;
        auto model = std::find_if(models.begin(), models.end(),
                                  [&](const tree::AbutmentModel& node) { return node.model.id == chain->model.id; });
        // insert returns the new node, so the next line serves found and added models alike.
        // Models stay in the order in which the references first reach them.
        if (model == models.end()) model = models.insert(model, {chain->model, {}});
        model->abutments.push_back(chain->abutment);
    }
    for (const STLBaseData& reference : implant->resolvedScanAbutments) {
        // The pId of a scan abutment is looked up as a manufacturer, whereas that of an abutment
        // leads to a model first.
        const auto manufacturer = getManufacturer(reference.pId);
        const auto scanAbutment = getScanAbutment(reference.id);
        if (manufacturer && scanAbutment) branchOf(*manufacturer).scanAbutments.push_back(*scanAbutment);
    }
    Branches result;
    for (auto& [id, branch] : branches) {
        for (tree::AbutmentModel& model : branch.models) sortByName(model.abutments);
        sortByName(branch.scanAbutments);
        result.push_back(std::move(branch));
    }
    // The map hands out its branches by id, so they are put in order of name only here.
    sortByName(result);
    return result;
}

Branches STLLibraryCollection::getReferencedAbutmentManufacturerTreeForImplant(const QUuid& uuid) const {
    return ReferencedTree(getImplantByUUID(uuid));
}
Branches STLLibraryCollection::getReferencedAbutmentManufacturerTreeForImplant(quint64 id) const {
    return ReferencedTree(getImplant(id));
}

// Moves the referenced manufacturers to the front and keeps the others in their order: B
// referenced in a full tree of A, B, C gives B, A, C. With nothing referenced, the full tree comes
// back unchanged.
Branches STLLibraryCollection::ReferencesFirst(Branches referenced, const STLLibraryFilter& filter) const {
    if (!filter.includeAbutments) return {};
    Branches full = getAbutmentManufacturersTree(filter);
    Branches result;
    result.reserve(full.size());
    for (tree::AbutmentManufacturer& branch : referenced) {
        // Needed because a branch missing from the full tree is still added below, which would let
        // in a manufacturer the filter excludes.
        if (filter.restrictToManufacturers && !filter.manufacturerIds.count(branch.manufacturer.id)) continue;
        const auto whole = std::find_if(full.begin(), full.end(), [&](const tree::AbutmentManufacturer& other) {
            return other.manufacturer.id == branch.manufacturer.id;
        });
        // The whole branch replaces the referenced one, so the result shows all its models and not
        // just the referenced items. It is moved out before the erase, which keeps it from being
        // appended a second time.
        result.push_back(whole == full.end() ? std::move(branch) : std::move(*whole));
        if (whole != full.end()) full.erase(whole);
    }
    std::move(full.begin(), full.end(), std::back_inserter(result));
    return result;
}

Branches STLLibraryCollection::getAbutmentManufacturersTreeForImplantReferencesFirst(
    const QUuid& uuid, const STLLibraryFilter& filter) const {
    return ReferencesFirst(getReferencedAbutmentManufacturerTreeForImplant(uuid), filter);
}
Branches STLLibraryCollection::getAbutmentManufacturersTreeForImplantReferencesFirst(
    quint64 id, const STLLibraryFilter& filter) const {
    return ReferencesFirst(getReferencedAbutmentManufacturerTreeForImplant(id), filter);
}

std::optional<ImplantTree> STLLibraryCollection::getImplantTreeById(quint64 id) const {
    const auto implant = getImplant(id);
    // Each step runs only if the one before found its record, so a manufacturer at the end proves
    // that model and implant are set too.
    const auto model = implant ? getImplantModel(implant->pId) : std::nullopt;
    const auto manufacturer = model ? getManufacturer(model->pId) : std::nullopt;
    return manufacturer ? std::optional<ImplantTree>({*manufacturer, *model, *implant}) : std::nullopt;
}

std::optional<ImplantTree> STLLibraryCollection::getImplantTreeByUUID(const QUuid& uuid) const {
    // This method reads the index itself, so it must make sure of it first. The index gives a
    // position in implants, not an id.
    ensureIndexesBuilt();
    const auto found = index.implantByUuid.find(uuid);
    return found == index.implantByUuid.end() ? std::nullopt : getImplantTreeById(implants[found->second].id);
}

std::optional<AbutmentTree> STLLibraryCollection::getAbutmentTreeById(quint64 id) const {
    const auto abutment = getAbutment(id);
    const auto model = abutment ? getAbutmentModel(abutment->pId) : std::nullopt;
    const auto manufacturer = model ? getManufacturer(model->pId) : std::nullopt;
    return manufacturer ? std::optional<AbutmentTree>({*manufacturer, *model, *abutment}) : std::nullopt;
}

}  // namespace stllib
