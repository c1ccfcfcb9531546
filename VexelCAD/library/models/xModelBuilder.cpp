/*
 * Turns a scanned surface into a printable solid in two halves. CreateBase cleans the scan,
 * settles how deep the floor lies and closes each open piece with walls that run past that floor;
 * FinishModel then subtracts what lies below the floor, the hollow, the extrusions and the drains.
 * The helpers measure depth along an axis that leads down, while ModelBase keeps Up and a height
 * along it, so both signs turn over between the halves. Failures are handed on to the caller as
 * results.
 */
#include "VexelCAD/library/models/xModelBuilder.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/boolean/mend.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/ModelWall.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/models/xBoundaryExtrude.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Voxel = 0.2;

/// A plane across the axis, which leads down from the jaw.
struct Floor {
    vec3d axis;
    // Points p with dot(p, axis) equal to this lie on the floor, and larger values lie below it.
    // The axis has to be of unit length for this to be a distance.
    double depth;
};

double Deepest(xPolyData* mesh, const vec3d& axis) {
    double most = std::numeric_limits<double>::lowest();
    for (const vec3f& p : mesh->Points()) most = std::max(most, dot(vec3d(p), axis));
    return most;
}

/// Pieces of a model that are smaller, compared with the largest, are crumbs.
constexpr double Crumb = 0.02;

