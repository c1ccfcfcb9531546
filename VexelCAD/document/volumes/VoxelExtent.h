#pragma once

#include <algorithm>
#include <array>

/// A box of voxels by their first and last index on each axis: x0, x1, y0, y1, z0, z1. Without voxels at first.
struct VoxelExtent : std::array<int, 6> {
    VoxelExtent() : std::array<int, 6>{1, 0, 1, 0, 1, 0} {}
    VoxelExtent(int x0, int x1, int y0, int y1, int z0, int z1) : std::array<int, 6>{x0, x1, y0, y1, z0, z1} {}

    bool IsEmpty() const { return (*this)[0] > (*this)[1] || (*this)[2] > (*this)[3] || (*this)[4] > (*this)[5]; }
    int Size(int axis) const { return (*this)[2 * axis + 1] - (*this)[2 * axis] + 1; }

    /// The box around both.
    VoxelExtent United(const VoxelExtent& other) const {
        if (IsEmpty() || other.IsEmpty()) return IsEmpty() ? other : *this;
        VoxelExtent both;
        for (int side = 0; side < 6; ++side)
            both[side] = side % 2 ? std::max((*this)[side], other[side]) : std::min((*this)[side], other[side]);
        return both;
    }
    /// Grown on all sides, as far as a volume of that size goes.
    VoxelExtent Grown(int margin, const int* dimensions) const {
        VoxelExtent grown = *this;
        for (int axis = 0; axis < 3; ++axis) {
            grown[2 * axis] = std::max((*this)[2 * axis] - margin, 0);
            grown[2 * axis + 1] = std::min((*this)[2 * axis + 1] + margin, dimensions[axis] - 1);
        }
        return grown;
    }
};
