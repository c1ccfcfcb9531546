#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace teeth {

/// What of a crown would cut into the teeth beside it gives way, along the row. `inside`: where it sits on its own
/// tooth, which counts as little as the gum does. `crowns` are new ones beside it. Where the crown touched them as it
/// was `placed`, before it was drawn to its margin, it does so again.
void ClearNeighbours(xPolyData& crown, xPolyData& inside, const ml::vec3d& up, xPolyData& jaw,
                     std::span<xPolyData* const> crowns, xPolyData& placed);
/// Makes a pontic so wide that it touches the crowns beside it.
void StretchToNeighbours(xPolyData& pontic, const ml::vec3d& up, std::span<xPolyData* const> crowns);

}  // namespace teeth
