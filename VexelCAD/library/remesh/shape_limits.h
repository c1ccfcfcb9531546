#pragma once

#include <limits>

#include "VexelCAD/library/remesh/edit_mesh.h"

namespace ml::csg {

/// What an edit may leave of the triangles that it changes.
struct shape_limits {
    double normal = 0.3;    ///< the least cosine between a triangle's direction before and after; below 0: any
    double angle = 0.9999;  ///< about the largest cosine of an angle, unless it was worse before
    double longest = std::numeric_limits<double>::infinity();  ///< for edges
    double aspect = std::numeric_limits<double>::infinity();   ///< longest edge to the height on it
    /// How far the place that was left may lie from the planes of the triangles that were drawn along.
    double depth = std::numeric_limits<double>::infinity();
};

/// The normal, as long as twice the area.
inline vec3d area_vector(const vec3f& a, const vec3f& b, const vec3f& c) {
    return cross(vec3d(b) - vec3d(a), vec3d(c) - vec3d(a));
}

/// Whether the triangles around `point`, other than those at `other`, stay within the limits when it moves to `place`.
bool keeps_shape(const edit_mesh& mesh, int point, int other, const vec3f& place, const shape_limits& limits);

}  // namespace ml::csg
