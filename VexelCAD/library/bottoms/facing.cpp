/*
 * Prepares normals for triangles and corners, so that the nearest place on a surface tells on
 * which side of it a point lies. The constructor also finds each edge's neighbour, which At and
 * IsOnBorder look up by triangle and feature. Normals at edges and corners are sums and don't have
 * length 1.
 */
#include "VexelCAD/library/bottoms/facing.h"

#include <algorithm>
#include <cmath>

namespace crowns {

using ml::vec3f;

facing::facing(std::span<const vec3f> points, std::span<const ml::triangle_ids> triangles)
    : m_triangles(triangles), m_flat(triangles.size()), m_corners(points.size()), m_border(points.size()) {
    const ml::topology::point_poly_connectivity around(triangles, static_cast<int>(points.size()));
    m_across = ml::topology::compute_polygon_half_edges(triangles, around);
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const auto& t = triangles[i];
        m_flat[i] = normalized(cross(points[t[1]] - points[t[0]], points[t[2]] - points[t[0]]));
        for (int k = 0; k < 3; ++k) {
            // A negative neighbour means that the edge is open, so both its ends are border
            // points.
            if (m_across[i][k] < 0) m_border[t[k]] = m_border[t[(k + 1) % 3]] = 1;
            // Weighted by the angle at the corner: then signs are right there too.
            const vec3f &p = points[t[k]], a = normalized(points[t[(k + 1) % 3]] - p),
                        b = normalized(points[t[(k + 2) % 3]] - p);
            // Rounding can take the product just past 1, for which acos has no answer.
            m_corners[t[k]] += m_flat[i] * std::acos(std::clamp(dot(a, b), -1.f, 1.f));
        }
    }
}

vec3f facing::At(int triangle, ml::geom::feature where) const {
    if (is_corner(where)) return m_corners[m_triangles[triangle][index_of(where)]];
    // An open edge has no second triangle, and falls through to the normal of its own.
    if (is_edge(where))
        if (const int other = m_across[triangle][index_of(where)]; other >= 0) return m_flat[triangle] + m_flat[other];
    return m_flat[triangle];
}

bool facing::IsOnBorder(int triangle, ml::geom::feature where) const {
    if (is_corner(where)) return m_border[m_triangles[triangle][index_of(where)]];
    return is_edge(where) && m_across[triangle][index_of(where)] < 0;
}

}  // namespace crowns
