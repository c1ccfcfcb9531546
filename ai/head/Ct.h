#pragma once

#include <array>
#include <cstddef>

#include "VexelCAD/library/ml/vec3.h"

namespace ai {

/// A CT as it lies in memory, x fastest: x runs to the patient's left, y to the back, z up. All places in this module
/// are millimetres from the middle of its first voxel.
struct Ct {
    const short* voxels = nullptr;
    std::array<int, 3> size{};
    std::array<double, 3> spacing{};

    double Extent(int axis) const { return (size[axis] - 1) * spacing[axis]; }
};

struct Box {
    ml::vec3d lo, hi;

    static Box Everywhere() { return {{-1e9, -1e9, -1e9}, {1e9, 1e9, 1e9}}; }
    static Box Whole(const Ct& ct) { return {{}, {ct.Extent(0), ct.Extent(1), ct.Extent(2)}}; }
    bool Contains(const ml::vec3d& p) const {
        return p.x >= lo.x && p.y >= lo.y && p.z >= lo.z && p.x <= hi.x && p.y <= hi.y && p.z <= hi.z;
    }
};

}  // namespace ai