/// The pieces of the scan with no border but their rims, without specks. An open one comes first, if there is any: the
/// model's base gets its shape.
Result<std::vector<xPolyDataPtr>> Prepare(xPolyData* scan, Job& job) {
    constexpr double Speck = 25;  // mm2; teeth are larger
    std::vector<xPolyDataPtr> pieces;
    if (!scan || !scan->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan has no surface.");
    const xPolyDataPtr clean = MakePolyData();
    xMeshLibrary::CleanPolys(scan, clean.get(), false);
    if (job.IsCancelled()) return Cancelled();
    // Specks are dropped from the back until a piece is large enough, which relies on the pieces
    // coming sorted from large to small. The last one left stays whatever its area.
    xMeshLibrary::ExtractMeshes(clean.get(), pieces, false);
    while (pieces.size() > 1 && pieces.back()->ComputeArea() < Speck) pieces.pop_back();
    for (const xPolyDataPtr& piece : pieces)
        if (const Status filled = xMeshLibrary::FillAllHoles(piece.get(), {.keepLongest = true}, job); !filled)
            return tl::unexpected(filled.error());
    // Being stable, this keeps the former order among the open pieces. If the front piece is
    // closed, all of them are, which is how CreateBase recognises a closed scan.
    std::ranges::stable_partition(pieces,
                                  [](const xPolyDataPtr& piece) { return !xMeshLibrary::IsMeshClosed(piece.get()); });
    return pieces;
}

/// A piece of the scan with its wall, closed by a point far below.
xPolyDataPtr CloseBelow(const xBoundaryExtrude& base, const Floor& floor, double depth) {
    const xPolyDataPtr wall = DrawWall(base, floor.depth);
    // The extruded mesh holds two rings, so half its points is the number in one. The wall's last
    // n points are taken as its lower ring, in order around it.
    const auto ring = wall->Points().last(base.GetExtrudeMesh()->Points().size() / 2);
    const long long n = static_cast<long long>(ring.size());
    std::vector<vec3f> points(ring.begin(), ring.end());
    vec3d middle;
    for (const vec3f& p : ring) middle += vec3d(p) / static_cast<double>(n);
    // The cap is a fan around this one point, which gets index n and lies below the ring's mean.
    // CreateBase passes the same distance by which it lengthens the wall below the floor, 5 for a
    // shell of 2.
    points.emplace_back(middle + vec3d(base.GetAxis()) * depth);
    std::vector<ml::triangle_ids> fan;
    for (long long i = 0; i < n; ++i) fan.push_back({i, (i + 1) % n, n});
    const xPolyDataPtr cap = MakeMesh(points, fan);
    xPolyDataPtr body = MakePolyData();
    // Not the mesh that the base was made from: there the rim can have more points than the wall.
    xMeshLibrary::MergePolys({base.GetMesh(), wall.get(), cap.get()}, body.get(), true, false);
    xMeshLibrary::CleanPolysWithoutTolerance(body.get(), body.get(), false);
    return body;
}

/// All that lies below the floor under the body.
xPolyDataPtr Under(const Floor& floor, xPolyData* body) {
    const vec3d& z = floor.axis;
    // The helper direction must not be nearly parallel to z, or the cross product would shrink to
    // nothing. For z = (0, 0, 1) it is (1, 0, 0), which gives x = (0, 1, 0) and y = (-1, 0, 0).
    const vec3d x = normalized(cross(z, std::abs(z.x) < 0.5 ? vec3d(1, 0, 0) : vec3d(0, 1, 0))), y = cross(z, x);
    const std::array<vec3d, 3> axes{x, y, z};
    const ml::box3f bounds = BoundsAlong(body, axes);
    // The box stands out by 1 at the sides and below, so only its face on the floor cuts through
    // the body.
    return MakeBoxes({{{bounds.min.x - 1., bounds.min.y - 1., floor.depth},
                       {bounds.max.x + 1., bounds.max.y + 1., bounds.max.z + 1.}}},
                     axes);
}

/// The surface at a distance from a closed mesh, inside it when negative.
Result<xPolyDataPtr> Offset(xPolyData* mesh, float distance, Job& job) {
    xPolyDataPtr surface = MakePolyData();
    surface->ShallowCopy(mesh);
    double b[6];
    surface->GetBounds(b);
    // Growing adds the distance on both sides, while shrinking needs no more room. A body 70 long,
    // grown by 2, counts as 74 and gets about 370 samples; the limits take hold below 12 and above
    // 90.
    const double longest = std::max({b[1] - b[0], b[3] - b[2], b[5] - b[4]}) + 2 * std::max(distance, 0.f);
    const int samples = std::clamp(static_cast<int>(longest / Voxel), 60, 450);
    const auto done = xVolumeLibrary::MeshVolumeOffset(surface.get(), distance, true, 0, false, samples, true, {}, job);
    if (!done) return tl::unexpected(done.error());
    const auto fewer = xMeshLibrary::Decimate(surface.get(), surface.get(), 0.75f, 1, true, job);
    if (!fewer) return tl::unexpected(fewer.error());
    // Sharp edges leave tiny folds, which would slow everything that follows.
    if (const Status sound = UniteOverlaps(surface.get(), job); !sound) return tl::unexpected(sound.error());
    return surface;
}

/// The pieces that open through the floor: what can't drain stays solid.
xPolyDataPtr OpenBelow(xPolyData* hollow, const Floor& floor) {
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(hollow, pieces, false);
    std::vector<xPolyData*> open;
    // A piece has to pass the floor by more than one voxel, so one that just touches it doesn't
    // count as open.
    for (const xPolyDataPtr& piece : pieces)
        if (Deepest(piece.get(), floor.axis) > floor.depth + Voxel) open.push_back(piece.get());
    xPolyDataPtr all = MakePolyData();
    xMeshLibrary::MergePolys(open, all.get(), true, false);
    return all;
}

float WallOf(const xModelBuilder::Extrusion& extrusion, float shell) {
    return extrusion.Wall > 0 ? extrusion.Wall : shell;
}

/// What is taken out of the body to leave walls and sleeves around the analogs.
Result<xPolyDataPtr> Hollow(xPolyData* body, const std::vector<xPolyDataPtr>& cuts,
                            const std::vector<xModelBuilder::Extrusion>& extrusions,
                            const xModelBuilder::ModelShape& shape, const Floor& floor, Job& job) {
    const float thickness = shape.ShellThickness;
    auto inner = Offset(body, -thickness, job);
    if (!inner) return inner;
    // The body still has its walls below the floor, longer by the shell's thickness plus 3, so
    // that its inner offset can pass the floor and count as open.
    xPolyDataPtr hollow = OpenBelow(inner->get(), floor);
    if (!hollow->HasPolys()) return Fail(Failure::Kind::NoResult, "the wall is too thick to leave a hollow.");
    SolidChain chain(std::move(hollow), static_cast<int>(cuts.size()) + 2, job);
    // What is subtracted from the hollow stays solid in the model: first the grid's bars, then a
    // sleeve around each extrusion that isn't a pin.
    if (shape.Grid)
        for (const xPolyDataPtr& bars : BottomGridPattern(body, -floor.axis, -floor.depth, shape.Bars))
            chain.Subtract("Bottom Grid Pattern", bars.get());
    for (std::size_t i = 0; i < cuts.size(); ++i) {
        if (extrusions[i].IsPin) continue;
        const auto sleeve = Offset(cuts[i].get(), WallOf(extrusions[i], thickness), job);
        if (!sleeve) return tl::unexpected(sleeve.error());
        chain.Subtract(extrusions[i].Name, sleeve->get());
    }
    auto rest = chain.Take();
    // Bars and sleeves can cut the hollow into pieces that no longer reach the floor, so the test
    // is repeated.
    if (rest) *rest = OpenBelow(rest->get(), floor);
    return rest;
}

/// The drains without what would weaken the sleeves of bodies that lead through the bottom.
Result<xPolyDataPtr> SpareSleeves(xPolyData* drain, const std::vector<xPolyDataPtr>& cuts,
                                  const std::vector<xModelBuilder::Extrusion>& extrusions, float thickness, Job& job) {
    // A wall of 2 is spared up to 1.8 from the body, so a drain runs 0.2 into the sleeve and their
    // surfaces don't coincide.
    constexpr float Within = 0.9f;  // they end in the sleeve and not on its surface
    xPolyDataPtr rest = MakePolyData();
    rest->ShallowCopy(drain);
    for (std::size_t i = 0; i < cuts.size() && rest->HasPolys(); ++i) {
        if (!extrusions[i].IsThrough || extrusions[i].IsPin) continue;
        const auto sleeve = Offset(cuts[i].get(), WallOf(extrusions[i], thickness) * Within, job);
        if (!sleeve) return tl::unexpected(sleeve.error());
        if (const Status cut = xMeshLibrary::Combine(rest.get(), sleeve->get(), BooleanDifference, job); !cut)
            return tl::unexpected(cut.error());
    }
    return rest;
}

Result<xPolyDataPtr> Join(const std::vector<xPolyDataPtr>& bodies, Job& job) {
    std::vector<xPolyData*> all;
    for (const xPolyDataPtr& body : bodies) all.push_back(body.get());
    return UniteAll(all, job);
}

// Cut i belongs to extrusion i. Hollow, SpareSleeves and CutAll index both lists by the same
// number, so a failure gives up the whole list instead of leaving a gap.
Result<std::vector<xPolyDataPtr>> CloseAll(const std::vector<xModelBuilder::Extrusion>& extrusions) {
    std::vector<xPolyDataPtr> cuts;
    for (const auto& extrusion : extrusions) {
        auto cut = xModelBuilder::CloseExtrusion(extrusion);
        if (!cut) return tl::unexpected(cut.error());
        cuts.push_back(std::move(*cut));
    }
    return cuts;
}

void CutAll(SolidChain& chain, const std::vector<xModelBuilder::Extrusion>& extrusions,
            const std::vector<xPolyDataPtr>& cuts) {
    for (std::size_t i = 0; i < cuts.size(); ++i)
        chain.Subtract(extrusions[i].Name, cuts[i].get()).DropSmall(extrusions[i].Name, Crumb);
}

}  // namespace

