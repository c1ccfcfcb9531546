#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

namespace ml::geom {

/// Cuts a simple polygon, flat or nearly so, into corners.size() - 2 triangles of its corners' positions and appends
/// them. A polygon that crosses itself gives overlapping triangles, but always that many.
void triangulate_polygon(std::span<const vec3f> corners, std::vector<std::array<int, 3>>& out);

/// How far a place is from the nearest side of a closed polygon; below 0 outside of it. Only x and y count.
double room_inside(const auto& polygon, const auto& place) {
    bool inside = false;
    double nearest2 = std::numeric_limits<double>::max();
    for (std::size_t i = 0, last = polygon.size() - 1; i < polygon.size(); last = i++) {
        const double ax = double{polygon[i][0]} - place[0], ay = double{polygon[i][1]} - place[1],
                     bx = double{polygon[last][0]} - place[0], by = double{polygon[last][1]} - place[1];
        const double dx = bx - ax, dy = by - ay, side2 = dx * dx + dy * dy;
        if ((ay > 0) != (by > 0) && ax - dx * ay / dy > 0) inside = !inside;
        const double t = side2 > 0 ? std::clamp(-(ax * dx + ay * dy) / side2, 0., 1.) : 0;
        nearest2 = std::min(nearest2, (ax + t * dx) * (ax + t * dx) + (ay + t * dy) * (ay + t * dy));
    }
    return inside ? std::sqrt(nearest2) : -std::sqrt(nearest2);
}

}  // namespace ml::geom
