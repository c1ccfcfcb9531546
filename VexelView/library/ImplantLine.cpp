/*
 * Looks up the sizes of an implant line and picks an abutment by its angle. For each implant of
 * the named line, SizesOfLine measures the stored body, adds the sleeve when its sizes are known,
 * and drops what cannot be measured. AbutmentOfAngle narrows the fitting abutments by angle first
 * and then by collar height.
 */
#include "VexelView/library/ImplantLine.h"

#include <algorithm>
#include <cmath>

#include "VexelView/library/PlanRecords.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/manager/STLLibraryManager.h"
#include "stllib/manager/STLLibraryReadInterface.h"
#include "stllib/query/similarSizes.h"
#include "stllib/store/stl.h"

namespace library {

/// Width and height of the body; nothing when the library lacks it.
static std::optional<std::pair<double, double>> Measure(const STLLibraryManager& manager,
                                                        const stllib::STLExtendedData& item) {
    const auto file = manager.getSTLFile(item.uuid)->run();
    if (!file.success) return {};
    const auto bytes = (*file.value)->getFileContents();
    const auto triangles = stllib::readStl({reinterpret_cast<const char*>(bytes.data()), int(bytes.size())});
    if (!triangles) return {};
    const QList<float> box = stllib::stlBoundingBox(*triangles);
    // The box holds low and high for each axis in turn: (-2, 2, -2.1, 2.1, -10, 1.5) gives a width
    // of 4.2 and a height of 11.5.
    return std::pair(std::max(box[1] - box[0], box[3] - box[2]), box[5] - box[4]);
}

std::vector<LineSize> SizesOfLine(STLLibraryManager& manager, const stllib::STLLibraryCollection& all,
                                  const QString& manufacturer, const QString& model, bool guidedOnly) {
    std::vector<LineSize> sizes;
    const auto maker = all.getManufacturerByName(manufacturer);
    if (!maker) return sizes;
    for (const stllib::STLImplantModel& line : all.getImplantModelsByManufacturer(maker->id)) {
        if (line.name != model) continue;
        for (const stllib::STLImplant& implant : all.getImplantsForModel(line.id)) {
            const auto body = Measure(manager, implant);
            if (!body) continue;
            // With a connector of 1.5, a body 11.5 high leaves a length of 10.
            LineSize size{implant, body->first, body->second - implant.connectorHeight, {}};
            const auto sleeve = stllib::getImplantSleeveInfo(implant, &all);
            if (sleeve && !sleeve->originalName.contains("unassign", Qt::CaseInsensitive)) {
                size.Sleeve = sleeveInfo(manager, *sleeve);
                // A sleeve without sizes counts as none, also for guidedOnly below.
                if (!size.Sleeve->HasSizes()) size.Sleeve.reset();
            }
            if (size.Diameter > 0 && size.Length > 0) sizes.push_back(std::move(size));
        }
    }
    const auto isGuided = [](const LineSize& size) { return size.Sleeve.has_value(); };
    // When no size has a sleeve the list stays whole, rather than coming back empty.
    if (guidedOnly && std::ranges::any_of(sizes, isGuided)) std::erase_if(sizes, std::not_fn(isGuided));
    return sizes;
}

std::optional<stllib::STLAbutment> AbutmentOfAngle(const stllib::STLLibraryCollection& all,
                                                   const stllib::STLImplant& implant, int angle) {
    constexpr double usualCollar = 2;  // mm
    std::vector<stllib::STLAbutment> fitting = all.getAbutmentsForImplant(implant.id);
    // Angles compare as whole degrees: 16.6 fits 17.
    std::erase_if(fitting, [&](const auto& abutment) { return std::lround(abutment.angle) != angle; });
    // Collars of 1, 2.5 and 4 lie 1, 0.5 and 2 away, so 2.5 wins; on a tie the first does.
    const auto best = std::ranges::min_element(
        fitting, {}, [](const auto& abutment) { return std::abs(abutment.collarHeight - usualCollar); });
    return best == fitting.end() ? std::nullopt : std::optional(*best);
}

}  // namespace library
