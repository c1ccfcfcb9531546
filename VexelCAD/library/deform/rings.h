#pragma once

#include "VexelCAD/library/ml/topology.h"

namespace ml::topology {

/// For each element the others that are at most `depth` steps away, the nearer ones first. `direct` lists those one
/// step away.
id_lists ring_neighbours(const id_lists& direct, int depth);

/// For each triangle those that share a point with it.
id_lists triangle_neighbours(std::span<const triangle_ids> triangles, const point_poly_connectivity& around);

/// For each triangle 1 if it has three different points and is the first of those with the same three, else 0.
std::vector<unsigned char> distinct_triangles(std::span<const triangle_ids> triangles,
                                              const point_poly_connectivity& around);

}  // namespace ml::topology
