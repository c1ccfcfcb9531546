/*
 * Makes bodies of teeth from a CT, either for a whole jaw or for one tooth at a given place. For a
 * jaw, the tissues are divided into numbered parts, and those that look whole get a surface. For
 * one tooth, the network looks only around the place, the bodies already known are marked on its
 * grid, and the new tooth is sought among them. Grids and bodies lie apart by `origin`, which has
 * to be added or taken off wherever one meets the other.
 */
#include "ai/surfaces/CtTeeth.h"

#include "VexelCAD/library/volume/inside_rows.h"
#include "ai/head/CheckTooth.h"
#include "ai/head/FindTeeth.h"
#include "ai/head/FindTissues.h"
#include "ai/head/FindTooth.h"
#include "ai/head/xBoneSegmentation2.h"
#include "ai/surfaces/SurfaceOf.h"

namespace ai {
namespace {

/// The voxels that lie in a body, by their places.
std::vector<std::size_t> VoxelsIn(const Grid& grid, xPolyData& body, const ml::vec3d& origin) {
    const double side = grid.spacing;
    const ml::voxel::inside_rows rows({grid.size, grid.origin + origin, {side, side, side}}, body.Points(),
                                      body.Triangles());
    std::vector<std::size_t> voxels;
    for (long row = 0; row < rows.size(); ++row)
        rows.visit(row, [&](int begin, int end) {
            // `end` is no longer inside. Rows are numbered on through the layers, so row times
            // width plus x is the voxel's index in the grid.
            for (int x = begin; x < end; ++x) voxels.push_back(std::size_t(row) * grid.size[0] + x);
        });
    return voxels;
}

// LooksWhole puts each number in one of the two, never in both.
struct Parts {
    std::map<int, ToothPart> whole;
    std::vector<int> unclear;
};

Result<Parts> Divide(const xBoneSegmentation2::JawTissues& tissues, Jaw jaw, ToothGaps gaps, Job& job) {
    const auto numbers = FindTeeth(tissues.grid, tissues.teeth, jaw, job, gaps);
    if (!numbers) return tl::unexpected(numbers.error());
    Parts parts;
    for (auto& [number, part] : PartsOf(tissues.grid, tissues.teeth, *numbers))
        if (LooksWhole(number, part))
            parts.whole[number] = std::move(part);
        else
            parts.unclear.push_back(number);
    return parts;
}

}  // namespace

Result<CtTeeth> FindCtTeeth(const Ct& ct, const Models& models, Jaw jaw, const ml::vec3d& origin, Job& job) {
    const auto tissues = xBoneSegmentation2::Segmentation(ct, models, jaw, job);
    if (!tissues) return tl::unexpected(tissues.error());
    Result<Parts> parts = Divide(*tissues, jaw, ToothGaps::All, job);
    // The second way of dividing is tried only if the first left teeth unclear, and wins only with
    // more whole ones: 12 against 12 keeps the first. Its failure is dropped, so cancelling has to
    // be asked for afterwards.
    if (parts && !parts->unclear.empty())
        if (auto others = Divide(*tissues, jaw, ToothGaps::Roots, job);
            others && others->whole.size() > parts->whole.size())
            parts = std::move(others);
    if (job.IsCancelled()) return Cancelled();
    if (!parts) return tl::unexpected(parts.error());
    CtTeeth found{{}, parts->unclear};
    for (const auto& [number, part] : parts->whole) {
        auto surface = SurfaceOf(part.grid, part.likely, origin, job);
        if (job.IsCancelled()) return Cancelled();
        // A tooth without a surface is left out and the others go on.
        if (surface) found.bodies[number] = std::move(*surface);
    }
    // Bodies must outnumber the unclear teeth: 8 against 6 pass, 7 against 7 don't, nor does 0
    // against 0.
    if (found.bodies.size() <= found.unclear.size())
        return Fail(Failure::Kind::NoResult,
                    found.unclear.empty() ? "No teeth were found in the CT."
                                          : "The CT doesn't show these teeth clearly enough to tell them apart.");
    return found;
}

Result<ToothBodies> FindCtTooth(const Ct& ct, const Models& models, Jaw jaw, int number, const ml::vec3d& place,
                                const ToothBodies& others, const ml::vec3d& origin, Job& job) {
    constexpr double reach = 25;  // mm: one patch of the network holds a tooth with both neighbours
    const ml::vec3d middle = place - origin, around(reach, reach, reach);
    const auto map = FindTissues(ct, models, Network::Jaws, .4, {middle - around, middle + around}, job, {.to = .9});
    if (!map) return tl::unexpected(map.error());
    const Grid& grid = map->grid;
    const bool upper = jaw == Jaw::Upper;
    std::vector<std::uint8_t> known(grid.Count());
    int divided = 0;
    std::vector<std::size_t> before;  // what the divided one has
    // Every body is read here, so none may be null, though a result of this function can hold a
    // null one.
    for (const auto& [other, body] : others) {
        std::vector<std::size_t> inside = VoxelsIn(grid, *body, origin);
        const auto holds = [&](std::size_t i) { return ml::length(grid.Place(i) - middle) < grid.spacing; };
        // An earlier body of the tooth that is sought isn't marked, so its voxels can be found
        // anew.
        if (other == number) continue;
        // Numbers below 30 are upper. A body of the same jaw with a voxel less than one spacing
        // from the place is the one to divide. It stays out of `known`, so that the new tooth can
        // take voxels from it.
        if ((other < 30) == upper && std::ranges::any_of(inside, holds))
            divided = other, before = std::move(inside);
        else
            for (const std::size_t i : inside) known[i] = std::uint8_t(other);
    }
    // Where the jaws meet, or metal hides them, the network may take a tooth for one of the other jaw.
    Status found;
    for (const Tissue tissue :
         {upper ? Tissue::UpperTeeth : Tissue::LowerTeeth, upper ? Tissue::LowerTeeth : Tissue::UpperTeeth}) {
        const std::vector<std::uint8_t>& likely = map->likely[int(tissue) - 1];
        // A fresh copy for each tissue, so that a failed try leaves nothing behind for the next.
        std::vector<std::uint8_t> teeth = known;
        found = FindTooth(grid, likely, number, middle, teeth);
        if (job.IsCancelled()) return Cancelled();
        if (!found) continue;
        // What the new tooth didn't take goes back to the divided one, as far as the network is
        // sure of this tissue there.
        for (const std::size_t i : before)
            if (likely[i] > kSurely && teeth[i] != number) teeth[i] = std::uint8_t(divided);
        ToothBodies bodies;
        // Stays null if no surface comes of what is left, so callers have to expect that. For the
        // tooth that is sought, a failed surface is an error instead.
        if (divided) bodies[divided] = nullptr;
        for (const auto& [each, part] : PartsOf(grid, likely, teeth)) {
            if (each != number && each != divided) continue;
            auto surface = SurfaceOf(part.grid, part.likely, origin, job);
            if (surface)
                bodies[each] = std::move(*surface);
            else if (each == number)
                return tl::unexpected(surface.error());
        }
        return bodies;
    }
    // Neither tissue gave the tooth; the error is that of the other jaw's, which was tried last.
    return tl::unexpected(found.error());
}

}  // namespace ai
