#pragma once

#include <span>

#include "VexelCAD/library/ml/rtree.h"

namespace ml::voxel {

/// An offset surface has an edge where two places of the mesh are equally near. A surface made of voxels bevels it:
/// this moves the points next to such edges onto them. `away` has, for each point, the direction in which its distance
/// from the mesh grows. Triangles keep their points.
void sharpen_creases(std::span<vec3f> points, std::span<const vec3f> away, std::span<const triangle_ids> triangles,
                     const rtree::triangles& mesh, float distance, float voxel);

}  // namespace ml::voxel
