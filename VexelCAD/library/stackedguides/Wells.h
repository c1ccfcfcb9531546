#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"

namespace stacked {

/// A round-ended hole that may stand in for the way of a screw. It begins `radius` under the place.
xPolyDataPtr MakeWell(const ml::frame& place, double radius, double height = 20);

}  // namespace stacked
