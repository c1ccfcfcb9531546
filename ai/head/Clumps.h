#pragma once

#include <cstdint>
#include <vector>

#include "ai/head/Resample.h"

namespace ai {

/// Voxels that hang together by their faces.
struct Clump {
    std::vector<std::uint32_t> voxels;
    Box bounds;  ///< middles of the outermost voxels
};

/// The clumps of those voxels for which `inside` isn't 0, the largest first. `inside` is cleared.
std::vector<Clump> TakeClumps(const Grid& grid, std::vector<std::uint8_t>& inside);

}  // namespace ai
