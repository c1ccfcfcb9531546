#pragma once

#include <span>

#include "ai/head/TissueMap.h"

namespace ai {

/// Gives each voxel that is surely tooth to one of the `teeth` that are marked already, the deepest first: so they part
/// where the row is thin.
void GrowTeeth(const Grid& grid, std::span<const std::uint8_t> likely, std::span<std::uint8_t> teeth);

}  // namespace ai
