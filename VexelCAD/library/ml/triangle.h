#pragma once

#include <array>

#include "VexelCAD/library/ml/vec3.h"

namespace ml {

/// The three point ids of a triangle, as they lie in a mesh's connectivity array.
using triangle_ids = std::array<long long, 3>;

namespace geom {

/// Where on a triangle a point lies. `code` tells which: corner 0-2; edge 0 (A-B), 1 (B-C), 2 (C-A).
enum class feature : unsigned short {
    none = 255,
    corner_a = 256,
    corner_b = 257,
    corner_c = 258,
    edge_ab = 512,
    edge_bc = 513,
    edge_ca = 514,
    inside = 1279,
};
constexpr bool is_corner(feature f) {
    return (static_cast<int>(f) >> 8) == 1;
}
constexpr bool is_edge(feature f) {
    return (static_cast<int>(f) >> 8) == 2;
}
/// The number of the corner or edge.
constexpr int index_of(feature f) {
    return static_cast<int>(f) & 255;
}

template <class T>
struct closest_point_type {
    vec3<T> point;
    feature where = feature::none;
};

/// The point of the triangle A, B, C that is nearest to `q`. Corners may coincide.
template <class T>
closest_point_type<T> closest_point_on_triangle(const vec3<T>& q, const vec3<T>& a, const vec3<T>& b,
                                                const vec3<T>& c) {
    const vec3<T> ab = b - a, ac = c - a, ap = q - a;
    const T d1 = dot(ab, ap), d2 = dot(ac, ap);
    if (d1 <= 0 && d2 <= 0) return {a, feature::corner_a};
    const vec3<T> bp = q - b;
    const T d3 = dot(ab, bp), d4 = dot(ac, bp);
    if (d3 >= 0 && d4 <= d3) return {b, feature::corner_b};
    const T vc = d1 * d4 - d3 * d2;
    if (vc <= 0 && d1 >= 0 && d3 <= 0 && d1 > d3) return {a + ab * (d1 / (d1 - d3)), feature::edge_ab};
    const vec3<T> cp = q - c;
    const T d5 = dot(ab, cp), d6 = dot(ac, cp);
    if (d6 >= 0 && d5 <= d6) return {c, feature::corner_c};
    const T vb = d5 * d2 - d1 * d6;
    if (vb <= 0 && d2 >= 0 && d6 <= 0 && d2 > d6) return {a + ac * (d2 / (d2 - d6)), feature::edge_ca};
    const T va = d3 * d6 - d5 * d4;
    if (va <= 0 && d4 - d3 >= 0 && d5 - d6 >= 0)
        return {b + (c - b) * ((d4 - d3) / ((d4 - d3) + (d5 - d6))), feature::edge_bc};
    const T s = 1 / (va + vb + vc);
    return {a + ab * (vb * s) + ac * (vc * s), feature::inside};
}

}  // namespace geom
}  // namespace ml
