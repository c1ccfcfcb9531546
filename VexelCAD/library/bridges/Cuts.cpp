/*
 * Takes material off crowns by building a closed solid, the cutter, and subtracting it from the
 * crown's outside. The entry points differ mainly in that solid: ground along a surface, a dome
 * drawn out along its normal, or a block on either side of a plane between two neighbours.
 * Subtract does the rest for them: the boolean, the choice of one piece, the border check, the
 * remeshing and a trial closing with the inside. Its result has three outcomes, a failure, nothing
 * when the surfaces don't meet, or a new mesh, so callers test the result first and then the
 * optional in it.
 */
#include "VexelCAD/library/bridges/Cuts.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/IntersectionCurve.h"
#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/library/bridges/relief.h"
#include "VexelCAD/library/bridges/rings.h"
#include "VexelCAD/library/curves/points/PrincipalAxes.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/remesh/remesh.h"

namespace bridges {

using ml::vec3d;
using ml::vec3f;

namespace {

// A pontic has no inside and gives an empty rim, so loops over it set no limit and no place is
// spared.
std::vector<vec3f> RimOf(const Shape& crown) {
    return crown.inside ? crowns::BorderOf(crown.inside) : std::vector<vec3f>();
}

/// Gives the cut surface triangles like those of the crown, which stay as they are, and rounds its edges.
Status Even(xPolyData* cut, xPolyData* before, float roundness, Job& job) {
    // As arrays the coordinates have an order that the set can use. Points are matched exactly:
    // one that the cut moved or added is not found, and stays free for the remeshing.
    const auto place = [](const vec3f& p) { return std::array{p.x, p.y, p.z}; };
    std::set<std::array<float, 3>> known;
    for (const vec3f& p : before->Points()) known.insert(place(p));
    std::vector<unsigned char> held;
    for (const vec3f& p : cut->Points()) held.push_back(known.count(place(p)) > 0);
    using enum ml::csg::remesh_operation_t;
    // Smoothing stands last so that `first(3)` can leave it out when there is no roundness.
    // Otherwise its iterations grow with the roundness and are rounded up: 0.5 gives 10, and 0.01
    // still gives 1.
    const std::array steps{split_long_edges, collapse_short_edges, flip_edges, smooth_laplacian};
    return ml::vtk::poly::remesh(cut, cut, held, std::span(steps).first(roundness > 0 ? 4 : 3),
                                 {.iterations = 2,
                                  .target_edge_length = xMeshLibrary::MeanEdgeLength(before, false),
                                  .relaxation_iterations = static_cast<int>(std::ceil(20 * roundness)),
                                  .relaxation_factor = 0.2f,
                                  .flags = 7},
                                 false, job);
}

Result<std::optional<xPolyDataPtr>> Subtract(const Shape& crown, xPolyData* cutter, float roundness, Job& job) {
    const xPolyDataPtr all = MakePolyData(), curves = MakePolyData();
    const auto [done, why] = xMeshLibrary::Boolean(crown.outside, cutter, all.get(), curves.get(), BooleanDifference,
                                                   false, {}, false, true, nullptr, false, 0, job);
    // Asked before `done`, so that a cancelled job is reported as such and not as a failed
    // boolean.
    if (job.IsCancelled()) return Cancelled();
    if (!done) return Fail(Failure::Kind::NoResult, why.toStdString());
    // Has to come before the test for curves: a crown that lies wholly in the cutter may leave no
    // curve either, and would pass for one that isn't touched.
    if (!all->HasPointsPolys()) return Fail(Failure::Kind::NoResult, "Nothing would be left.");
    if (!curves->HasLines()) return std::nullopt;
    xPolyDataPtr cut = MakePolyData();
    xMeshLibrary::ExtractBiggestMesh(all.get(), cut.get(), nullptr, false);
    // An open outside must keep exactly one border, the one on which it meets the inside. Another
    // count means that the cutter opened the crown elsewhere or took that border away.
    if (crown.inside && crowns::CountBorders(crowns::sheet(cut.get())) != 1)
        return Fail(Failure::Kind::NoResult, "The cut would reach the inside of the crown.");
    if (const Status evened = Even(cut.get(), crown.outside, roundness, job); !evened)
        return tl::unexpected(evened.error());
    if (crown.inside) {  // it still has to close
        // Only a trial: whether it succeeds decides, and the finished crown is dropped. The caller
        // gets the cut outside.
        const auto finished = crowns::FinishCrown(cut.get(), crown.inside, crown.up, crown.thickness, job, crown.seat);
        if (job.IsCancelled()) return Cancelled();
        if (!finished) return tl::unexpected(finished.error());
    }
    return std::optional(std::move(cut));
}

struct plane {
    vec3d point, normal;  ///< towards the first crown
};

/// Half way between them, or through the line along which they cross.
Result<plane> FindPlane(xPolyData* first, xPolyData* second) {
    plane found;
    const auto other = second->polygon_tree();
    if (first->polygon_tree()->close_pairs(*other, 0).empty()) {
        // The best squared distance so far also bounds the next search. Only corners of the first
        // crown are tried here, which is enough for a start.
        float nearest2 = ml::rtree::Anywhere;
        vec3f start;
        for (const vec3f& p : first->Points())
            if (const auto near = other->closest(p, nearest2); near && near.distance2 < nearest2) {
                nearest2 = near.distance2;
                start = near.point;
            }
        // From corner to corner of the surfaces themselves.
        const auto own = first->polygon_tree();
        // Goes to and fro between the closest points of both surfaces; no step can make the
        // distance longer. The plane of the last step stays, through the middle of that shortest
        // line: ends at 0 and 0.4 along it put the plane at 0.2.
        for (int step = 0; step < 20; ++step) {
            const vec3f here = own->closest(start).point;
            start = other->closest(here).point;
            found = {(vec3d(here) + vec3d(start)) * 0.5, vec3d(here - start)};
        }
    } else {
        const xPolyDataPtr curve = MakePolyData();
        if (const Status done = xMeshLibrary::IntersectionCurve(first, second, curve.get()); !done)
            return tl::unexpected(done.error());
        if (curve->GetNumberOfPoints() < 3) return Fail(Failure::Kind::NoResult, "No plane parts the crowns.");
        vec3f normal, origin;
        xMeshLibrary::FitPlane(curve->GetPoints(), normal.data(), origin.data());
        found = {vec3d(origin), vec3d(normal)};
    }
    // Written as a negation so that a length that is not a number fails too, as does 0, where the
    // closest points coincide.
    if (!(length(found.normal) > 0)) return Fail(Failure::Kind::NoResult, "No plane parts the crowns.");
    found.normal = normalized(found.normal);
    // A fitted plane has no preferred side, so the centres choose it. CutInterdental relies on the
    // normal pointing to the first crown.
    if (dot(vec3d(first->GetPointsCenter()) - vec3d(second->GetPointsCenter()), found.normal) < 0)
        found.normal = -found.normal;
    return found;
}

/// What lies beyond a plane, as far as crowns reach.
xPolyDataPtr Beyond(const vec3d& point, const vec3d& normal, double deep) {
    const ml::frame f = ml::frame::upright(point, normal);
    constexpr double Half = 100;
    std::array<vec3f, 8> corners;
    auto corner = corners.begin();
    // The four corners on the plane come first, then the four at `deep`, both going round the same
    // way.
    for (const double z : {0., deep})
        for (const auto& [x, y] : {std::pair(-Half, -Half), {Half, -Half}, {Half, Half}, {-Half, Half}})
            *corner++ = f.Out({x, y, z});
    return MakeBlock(corners);
}

/// The plane from its middle to its rim.
rings DrawPlane(const CutPlane& plane, const ml::frame& f) {
    constexpr int Around = 96, Steps = 16;
    rings disc;
    for (int step = 1; step <= Steps; ++step) {
        // Equal angles along a quarter of an ellipse, from near the middle to the rim. With radius
        // 5 and depth 2, step 8 is at 45 degrees: 3.54 outwards and 1.41 back. The last ring lies
        // on the plane itself, and depth 0 gives a flat disc.
        const double angle = std::numbers::pi / 2 * step / Steps;
        const double out = plane.radius * std::sin(angle), back = -plane.depth * std::cos(angle);
        std::vector<vec3f> ring;
        for (int i = 0; i < Around; ++i) {
            const double turn = 2 * std::numbers::pi * i / Around;
            ring.push_back(f.Out({out * std::cos(turn), out * std::sin(turn), back}));
        }
        disc.Add(ring);
        if (step == 1) disc.Close(f.Out({0, 0, -plane.depth}), true);
    }
    return disc;
}

}  // namespace

xPolyDataPtr SurfaceOf(const CutPlane& plane) {
    return DrawPlane(plane, ml::frame::upright(plane.origin, plane.normal)).body.ToMesh();
}

Result<std::optional<xPolyDataPtr>> CutByPlane(const Shape& crown, const CutPlane& plane, float roundness, Job& job) {
    if (!crown.outside || !crown.outside->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no crown.");
    const auto tree = crown.outside->polygon_tree();
    // Tested with the bare disc, not with the solid behind it: a crown that lies wholly on one
    // side, or beside the disc, is left alone.
    if (tree->close_pairs(*SurfaceOf(plane)->polygon_tree(), 0).empty()) return std::nullopt;
    constexpr float Deep = 16, Step = 0.5f, Wall = 0.2f;  // deeper than any crown; at least
    rings ahead = DrawPlane(plane, ml::frame::upright(plane.origin, plane.normal));
    // In rings like a crown's triangles, as far as one reaches.
    const std::vector<vec3f> rim = ahead.body.At(ahead.last);
    const vec3f way(plane.normal);
    // Repeats the rim every 0.5 up to 16, which makes 32 rings. The normal is used at its own
    // length, so these distances hold for one of length 1.
    for (float deep = Step; deep <= Deep; deep += Step) {
        std::vector<vec3f> ring = rim;
        for (vec3f& p : ring) p += way * deep;
        ahead.Add(ring);
    }
    ahead.Close(vec3f(plane.origin) + way * Deep, false);
    const xPolyDataPtr cutter = ahead.Solid();
    if (crown.inside) {
        // The wall around the inside is taken out of the cutter, not put back into the crown
        // afterwards. A thickness of 0 still keeps 0.2, and one of 0.5 keeps 0.5.
        const xPolyDataPtr kept = MakeGround(
            crown.outside, crown.inside, {.up = crown.up, .distance = std::max(crown.thickness, Wall), .step = 0.08f});
        if (const Status done = xMeshLibrary::Combine(cutter.get(), kept.get(), BooleanDifference, job); !done)
            return tl::unexpected(done.error());
        // The cutter lay wholly within the wall that has to stay, so there is nothing to cut.
        if (!cutter->HasPointsPolys()) return std::nullopt;
    }
    return Subtract(crown, cutter.get(), roundness, job);
}

Result<std::optional<xPolyDataPtr>> CutAtSurface(const Shape& crown, xPolyData* surface, bool ofOtherJaw,
                                                 float distance, float roundness, Job& job) {
    if (!crown.outside || !crown.outside->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no crown.");
    if (!surface || !surface->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no area to cut at.");
    // The rim is spared only from the crown's own jaw, on which it sits; the other jaw may cut
    // anywhere.
    const std::vector<vec3f> rim = ofOtherJaw ? std::vector<vec3f>() : RimOf(crown);
    const xPolyDataPtr ground =
        MakeGround(crown.outside, surface,
                   {.up = ofOtherJaw ? -crown.up : crown.up, .distance = distance, .step = 0.08f, .spared = rim});
    return Subtract(crown, ground.get(), roundness, job);
}

Result<std::optional<xPolyDataPtr>> CutPieces(xPolyData* body, xPolyData* surface, bool ofOtherJaw, const vec3f& up,
                                              float distance, float roundness, Job& job) {
    std::vector<xPolyDataPtr> pieces;  // a cut leaves one
    // Each piece is cut alone because Subtract keeps just the biggest part of what it is given,
    // and would drop the others.
    xMeshLibrary::ExtractMeshes(body, pieces, false);
    bool any = false;
    for (xPolyDataPtr& piece : pieces) {
        // Without an inside, Subtract skips the border check and the trial closing.
        auto made = CutAtSurface({piece.get(), nullptr, up}, surface, ofOtherJaw, distance, roundness, job);
        if (job.IsCancelled()) return Cancelled();
        if (!made) return made;
        // A piece that the surface doesn't meet goes into the result as it was.
        if (!*made) continue;
        piece = std::move(**made);
        any = true;
    }
    if (!any) return std::nullopt;
    std::vector<vtkPolyData*> all;
    for (const xPolyDataPtr& piece : pieces) all.push_back(piece.get());
    xPolyDataPtr rest = MakePolyData();
    ml::vtk::poly::concat(all, rest.get(), false);
    return std::optional(std::move(rest));
}

Result<std::array<xPolyDataPtr, 2>> CutInterdental(const Shape& first, const Shape& second, float gap, float roundness,
                                                   Job& job) {
    const Result<plane> found = FindPlane(first.outside, second.outside);
    if (!found) return tl::unexpected(found.error());
    const auto& [point, normal] = *found;
    // Where the plane may lie, so that no margin is cut.
    constexpr double Clear = 0.001;
    // Heights are measured from the plane along its normal. Each crown loses what lies within half
    // a gap of the final plane, so its margin must stay farther off than that. Pontics leave these
    // wide limits as they are.
    double highest = 1e9, lowest = -1e9;
    for (const vec3f& p : RimOf(first)) highest = std::min(highest, dot(vec3d(p) - point, normal) - gap / 2 - Clear);
    for (const vec3f& p : RimOf(second)) lowest = std::max(lowest, dot(vec3d(p) - point, normal) + gap / 2 + Clear);
    if (lowest > highest) return Fail(Failure::Kind::NoResult, "The gap would run through a margin.");
    // Stays at 0 if it can, or else moves as little as needed. With a gap of 0.1, a margin of the
    // second crown at 0.02 makes `lowest` 0.071, and the plane moves by that much towards the
    // first crown. The test above also ensures the order of limits that clamp requires.
    const vec3d middle = point + normal * std::clamp(0., lowest, highest);

    constexpr double Deep = 10;  // no farther than the neighbour
    std::array<xPolyDataPtr, 2> parted;
    for (const int side : {0, 1}) {
        // Points from the crown to its neighbour. The block starts half a gap before the plane, on
        // the crown's own side, so the two cuts together leave the whole gap.
        const vec3d way = side == 0 ? -normal : normal;
        const Shape& crown = side == 0 ? first : second;
        auto cut = Subtract(crown, Beyond(middle - way * (gap / 2.), way, Deep).get(), roundness, job);
        if (!cut) return tl::unexpected(cut.error());
        if (*cut)
            parted[side] = std::move(**cut);
        else
            (parted[side] = MakePolyData())->ShallowCopy(crown.outside);
    }
    return parted;
}

}  // namespace bridges
