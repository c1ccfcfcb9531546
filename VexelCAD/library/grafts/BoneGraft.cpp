/*
 * Grows a graft over marked areas of a bone and cuts its holes. One seat is made over all areas
 * together, then each area is found again on that seat and reduced by Bounded to an outline,
 * openings and a point inside. These regions and the seat go to the guide maker, which returns the
 * body, and the hole bodies are subtracted last. A failure in a step ends the work and is handed
 * on.
 */
#include "VexelCAD/library/grafts/BoneGraft.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/grafts/GraftSeat.h"
#include "VexelCAD/library/guides/SurgicalGuide.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"

using ml::vec3f;

namespace {

/// The area's border, then the holes in it, without specks that were left by chance.
GuideArea Bounded(xPolyData* area) {
    constexpr double SmallestHole = 3;  // around it, in mm
    std::vector<xPolyDataPtr> curves;
    xMeshLibrary::BoundaryEdges(area, curves);
    std::vector<std::pair<double, vtkSmartPointer<vtkPoints>>> loops;
    std::vector<vec3f> border;
    for (const xPolyDataPtr& curve : curves) {
        auto& [length, loop] = loops.emplace_back(0, vtkSmartPointer<vtkPoints>::New());
        const auto points = curve->Points();
        const auto line = curve->Lines()[0];  // it ends where it begins
        // The last entry repeats the first, so it adds no point but still closes the length: a
        // square has five entries, four points and four sides.
        for (std::size_t i = 0; i + 1 < line.size(); ++i) {
            loop->InsertNextPoint(points[line[i]].data());
            length += ml::length(points[line[i + 1]] - points[line[i]]);
        }
        border.insert(border.end(), points.begin(), points.end());
    }
    // The longest loop comes first and becomes the outline; the others can only be openings.
    std::ranges::sort(loops, std::greater(), [](const auto& loop) { return loop.first; });
    GuideArea bounded;
    for (const auto& [length, loop] : loops) {
        if (!bounded.Outline)
            bounded.Outline = loop;
        else if (length > SmallestHole)
            bounded.Openings.push_back(loop);
    }
    const ml::rtree::points tree(border);
    // The inside point is the vertex farthest from all borders, those of dropped specks too, so it
    // can't fall on an edge.
    float farthest = 0;
    for (const vec3f& p : area->Points())
        if (const auto near = tree.closest(p); near && near.distance2 > farthest)
            farthest = near.distance2, bounded.Inside = p;
    return bounded;
}

}  // namespace

Result<xPolyDataPtr> MakeBoneGraft(xPolyData* bone, const std::vector<std::shared_ptr<xPolyData>>& areas,
                                   const GraftShape& shape, const std::vector<GraftHole>& holes, Job& job) {
    constexpr float Below = -0.6f, Above = 3;  // the holes end well outside the graft, also over hollows
    constexpr double Splinter = 0.02, Voxel = 0.12;
    if (areas.empty()) return Fail(Failure::Kind::BadInput, "Draw a region on the surface first.");
    std::vector<xPolyData*> all;
    for (const auto& area : areas) all.push_back(area.get());
    const xPolyDataPtr covered = MakePolyData();
    xMeshLibrary::MergePolys(all, covered.get(), false, false);
    const auto seat = MakeGraftSeat(bone, covered.get(), shape.Offset, job);
    if (!seat) return tl::unexpected(seat.error());
    GuideRecipe recipe;
    // The seat already keeps the gap to the bone; an offset here would add it twice.
    recipe.Shape.Offset = 0;
    recipe.Scan = bone;
    recipe.Shape.MaxThickness = shape.MaxThickness;
    recipe.Shape.PerimeterThickness = shape.PerimeterThickness;
    recipe.Shape.Smoothness = shape.Smoothness;
    recipe.Shape.ProtectBottom = shape.ProtectBottom;
    recipe.Shape.Margins.fill(1);
    // How far the body can stand off the bone: 0.1 + 3 = 3.1 mm with the default shape.
    const double reach = shape.Offset + std::max(shape.MaxThickness, shape.PerimeterThickness);
    std::vector<GuideArea> regions;
    double longest = 0;
    for (const auto& area : areas) {
        const double* const b = area->GetBounds();
        longest = std::max({longest, b[1] - b[0], b[3] - b[2], b[5] - b[4]});
        // An area without a border gives an empty piece, hence no outline, and that is how a fully
        // selected surface is noticed.
        regions.push_back(Bounded(FindOnSeat(seat->get(), bone, area.get()).get()));
        if (!regions.back().Outline)
            return Fail(Failure::Kind::BadInput, "The whole surface is selected. Leave a part of it free.");
    }
    // This only lowers the number of samples, so that small areas don't get needlessly fine
    // voxels. An area 20 mm long with a reach of 3.1 gives 26.2 / 0.12, so at most 218.
    recipe.Shape.Samples = std::min(recipe.Shape.Samples, static_cast<int>((longest + 2 * reach) / Voxel));
    auto body = MakeSurgicalGuide(seat->get(), regions, recipe, job);
    if (!body || holes.empty()) return body;
    // With the default shape the holes run from -0.6 to 3.1 + 3 = 6.1 mm.
    const xPolyDataPtr taken = MakeHoleBodies(holes, Below, static_cast<float>(reach) + Above);
    // Holes may run into each other, so they are made one solid before they are subtracted.
    if (const Status sound = UniteOverlaps(taken.get(), job); !sound) return tl::unexpected(sound.error());
    return SolidChain(std::move(*body), 2, job).Subtract("Pattern", taken.get()).DropSmall("Pattern", Splinter).Take();
}
