#pragma once

#include <array>

#include "VexelCAD/library/ml/vec3.h"

namespace ml::geom {

/// The squared distance between two triangles; 0 when they touch or cross.
double triangle_distance2(const std::array<vec3d, 3>& p, const std::array<vec3d, 3>& q);

}  // namespace ml::geom
