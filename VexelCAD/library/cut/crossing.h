#pragma once

#include <span>

#include "VexelCAD/library/cut/mix_rows.h"
#include "VexelCAD/library/ml/vec3.h"

namespace ml::csg {

/// Where a level crosses an edge, `t` of the way from its lower end to its higher one. So near to an end that it would
/// only make slivers, both are that end, and t is 0. All triangles at an edge find the same place.
struct crossing {
    int low, high;
    double t;
    bool at_point() const { return low == high; }
    mixed_point point() const { return {low, high, low, t, 0}; }
};

inline vec3d mix(std::span<const vec3f> points, const mixed_point& p) {
    const vec3d a(points[p.a]);
    return a + p.u * (vec3d(points[p.b]) - a) + p.v * (vec3d(points[p.c]) - a);
}

/// For an edge with one end above the level and the other one not.
template <class T>
crossing cross(std::span<const vec3f> points, std::span<const T> scalars, double level, int a, int b) {
    if (scalars[a] > scalars[b]) std::swap(a, b);
    const double low = scalars[a], t = (level - low) / (scalars[b] - low);
    const vec3d p = mix(points, {a, b, a, t, 0});
    constexpr double Same = 1e-5 * 1e-5;
    if (distance2(p, vec3d(points[a])) <= Same) return {a, a, 0};
    if (distance2(p, vec3d(points[b])) <= Same) return {b, b, 0};
    return {a, b, t};
}

}  // namespace ml::csg