// Height and extension are 0 because only the constructor's axis is wanted here. It leads down, so
// its sign is turned.
vec3d xModelBuilder::FindUp(xPolyData* scan) {
    return -vec3d(vec3f(xBoundaryExtrude(scan, 0, nullptr, nullptr, 0).GetAxis()));
}

Result<xModelBuilder::ModelBase> xModelBuilder::CreateBase(xPolyData* scan, const std::vector<Extrusion>& extrusions,
                                                           const ModelShape& shape, Job& job) {
    const auto pieces = Prepare(scan, job);
    if (!pieces) return tl::unexpected(pieces.error());
    if (job.IsCancelled()) return Cancelled();
    xPolyData* const surface = pieces->front().get();
    ModelBase made;
    made.IsClosedScan = xMeshLibrary::IsMeshClosed(surface);
    if (made.IsClosedScan) {
        auto whole = Join(*pieces, job);
        if (!whole) return tl::unexpected(whole.error());
        made.Body = std::move(*whole);
        made.Up = length(shape.Up) > 0 ? normalized(shape.Up) : vec3d(0, 0, 1);
        // This is the body's lowest point along Up: for a body from z = -3 to 12 the depth along
        // -z is 3, and Floor becomes -3.
        made.Floor = -Deepest(made.Body.get(), -made.Up);
        return made;
    }
    // The constructor fits a plane of its own unless it gets both axis and origin. Any point
    // serves as the origin, since the first Update measures the rim from it and moves it to the
    // bottom.
    const vec3f any, axis(-normalized(length(shape.Up) > 0 ? shape.Up : FindUp(surface)));
    if (const Status trimmed = TrimRim(surface); !trimmed) return tl::unexpected(trimmed.error());
    if (const auto trimmed = FixExtrusionLoops(surface, vec3d(axis), job); !trimmed)
        return tl::unexpected(trimmed.error());
    // A cut can leave a small hole beside the rim.
    if (const Status filled = xMeshLibrary::FillAllHoles(surface, {.keepLongest = true}, job); !filled)
        return tl::unexpected(filled.error());

    xBoundaryExtrude base(surface, shape.Height, axis.data(), any.data(), 0);
    base.Update();
    // Update has moved the origin to the bottom, Height below the rim's lowest point, so its depth
    // along the axis is the floor's.
    Floor floor{vec3d(axis), dot(vec3d(base.GetOrigin()), vec3d(axis))};
    if (shape.AdjustHeight) {
        constexpr double Least = 1;
        double deepest = std::numeric_limits<double>::lowest();
        for (const xPolyDataPtr& piece : *pieces) deepest = std::max(deepest, Deepest(piece.get(), floor.axis));
        for (const Extrusion& extrusion : extrusions) {
            if (extrusion.IsThrough) continue;
            const auto cut = CloseExtrusion(extrusion);
            if (!cut) return tl::unexpected(cut.error());
            deepest = std::max(deepest, Deepest(cut->get(), floor.axis) + WallOf(extrusion, shape.ShellThickness));
        }
        // With the rim's lowest point at 3 and a height of 10 the floor is at 13. An extrusion
        // that reaches 15 with a wall of 2 needs 17 + 1, so the floor sinks to 18. It is never
        // raised.
        floor.depth = std::max(floor.depth, deepest + Least);
    }
    // With a plane given, Update places the ring in that plane and not by the height, so walls
    // from different rims end at the same depth.
    const auto reach = [&](xBoundaryExtrude& wall, double depth) {
        wall.Update(shape.Height, nullptr, nullptr, axis.data(), vec3f(floor.axis * depth).data());
    };
    // Drains lie on the bottom, so they have to be made while the wall ends at the floor, before
    // it is lengthened below.
    reach(base, floor.depth);
    if (shape.Drain) {
        if (!base.UpdateDrain(shape.DrainHeight, shape.DrainChannels, vec3f(shape.Front).data(), shape.DrainMoved))
            return Fail(Failure::Kind::BadInput, "Drains need to know where the front teeth are.");
        made.Drain = MakePolyData();
        made.Drain->ShallowCopy(base.GetDrainPatternMesh());
    }
    // Walls go on below the floor, so that a hollow opens there with its full width.
    const double beyond = shape.ShellThickness + 3;
    reach(base, floor.depth + beyond);

    // Teeth that are pieces of their own stand on the floor too, within the base.
    std::vector<xPolyDataPtr> bodies;
    for (const xPolyDataPtr& piece : *pieces) {
        if (piece.get() == surface) {
            bodies.push_back(CloseBelow(base, floor, beyond));
        } else if (xMeshLibrary::IsMeshClosed(piece.get())) {
            bodies.push_back(MakePolyData());
            bodies.back()->ShallowCopy(piece.get());
        } else {
            xBoundaryExtrude wall(piece.get(), shape.Height, axis.data(), any.data(), 0);
            reach(wall, floor.depth + beyond);
            bodies.push_back(CloseBelow(wall, floor, beyond));
        }
        // Each body is rid of its own overlaps before Join unites it with the others.
        if (const Status united = UniteOverlaps(bodies.back().get(), job); !united)
            return tl::unexpected(united.error());
    }
    auto joined = Join(bodies, job);
    if (!joined) return tl::unexpected(joined.error());
    made.Body = std::move(*joined);
    made.Up = -floor.axis;
    made.Floor = -floor.depth;
    return made;
}

