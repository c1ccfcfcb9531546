/*
 * Converts between a voxel's three indices, its place in a dense array and its position in space,
 * without checking any of them against the size.
 */
#pragma once

#include <vtkImageData.h>

#include <array>

#include "VexelCAD/library/ml/vec3.h"

namespace ml::voxel {

/// Where the voxels of a volume are: x runs fastest, then y, then z.
struct grid {
    explicit grid(vtkImageData* image)
        : size{image->GetDimensions()[0], image->GetDimensions()[1], image->GetDimensions()[2]},
          origin(image->GetOrigin()),
          spacing(image->GetSpacing()) {}

    grid(const std::array<int, 3>& voxels, const vec3d& first, const vec3d& step)
        : size(voxels), origin(first), spacing(step) {}

    std::array<int, 3> size;
    vec3d origin, spacing;

    long count() const { return 1L * size[0] * size[1] * size[2]; }
    // For a size of 4 x 3 x 2, voxel (1, 2, 1) has index 1 + 4 * (2 + 3 * 1) = 21. 1L keeps large
    // volumes from overflowing int.
    long index(int x, int y, int z) const { return x + size[0] * (y + 1L * size[1] * z); }
    vec3f at(int x, int y, int z) const {
        return vec3f(vec3d(origin.x + x * spacing.x, origin.y + y * spacing.y, origin.z + z * spacing.z));
    }
    vec3f at(long index) const {
        // Undoes index(): with size 4 x 3 x 2, 21 gives x = 21 % 4 = 1, y = 5 % 3 = 2 and z = 5 /
        // 3 = 1.
        return at(static_cast<int>(index % size[0]), static_cast<int>(index / size[0] % size[1]),
                  static_cast<int>(index / size[0] / size[1]));
    }
};

}  // namespace ml::voxel
