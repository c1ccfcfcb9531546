#pragma once

#include <array>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

namespace positioning {

/// Values in a box, x first.
struct Voxels {
    std::array<int, 3> size{};
    ml::vec3d origin, spacing;  ///< mm
    std::vector<float> values;  ///< Hounsfield

    long count() const { return long{size[0]} * size[1] * size[2]; }
    std::array<long, 3> steps() const { return {1, size[0], long{size[0]} * size[1]}; }
};

/// Marks what is at least as dense as the threshold, and the soft marrow within. Cortex may have gaps, and the volume
/// may end in the middle of a bone. Air is never bone.
std::vector<char> SolidBone(const Voxels& voxels, float threshold);

}  // namespace positioning
