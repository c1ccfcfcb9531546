#pragma once

#include "VexelCAD/library/abutments/MakeAbutment.h"

namespace abutments {

/// Upright in the wall of the post, half in it, on the side that looks towards `side`: a place to start from.
xPolyDataPtr MakeNotch(const Plan& plan, const TAbutmentNotchParams& params, const ml::vec3f& side);

/// The same place with other sizes. `notch` was made here, and may have been moved since.
xPolyDataPtr ReshapeNotch(xPolyData* notch, const TAbutmentNotchParams& params);

}  // namespace abutments
