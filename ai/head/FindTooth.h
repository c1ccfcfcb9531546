#pragma once

#include <span>

#include "ai/head/TissueMap.h"

namespace ai {

/// Adds one tooth to those that are marked in `teeth` already: the one around `place`, near its middle. What nobody has
/// marked beside it counts as its neighbour as soon as it is further than such a tooth is wide. NoResult if there is
/// none.
Status FindTooth(const Grid& grid, std::span<const std::uint8_t> likely, int number, const ml::vec3d& place,
                 std::span<std::uint8_t> teeth);

}  // namespace ai
