#pragma once

#include <span>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/vec3.h"

namespace ml {

/// For each point the lowest one with the same coordinates. +0 and -0 are the same; a point with an undefined
/// coordinate is alone.
buffer<int> equal_points(std::span<const vec3f> points);

}  // namespace ml
