#pragma once

#include <functional>
#include <span>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/triangle.h"

namespace ml::csg {

/// Halves all edges that the test names and divides their triangles; any triangles will do. Middles that fall on one
/// place are one point; they come after the old points, in the order of their coordinates. Whole triangles come first.
/// `even`: where that leaves a quadrilateral, it is cut along its shorter diagonal.
/// Returns how many points are new.
long halve_edges(buffer<vec3f>& points, buffer<triangle_ids>& triangles,
                 const std::function<bool(long long, long long)>& isHalved, bool even);

}  // namespace ml::csg
