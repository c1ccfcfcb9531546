/*
 * Builds two crossing sets of parallel boxes, each spaced over the body's extent along its own
 * axes.
 */
#include "VexelCAD/library/models/BottomGrid.h"

#include <vtkPoints.h>

#include <cmath>
#include <numbers>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/models/OrientedBox.h"

using ml::vec3d;

std::array<xPolyDataPtr, 2> BottomGridPattern(xPolyData* body, const vec3d& up, double floor, const BottomGrid& grid) {
    constexpr double Below = 20;
    // The helper axis is never near parallel to `up`, so the cross product can't vanish.
    const vec3d x = normalized(cross(up, std::abs(up.x) < 0.5 ? vec3d(1, 0, 0) : vec3d(0, 1, 0))), y = cross(up, x);
    const double angle = grid.Rotation * std::numbers::pi / 180;
    const vec3d along = x * std::cos(angle) + y * std::sin(angle);
    const auto bars = [&](const vec3d& a, const vec3d& b) {
        const std::array<vec3d, 3> axes{a, b, up};
        const ml::box3f bounds = BoundsAlong(body, axes);
        std::vector<Box> boxes;
        // By default a bar of 0.45 starts every 4.45, which leaves openings of 4.
        for (double at = bounds.min.y; at < bounds.max.y; at += grid.SquareSize + grid.Thickness)
            boxes.push_back({{bounds.min.x - 1., at, floor - Below},
                             {bounds.max.x + 1., at + grid.Thickness, floor + grid.Height}});
        return MakeBoxes(boxes, axes);
    };
    // The minus keeps the second set of axes right-handed like the first.
    return {bars(along, cross(up, along)), bars(cross(up, along), -along)};
}
