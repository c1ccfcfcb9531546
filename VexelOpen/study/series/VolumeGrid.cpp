/*
 * Finds out whether a stack can be laid into the patient's axes just by swapping and reversing its
 * own. The first loop assigns an axis of the patient to each step, or gives up; the second needs
 * all sizes known to work out strides and the starting voxel.
 */
#include "VexelOpen/study/series/VolumeGrid.h"

#include <algorithm>

std::optional<VolumeGrid> VolumeGrid::Of(const std::array<int, 3>& counts, const Vec& origin,
                                         const std::array<Vec, 3>& steps) {
    VolumeGrid grid;
    std::array<std::size_t, 3> axes{};
    std::array<bool, 3> taken{};
    const double smallest = std::min({Length(steps[0]), Length(steps[1]), Length(steps[2])});
    for (std::size_t i = 0; i < 3; ++i) {
        const Vec& step = steps[i];
        std::size_t axis = 0;
        for (std::size_t a = 1; a < 3; ++a)
            if (std::abs(step[a]) > std::abs(step[axis])) axis = a;
        Vec aside = step;
        aside[axis] = 0;
        // Half a voxel at the far end is less than the eye or a drill can tell.
        if (taken[axis] || Length(aside) * (counts[i] - 1) > 0.5 * smallest) return std::nullopt;
        taken[axis] = true;
        axes[i] = axis;
        grid.dims[axis] = counts[i];
        grid.spacing[axis] = std::abs(step[axis]);
    }
    const std::array<std::ptrdiff_t, 3> sizes = {1, grid.dims[0], std::ptrdiff_t{grid.dims[0]} * grid.dims[1]};
    grid.origin = origin;
    // An axis that runs backwards starts at its far end: 10 slices at -2 mm from 50 put the origin
    // at 32, `first` 9 slices in and the stride at minus one slice.
    for (std::size_t i = 0; i < 3; ++i) {
        const bool backwards = steps[i][axes[i]] < 0;
        grid.strides[i] = backwards ? -sizes[axes[i]] : sizes[axes[i]];
        if (!backwards) continue;
        grid.first += sizes[axes[i]] * (counts[i] - 1);
        grid.origin[axes[i]] -= grid.spacing[axes[i]] * (counts[i] - 1);
    }
    return grid;
}
