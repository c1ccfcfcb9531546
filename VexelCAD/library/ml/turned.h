#pragma once

#include "VexelCAD/library/ml/vec3.h"

namespace ml {

/// The vector after a turn about a unit axis, right-handed. The angle is in radians.
inline vec3d turned(const vec3d& v, const vec3d& axis, double angle) {
    return v * std::cos(angle) + cross(axis, v) * std::sin(angle) + axis * (dot(axis, v) * (1 - std::cos(angle)));
}

}  // namespace ml
