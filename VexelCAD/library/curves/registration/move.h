#pragma once

#include <array>

#include "VexelCAD/library/ml/vec3.h"

/// Points and normals through a 4x4 matrix, row by row.
namespace ml::registration {

inline vec3f MovePoint(const std::array<double, 16>& m, const vec3f& p) {
    return vec3f(vec3d(m[0] * p.x + m[1] * p.y + m[2] * p.z + m[3], m[4] * p.x + m[5] * p.y + m[6] * p.z + m[7],
                       m[8] * p.x + m[9] * p.y + m[10] * p.z + m[11]));
}

/// Normals turn with the inverse transpose, which the cofactors are but for a factor.
inline vec3f MoveNormal(const std::array<double, 16>& m, const vec3f& n) {
    const vec3d x(m[0], m[1], m[2]), y(m[4], m[5], m[6]), z(m[8], m[9], m[10]);
    const vec3d yz = cross(y, z), zx = cross(z, x), xy = cross(x, y), v(n);
    const double side = dot(x, yz) < 0 ? -1 : 1;
    return vec3f(normalized(vec3d(dot(yz, v), dot(zx, v), dot(xy, v)) * side));
}

}  // namespace ml::registration
