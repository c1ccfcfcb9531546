/*
 * Joins the outside of a crown to the border of its inside. MergeCrown turns both into an upright
 * frame whose z is the insertion direction, and the helpers that compare heights rely on that.
 * Open or CutOut, depending on the seat, takes the usable part of the crown; DrawToRim then
 * deforms it towards the border and closes the rest with a band of triangles. For a cavity
 * RiseFromRim lifts it off the inside as well. The result is turned back and holds the outside
 * alone, and SnapTo gives its border the exact places of the inside's border.
 */
#include <vtkPoints.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/facing.h"
#include "VexelCAD/library/bottoms/outside.h"
#include "VexelCAD/library/bottoms/thicken.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/deform/LaplacianDeformation.h"
#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/library/remesh/remesh.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

namespace {

vec3f Flat(const vec3f& p) {
    return {p.x, p.y, 0};
}

/// What of the crown lies above the rim. A closed one is opened at its lowest place at least.
Result<sheet> Open(const sheet& crown, std::span<const vec3f> rim, Job& job) {
    // The nearest place of the rim is looked for with z left out, so that a crown point is
    // measured against the rim beside it, however high above it the point lies.
    std::vector<vec3f> below;
    for (const vec3f& p : rim) below.push_back(Flat(p));
    const ml::rtree::points near(below);
    float lowest = ml::rtree::Anywhere;
    // With the lowest point at -2 and the rim beside it at -3, a closed crown is cut at -1.7.
    // Without this it might lie above the rim all around, and would keep no border to draw down.
    if (CountBorders(crown) == 0) {
        for (const vec3f& p : crown.points) lowest = std::min(lowest, p.z);
        lowest += 0.3f;
    } else {
        // Far below everything, so that the rim's height alone decides for an open crown.
        lowest = -lowest;
    }
    std::vector<float> above(crown.points.size());
    ml::alg::parallel_for(
        static_cast<long>(above.size()),
        [&](long i) {
            const vec3f& p = crown.points[i];
            above[i] = p.z - std::max(lowest, rim[near.closest(Flat(p)).id].z);
        },
        64);
    const xPolyDataPtr mesh = crown.ToMesh(), kept = MakePolyData();
    ml::vtk::poly::scalar_cutter cutter;
    if (const Status cut = cutter.build<float>(mesh.get(), above, 0); !cut) return tl::unexpected(cut.error());
    if (cutter.empty(ml::csg::classification::above))
        return Fail(Failure::Kind::BadInput, "The crown lies below the margin of its tooth.");
    kept->ShallowCopy(cutter.take(ml::csg::classification::above, false).mesh);
    // The cut may leave several pieces, but one is drawn to the rim.
    sheet piece = HighestPiece(sheet(kept.get()));
    // Beside the tooth, towards a neighbour, wax may hang lower than the rim.
    if (const Status closed = CloseHoles(piece, true, job); !closed) return tl::unexpected(closed.error());
    return piece;
}

/// What the rim of a cavity encloses on the crown above it.
Result<sheet> CutOut(const sheet& crown, std::span<const vec3f> rim, Job& job) {
    const xPolyDataPtr mesh = crown.ToMesh();
    const auto surface = mesh->polygon_tree();
    std::vector<vec3f> line(rim.begin(), rim.end());
    // Smoothing lifts the line off the crown, so each round begins by putting it back. The last
    // one does nothing else, and the line ends on the surface.
    for (int pass = 0; pass < 3; ++pass) {
        for (vec3f& p : line) p = surface->closest(p).point;
        if (pass < 2) line = ml::crest::smooth_closed(ml::crest::resample_closed(line, 0.15f), 3);
    }
    const auto cut = ExtractMarginMesh(mesh.get(), {.points = line}, job);
    // Asked before the cut is looked at, so that a cancelled job isn't reported as a bad margin
    // line.
    if (job.IsCancelled()) return Cancelled();
    // A line that runs beside its edge may cross itself on the crown, and enclose next to nothing.
    double opening = 0;
    // Halved cross products of successive points add up to the area within the rim as seen from
    // above. A square with sides of 1 gives 1 or -1, depending on which way round it runs; hence
    // the abs below.
    for (std::size_t i = 0; i < rim.size(); ++i) opening += cross(rim[i], rim[(i + 1) % rim.size()]).z / 2;
    if (!cut || (*cut)->ComputeArea() < std::abs(opening) / 2)
        return Fail(
            Failure::Kind::BadInput,
            "The crown doesn't cover the cavity of its tooth. Check the margin line, and where the crown stands.");
    return sheet(cut->get());
}

/// Where the outside leaves the rim. The tooth around a cavity ends upright on it: an inlay begins level, and one that
/// covers a cusp upwards.
std::vector<vec3f> Beginnings(const sheet& inside, const loop& border, Seat seat) {
    std::vector<vec3f> ways(border.size(), vec3f(0, 0, 1));
    if (seat == Seat::Stump) return ways;
    const std::vector<vec3f> normals = NormalsOf(inside);
    const int n = static_cast<int>(border.size());
    constexpr int Reach = 4;
    for (int i = 0; i < n; ++i) {
        const auto at = [&](int k) { return border[(i + k + n) % n]; };
        vec3f sum;
        // Nine normals around the point are added up, which evens out single odd triangles. What
        // points along the border is then taken away, so that the way leaves the border at a right
        // angle.
        for (int k = -Reach; k <= Reach; ++k) sum += normals[at(k)];
        const vec3f along = normalized(inside.points[at(Reach)] - inside.points[at(-Reach)]);
        ways[i] = normalized(sum - along * dot(sum, along));
    }
    return ways;
}

}  // namespace

