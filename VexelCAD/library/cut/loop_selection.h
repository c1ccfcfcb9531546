#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

/// The steps of selecting the part of a mesh that a loop encloses.
namespace ml::cut {

enum class loop_path { as_given, step_by_step, weighted };

/// The mesh points nearest to the loop's, joined along edges.
std::vector<int> trace_loop(xPolyData* mesh, std::span<const vec3f> loop, loop_path how);

/// Which side of the path each triangle is on: 0 on the side of `seed`, a triangle, 1 on the others, and 2 on pieces of
/// the mesh that the path doesn't touch. Without a seed it is the triangle farthest from the path.
std::vector<unsigned char> sides_of_path(xPolyData* mesh, std::span<const int> path, int seed);

/// The distance of each point to the loop, negative on selected triangles. Islands of up to 100 points take the sign of
/// what surrounds them.
std::vector<float> signed_loop_distances(xPolyData* mesh, std::span<const vec3f> loop, std::span<const int> path,
                                         std::span<const unsigned char> selected);

}  // namespace ml::cut
