#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Result.h"

namespace dentures {

/// What the denture lies on, as a surface of the jaw: the side of a border on it that faces the gum. `sides`: for each
/// point the distance to the border, below 0 on one side. `up`: out of the gum.
Result<xPolyDataPtr> TakeJawFromDenture(xPolyData* denture, std::span<const float> sides, const ml::vec3d& up);

}  // namespace dentures
