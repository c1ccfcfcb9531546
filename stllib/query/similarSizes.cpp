/*
 * Finds the implants of the same line as a given one, its neighbours in length, and the sleeve and
 * model that belong to it. The size queries build on each other: first the whole line, of these
 * the ones with the same diameter and prefix, of these the one a step away. Where the library is a
 * pointer, null gives an empty answer.
 */
#include "stllib/query/similarSizes.h"

#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/query/sizeName.h"

namespace stllib {

std::vector<STLImplant> getSameManufacturerModelInfos(const ImplantName& implant, const STLLibraryCollection* library) {
    if (!library) return {};
    if (const auto tree = library->getImplantTreeByUUID(implant.guid))
        return library->getImplantsForModel(tree->model.id);
    // The UUID led to no line, so the names decide. The model's name must match exactly, and the
    // first such model is taken.
    const auto manufacturer = library->getManufacturerByName(implant.manufacturer);
    if (!manufacturer) return {};
    for (const STLImplantModel& model : library->getImplantModelsByManufacturer(manufacturer->id))
        if (model.name == implant.model) return library->getImplantsForModel(model.id);
    return {};
}

std::vector<STLImplant> getSameDiameterInfos(const ImplantName& implant, const STLLibraryCollection* library) {
    std::vector<STLImplant> sizes = getSameManufacturerModelInfos(implant, library);
    // Both sizes are read from names by the same parser, so the same digits give the same number
    // and no tolerance is needed.
    const NamedSize own = parseSizeName(implant.size);
    const auto differs = [&](const STLImplant& other) {
        const NamedSize size = parseSizeName(other.name);
        return size.diameter != own.diameter || size.prefix != own.prefix;
    };
    sizes.erase(std::remove_if(sizes.begin(), sizes.end(), differs), sizes.end());
    return sizes;
}

namespace {

std::optional<STLImplant> Neighbour(const ImplantName& implant, const STLLibraryCollection* library, int step) {
    const std::vector<STLImplant> sizes = getSameDiameterInfos(implant, library);
    const double length = parseSizeName(implant.size).length;
    const auto current = std::find_if(
        sizes.begin(), sizes.end(), [&](const STLImplant& size) { return parseSizeName(size.name).length == length; });
    // With lengths 8, 10 and 12 and 10 as the current one, step 1 gives position 2, thus 12; from
    // 12 it gives 3, past the end. An absent length needs its own check: the end is 3, and step -1
    // would land on 12.
    const auto wanted = current - sizes.begin() + step;
    if (current == sizes.end() || wanted < 0 || wanted >= static_cast<std::ptrdiff_t>(sizes.size()))
        return std::nullopt;
    return sizes[static_cast<std::size_t>(wanted)];
}

}  // namespace

std::optional<STLImplant> getNextImplant(const ImplantName& implant, const STLLibraryCollection* library) {
    return Neighbour(implant, library, 1);
}
std::optional<STLImplant> getPreviousImplant(const ImplantName& implant, const STLLibraryCollection* library) {
    return Neighbour(implant, library, -1);
}

std::optional<STLSleeve> getImplantSleeveInfo(const STLImplant& implant, const STLLibraryCollection* library) {
    if (!library) return std::nullopt;
    // Filling writes into the implant, so it gets a copy. The sleeve named there comes first, then
    // the first resolved one.
    STLImplant filled = implant;
    library->fillImplantReferences(filled);
    if (const auto sleeve = library->getSleeveByName(filled.sleeveString)) return sleeve;
    return filled.resolvedSleeves.empty() ? std::nullopt : std::optional(filled.resolvedSleeves.front());
}

std::optional<STLExtrusion> getImplantModelInfo(const STLImplant& implant, const STLLibraryCollection* library) {
    if (!library) return std::nullopt;
    STLImplant filled = implant;
    library->fillImplantReferences(filled);
    if (const auto extrusion = library->getImplantExtrusionByName(filled.modelString)) return extrusion;
    return filled.resolvedExtrusions.empty() ? std::nullopt : std::optional(filled.resolvedExtrusions.front());
}

std::optional<STLImplant> findImplant(const ImplantName& implant, const STLLibraryCollection& library) {
    if (auto known = library.getImplantByUUID(implant.guid)) return known;
    // Here the text of the size must be the same: "4.0x10" doesn't find "4x10".
    for (const STLImplant& size : getSameManufacturerModelInfos(implant, &library))
        if (size.name == implant.size) return library.getImplant(size.id);
    return std::nullopt;
}

}  // namespace stllib
