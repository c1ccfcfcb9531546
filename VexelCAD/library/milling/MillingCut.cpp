/*
 * Cuts a body along a curve with a rotating tool, and unites two bodies or cuts one out of the
 * other. The tool's outline is a list of corners, each a distance aside from the curve and a depth
 * below it, and sweeping it gives one row of points for each curve point. For a milling cut, the
 * swept tube and a prism over the floor beside it are united into one cutter, which is subtracted
 * from the body. Both kinds of cut then share the same rounding and removal of crumbs.
 */
#include "VexelCAD/library/milling/MillingCut.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>
#include <polyclipping/clipper.hpp>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/cut/xPolygonOnPlaneFunction.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/holes/MeshFigures.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/library/remesh/patches/RoundMeshAlongCurves.h"

namespace milling {

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Floor = 5;  ///< how wide the tool clears the ground beside its way
constexpr int Steps = 12;    ///< of the round foot

/// What the tool looks like in a cut across its way.
struct profile {
    struct corner {
        double aside, deep;
    };
    std::vector<corner> corners;  ///< of the surface, from the top of the wall to the end of the floor

    profile(const TMillingSubtractorParams& tool, double above) {
        const double radius = tool.diameter / 2., depth = std::max(tool.depth - tool.offset, 0.01f);
        // The foot is `radius` wide and `round` high. With depth 3, diameter 1 and no offset or
        // flat share, `round` is 0.5 and the wall is 2.5 high. A flat share of 100 makes `round`
        // 0, so all corners of the foot lie at the full depth.
        const double round = std::min(radius * (1 - tool.flatPercentage / 100.), depth), wall = depth - round;
        const double lean = std::tan(tool.angle * M_PI / 180);
        // The wall is `offset` aside at the level of the curve, so a leaning wall starts `lean *
        // above` further back at its top.
        corners.push_back({tool.offset - lean * above, -above});
        for (int i = 0; i <= Steps; ++i) {
            const double turn = M_PI / 2 * i / Steps;
            corners.push_back(
                {tool.offset + lean * wall + radius * (1 - std::cos(turn)), wall + round * std::sin(turn)});
        }
        corners.push_back({corners.back().aside + Floor, depth});
    }
};

/// The way out of the curve at each of its points, and how far one can go there before the neighbours' ways cross.
struct sides {
    std::vector<vec3d> way;
    std::vector<double> room;

