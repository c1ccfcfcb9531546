#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/topology.h"

namespace crowns {

/// Where the places of a surface look, so that a point next to it lies before or behind it, also at edges and corners.
class facing {
public:
    /// Both must outlive this.
    facing(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles);

    ml::vec3f At(int triangle, ml::geom::feature where) const;
    bool IsOnBorder(int triangle, ml::geom::feature where) const;

private:
    std::span<const ml::triangle_ids> m_triangles;
    ml::topology::polygon_half_edges m_across;
    std::vector<ml::vec3f> m_flat, m_corners;
    std::vector<unsigned char> m_border;  // of points
};

}  // namespace crowns
