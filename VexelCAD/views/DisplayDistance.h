#pragma once

#include <algorithm>

#include "VexelCAD/library/ml/vec3.h"

/// From a pixel to a segment between two display positions, in pixels. `share`: how far along the segment is nearest,
/// from 0 to 1.
inline double DisplayDistance(const ml::vec3d& a, const ml::vec3d& b, int x, int y, double* share = nullptr) {
    const double dx = b.x - a.x, dy = b.y - a.y, size2 = dx * dx + dy * dy;
    const double t = size2 > 0 ? std::clamp(((x - a.x) * dx + (y - a.y) * dy) / size2, 0., 1.) : 0;
    if (share) *share = t;
    return std::hypot(a.x + t * dx - x, a.y + t * dy - y);
}
