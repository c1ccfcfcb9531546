#pragma once

#include <span>

#include "VexelCAD/library/ml/rtree.h"

namespace ml::voxel {

/// Turns the edges of an offset surface that cut across its creases, and those of folded triangles, where that brings
/// the surface nearer to its distance from the mesh. Triangles with a corner that is held keep their edges.
void turn_crease_edges(std::span<const vec3f> points, std::span<const vec3f> away, std::span<triangle_ids> triangles,
                       const rtree::triangles& mesh, float distance, float voxel, std::span<const unsigned char> held);

}  // namespace ml::voxel
