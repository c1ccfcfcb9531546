#pragma once

#include <cmath>

#include "VexelCAD/library/ml/vec3.h"

namespace ml {

/// Where a place on the display lies on a ball of radius 1 that the mouse turns; z leads away from the viewer. The ball
/// flattens out towards its rim and goes on beyond it, so that it can be turned from there too.
inline vec3d on_ball(double x, double y) {
    const double away = std::hypot(x, y);
    if (away * away <= 0.5) return {x, y, -std::sqrt(1 - away * away)};
    const double z = -0.5 / away, level = std::sqrt(1 - z * z) / away;
    return {x * level, y * level, z};
}

}  // namespace ml
