#pragma once

#include "VexelCAD/library/volume/TViewMode.h"
#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// The voxels of one slice in the order of a picture, or all of a volume. Other views, and slices that the volume
/// doesn't have, are empty. Only the index across the slice counts.
struct slice {
    slice(const grid& g, const int* index, TViewMode mode) {
        const std::array<long, 3> steps{1, g.size[0], 1L * g.size[0] * g.size[1]};
        if (mode == TViewMode::WholeVolume) {
            width = count = g.count();
            return;
        }
        axis = static_cast<int>(mode) - 1;
        if (axis < 0 || axis > 2 || index[axis] < 0 || index[axis] >= g.size[axis]) return;
        const int u = axis == 0 ? 1 : 0, v = axis == 2 ? 1 : 2;
        width = g.size[u];
        count = width * g.size[v];
        first = index[axis] * steps[axis];
        across = steps[u];
        down = steps[v];
    }
    long voxel(long n) const { return first + n % width * across + n / width * down; }

    long count = 0, width = 0, first = 0, across = 1, down = 0;
    int axis = -1;
};

}  // namespace ml::voxel
