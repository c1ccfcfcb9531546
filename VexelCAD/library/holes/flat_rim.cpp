/*
 * Judges rims by the plane that fits them: whether they can be filled flat, whether the surface
 * inside is already a flat sheet, and whether upright walls end there. find_plane gives the
 * middle, normal and size that all three tests start from, and their tolerances scale with that
 * size. A rim that fails a test gives an empty result, 0 or false, not an error.
 */
#include "VexelCAD/library/holes/flat_rim.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/holes/fill_rings.h"

namespace ml::holes {
namespace {

struct rim_plane {
    vec3d middle, normal;
    double size = 0;  ///< the distance of the furthest point
    double height(const vec3d& p) const { return std::abs(dot(p - middle, normal)); }
};

// The cross products around the middle add up to twice the enclosed area as a vector, so the
// normal follows the direction in which the rim runs. It stays zero when the points enclose
// nothing.
template <class Point>
rim_plane find_plane(int count, Point&& point) {
    rim_plane found;
    for (int i = 0; i < count; ++i) found.middle += point(i) / static_cast<double>(count);
    vec3d area;
    for (int i = 0; i < count; ++i) {
        area += cross(point(i) - found.middle, point((i + 1) % count) - found.middle);
        found.size = std::max(found.size, distance(point(i), found.middle));
    }
    found.normal = normalized(area);
    return found;
}

}  // namespace

std::vector<std::array<int, 3>> fill_flat_rim(std::span<const vec3d> points) {
    constexpr double Flat = 1e-4;
    const int count = static_cast<int>(points.size());
    const rim_plane flat = find_plane(count, [&](int i) { return points[i]; });
    if (flat.normal == vec3d()) return {};
    for (const vec3d& p : points)
        if (flat.height(p) > Flat * flat.size) return {};
    const flat_frame frame(flat.normal, flat.middle);
    std::vector<plane::point> outline;
    for (const vec3d& p : points) outline.push_back(frame.flatten(p));
    plane::triangulation t;
    // A simple outline of n points takes exactly n - 2 triangles, 4 for a hexagon. Any other
    // number is turned down.
    if (t.run_polygon(outline) != plane::outcome::ok || static_cast<int>(t.triangles().size()) != count - 2) return {};
    return {t.triangles().begin(), t.triangles().end()};
}

int count_flat_sheet(const surface& s, std::span<const int> rim) {
    constexpr double Rough = 0.01;
    const int length = static_cast<int>(rim.size());
    const auto point = [&](int i) { return vec3d(s.points[rim[i]]); };
    const rim_plane flat = find_plane(length, point);
    int inside = 0;
    for (int i = 0; i < length; ++i) {
        const vec3d a = point(i), edge = point((i + 1) % length) - a;
        const int far = s.beyond(rim[i], rim[(i + 1) % length]);
        // The normal crossed with a side points into the rim, so this counts sides whose surface
        // triangle lies inside the outline.
        if (far >= 0 && dot(vec3d(s.points[far]) - a, cross(flat.normal, edge)) > 0) ++inside;
    }
    // At least more than half the sides must have their triangle inside; otherwise the surface
    // lies around the hole and isn't a sheet in it.
    if (2 * inside <= length) return 0;
    std::vector<char> known(s.triangles.size(), 0);
    std::vector<int> open;
    int count = 0;
    const auto visit = [&](int p) {
        if (flat.height(vec3d(s.points[p])) > Rough * flat.size) return false;
        for (const int t : s.around[p])
            if (!known[t]) {
                known[t] = 1;
                open.push_back(t);
            }
        return true;
    };
    for (const int p : rim)
        if (!visit(p)) return 0;
    // Spreads from the rim over everything connected to it. A single point further off the plane
    // than the tolerance ends the search with 0, so a count means that the whole connected piece
    // is flat.
    while (!open.empty()) {
        const int t = open.back();
        open.pop_back();
        ++count;
        for (const long long p : s.triangles[t])
            if (!visit(static_cast<int>(p))) return 0;
    }
    return count;
}

bool ends_straight(const surface& s, std::span<const int> rim) {
    constexpr double Flat = 1e-3, Upright = 0.2, Bend = 0.3, Crease = 0.7;
    const int length = static_cast<int>(rim.size());
    const rim_plane flat = find_plane(length, [&](int i) { return vec3d(s.points[rim[i]]); });
    for (const int p : rim)
        if (flat.height(vec3d(s.points[p])) > Flat * flat.size) return false;
    struct wall {
        vec3d normal;
        double depth;
    };
    const auto look = [&](const triangle_ids& t) {
        const vec3d a(s.points[t[0]]), b(s.points[t[1]]), c(s.points[t[2]]);
        return wall{normalized(cross(b - a, c - a)), flat.height((a + b + c) / 3.)};
    };
    double leaning = 0, turned = 0, deeper = 0;
    for (int i = 0; i < length; ++i) {
        const int from = rim[i], to = rim[(i + 1) % length], far = s.beyond(from, to);
        if (far < 0) return false;
        const wall first = look({from, to, far});
        // 0 for a wall at right angles to the rim's plane and 1 for one lying in it, averaged over
        // the sides.
        leaning += std::abs(dot(first.normal, flat.normal)) / length;
        for (const int t : s.around[far]) {
            wall next = look(s.triangles[t]);
            const double along = dot(next.normal, first.normal);
            // Skips neighbours across a crease, such as the next wall of a box, and those no
            // further from the rim than the first triangle.
            if (std::abs(along) < Crease || next.depth <= first.depth) continue;
            // The sign is turned where the neighbour's normal points the other way, so only the
            // change of lean counts.
            turned += std::abs(dot(next.normal * (along < 0 ? -1. : 1.) - first.normal, flat.normal));
            deeper += next.depth - first.depth;
        }
    }
    // Compares the turning with the depth over which it happens. At size 10, a turn of 0.1 over a
    // depth of 5 gives 1 against 1.5 and passes.
    return leaning < Upright && turned * flat.size <= Bend * deeper;
}

}  // namespace ml::holes
