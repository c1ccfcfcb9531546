/*
 * Builds the solid that a piece of gum takes up in a model, from a closed line seen along `out`.
 * In a frame at the line's middle the line becomes a flat outline, which is shrunk by the offset,
 * triangulated and set up as stacked rings with the same order of corners. Moves add a ring at the
 * line's height and lead the lowest one aside; SpreadMoves can turn a few moves into the one per
 * point that this needs. Cones below the bottom are united with the slot at the end.
 */
#include "VexelCAD/library/dies/GingivaSlot.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <polyclipping/clipper.hpp>

#include "VexelCAD/library/abutments/Seat.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/dies/Outline.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/library/plane/triangulate.h"

using ml::vec3d;
using ml::vec3f;

namespace {

using Corners = std::vector<ml::plane::point>;

/// What the line encloses, seen along the frame's z; smaller by `offset` all around. Only the largest part of it.
Corners Enclosed(std::span<const vec3f> line, const abutments::Frame& frame, double offset) {
    // ClipperLib counts in whole numbers, here 100000 to the millimetre: 1.5 becomes 150000, and
    // an offset of 0.1 shrinks by 10000. Arc and Least are lengths too and need the same scale.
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
    // Outer outlines have a positive area and holes a negative one, so the largest is an outer
    // one.
    const auto largest = std::ranges::max_element(parts, {}, [](const auto& one) { return ClipperLib::Area(one); });
    Corners corners;
    if (largest != parts.end())
        for (const auto& p : *largest)
            corners.push_back({static_cast<double>(p.X) / Scale, static_cast<double>(p.Y) / Scale});
    return corners;
}

/// On a grid around the slot's middle, below its bottom.
std::vector<xPolyDataPtr> MakeCones(const Corners& whole, const abutments::Frame& frame,
                                    const std::function<double(double x, double y)>& bottom, double offset,
                                    const TGingivaSlotParams& params) {
    constexpr double IntoSlot = 0.1;
    std::vector<xPolyDataPtr> cones;
    // The offset makes the cones thinner too, and they don't widen downward: radii of 1 and 0.5
    // with an offset of 0.1 give 0.9 and 0.4.
    const double end = std::max(params.TopRadius - offset, 0.01), start = std::max(params.BottomRadius - offset, end);
    if (!params.Primitives || params.Height - offset < IntoSlot || params.Spacing <= 0) return cones;
    double reach = 0;
    for (const auto& [x, y] : whole) reach = std::max(reach, std::hypot(x, y));
    // The grid is centred on the frame's origin. A reach of 12 and a spacing of 5 give 2 steps to
    // each side, so 25 places, from which those too near the outline drop out.
    const int steps = static_cast<int>(reach / params.Spacing);
    for (int i = -steps; i <= steps; ++i)
        for (int k = -steps; k <= steps; ++k) {
            const double x = i * params.Spacing, y = k * params.Spacing;
            if (ml::geom::room_inside(whole, ml::plane::point{x, y}) <= params.BottomRadius) continue;
            // Heights count from the bottom before its offset. The cone goes on 0.1 above the
            // slot's floor, so that the two bodies overlap when they are united.
            const std::array<std::array<double, 2>, 2> profile{
                {{end, offset - params.Height}, {start, offset + IntoSlot}}};
            cones.push_back(MakeRoundBody({frame.Out({x, y, bottom(x, y)}), vec3f(frame.z)}, profile));
        }
    return cones;
}

/// What a closed line has where it passes nearest to a place, seen along z.
struct Passing {
    double height = 0;
    vec3d moved;
};

// Tries each segment, also the one that closes the line, and takes the nearest spot on it. Height
// and move are mixed by the same share: a quarter of the way from 1 to 3 the height is 1.5.
// `moved` needs an entry for each point of `line`. For two points above each other the first one
// is taken, which avoids a division by 0.
Passing FindPassing(std::span<const vec3d> line, std::span<const vec3d> moved, const ml::plane::point& place) {
    Passing nearest;
    double least = std::numeric_limits<double>::max();
    for (std::size_t i = 0; i < line.size(); ++i) {
        const std::size_t next = (i + 1) % line.size();
        const vec3d way = line[next] - line[i];
        const double x = place[0] - line[i].x, y = place[1] - line[i].y, length2 = way.x * way.x + way.y * way.y;
        const double t = length2 > 0 ? std::clamp((x * way.x + y * way.y) / length2, 0., 1.) : 0;
        const double away = std::hypot(x - way.x * t, y - way.y * t);
        if (away >= least) continue;
        least = away;
        nearest = {line[i].z + way.z * t, moved[i] + (moved[next] - moved[i]) * t};
    }
    return nearest;
}

}  // namespace

std::vector<vec3f> SpreadMoves(std::span<const vec3f> line, std::span<const vec3f> places,
                               std::span<const vec3f> moves) {
    if (line.empty() || moves.empty() || moves.size() != places.size()) return {};
    std::vector<long> at;
    for (const vec3f& place : places)
        at.push_back(std::ranges::min_element(line, {}, [&](const vec3f& p) { return ml::length(p - place); }) -
                     line.begin());
    const long size = static_cast<long>(line.size());
    std::vector<vec3f> spread(line.size());
    for (std::size_t k = 0; k < at.size(); ++k) {
        const std::size_t next = (k + 1) % at.size();
        // The count runs on over the line's end: from point 8 to point 3 of 10 it is (3 - 8 + 10)
        // % 10 = 5, for the points 8, 9, 0, 1 and 2. Point 3 begins the next span.
        const long count = (at[next] - at[k] + size) % size;
        for (long i = 0; i < count; ++i)
            spread[(at[k] + i) % size] =
                moves[k] + (moves[next] - moves[k]) * (static_cast<float>(i) / static_cast<float>(count));
    }
    return spread;
}

