#pragma once

#include "VexelCAD/library/abutments/MakeAbutment.h"

namespace abutments {

/// Upright in the wall of the post, open at the top: a place to start from.
xPolyDataPtr MakeNotch(const Plan& plan);

}  // namespace abutments
