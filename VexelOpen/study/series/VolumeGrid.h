#pragma once

#include <array>
#include <cstddef>
#include <optional>

#include "VexelOpen/study/series/Vec.h"

/// How a stack lies in a volume along the patient's axes, when it only has to be turned by right angles.
struct VolumeGrid {
    std::array<int, 3> dims{};
    Vec spacing{};
    Vec origin{};
    /// From one voxel of the stack to the next, in voxels of the volume.
    std::array<std::ptrdiff_t, 3> strides{};
    std::ptrdiff_t first = 0;

    /// Nothing when the stack lies at an angle.
    static std::optional<VolumeGrid> Of(const std::array<int, 3>& counts, const Vec& origin,
                                        const std::array<Vec, 3>& steps);
};
