#pragma once

#include <span>

#include "VexelCAD/library/teeth/TeethRow.h"

namespace teeth {

/// Lays the teeth of one jaw side by side along a curve, outwards from its place nearest to `middle`, where the two
/// incisors meet. Each stands with its width between two points of the curve, and touches its neighbour; missing teeth
/// leave their room. The curve runs at the height of the crowns' middles and is open, in either direction; teeth that
/// find no room any more stand on its straight continuation. `up` leads out of the gum.
void LayAlongArch(std::span<RowTooth> teeth, std::span<const ml::vec3d> curve, const ml::vec3d& up,
                  const ml::vec3d& middle);

}  // namespace teeth
