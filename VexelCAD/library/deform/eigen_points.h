/*
 * Converts points to Eigen vectors and back; to_point takes the first three entries.
 */
#pragma once

#include <Eigen/Core>

#include "VexelCAD/library/ml/vec3.h"

namespace ml {

inline Eigen::Vector3d to_vector(const vec3d& p) {
    return {p.x, p.y, p.z};
}
template <class Vector>
vec3d to_point(const Vector& v) {
    return {v[0], v[1], v[2]};
}

}  // namespace ml