Result<xPolyDataPtr> MakeGingivaSlot(std::span<const vec3f> line, const vec3d& out, double depth, double offset,
                                     const TGingivaSlotParams& params, std::span<const vec3f> moved, Job& job) {
    constexpr double Tall = 20;
    const abutments::Frame frame{vec3f(ml::crest::middle_of(line)), vec3f(normalized(out))};
    const Corners corners = Enclosed(line, frame, offset);
    ml::plane::triangulation inside;
    // A simple polygon with n corners has n - 2 triangles, and another number means that it wasn't
    // filled. Each run replaces what `inside` holds, so its triangles have to be read before the
    // next one.
    const auto fill = [&](const Corners& polygon) {
        return polygon.size() >= 3 && inside.run_polygon(polygon) == ml::plane::outcome::ok &&
               inside.triangles().size() + 2 == polygon.size();
    };
    if (!fill(corners)) return Fail(Failure::Kind::BadInput, "the slot encloses nothing.");

    std::vector<vec3d> path, ways;
    double low = 0, high = 0;
    for (const vec3f& p : line) {
        path.push_back(frame.In(p));
        low = std::min(low, path.back().z);
        high = std::max(high, path.back().z);
    }
    // Moves count only when there is one for each point of the line; any other number is taken as
    // none.
    const bool isMoved = !line.empty() && moved.size() == line.size();
    if (isMoved)
        for (std::size_t i = 0; i < line.size(); ++i) ways.push_back(frame.In(line[i] + moved[i]) - path[i]);
    const auto below = [&](Corners places) {
        if (isMoved)
            for (auto& place : places) {
                const vec3d way = FindPassing(path, ways, place).moved;
                place = {place[0] + way.x, place[1] + way.y};
            }
        return places;
    };

    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    const long long n = static_cast<long long>(corners.size()), top = isMoved ? 2 * n : n;
    for (const auto& [a, b, c] : inside.triangles()) triangles.push_back({a + top, b + top, c + top});
    const Corners bottom = below(corners);
    // From here on `inside` holds the bottom's triangles, which the floor and floorAt use. The
    // top's were copied before.
    if (isMoved && !fill(bottom)) return Fail(Failure::Kind::BadInput, "the slot's bottom crosses itself.");
    for (const auto& [a, b, c] : inside.triangles()) triangles.push_back({a, c, b});
    const auto heightOf = [&](const ml::plane::point& corner) {
        constexpr double Least = 0.1;
        if (!isMoved) return low - depth;
        const Passing above = FindPassing(path, ways, corner);
        // A move may lift the bottom, but before the offset it stays 0.1 below the line: with the
        // line at 0 and a bottom lifted to 2 the result is -0.1.
        return std::min(low - depth + above.moved.z, above.height - Least);
    };
    for (std::size_t i = 0; i < corners.size(); ++i)
        points.push_back(frame.Out({bottom[i][0], bottom[i][1], heightOf(corners[i]) + offset}));
    if (isMoved)  // above the line the way is free
        for (const auto& place : corners)
            points.push_back(frame.Out({place[0], place[1], FindPassing(path, ways, place).height}));
    for (const auto& [x, y] : corners) points.push_back(frame.Out({x, y, high + Tall}));
    // Corner i stands below corner i + n, and the last of a ring is followed by its first. With 4
    // corners and moves the rings begin at 0, 4 and 8.
    for (long long ring = 0; ring < top; ring += n)
        for (long long i = ring; i < ring + n; ++i) {
            const long long next = i + 1 < ring + n ? i + 1 : ring;
            triangles.push_back({i, next, next + n});
            triangles.push_back({i, next + n, i + n});
        }
    xPolyDataPtr slot = MakeMesh(points, triangles);
    const auto floorAt = [&](double x, double y) {
        for (const auto& [a, b, c] : inside.triangles()) {
            const auto &p = bottom[a], &q = bottom[b], &r = bottom[c];
            const double whole = (q[0] - p[0]) * (r[1] - p[1]) - (r[0] - p[0]) * (q[1] - p[1]);
            const double v = ((x - p[0]) * (r[1] - p[1]) - (r[0] - p[0]) * (y - p[1])) / whole,
                         w = ((q[0] - p[0]) * (y - p[1]) - (x - p[0]) * (q[1] - p[1])) / whole;
            if (v >= 0 && w >= 0 && v + w <= 1)
                return (1 - v - w) * heightOf(corners[a]) + v * heightOf(corners[b]) + w * heightOf(corners[c]);
        }
        return low - depth;
    };
    // The outline without the offset sets the places, so bodies made from one line with different
    // offsets have their cones at the same spots.
    const auto cones = MakeCones(below(Enclosed(line, frame, 0)), frame, floorAt, offset, params);
    if (cones.empty()) return slot;
    std::vector<xPolyData*> bodies{slot.get()};
    for (const xPolyDataPtr& cone : cones) bodies.push_back(cone.get());
    return UniteAll(bodies, job);
}
