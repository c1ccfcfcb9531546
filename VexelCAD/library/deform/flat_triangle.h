#pragma once

#include <Eigen/Core>
#include <algorithm>
#include <span>

#include "VexelCAD/library/ml/triangle.h"

namespace ml::geom {

using corners_type = Eigen::Matrix<double, 3, 2>;

/// A triangle laid into the plane, and the cotangents of its corners; never negative, for the sake of a solution.
struct flat_triangle {
    corners_type corners;
    Eigen::Vector3d cotangents;
};

inline flat_triangle lay_flat(std::span<const vec3f> points, const triangle_ids& ids) {
    const vec3d a(points[ids[0]]), ab = vec3d(points[ids[1]]) - a, ac = vec3d(points[ids[2]]) - a;
    const double side = std::max(length(ab), 1e-12), x = dot(ab, ac) / side, y = length(cross(ab, ac)) / side;
    flat_triangle flat;
    flat.corners << 0, 0, side, 0, x, y;
    for (int k = 0; k < 3; ++k) {
        const Eigen::RowVector2d u = flat.corners.row((k + 1) % 3) - flat.corners.row(k),
                                 v = flat.corners.row((k + 2) % 3) - flat.corners.row(k);
        flat.cotangents[k] = std::clamp(u.dot(v) / std::max(side * y, 1e-12), 1e-6, 1e6);
    }
    return flat;
}

}  // namespace ml::geom
