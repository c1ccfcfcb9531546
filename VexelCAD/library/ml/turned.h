#pragma once

#include "VexelCAD/library/ml/vec3.h"

namespace ml {

/// The vector after a turn about a unit axis, right-handed. The angle is in radians.
template <class T>
vec3<T> turned(const vec3<T>& v, const vec3<T>& axis, double angle) {
    const T c = static_cast<T>(std::cos(angle)), s = static_cast<T>(std::sin(angle));
    return v * c + cross(axis, v) * s + axis * (dot(axis, v) * (1 - c));
}

}  // namespace ml
