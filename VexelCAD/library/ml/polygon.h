#pragma once

#include <array>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

namespace ml::geom {

/// Cuts a simple polygon, flat or nearly so, into corners.size() - 2 triangles of its corners' positions and appends
/// them. A polygon that crosses itself gives overlapping triangles, but always that many.
void triangulate_polygon(std::span<const vec3f> corners, std::vector<std::array<int, 3>>& out);

}  // namespace ml::geom
