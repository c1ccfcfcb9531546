#pragma once

#include "VexelCAD/library/ml/vec3.h"

namespace ml {

/// Places as they are seen from an origin, along three unit vectors across each other.
struct frame {
    vec3d origin, x, y, z;

    /// With z along a unit vector, and the others anyhow across it.
    static frame upright(const vec3d& origin, const vec3d& z) {
        const vec3d y = normalized(cross(z, std::abs(z.x) < 0.7 ? vec3d(1, 0, 0) : vec3d(0, 1, 0)));
        return {origin, cross(y, z), y, z};
    }
    vec3d In(const vec3f& p) const {
        const vec3d way = vec3d(p) - origin;
        return {dot(way, x), dot(way, y), dot(way, z)};
    }
    vec3f Out(const vec3d& p) const { return vec3f(origin + x * p.x + y * p.y + z * p.z); }
};

}  // namespace ml
