/*
 * Cuts the triangles near one point of a margin line with the plane across the line there, and
 * describes the cut in two dimensions. CutAcrossMargin sets up three axes at the point: along the
 * line, up out of the tooth, and away from its middle. Each triangle that the plane crosses gives
 * one piece, in coordinates of the last two. FindNearest then works on these pieces alone, without
 * the scan.
 */
#include "VexelCAD/library/margins/MarginSection.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VexelCAD/library/margins/closed_curve.h"

using ml::vec3f;

namespace {

/// The surface along the margin looks to all sides, and a little out of the tooth.
vec3f out_of_tooth(xPolyData* scan, const xMarginLine& line) {
    // A known direction is taken as it is. Otherwise the axis comes from the line alone, and the
    // normals of the triangles under its points choose its sign.
    if (length2(line.direction) > 0) return line.direction;
    const auto tree = scan->polygon_tree();
    const auto points = scan->Points();
    vec3f axis = FindInsertDirection(line, nullptr), facing;
    for (const vec3f& p : line.points) {
        const auto& [a, b, c] = scan->Triangles()[tree->closest(p).id];
        // Normalized, so that each point of the line has one vote however large its triangle is.
        facing += normalized(cross(points[b] - points[a], points[c] - points[a]));
    }
    return dot(axis, facing) < 0 ? -axis : axis;
}

}  // namespace

std::array<float, 2> MarginSection::FindNearest(const std::array<float, 2>& to) const {
    // Without pieces the place itself comes back.
    std::array<float, 2> best = to;
    float least = std::numeric_limits<float>::max();
    for (const auto& [a, b] : pieces) {
        const float x = b[0] - a[0], y = b[1] - a[1], length2 = x * x + y * y;
        // Clamping keeps the foot within the piece; a piece without length counts as its first
        // end, which avoids a division by zero.
        const float t = length2 > 0 ? std::clamp(((to[0] - a[0]) * x + (to[1] - a[1]) * y) / length2, 0.f, 1.f) : 0;
        const std::array<float, 2> on{a[0] + t * x, a[1] + t * y};
        const float away = std::hypot(on[0] - to[0], on[1] - to[1]);
        if (away < least) least = away, best = on;
    }
    return best;
}

MarginSection CutAcrossMargin(xPolyData* scan, const xMarginLine& line, std::size_t point, float reach) {
    if (!line.IsDefined() || point >= line.points.size()) return {};
    const std::size_t count = line.points.size();
    const vec3f& at = line.points[point];
    // Spans two points to each side to even out jitter. Adding `count` before subtracting keeps
    // the unsigned index from wrapping: for point 0 of 300 it takes points 2 and 298.
    const vec3f along = normalized(line.points[(point + 2) % count] - line.points[(point + count - 2) % count]);
    // Taking out the part along the line puts `up` into the plane of the cut.
    const vec3f out = out_of_tooth(scan, line), up = normalized(out - along * dot(out, along));
    vec3f away = cross(along, up);
    if (dot(away, at - vec3f(ml::crest::middle_of(line.points))) < 0) away = -away;

    MarginSection section{{}, at, away, up};
    const auto points = scan->Points();
    for (const int t : scan->polygon_tree()->within(at, reach)) {
        std::vector<std::array<float, 2>> ends;
        for (int side = 0; side < 3; ++side) {
            const vec3f p = points[scan->Triangles()[t][side]] - at,
                        q = points[scan->Triangles()[t][(side + 1) % 3]] - at;
            const float a = dot(p, along), b = dot(q, along);
            // A corner exactly on the plane counts as in front of it. The side thus changes either
            // not at all or twice around a triangle, and there are no single ends.
            if ((a < 0) == (b < 0)) continue;
            // With a = -0.1 and b = 0.3 the cut lies at -0.1 / -0.4, a quarter of the way from p
            // to q.
            const vec3f cut = p + (q - p) * (a / (a - b));
            ends.push_back({dot(cut, away), dot(cut, up)});
        }
        if (ends.size() == 2) section.pieces.push_back({ends[0], ends[1]});
    }
    return section;
}
