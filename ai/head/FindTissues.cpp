/*
 * Has a network classify a box of the CT and finds a jaw in the resulting map. FindJaw takes two
 * passes over the clumps of likely voxels: the largest clump of teeth limits where the jaw can be,
 * and the largest clump of jaw inside that limit gives the bounds.
 */
#include "ai/head/FindTissues.h"

#include <algorithm>

#include "ai/head/Clumps.h"

namespace ai {

// Adding up keeps voxels in which the tissues compete: 70 for jaw and 70 for teeth make 140, above
// the 127 that callers ask for, though neither is alone.
int TissueMap::OfJaw(Jaw jaw, std::size_t voxel) const {
    return jaw == Jaw::Upper ? At(Tissue::UpperJaw, voxel) + At(Tissue::UpperTeeth, voxel)
                             : At(Tissue::LowerJaw, voxel) + At(Tissue::LowerTeeth, voxel) + At(Tissue::Canal, voxel);
}

Result<TissueMap> FindTissues(const Ct& ct, const Models& models, Network network, double spacing, const Box& box,
                              Job& job, const ClassifyOptions& options) {
    if (!ct.voxels || std::ranges::any_of(ct.size, [](int n) { return n < 2; }))
        return Fail(Failure::Kind::BadInput, "There is no CT.");
    const auto model = models.Get(network);
    if (!model) return tl::unexpected(model.error());
    auto map = Classify(ct, **model, Grid::Over(box, spacing), job, options);
    if (!map) return tl::unexpected(map.error());
    return TissueMap{std::move(*map)};
}

static std::vector<Clump> Clumps(const TissueMap& map, const Box& within, auto&& likely) {
    std::vector<std::uint8_t> inside(map.grid.Count());
    for (std::size_t i = 0; i < inside.size(); ++i) inside[i] = likely(i) > 127 && within.Contains(map.grid.Place(i));
    return TakeClumps(map.grid, inside);
}

/// How far a jaw can reach from its teeth. Skull and vertebrae look like it, and often touch it.
static Box Reach(const Box& teeth, Jaw jaw) {
    const double middle = (teeth.lo.x + teeth.hi.x) / 2, height = (teeth.lo.z + teeth.hi.z) / 2;
    const bool upper = jaw == Jaw::Upper;
    // Heights count from the middle of the teeth, and depths from their front. An upper jaw thus
    // gets 25 mm downwards and 60 mm upwards.
    return {{middle - 75, teeth.lo.y - 15, height - (upper ? 25 : 50)},
            {middle + 75, teeth.lo.y + (upper ? 80 : 110), height + (upper ? 60 : 75)}};
}

Result<Box> FindJaw(const TissueMap& map, Jaw jaw) {
    const double voxel = map.grid.spacing * map.grid.spacing * map.grid.spacing;
    const auto volume = [&](const std::vector<Clump>& clumps) {
        return clumps.empty() ? 0 : double(clumps[0].voxels.size()) * voxel;
    };
    constexpr double aTooth = 300, aJaw = 3000;  // mm3: less than half of a toothless jaw
    Box within = Box::Everywhere();
    const Tissue tissue = jaw == Jaw::Upper ? Tissue::UpperTeeth : Tissue::LowerTeeth;
    const auto teeth = Clumps(map, within, [&](std::size_t i) { return map.At(tissue, i); });
    // With too few teeth the box stays unlimited, so a toothless jaw can still be found.
    if (volume(teeth) > aTooth) within = Reach(teeth[0].bounds, jaw);
    const auto jaws = Clumps(map, within, [&](std::size_t i) { return map.OfJaw(jaw, i); });
    if (volume(jaws) > aJaw) return jaws[0].bounds;
    return Fail(Failure::Kind::NoResult,
                jaw == Jaw::Upper ? "No upper jaw was found in the CT." : "No lower jaw was found in the CT.");
}

}  // namespace ai