// Expects both surfaces in a frame with z upwards, and an outside that is open. The border is
// first moved close to the rim by a smooth deformation, then joined to it, and at last the
// triangles around are made even.
Result<sheet> DrawToRim(const sheet& outside, const sheet& inside, float preservation, Job& job, Seat seat) {
    const loop bottomEnd = LongestBorder(inside);
    const std::vector<vec3f> rim = inside.At(bottomEnd), ways = Beginnings(inside, bottomEnd, seat);
    const loop before = LongestBorder(outside);
    if (before.empty()) return Fail(Failure::Kind::BadInput, "The crown has no opening for its tooth.");
    double up = 0;  // what it shows to somebody above is as large as its opening
    for (const auto& [a, b, c] : outside.triangles)
        up += cross(outside.points[b] - outside.points[a], outside.points[c] - outside.points[a]).z;
    // The sum is twice the signed area seen from above. Overhangs cancel themselves out, so its
    // sign tells which way the triangles face.
    if (up <= 0) return Fail(Failure::Kind::BadInput, "The crown is inside out.");
    const xPolyDataPtr mesh = outside.ToMesh();
    const float edge = xMeshLibrary::MeanEdgeLength(mesh.get(), false);
    const ml::rtree::points near(rim);
    float way = 0;
    // The farthest that a border point has to travel. The deformed zone gets at least this wide,
    // so that a long way isn't squeezed into a narrow strip.
    for (const int id : before) way = std::max(way, std::sqrt(near.closest(outside.points[id]).distance2));

    // It ends just before the rim, so that a last row of triangles leads to the rim's own points.
    vtkNew<vtkPoints> target;
    for (std::size_t i = 0; i < rim.size(); ++i) {
        const vec3f end = rim[i] + ways[i] * (0.5f * edge);
        target->InsertNextPoint(end.x, end.y, end.z);
    }
    const float axis[3]{0, 0, 1};
    // Full preservation leaves two edge lengths, none adds 3 mm. With edges of 0.2 and a
    // preservation of 0.5 it is 0.4 + 1.5 = 1.9, unless a border point has farther to go.
    const float radius = std::max(2 * edge + 3 * (1 - std::clamp(preservation, 0.f, 1.f)), way);
    const Status moved = xMeshLibrary::LaplacianDeformation(
        mesh.get(), target, axis, {.radius = radius, .bandWidth = 2, .seamIterations = 10, .steepness = -0.3f});
    if (job.IsCancelled()) return Cancelled();
    if (!moved) return tl::unexpected(moved.error());

    sheet drawn(mesh.get());
    const loop border = LongestBorder(drawn), end = drawn.Add(rim);
    // Seen from above the border lies within the rim or beyond it; the band faces outwards either way.
    drawn.Join(border, end);

    const xPolyDataPtr whole = drawn.ToMesh();
    std::vector<unsigned char> held(drawn.points.size());
    // The limit is a squared distance: points farther than twice the radius from the rim find
    // nothing, and are held.
    for (std::size_t i = 0; i < held.size(); ++i) held[i] = !near.closest(drawn.points[i], 4 * radius * radius);
    // The rim's own points must stay too, or the outside would no longer end where the inside
    // does.
    for (const int id : end) held[id] = 1;
    using enum ml::csg::remesh_operation_t;
    const std::array operations{split_long_edges, collapse_short_edges, flip_edges, smooth_laplacian};
    const ml::csg::remesh_parameters parameters{.iterations = 3,
                                                .target_edge_length = edge,
                                                .relaxation_iterations = 10,
                                                .relaxation_factor = 0.2f,
                                                .flags = 7};
    if (const Status done = ml::vtk::poly::remesh(whole.get(), whole.get(), held, operations, parameters, false, job);
        !done)
        return tl::unexpected(done.error());
    return sheet(whole.get());
}

