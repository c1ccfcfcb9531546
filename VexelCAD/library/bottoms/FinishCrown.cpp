#include <algorithm>
#include <cmath>
#include <set>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/facing.h"
#include "VexelCAD/library/bottoms/outside.h"
#include "VexelCAD/library/bottoms/thicken.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

namespace {

/// How far above the crown's edge walls reach their full thickness. Thicker ones rise no steeper, or they would stand
/// over their edge like a ragged skirt.
float RampOf(float thickness) {
    constexpr float Ramp = 0.25f, Usual = 0.4f;
    return Ramp * std::max(1.f, thickness / Usual);
}

/// The way from a crown's inside to places on its outside.
class walls {
public:
    walls(const sheet& inside, std::span<const vec3f> rim, Seat seat, float thickness)
        : m_tree(inside.points, inside.triangles),
          m_normals(inside.points, inside.triangles),
          m_edge(ClosedLine(rim)),
          m_seat(seat),
          m_ramp(RampOf(thickness) * (seat == Seat::Cavity ? 2.f : 1.f)) {}

    /// How much of its thickness the wall has so near to the crown's edge. The flush surface of an inlay meets the
    /// walls of the cavity there, so it counts how deep in the cavity the nearest place is.
    float Share(const vec3f& p) const {
        const auto away = m_edge.closest(m_seat == Seat::Cavity ? m_tree.closest(p).point : p, m_ramp * m_ramp);
        return away ? std::sqrt(away.distance2) / m_ramp : 1;
    }
    struct wall {
        float thickness;  ///< negative where the outside lies within the tooth
        vec3f foot, way;
    };
    wall At(const vec3f& p) const {
        const auto near = m_tree.closest(p);
        const vec3f up = normalized(m_normals.At(near.id, near.where)), way = p - near.point;
        const float distance = std::sqrt(near.distance2);
        if (m_normals.IsOnBorder(near.id, near.where))
            return {distance, near.point, distance > 0 ? way / distance : vec3f()};
        const float side = dot(way, up) < 0 ? -1.f : 1.f;
        return {side * distance, near.point, distance > 1e-4f ? way * (side / distance) : up};
    }

private:
    ml::rtree::triangles m_tree;
    facing m_normals;
    ml::rtree::segments m_edge;
    Seat m_seat;
    float m_ramp;
};

/// Some points come further from the edge on their way out, where the wall has to be thicker still.
void Thicken(sheet& outside, const walls& inside, float thickness) {
    const auto push = [&](long, vec3f& p) {
        for (int step = 0; step < 20; ++step) {
            const float wanted = thickness * inside.Share(p);
            const walls::wall now = inside.At(p);
            if (now.thickness >= wanted - 1e-4f) return step > 0;
            p = now.foot + now.way * wanted;
        }
        return true;
    };
    Thicken(outside, push, [&](long, const vec3f& p) { return inside.Share(p) == 1; });
}

float Thinnest(const sheet& outside, const walls& inside) {
    return ml::alg::parallel_reduce(
        static_cast<long>(outside.points.size()), ml::rtree::Anywhere,
        [&](long begin, long end, float least) {
            for (long i = begin; i < end; ++i)
                if (inside.Share(outside.points[i]) == 1)
                    least = std::min(least, inside.At(outside.points[i]).thickness);
            return least;
        },
        [](float a, float b) { return std::min(a, b); }, 256);
}

/// Where the rim is straight, triangles of the outside and the inside may lie flat on each other there, apart from the
/// crown. They enclose nothing.
void DropFlatPieces(xPolyData* solid) {
    constexpr float Flat = 1e-3f;  // mm2
    std::vector<long long> labels(solid->Triangles().size());
    std::vector<std::pair<int, float>> regions;
    xMeshLibrary::ExtractMeshRegions(solid, labels.data(), regions, nullptr);
    std::vector<int> kept;
    for (const auto& [region, area] : regions)
        if (area > Flat) kept.push_back(region);
    if (!kept.empty() && kept.size() < regions.size())
        xMeshLibrary::ExtractMeshRegion(solid, labels.data(), kept, solid, false);
}

/// Without holes through it.
bool IsLikeABall(xPolyData* solid) {
    std::set<long long> corners;
    for (const auto& t : solid->Triangles()) corners.insert(t.begin(), t.end());
    return 2 * corners.size() == solid->Triangles().size() + 4;
}

/// The outside of an onlay may still cut a corner of the inside off. What lies beyond goes, as long as the onlay
/// reaches its margin and gets no hole that anybody could see.
bool CutCorners(xPolyData* solid, std::span<const vec3f> rim, Job& job) {
    constexpr float Short = 0.1f, On = 0.02f;  // mm
    const ml::rtree::segments margin = ClosedLine(rim);
    const auto points = solid->Points();
    const auto isOnMargin = [&](long long corner) { return bool(margin.closest(points[corner], On * On)); };
    const auto triangles = solid->Triangles();
    const bool isTiny =
        std::ranges::all_of(xMeshLibrary::FindCrossingTriangles(points, triangles, *solid->polygon_tree(), {}, job),
                            [&](int id) { return std::ranges::any_of(triangles[id], isOnMargin); });
    if (!UniteOverlaps(solid, job)) return false;
    xMeshLibrary::ExtractBiggestMesh(solid, solid, nullptr, false);
    const auto tree = solid->polygon_tree();
    return (isTiny || IsLikeABall(solid)) &&
           std::ranges::all_of(rim, [&](const vec3f& p) { return bool(tree->closest(p, Short * Short)); });
}

/// Where walls were made thicker the outside may fold in a few places. The inside stays as it is, but for the outer
/// half of its edge where the margin turns back: that gives way a little.
bool SmoothOutside(xPolyData* solid, const sheet& inside, std::span<const vec3f> rim, Job& job) {
    constexpr float Edge = 0.1f, Little = 0.1f;  // mm
    if (!xMeshLibrary::SmoothFolds(solid, job)) return false;
    const auto tree = solid->point_tree();
    const ml::rtree::segments border = ClosedLine(rim);
    return std::ranges::all_of(inside.points, [&](const vec3f& p) {
        const float moved = tree->closest(p).distance2;
        return moved == 0 || (moved < Little * Little && border.closest(p, Edge * Edge));
    });
}

}  // namespace

