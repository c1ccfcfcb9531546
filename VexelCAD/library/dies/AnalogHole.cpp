/*
 * Makes the body of a hole into which an analog can be lowered from above. Rays shot inward from
 * outside measure the analog's radius by direction, row by row from below, and a running maximum
 * keeps the hole from narrowing upward. The rows become levels, which MakeBody joins to a closed
 * body.
 */
#include "VexelCAD/library/dies/AnalogHole.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/dies/Outline.h"
#include "VexelCAD/library/mesh/polydata.h"

using ml::vec3d;

xPolyDataPtr MakeAnalogHole(xPolyData* analog, double gap, double access, double below) {
    constexpr int Columns = 90;
    constexpr double Step = 0.2, Outside = 50, Inside = 1e-3;
    if (!analog || !analog->HasPointsPolys()) return nullptr;
    double bounds[6];
    analog->GetBounds(bounds);
    const double low = bounds[4], high = bounds[5];
    const int rows = static_cast<int>((high - low) / Step) + 1;
    const auto tree = analog->polygon_tree();

    // Nothing above may be narrower than what has to pass there.
    std::vector<Level> levels;
    std::vector<double> widest(Columns);
    for (int row = 0; row <= rows; ++row) {
        // The clamp keeps the rays 0.001 away from both ends, so that they don't graze a flat end
        // face. The last row lies above the top and is drawn back to it.
        const double height = std::clamp(low + row * Step, low + Inside, high - Inside);
        for (int i = 0; i < Columns; ++i) {
            const double angle = 2 * M_PI * i / Columns;
            const vec3d side(std::cos(angle), std::sin(angle), 0);
            if (const auto hit = tree->first_hit({side * Outside + vec3d(0, 0, height), -side}); hit && hit.t < Outside)
                widest[i] = std::max(widest[i], Outside - hit.t);
        }
        std::vector<double> radii = widest;
        for (double& radius : radii) radius += gap;
        // It holds from the row below on, where an edge may lie.
        const double from = row == 0 ? low - gap - below : low + (row - 1) * Step;
        if (!levels.empty() && levels.back().radii == radii) continue;
        levels.push_back({std::move(radii), std::vector<double>(Columns, from)});
    }
    // The radii never shrink upward, so the lowest level holds the smallest.
    if (*std::ranges::min_element(levels.front().radii) <= 0) return nullptr;
    levels.push_back({levels.back().radii, std::vector<double>(Columns, high + access)});
    return MakeBody({{}, {0, 0, 1}}, levels);
}
