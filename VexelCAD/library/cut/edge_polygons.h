/*
 * Finds the triangles at an edge by intersecting the triangle lists of its two points.
 */
#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

#include "VexelCAD/library/ml/topology.h"

namespace ml::topology {

/// The triangles that use both points, in descending order.
inline std::vector<int> edge_polygons(const point_poly_connectivity& around, long long a, long long b) {
    const auto of_a = around[static_cast<int>(a)], of_b = around[static_cast<int>(b)];
    std::vector<int> shared;
    // Needs both lists in descending order, as std::greater says: 9, 5, 2 and 7, 5, 2 give 5, 2.
    std::set_intersection(of_a.begin(), of_a.end(), of_b.begin(), of_b.end(), std::back_inserter(shared),
                          std::greater<>());
    return shared;
}

}  // namespace ml::topology