Result<FinishedCrown> FinishCrown(xPolyData* outside, xPolyData* bottom, const vec3f& direction, float thickness,
                                  Job& job, Seat seat) {
    if (!outside || !outside->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no crown.");
    if (!bottom || !bottom->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The crown has no inside yet.");
    sheet inside(bottom), body(outside);
    const loop border = LongestBorder(inside);
    const std::vector<vec3f> rim = inside.At(border);
    SnapTo(body, rim);

    // The border may have been changed by hand.
    const auto sorted = [](std::vector<vec3f> row) {
        std::sort(row.begin(), row.end(),
                  [](const vec3f& a, const vec3f& b) { return std::tie(a.x, a.y, a.z) < std::tie(b.x, b.y, b.z); });
        return row;
    };
    if (sorted(body.At(LongestBorder(body))) != sorted(rim)) {
        const upright frame(direction, vec3d(bottom->GetPointsCenter()));
        sheet placed = inside;
        frame.In(placed.points);
        frame.In(body.points);
        Result<sheet> drawn = DrawToRim(body, placed, 1, job, seat);
        if (!drawn) return tl::unexpected(drawn.error());
        body = std::move(*drawn);
        frame.Out(body.points);
        SnapTo(body, rim);
    }
    const sheet seated = seat == Seat::Cavity ? inside : WithoutEdge(inside, border);
    const walls within(seated, rim, seat, thickness);
    if (thickness > 0) {
        Thicken(body, within, thickness);
        SnapTo(body, rim);
    }
    const float thinnest = Thinnest(body, within);

    const int first = static_cast<int>(body.points.size());
    body.points.insert(body.points.end(), inside.points.begin(), inside.points.end());
    for (const auto& [a, b, c] : inside.triangles) body.triangles.push_back({a + first, c + first, b + first});
    xPolyDataPtr solid = body.ToMesh();
    ml::vtk::poly::merge_points(solid.get(), solid.get(), false);
    const sheet closed(solid.get());
    if (CountBorders(closed) > 0)
        return Fail(Failure::Kind::NoResult, "The crown's outside and inside don't meet everywhere.");
    DropFlatPieces(solid.get());
    if (SignedVolume(*solid) <= 0) return Fail(Failure::Kind::NoResult, "The crown lies within its tooth.");
    const auto isMended = [&] {
        if (seat == Seat::Stump) return SmoothOutside(solid.get(), inside, rim, job);
        const xPolyDataPtr tangled = MakePolyData();
        tangled->DeepCopy(solid.get());
        if (CutCorners(solid.get(), rim, job)) return true;
        solid->DeepCopy(tangled.get());
        return SmoothOutside(solid.get(), inside, rim, job);
    };
    if (xMeshLibrary::IsSelfIntersecting(solid.get(), job) && !isMended() && !job.IsCancelled())
        return Fail(Failure::Kind::NoResult,
                    "What the crown stands on comes through its outside. Make the crown wider there, or what it stands "
                    "on smaller.");
    if (job.IsCancelled()) return Cancelled();
    if (solid->GetNumberOfRegions() != 1)
        return Fail(Failure::Kind::NoResult, "The crown would fall into several pieces.");
    return FinishedCrown{std::move(solid), thinnest};
}

ThinWall FindThinnestWall(xPolyData* body, xPolyData* bottom, Seat seat, float wanted) {
    const sheet inside(bottom), whole(body);
    const loop border = LongestBorder(inside);
    const std::vector<vec3f> rim = inside.At(border);
    const sheet seated = seat == Seat::Cavity ? inside : WithoutEdge(inside, border);
    const walls within(seated, rim, seat, wanted);
    const auto key = [](const vec3f& p) { return std::tuple(p.x, p.y, p.z); };
    std::set<std::tuple<float, float, float>> own;
    for (const ml::triangle_ids& triangle : inside.triangles)  // the mesh may have more points than it uses
        for (const auto id : triangle) own.insert(key(inside.points[id]));
    std::vector<int> one(whole.points.size(), -1);  // a triangle at each point
    for (std::size_t t = 0; t < whole.triangles.size(); ++t)
        for (const auto id : whole.triangles[t]) one[id] = static_cast<int>(t);
    // A shell stands on a face, and what rises from that is no wall.
    const bool isShell = seat == Seat::Stump && seated.triangles.size() == inside.triangles.size();
    const float foot = isShell ? std::min(1.25f * wanted, 1.f) : 0;
    const ml::rtree::segments edge = ClosedLine(rim);
    std::vector<float> thickness(whole.points.size(), ml::rtree::Anywhere);
    ml::alg::parallel_for(
        static_cast<long>(whole.points.size()),
        [&](long i) {
            const vec3f& p = whole.points[i];
            if (one[i] < 0 || own.count(key(p)) || within.Share(p) < 1) return;
            const walls::wall wall = within.At(p);
            constexpr float OnTheInside = 1e-3f;  // where a hole ends; a wall that thin has neighbours that show it
            if (std::abs(wall.thickness) < OnTheInside || edge.closest(wall.foot, foot * foot)) return;
            // Neighbours look at the inside from beyond its own wall, and the way to a screw leads out of it.
            const auto& corners = whole.triangles[one[i]];
            const vec3f out = cross(whole.points[corners[1]] - whole.points[corners[0]],
                                    whole.points[corners[2]] - whole.points[corners[0]]);
            if (dot(normalized(out), wall.way) > 0.5f) thickness[i] = wall.thickness;
        },
        64);
    const auto least = std::min_element(thickness.begin(), thickness.end());
    return {*least, whole.points[least - thickness.begin()]};
}

}  // namespace crowns
