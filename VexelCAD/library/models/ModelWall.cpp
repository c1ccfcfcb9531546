/*
 * Builds a wall as a stack of rings that have the border's points in the same order. The border is
 * flattened across the axis and smoothed; the rings then pass from the rough outline to the smooth
 * one within a short depth and go on to the base's bottom. Because the rings match point by point,
 * plain strips of triangles join them.
 */
#include "VexelCAD/library/models/ModelWall.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/models/xBoundaryExtrude.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Each point gives way to the mean of those around it, the nearer ones first.
std::vector<vec3d> Blur(const std::vector<vec3d>& ring) {
    constexpr double Width = 2.5, Reach = 3 * Width;
    const std::size_t n = ring.size();
    std::vector<double> steps(n);
    for (std::size_t i = 0; i < n; ++i) steps[i] = distance(ring[i], ring[(i + 1) % n]);
    std::vector<vec3d> blurred(n);
    for (std::size_t i = 0; i < n; ++i) {
        double all = 0;
        // The weight falls with the way along the ring, to 0.61 at 2.5. It also grows with the two
        // edges at the point, so that densely sampled stretches don't pull the mean.
        const auto add = [&](std::size_t k, double way) {
            const double weight = std::exp(-way * way / (2 * Width * Width)) * (steps[k] + steps[(k + n - 1) % n]);
            blurred[i] += ring[k] * weight;
            all += weight;
        };
        add(i, 0);
        double way = 0;
        for (std::size_t k = 1; k < n && (way += steps[(i + k - 1) % n]) < Reach; ++k) add((i + k) % n, way);
        way = 0;
        for (std::size_t k = 1; k < n && (way += steps[(i + n - k) % n]) < Reach; ++k) add((i + n - k) % n, way);
        // The sum is zero when the whole ring lies in one place.
        blurred[i] = all > 0 ? blurred[i] / all : ring[i];
    }
    return blurred;
}

/// Without the shrinking that a blur alone brings.
std::vector<vec3d> Smooth(const std::vector<vec3d>& ring) {
    std::vector<vec3d> once = Blur(ring);
    const std::vector<vec3d> twice = Blur(once);
    // If one blur shrinks a shape to 0.9 of its size, two make 0.81, and 1.8 - 0.81 gives 0.99.
    for (std::size_t i = 0; i < ring.size(); ++i) once[i] = once[i] * 2. - twice[i];
    return once;
}

}  // namespace

xPolyDataPtr DrawWall(const xBoundaryExtrude& base, double floor) {
    constexpr int Steps = 5;
    constexpr double Longest = 2, Shortest = 0.2, AboveFloor = 0.5;
    const auto both = base.GetExtrudeMesh()->Points();
    // The first half is the border, the second the bottom ring in the same order.
    const std::size_t n = both.size() / 2;
    const vec3d axis(base.GetAxis());
    std::vector<vec3d> outline;
    for (const vec3f& p : both.first(n)) outline.push_back(vec3d(p) - axis * dot(vec3d(p), axis));
    const std::vector<vec3d> smooth = Smooth(outline);

    std::vector<vec3f> points(both.begin(), both.begin() + static_cast<std::ptrdiff_t>(n));
    const auto depth = [&](std::size_t i) { return dot(vec3d(both[i]), axis); };
    // A border 3 above the floor blends over a depth of 1.5, one 10 above it over 2, and one at
    // the floor still over 0.2.
    const auto blend = [&](std::size_t i) { return std::clamp((floor - depth(i)) / 2, Shortest, Longest); };
    for (int step = 1; step <= Steps; ++step) {
        // Leaves the border and reaches the smooth outline gently: the first ring has moved by
        // 0.104, the third by 0.648.
        const double part = static_cast<double>(step) / Steps, moved = part * part * (3 - 2 * part);
        for (std::size_t i = 0; i < n; ++i)
            points.emplace_back(outline[i] * (1 - moved) + smooth[i] * moved + axis * (depth(i) + part * blend(i)));
    }
    // Just above the floor, so that the light on the wall doesn't follow the edge there.
    for (std::size_t i = 0; i < n; ++i)
        points.emplace_back(smooth[i] + axis * std::max(floor - AboveFloor, depth(i) + 1.1 * blend(i)));
    for (std::size_t i = 0; i < n; ++i) points.emplace_back(smooth[i] + axis * depth(n + i));

    std::vector<ml::triangle_ids> triangles;
    const auto count = static_cast<long long>(n);
    // The border, five blending rings, the one above the floor and the bottom are eight rings,
    // joined by seven strips.
    for (long long row = 0; row < Steps + 2; ++row)
        for (long long i = 0; i < count; ++i) {
            const long long a = row * count + i, b = row * count + (i + 1) % count;
            triangles.push_back({a, b, b + count});
            triangles.push_back({a, b + count, a + count});
        }
    return MakeMesh(points, triangles);
}