    // Each way is the curve's direction crossed with `down`, so a curve run backwards has the tool
    // on its other side. A room of 1e9 stands for no limit; both steps that meet at a point can
    // lower it.
    explicit sides(const path& along) : way(along.curve.size()), room(along.curve.size(), 1e9) {
        const std::vector<vec3f>& curve = along.curve;
        const int last = static_cast<int>(curve.size()) - 1;
        const vec3d down = normalized(vec3d(along.direction));
        for (int i = 0; i <= last; ++i)
            way[i] = normalized(cross(vec3d(curve[std::min(i + 1, last)] - curve[std::max(i - 1, 0)]), down));
        for (int i = 0; i < last; ++i) {
            const vec3d step(curve[i + 1] - curve[i]);
            // How much the gap between two neighbouring ways shrinks per unit walked aside. Inside
            // an arc of radius 5 with steps of 0.1 the ways turn by 0.02, and 0.1 / 0.02 gives a
            // room of 5. Parallel or spreading ways give zero or less and set no limit.
            const double closes = -dot(way[i + 1] - way[i], normalized(step));
            if (closes <= 1e-9) continue;
            const double meet = length(step) / closes;
            room[i] = std::min(room[i], meet);
            room[i + 1] = std::min(room[i + 1], meet);
        }
    }
};

/// The profile along the curve, as rows of points.
std::vector<vec3f> Sweep(const path& way, const std::vector<profile::corner>& corners) {
    const sides out(way);
    const vec3d down = normalized(vec3d(way.direction));
    // Row i starts at index i * corners.size(), which AddStrip and AddEnd count on. Stopping at
    // 0.98 of the room keeps neighbouring rows from meeting in a tight bend.
    std::vector<vec3f> points;
    for (std::size_t i = 0; i < way.curve.size(); ++i)
        for (const auto& [aside, deep] : corners)
            points.emplace_back(vec3d(way.curve[i]) + out.way[i] * std::min(aside, 0.98 * out.room[i]) + down * deep);
    return points;
}

/// Quads between the corners `from` and `from + 1` of all rows.
void AddStrip(std::vector<ml::triangle_ids>& triangles, long long rows, long long width, long long from,
              long long first = 0) {
    // Wraps from the last corner to the first, so one call per corner closes the outline into a
    // tube, and leaving out the last keeps it open.
    const long long next = (from + 1) % width;
    for (long long i = 0; i + 1 < rows; ++i) {
        const long long a = first + i * width, b = a + width;
        triangles.push_back({a + from, b + from, b + next});
        triangles.push_back({a + from, b + next, a + next});
    }
}

// Closes one end with a fan from its first corner. The two ends of a tube face opposite ways,
// hence `turned` for one of them.
void AddEnd(std::vector<ml::triangle_ids>& triangles, long long first, long long width, bool turned) {
    for (long long k = 1; k + 1 < width; ++k)
        triangles.push_back({first, first + (turned ? k + 1 : k), first + (turned ? k : k + 1)});
}

/// The ground that the tool clears beside its way, from the top to its depth, as a prism. Round bends it may be
/// narrower than the floor.
Result<xPolyDataPtr> Clear(const path& way, double from, double above, double depth) {
    constexpr double Scale = 1e5;
    const sides out(way);
    const vec3d down = normalized(vec3d(way.direction)), origin(way.curve.front());
    const vec3d x = normalized(cross(down, std::abs(down.x) < 0.7 ? vec3d(1, 0, 0) : vec3d(0, 1, 0)));
    const vec3d y = cross(down, x);
    const auto place = [&](std::size_t i, double aside) {
        const vec3d p = vec3d(way.curve[i]) + out.way[i] * aside - origin;
        return ClipperLib::IntPoint(std::llround(dot(p, x) * Scale), std::llround(dot(p, y) * Scale));
    };
    ClipperLib::Clipper pieces;
    for (std::size_t i = 0; i + 1 < way.curve.size(); ++i) {
        // Stays within the foot and within 0.9 of the room, while Sweep goes up to 0.98, so that
        // prism and tube still overlap in a tight bend.
        const auto near = [&](std::size_t k) { return place(k, std::min(from, 0.9 * out.room[k])); };
        // With the foot at 0.5 the floor ends at 5.5 on a straight run, but at 5 in an arc of
        // radius 5, where the pieces reach its centre.
        const auto far = [&](std::size_t k) { return place(k, std::min(from + Floor, out.room[k])); };
        ClipperLib::Path piece{near(i), near(i + 1), far(i + 1), far(i)};
        // Pieces may overlap. Wound alike, their counts add up; opposite windings could cancel to
        // zero and leave a gap under the non-zero rule.
        if (!ClipperLib::Orientation(piece)) ClipperLib::ReversePath(piece);
        pieces.AddPath(piece, ClipperLib::ptSubject, true);
    }
    ClipperLib::Paths ground;
    pieces.Execute(ClipperLib::ctUnion, ground, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    // Holes have negative areas in Clipper, so this picks an outer outline; smaller separate ones
    // are dropped.
    const auto whole = std::ranges::max_element(ground, {}, [](const auto& path) { return ClipperLib::Area(path); });
    if (whole == ground.end()) return Fail(Failure::Kind::NoResult, "The curve is too short for the tool.");
    vtkNew<vtkPoints> corners;
    for (const auto& p : *whole)
        corners->InsertNextPoint(
            (origin + x * (static_cast<double>(p.X) / Scale) + y * (static_cast<double>(p.Y) / Scale)).data());
    vec3d start = origin, up = -down;
    vtkNew<xPolygonOnPlaneFunction> area;
    area->SetPolygon(corners.Get(), start.data(), up.data(), false, 0.);
    xPolyDataPtr prism = MakePolyData();
    area->GetCutMesh(prism.get(), vec3f(origin + down * ((depth - above) / 2)).data(),
                     static_cast<float>(depth + above), true);
    return prism;
}

// True when the surface crosses the body or lies inside it. A connected piece that crosses nothing
// is wholly inside or outside, so one corner of each triangle is enough, even when the surface has
// several pieces.
bool Meets(xPolyData* surface, xPolyData* body) {
    vtkNew<vtkMatrix4x4> here;
    if (xMeshLibrary::AreColliding(surface, here, body) || xMeshLibrary::AreColliding(body, here, surface)) return true;
    return std::ranges::any_of(surface->Triangles(), [&](const ml::triangle_ids& t) {
        return xMeshLibrary::IsPointInsideClosedMesh(surface->Points()[t[0]].data(), body);
    });
}

/// Where the cleared room has no wall that the tool makes: at both ends of the curve, and beyond the floor unless the
/// way around a bend clears that too.
xPolyDataPtr MakeEnds(const path& way, const std::vector<profile::corner>& tool,
                      const std::vector<profile::corner>& floor) {
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    const auto rows = static_cast<long long>(way.curve.size());
    for (const auto* const corners : {&tool, &floor}) {
        const auto first = static_cast<long long>(points.size()), width = static_cast<long long>(corners->size());
        const std::vector<vec3f> swept = Sweep(way, *corners);
        points.insert(points.end(), swept.begin(), swept.end());
        AddEnd(triangles, first, width, false);
        AddEnd(triangles, first + (rows - 1) * width, width, true);
        if (corners == &tool) continue;
        const sides out(way);
        // Strip 2 is the outer side of the floor, from its bottom up. Where the room is no wider
        // than the floor, the ground reaches the place where the ways meet and has no such side.
        // With a floor up to 5.5, an arc of radius 5 skips it.
        for (long long i = 0; i + 1 < rows; ++i)
            if (std::min(out.room[i], out.room[i + 1]) > floor.back().aside)
                AddStrip(triangles, 2, width, 2, first + i * width);
    }
    return MakeMesh(points, triangles);
}

/// Rounds the edges that a cut has left, where that can be done, and drops crumbs.
Result<std::optional<milled>> Finish(xPolyDataPtr made, xPolyDataPtr curves, float roundness, xPolyData* keep,
                                     Job& job) {
    bool isRounded = true;
    if (roundness > 0) {
        // The steps work on a second mesh, which replaces `made` only if all of them succeed;
        // otherwise the sharp cut is kept.
        xPolyDataPtr round = MakePolyData();
        round->ShallowCopy(made.get());
        isRounded = xMeshLibrary::RoundMeshAlongCurves(round.get(), curves.get(), roundness, keep, nullptr, job) &&
                    UniteOverlaps(round.get(), job) && xMeshLibrary::SmoothFolds(round.get(), job);
        if (isRounded) made = std::move(round);
    }
    constexpr double Crumb = 0.05;  // of the body
    auto left = SolidChain(std::move(made), 1, job).DropSmall("Milling", Crumb).Take();
    if (!left) return tl::unexpected(left.error());
    return milled{std::move(*left), isRounded, std::move(curves)};
}

}  // namespace

// With nothing `above`, the outline starts at the level of the curve. No strip joins its last
// corner to its first, so the sheet stays open.
xPolyDataPtr MakeSurface(const path& way, const TMillingSubtractorParams& tool) {
    if (way.curve.size() < 2) return MakePolyData();
    const profile cut(tool, 0);
    const auto rows = static_cast<long long>(way.curve.size()), width = static_cast<long long>(cut.corners.size());
    std::vector<ml::triangle_ids> triangles;
    for (long long k = 0; k + 1 < width; ++k) AddStrip(triangles, rows, width, k);
    return MakeMesh(Sweep(way, cut.corners), triangles);
}

// Gathers runs of neighbouring points whose room is less than the tool's radius plus 5 percent,
// which is 1.05 for a diameter of 2. `within` makes each run a piece of its own.
std::vector<std::vector<vec3f>> FindTightBends(const path& way, const TMillingSubtractorParams& tool) {
    std::vector<std::vector<vec3f>> bends;
    if (way.curve.size() < 3) return bends;
    const sides out(way);
    bool within = false;
    for (std::size_t i = 0; i < way.curve.size(); ++i) {
        const bool tight = out.room[i] < 1.05 * tool.diameter / 2;
        if (tight && !within) bends.emplace_back();
        if (tight) bends.back().push_back(way.curve[i]);
        within = tight;
    }
    return bends;
}

Result<std::optional<milled>> Subtract(xPolyData* body, const path& way, const TMillingSubtractorParams& tool,
                                       xPolyData* keep, Job& job) {
    if (!body || !body->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is nothing to mill.");
    if (way.curve.size() < 2 || !(length(way.direction) > 0))
        return Fail(Failure::Kind::BadInput, "Milling mesh has to be defined first!");
    if (!(tool.diameter > 0 && tool.depth > 0)) return Fail(Failure::Kind::BadInput, "The tool has no size.");

    // Everything above the surface goes too: that is where the tool comes from.
    const vec3d down = normalized(vec3d(way.direction));
    // The negated product is a point's height over the curve. The cutter thus ends at least 1
    // above the body's highest point, and no less than 1 above the curve.
    double above = 1;
    for (const vec3f& p : body->Points()) above = std::max(above, 1 - dot(vec3d(p - way.curve.front()), down));
    profile cut(tool, above);
    const double depth = cut.corners.back().deep, foot = cut.corners[cut.corners.size() - 2].aside;
    // Has to be taken before the last corner is replaced below, because it needs the full width of
    // the floor. MakeEnds relies on this order of corners.
    const std::vector<profile::corner> floor{
        {foot, -above}, {foot, depth}, cut.corners.back(), {cut.corners.back().aside, -above}};
    constexpr double Overlap = 0.05;
    // Clear makes the floor, so the tube goes just 0.05 past the foot. That gives both a common
    // volume instead of faces that merely touch. The next corner leads back up, so that the
    // outline can close.
    cut.corners.back() = {foot + Overlap, depth};
    cut.corners.push_back({foot + Overlap, -above});
    const auto rows = static_cast<long long>(way.curve.size()), width = static_cast<long long>(cut.corners.size());
    std::vector<ml::triangle_ids> all;
    AddEnd(all, 0, width, false);
    AddEnd(all, (rows - 1) * width, width, true);
    for (long long k = 0; k < width; ++k) AddStrip(all, rows, width, k);
    const xPolyDataPtr cutter = MakeMesh(Sweep(way, cut.corners), all);
    xPolyDataPtr made = MakePolyData(), curves = MakePolyData();
    FaceOutwards(*cutter);
    const Result<xPolyDataPtr> ground = Clear(way, foot, above, depth);
    if (!ground) return tl::unexpected(ground.error());
    FaceOutwards(**ground);
    if (const Status joined = xMeshLibrary::Combine(cutter.get(), ground->get(), BooleanUnion, job); !joined)
        return tl::unexpected(joined.error());
    const auto [done, why] = xMeshLibrary::Boolean(body, cutter.get(), made.get(), curves.get(), BooleanDifference,
                                                   false, {}, false, true, nullptr, false, 0, job);
    if (job.IsCancelled()) return Cancelled();
    if (!done) return Fail(Failure::Kind::NoResult, why.toStdString());
    // Without a curve of intersection the cutter has either missed the body or swallowed it;
    // triangles in the result tell the first from the second.
    if (!curves->HasLines()) {
        if (made->HasPointsPolys()) return std::nullopt;
        return Fail(Failure::Kind::NoResult, "Nothing would be left.");
    }
    if (Meets(MakeEnds(way, cut.corners, floor).get(), body))
        return Fail(Failure::Kind::BadInput, "The milling mesh ends within it.");
    return Finish(std::move(made), std::move(curves), tool.cutRoundness, keep, job);
}

Result<std::optional<milled>> Attach(xPolyData* body, xPolyData* other, bool subtract, float roundness, xPolyData* keep,
                                     Job& job) {
    if (!body || !body->HasPointsPolys() || !other || !other->HasPointsPolys())
        return Fail(Failure::Kind::BadInput, "There is nothing to join.");
    if (body->polygon_tree()->close_pairs(*other->polygon_tree(), 0).empty()) return std::nullopt;
    xPolyDataPtr made = MakePolyData(), curves = MakePolyData();
    const auto [done, why] =
        xMeshLibrary::Boolean(body, other, made.get(), curves.get(), subtract ? BooleanDifference : BooleanUnion, false,
                              {}, false, true, nullptr, false, 0, job);
    if (job.IsCancelled()) return Cancelled();
    if (!done) return Fail(Failure::Kind::NoResult, why.toStdString());
    if (!curves->HasLines()) return std::nullopt;
    // A union passes 0, so its seams stay sharp and `isRounded` comes back true.
    return Finish(std::move(made), std::move(curves), subtract ? roundness : 0, keep, job);
}

}  // namespace milling