Result<xPolyDataPtr> xModelBuilder::FinishModel(const ModelBase& base, const std::vector<Extrusion>& extrusions,
                                                const ModelShape& shape, Job& job) {
    const auto cuts = CloseAll(extrusions);
    if (!cuts) return tl::unexpected(cuts.error());
    // CreateBase turned both signs, and this turns them back: Up (0, 0, 1) with Floor -18 gives
    // the axis (0, 0, -1) and the depth 18.
    const Floor floor{-base.Up, -base.Floor};
    // The chain takes over a copy, because Hollow and Under still read base.Body below and the
    // base belongs to the caller.
    xPolyDataPtr body = MakePolyData();
    body->ShallowCopy(base.Body.get());
    ml::csg::inherit_fit(base.Body.get(), body.get());
    SolidChain chain(std::move(body), 5 + 2 * static_cast<int>(cuts->size()), job);
    if (!base.IsClosedScan) {
        // Without a shell this stays a default result, which counts as a success but holds no
        // mesh.
        Result<xPolyDataPtr> hollow;
        if (shape.Shell) hollow = Hollow(base.Body.get(), *cuts, extrusions, shape, floor, job);
        if (!hollow) return hollow;
        chain.Subtract("Cut Shell", Under(floor, base.Body.get()).get()).DropSmall("Cut Shell", Crumb);
        chain.Subtract("Model Shell", hollow->get());
    }
    // The extrusions come after the hollow, which left sleeves of solid material around them to
    // cut into.
    CutAll(chain, extrusions, *cuts);
    if (base.Drain) {
        auto drain = SpareSleeves(base.Drain.get(), *cuts, extrusions, shape.ShellThickness, job);
        if (!drain) return drain;
        if ((*drain)->HasPolys()) chain.Subtract("Drain Cut-Out", drain->get()).DropSmall("Drain Cut-Out", Crumb);
    }
    return chain.Take();
}

// Both halves need the same shell thickness: CreateBase lengthens the walls by it, and with a
// larger one in FinishModel the hollow might not reach through the floor.
Result<xPolyDataPtr> xModelBuilder::CreateModel(xPolyData* scan, const std::vector<Extrusion>& extrusions,
                                                const ModelShape& shape, Job& job) {
    const auto base = CreateBase(scan, extrusions, shape, job);
    if (!base) return tl::unexpected(base.error());
    return FinishModel(*base, extrusions, shape, job);
}
