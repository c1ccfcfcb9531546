/*
 * Finds a jaw coarsely in the whole CT at 1.2 mm, then looks only at its surroundings again at .4
 * mm. From that finer map Segmentation takes bone and teeth apart, and Keep clears the clumps that
 * don't belong.
 */
#include "ai/head/xBoneSegmentation2.h"

#include <algorithm>

#include "ai/head/Clumps.h"
#include "ai/head/FindTissues.h"

using namespace ai;
using xBoneSegmentation2::JawTissues;

/// Leaves the clumps that are large enough, and of bone only the largest: skull and vertebrae are taken for jaw.
static void Keep(const Grid& grid, std::vector<std::uint8_t>& likely, double smallest, std::size_t most) {
    std::vector<std::uint8_t> inside(likely.size());
    for (std::size_t i = 0; i < inside.size(); ++i) inside[i] = likely[i] > kSurely;
    const std::vector<Clump> clumps = TakeClumps(grid, inside);
    const double voxel = grid.spacing * grid.spacing * grid.spacing;
    // `most` keeps the largest clumps only if TakeClumps gives them in falling order of size. At
    // .4 mm a voxel has .064 mm3, so 40 mm3 are about 625 voxels.
    for (std::size_t n = 0; n < clumps.size(); ++n)
        if (n >= most || double(clumps[n].voxels.size()) * voxel < smallest)
            for (const std::uint32_t i : clumps[n].voxels) likely[i] = 0;
}

std::vector<std::uint8_t> JawTissues::Together() const {
    std::vector<std::uint8_t> both(bone.size());
    // Where bone and teeth meet, each may stay below kSurely: 100 and 100 give 200, which closes
    // the seam.
    for (std::size_t i = 0; i < both.size(); ++i) both[i] = std::uint8_t(std::min(255, bone[i] + teeth[i]));
    return both;
}

Result<JawTissues> xBoneSegmentation2::Segmentation(const Ct& ct, const Models& models, Jaw jaw, Job& job) {
    constexpr double margin = 4, smallestTooth = 40;  // mm, mm3
    const auto head = FindTissues(ct, models, Network::Head, 1.2, Box::Whole(ct), job, {.to = .1});
    if (!head) return tl::unexpected(head.error());
    const auto box = FindJaw(*head, jaw);
    if (!box) return tl::unexpected(box.error());
    const ml::vec3d around(margin, margin, margin);
    auto map =
        FindTissues(ct, models, Network::Jaws, .4, {box->lo - around, box->hi + around}, job, {.from = .1, .to = .95});
    if (!map) return tl::unexpected(map.error());

    const Tissue teeth = jaw == Jaw::Upper ? Tissue::UpperTeeth : Tissue::LowerTeeth;
    JawTissues found{map->grid, std::vector<std::uint8_t>(map->grid.Count()), {}};
    // Taking the teeth from the whole jaw leaves its canal within the bone, so the canal makes no
    // hole.
    for (std::size_t i = 0; i < found.bone.size(); ++i)
        found.bone[i] = std::uint8_t(std::clamp(map->OfJaw(jaw, i) - map->At(teeth, i), 0, 255));
    // Only after the loop above, which still reads this class; the index is one less because
    // "nothing" isn't kept.
    found.teeth = std::move(map->likely[static_cast<int>(teeth) - 1]);
    Keep(found.grid, found.bone, 0, 1);
    // There can't be more clumps than voxels, so only the volume decides here.
    Keep(found.grid, found.teeth, smallestTooth, found.teeth.size());
    if (job.IsCancelled()) return Cancelled();
    if (std::ranges::max(found.bone) < 128) return Fail(Failure::Kind::NoResult, "No bone was found in the CT.");
    return found;
}
