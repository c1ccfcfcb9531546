#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/triangle.h"

namespace ml::voxel {

/// Triangles that close a surface: with them every edge has an even number of triangles, so that each place is either
/// inside or outside. They span holes and rims as flat as these allow, between the surface's own points, and are no
/// repair of it. Points with equal coordinates count as one. None for a closed surface.
std::vector<triangle_ids> lids(std::span<const vec3f> points, std::span<const triangle_ids> triangles);

/// Whether the triangles are closed and agree on which side is out: each edge runs as often one way as the other.
bool is_oriented(std::span<const vec3f> points, std::span<const triangle_ids> triangles);

}  // namespace ml::voxel
