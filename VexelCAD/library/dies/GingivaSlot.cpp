#include "VexelCAD/library/dies/GingivaSlot.h"

#include <algorithm>
#include <cmath>
#include <polyclipping/clipper.hpp>

#include "VexelCAD/library/abutments/Seat.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/dies/Outline.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/library/plane/triangulate.h"

using ml::vec3d;
using ml::vec3f;

namespace {

using Corners = std::vector<ml::plane::point>;

/// What the line encloses, seen along the frame's z; smaller by `offset` all around. Only the largest part of it.
Corners Enclosed(std::span<const vec3f> line, const abutments::Frame& frame, double offset) {
    constexpr double Scale = 1e5, Arc = 1e-4, Least = 0.005;
    ClipperLib::Path path;
    for (const vec3f& p : line) {
        const vec3d at = frame.In(p);
        path.emplace_back(std::llround(at.x * Scale), std::llround(at.y * Scale));
    }
    ClipperLib::Paths parts;
    ClipperLib::SimplifyPolygon(path, parts, ClipperLib::pftNonZero);
    if (offset != 0) {
        ClipperLib::ClipperOffset shrink(2, Arc * Scale);
        shrink.AddPaths(parts, ClipperLib::jtRound, ClipperLib::etClosedPolygon);
        shrink.Execute(parts, -offset * Scale);
    }
    ClipperLib::CleanPolygons(parts, Least * Scale);
    const auto largest = std::ranges::max_element(parts, {}, [](const auto& one) { return ClipperLib::Area(one); });
    Corners corners;
    if (largest != parts.end())
        for (const auto& p : *largest)
            corners.push_back({static_cast<double>(p.X) / Scale, static_cast<double>(p.Y) / Scale});
    return corners;
}

/// On a grid around the slot's middle, below its bottom.
std::vector<xPolyDataPtr> MakeCones(const Corners& whole, const abutments::Frame& frame, double bottom, double offset,
                                    const TGingivaSlotParams& params) {
    constexpr double IntoSlot = 0.1;
    std::vector<xPolyDataPtr> cones;
    const double end = std::max(params.TopRadius - offset, 0.01), start = std::max(params.BottomRadius - offset, end);
    if (!params.Primitives || params.Height - offset < IntoSlot || params.Spacing <= 0) return cones;
    double reach = 0;
    for (const auto& [x, y] : whole) reach = std::max(reach, std::hypot(x, y));
    const int steps = static_cast<int>(reach / params.Spacing);
    for (int i = -steps; i <= steps; ++i)
        for (int k = -steps; k <= steps; ++k) {
            const double x = i * params.Spacing, y = k * params.Spacing;
            if (ml::geom::room_inside(whole, ml::plane::point{x, y}) <= params.BottomRadius) continue;
            const std::array<std::array<double, 2>, 2> profile{
                {{end, offset - params.Height}, {start, offset + IntoSlot}}};
            cones.push_back(MakeRoundBody({frame.Out({x, y, bottom}), vec3f(frame.z)}, profile));
        }
    return cones;
}

}  // namespace

Result<xPolyDataPtr> MakeGingivaSlot(std::span<const vec3f> line, const vec3d& out, double depth, double offset,
                                     const TGingivaSlotParams& params, Job& job) {
    constexpr double Tall = 20;
    vec3d middle;
    for (const vec3f& p : line) middle += vec3d(p) / static_cast<double>(line.size());
    const abutments::Frame frame{vec3f(middle), vec3f(normalized(out))};
    const Corners corners = Enclosed(line, frame, offset);
    ml::plane::triangulation inside;
    if (corners.size() < 3 || inside.run_polygon(corners) != ml::plane::outcome::ok ||
        inside.triangles().size() + 2 != corners.size())
        return Fail(Failure::Kind::BadInput, "the slot encloses nothing.");

    double low = 0, high = 0;
    for (const vec3f& p : line) {
        low = std::min(low, frame.In(p).z);
        high = std::max(high, frame.In(p).z);
    }
    std::vector<vec3f> points;
    for (const double height : {low - depth + offset, high + Tall})
        for (const auto& [x, y] : corners) points.push_back(frame.Out({x, y, height}));
    std::vector<ml::triangle_ids> triangles;
    const long long n = static_cast<long long>(corners.size());
    for (const auto& [a, b, c] : inside.triangles()) {
        triangles.push_back({a, c, b});
        triangles.push_back({a + n, b + n, c + n});
    }
    for (long long i = 0; i < n; ++i) {
        const long long next = (i + 1) % n;
        triangles.push_back({i, next, next + n});
        triangles.push_back({i, next + n, i + n});
    }
    xPolyDataPtr slot = MakeMesh(points, triangles);
    const auto cones = MakeCones(Enclosed(line, frame, 0), frame, low - depth, offset, params);
    if (cones.empty()) return slot;
    std::vector<xPolyData*> bodies{slot.get()};
    for (const xPolyDataPtr& cone : cones) bodies.push_back(cone.get());
    return UniteAll(bodies, job);
}
