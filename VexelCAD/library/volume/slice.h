#pragma once

#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// The voxels of the slice that lies across an axis, in the order of a picture; all of the volume for the axis -1.
/// Slices that the volume doesn't have are empty. Only the index along the axis counts.
struct slice {
    slice(const grid& g, const int* index, int across_axis) : axis(across_axis) {
        const std::array<long, 3> steps{1, g.size[0], 1L * g.size[0] * g.size[1]};
        if (axis < 0) {
            width = count = g.count();
            return;
        }
        if (index[axis] < 0 || index[axis] >= g.size[axis]) return;
        const int u = axis == 0 ? 1 : 0, v = axis == 2 ? 1 : 2;
        width = g.size[u];
        count = width * g.size[v];
        first = index[axis] * steps[axis];
        across = steps[u];
        down = steps[v];
    }
    long voxel(long n) const { return first + n % width * across + n / width * down; }

    long count = 0, width = 0, first = 0, across = 1, down = 0;
    int axis;
};

}  // namespace ml::voxel
