#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/topology.h"

namespace ml::geod {

/// The exact distances over a surface from one of its points to all others; infinite where no way leads. Far slower
/// than surface_front: for meshes of some ten thousand points.
std::vector<double> exact_distances(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                                    const topology::point_poly_connectivity& around, int source);

}  // namespace ml::geod