/// Where the margin of a cavity turns sharply, the triangles of the outside are too large to follow the inside. Beside
/// the rim they become finer, and rise from it.
static sheet RiseFromRim(const sheet& outside, const sheet& inside, std::span<const vec3f> rim) {
    constexpr float Beside = 0.8f, Fine = 0.08f, Rise = 0.3f, Most = 0.1f;  // mm, and mm for each mm from the rim
    const ml::rtree::segments edge = ClosedLine(rim);
    std::vector<unsigned char> held;
    // Points farther than 0.8 mm from the rim are held, and so is the border, whose points have to
    // remain those of the rim.
    for (const vec3f& p : outside.points) held.push_back(!edge.closest(p, Beside * Beside));
    for (const int id : LongestBorder(outside)) held[id] = 1;
    const xPolyDataPtr mesh = outside.ToMesh();
    xMeshLibrary::Subdivide(mesh.get(), held, nullptr, Fine, 4);
    sheet fine(mesh.get());
    const ml::rtree::triangles below(inside.points, inside.triangles);
    const facing normals(inside.points, inside.triangles);
    // The distance from the inside that a point should have: nothing on the rim, 0.06 at 0.2 mm
    // from it, and 0.1 from a third of a millimetre onwards.
    const auto wanted = [&](const vec3f& p) {
        const auto near = edge.closest(p, Beside * Beside);
        return near ? std::min(Rise * std::sqrt(near.distance2), Most) : Most;
    };
    const auto push = [&](long, vec3f& p) {
        if (!edge.closest(p, Beside * Beside)) return false;
        // After a move another triangle may be the nearest, so the point is measured again, up to
        // 20 times.
        for (int step = 0; step < 20; ++step) {
            const auto near = below.closest(p);
            const vec3f up = normalized(normals.At(near.id, near.where));
            const float least = wanted(p);
            // On the border of the inside there is no telling before from behind, so the point is
            // left there. The small tolerance keeps a point that was just placed from being moved
            // again for rounding.
            if (normals.IsOnBorder(near.id, near.where) ||
                (dot(p - near.point, up) > 0 && near.distance2 >= (least - 1e-4f) * (least - 1e-4f)))
                return step > 0;
            p = near.point + up * least;
        }
        return true;
    };
    // Comparing with == works here, as wanted returns Most itself once the rise has reached it.
    Thicken(fine, push, [&](long, const vec3f& p) { return wanted(p) == Most; });
    return fine;
}

Result<xPolyDataPtr> MergeCrown(xPolyData* crown, xPolyData* bottom, const vec3f& direction, float preservation,
                                Job& job, Seat seat) {
    if (!crown || !crown->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no crown.");
    if (!bottom || !bottom->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The crown has no inside yet.");
    // Written this way round, the test also refuses a direction that isn't a number.
    if (!(length(direction) > 0)) return Fail(Failure::Kind::BadInput, "The insertion direction isn't set.");
    const upright frame(direction, vec3d(bottom->GetPointsCenter()));
    sheet inside(bottom);
    const loop border = LongestBorder(inside);
    // Kept from before the turn: turning in and out again rounds, and these places are needed to
    // the bit at the end.
    const std::vector<vec3f> placed = inside.At(border);
    if (placed.empty()) return Fail(Failure::Kind::BadInput, "The inside of the crown has no border.");
    frame.In(inside.points);
    const std::vector<vec3f> rim = inside.At(border);
    sheet whole(crown);
    frame.In(whole.points);

    const Result<sheet> open = seat == Seat::Cavity ? CutOut(whole, rim, job) : Open(whole, rim, job);
    if (!open) return tl::unexpected(open.error());
    Result<sheet> drawn = DrawToRim(*open, inside, preservation, job, seat);
    if (!drawn) return tl::unexpected(drawn.error());
    if (seat == Seat::Cavity) *drawn = RiseFromRim(*drawn, inside, rim);
    // SnapTo has to follow this, since the kept places are in the frame of the inside as it was
    // given.
    frame.Out(drawn->points);
    SnapTo(*drawn, placed);
    xPolyDataPtr merged = drawn->ToMesh();
    xMeshLibrary::SmoothFolds(merged.get(), job);  // if some stay, the crown can't be closed, and says so
    if (job.IsCancelled()) return Cancelled();
    return merged;
}

void SnapTo(sheet& outside, std::span<const vec3f> rim) {
    const ml::rtree::points places(rim);
    // The limit is squared, so it reaches 0.001 mm. Border points without a rim point that near
    // keep their place.
    for (const int id : LongestBorder(outside))
        if (const auto near = places.closest(outside.points[id], 1e-6f)) outside.points[id] = rim[near.id];
}

}  // namespace crowns
