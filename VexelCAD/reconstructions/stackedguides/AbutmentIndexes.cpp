/*
 * Keeps the notches of the carrier guide in two places that belong together: the list `indexes`
 * with number and sizes, and a mesh under the role Index with the same number. Where a notch lies
 * is held by its mesh alone, so resizing reads the place back from there. Notches are proposed,
 * added, resized and removed without touching the carrier; SubtractIndexes then cuts them out of
 * it one after the other.
 */
#include "VexelCAD/reconstructions/stackedguides/AbutmentIndexes.h"

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

using ml::vec3d;

namespace StackedGuideWorkflow {

Status InitializeIndexes(StackedGuideDesign& design, Job& job) {
    if (!design.indexes.empty()) return {};
    const stacked::GuideLevels levels = LevelsOf(design);
    TVadoraPluginAbutmentIndexParams sizes;
    // Rounded to a tenth, then 0.1 more, so that the notch is higher than the carrier level even
    // where rounding goes down: 3.04 becomes 3.1, 3.06 becomes 3.2.
    sizes.Height = static_cast<float>(std::round(levels.Carrier * 10) / 10 + 0.1);
    sizes.Oval = design.isReduction;
    for (const int number : SitesOf(design, false)) {
        const StackedSite& site = design.sites.at(number);
        // Has to come before the transform is read below, which is there only for registered
        // implants.
        if (!site.create || !design.implants.Registered(number)) continue;
        const teeth::ToothPose abutment = *design.implants.at(number).transform;
        const auto place =
            stacked::ProposeIndex(abutment.origin, abutment.z, -normalized(site.sleeve.Direction), sizes, levels);
        if (!place) continue;
        if (Status added = AddIndex(sizes, *place)(design, job); !added) return added;
    }
    return {};
}

Act<StackedGuideDesign> AddIndex(const TVadoraPluginAbutmentIndexParams& sizes, const ml::frame& place) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        // Counts on from the last number and not from the size: with 1 and 3 left, the next is 4,
        // where the size would give 3 again. This relies on the list staying in ascending order.
        const int number = design.indexes.empty() ? 1 : design.indexes.back().number + 1;
        design.indexes.push_back({number, sizes});
        design.Set(Index, number, stacked::MakeIndex(sizes, place));
        return {};
    };
}

Act<StackedGuideDesign> ResizeIndexes(const std::vector<int>& numbers, const TVadoraPluginAbutmentIndexParams& sizes) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        for (StackedIndex& own : design.indexes) {
            xPolyData* const mesh = design.Mesh(Index, own.number);
            if (!mesh || std::ranges::count(numbers, own.number) == 0) continue;
            // Read with the old sizes, by which the mesh was made, so it must come before they are
            // replaced.
            const ml::frame place = stacked::PlaceOf(*mesh, own.sizes);
            // The shape belongs to the notch; `sizes` changes only the rest.
            const bool isOval = own.sizes.Oval;
            own.sizes = sizes;
            own.sizes.Oval = isOval;
            design.Set(Index, own.number, stacked::MakeIndex(own.sizes, place));
        }
        return {};
    };
}

Act<StackedGuideDesign> RemoveIndexes(const std::vector<int>& numbers) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        for (const int number : numbers) {
            std::erase_if(design.indexes, [=](const auto& one) { return one.number == number; });
            design.meshes.erase({Index, number});
        }
        return {};
    };
}

Status SubtractIndexes(StackedGuideDesign& design, Job& job) {
    std::vector<xPolyDataPtr> taken;
    for (const StackedIndex& own : design.indexes) {
        // The carrier is fetched anew in each pass, because the one before may have replaced it.
        // Notches that do not meet it are skipped.
        xPolyData *const index = design.Mesh(Index, own.number), *const carrier = design.Mesh(Carrier);
        if (!index || !carrier || !Meet(index, carrier)) continue;
        const std::string step = (QObject::tr(Index.name) + ' ' + QString::number(own.number)).toStdString();
        auto notched = SolidChain(carrier, 1, job).Subtract(step, index).KeepLargest(step).Take();
        if (!notched) return tl::unexpected(notched.error());
        if (design.isReduction) {
            // Intersected with the carrier as it was before this notch, which is set only further
            // down; afterwards nothing would be left to intersect. The copy takes the result, so
            // the index keeps its own shape.
            xPolyDataPtr part = MakePolyData();
            part->ShallowCopy(index);
            if (Status inside = xMeshLibrary::Combine(part.get(), carrier, BooleanIntersection, job); !inside)
                return inside;
            taken.push_back(std::move(part));
        }
        design.Set(Carrier, 0, std::move(*notched));
    }
    if (!taken.empty()) design.Set(Indexes, 0, Merge(taken));
    return {};
}

}  // namespace StackedGuideWorkflow
