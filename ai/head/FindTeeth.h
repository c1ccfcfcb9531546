#pragma once

#include <map>
#include <span>

#include "ai/head/TissueMap.h"

namespace ai {

/// By what teeth are told apart: roots lean, but metal hides the gaps between crowns.
enum class ToothGaps { All, Roots };

/// Tells the teeth of a jaw apart, and numbers them by their widths and places along the arch. Returns each voxel's
/// tooth, from 11 to 48, or 0. `likely` is how likely a voxel is tooth. NoResult if there is none that hangs together
/// with an arch.
Result<std::vector<std::uint8_t>> FindTeeth(const Grid& grid, std::span<const std::uint8_t> likely, Jaw jaw, Job& job,
                                            ToothGaps gaps = ToothGaps::All);

/// One tooth in voxels of its own.
struct ToothPart {
    Grid grid;
    std::vector<std::uint8_t> likely;
};
std::map<int, ToothPart> PartsOf(const Grid& grid, std::span<const std::uint8_t> likely,
                                 std::span<const std::uint8_t> teeth);

}  // namespace ai
