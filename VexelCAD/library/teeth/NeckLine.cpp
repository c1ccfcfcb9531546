/*
 * Keeps the neck's line of a tooth as places on its triangles, and finds the line again.
 * KeepNeckLine writes each point as a triangle with two weights. FindNeckLine first rebuilds the
 * line from places that match the tooth and its number of triangles. Failing that, it compares the
 * tooth's height with that of the gum, which FindGum gathers by sectors around the axis, and at
 * last cuts at a fixed part of the height. In both cases FindBorder takes the line where the
 * values change sign.
 */
#include "VexelCAD/library/teeth/NeckLine.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "VexelCAD/library/cut/scalar_lines.h"

namespace teeth {

using ml::vec3d;
using ml::vec3f;

/// Around the tooth's axis, from 0 to `ways`.
static double WayOf(const vec3d& out, const ToothPose& stands, int ways) {
    // Along x it is half of `ways`, so 24 of 48. A half turn can give `ways` itself, which callers
    // bring back to 0 by a remainder.
    return (std::atan2(dot(out, stands.y), dot(out, stands.x)) / (2 * std::numbers::pi) + 0.5) * ways;
}

std::vector<NeckPlace> KeepNeckLine(int tooth, xPolyData* body, std::span<const vec3f> line) {
    std::vector<NeckPlace> places;
    const auto tree = body->polygon_tree();
    const auto points = body->Points();
    const auto triangles = body->Triangles();
    for (const vec3f& p : line) {
        const auto on = tree->closest(p);
        // One point without a place gives up the whole line, while a sliver costs just its own
        // point.
        if (!on) return {};
        const auto [a, b, c] = triangles[on.id];
        const vec3d u(points[b] - points[a]), v(points[c] - points[a]), way(on.point - points[a]);
        // Solves way = second * u + third * v. With u = (2, 0, 0), v = (0, 2, 0) and way = (1, .5,
        // 0), area is 16, second 8 / 16 = .5 and third 4 / 16 = .25.
        const double uu = dot(u, u), uv = dot(u, v), vv = dot(v, v), area = uu * vv - uv * uv;
        if (area <= 0) continue;  // a sliver
        places.push_back({tooth, static_cast<int>(triangles.size()), on.id,
                          static_cast<float>((vv * dot(way, u) - uv * dot(way, v)) / area),
                          static_cast<float>((uu * dot(way, v) - uv * dot(way, u)) / area)});
    }
    return places;
}

/// How high the gum reaches around a tooth, by the way from its axis. Empty when it doesn't reach the tooth all around.
static std::vector<float> FindGum(xPolyData* body, const ToothPose& stands, xPolyData* gum) {
    constexpr int Ways = 48, Widest = Ways / 4;
    constexpr float Far = 12, Near = 0.5f;  // mm
    constexpr float None = std::numeric_limits<float>::lowest();
    std::vector<float> heights(Ways, None);
    const auto tree = body->polygon_tree();
    for (const vec3f& p : gum->Points()) {
        const vec3d out = vec3d(p) - stands.origin;
        if (length(out) > Far || !tree->closest(p, Near * Near)) continue;
        float& height = heights[static_cast<int>(WayOf(out, stands, Ways)) % Ways];
        height = std::max(height, static_cast<float>(dot(out, stands.z)));
    }
    std::vector<int> known;
    for (int i = 0; i < Ways; ++i)
        if (heights[i] != None) known.push_back(i);
    if (known.empty()) return {};
    const std::vector<float> found = heights;
    for (std::size_t k = 0; k < known.size(); ++k) {
        // The steps to the next known sector around the circle: from 46 to 3 they are 5. A single
        // known one gets 48 and not 0, and so fails the test below, which allows 12 sectors, a
        // quarter turn.
        const int from = known[k], gap = (known[(k + 1) % known.size()] - from + Ways - 1) % Ways + 1;
        if (gap > Widest) return {};
        for (int i = 1; i < gap; ++i)
            heights[(from + i) % Ways] =
                std::lerp(found[from], found[(from + gap) % Ways], static_cast<float>(i) / static_cast<float>(gap));
    }
    std::vector<float> smooth(Ways);
    for (int i = 0; i < Ways; ++i)
        for (int k = -2; k <= 2; ++k) smooth[i] += heights[(i + k + Ways) % Ways] / 5;
    return smooth;
}

/// The longest closed line between the points above 0 and those below.
static std::vector<vec3f> FindBorder(xPolyData* body, const std::vector<float>& values) {
    const auto cut = ml::vtk::poly::make_embedded_graph<float>(body, values, 0, ml::csg::classification::above);
    std::vector<vec3f> line;
    for (int i = 0; i < cut.paths.size(); ++i) {
        const auto path = cut.paths[i];
        // Open lines don't count, and the longest is the one with the most points, not the most
        // mm. A closed one names its first point twice, so its last is dropped.
        if (path.front() != path.back() || path.size() <= line.size()) continue;
        line.clear();
        for (const int id : path) line.push_back(cut.points[id]);
        line.pop_back();
    }
    return line;
}

std::vector<vec3f> FindNeckLine(int tooth, xPolyData* body, const ToothPose& stands, xPolyData* gum,
                                std::span<const NeckPlace> kept) {
    const auto points = body->Points();
    const auto triangles = body->Triangles();
    std::vector<vec3f> line;
    for (const NeckPlace& place : kept) {
        if (place.tooth != tooth || place.triangles != static_cast<int>(triangles.size())) continue;
        if (place.triangle < 0 || place.triangle >= place.triangles) continue;  // of a damaged project
        const auto [a, b, c] = triangles[place.triangle];
        line.push_back(points[a] + (points[b] - points[a]) * place.second + (points[c] - points[a]) * place.third);
    }
    if (line.size() > 2 || points.empty()) return line;
    std::vector<float> heights;
    for (const vec3f& p : points) heights.push_back(static_cast<float>(dot(vec3d(p) - stands.origin, stands.z)));
    const auto [low, high] = std::ranges::minmax(heights);
    const std::vector<float> reached = gum ? FindGum(body, stands, gum) : std::vector<float>();
    std::vector<float> above(heights.size());
    if (!reached.empty()) {
        const int ways = static_cast<int>(reached.size());
        for (std::size_t i = 0; i < above.size(); ++i) {
            // A sector's height holds for its middle, hence the half. Way 10 becomes 57.5, halfway
            // between sectors 9 and 10, and way 0 becomes 47.5, between 47 and 0. Adding `ways`
            // keeps the index from going negative.
            const double way = WayOf(vec3d(points[i]) - stands.origin, stands, ways) + ways - 0.5;
            const int from = static_cast<int>(way);
            above[i] = heights[i] -
                       std::lerp(reached[from % ways], reached[(from + 1) % ways], static_cast<float>(way - from));
        }
        line = FindBorder(body, above);
    }
    if (line.size() > 2) return line;
    // With heights from -6 to 4 the neck is at -4.5. This also serves when the gum doesn't
    // surround the tooth or gives no closed border.
    const auto neck = static_cast<float>(low + (high - low) * NeckHeight);
    for (std::size_t i = 0; i < above.size(); ++i) above[i] = heights[i] - neck;
    return FindBorder(body, above);
}

}  // namespace teeth
