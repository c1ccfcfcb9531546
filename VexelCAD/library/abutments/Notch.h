#pragma once

#include "VexelCAD/library/abutments/MakeAbutment.h"

namespace abutments {

/// At a place of the post's surface, half in it and above the margin. `normal` leads out of the surface there. It
/// stands along the way in which the crown comes off, or else along the surface.
xPolyDataPtr PlaceNotch(const Plan& plan, const TAbutmentNotchParams& params, const ml::vec3f& place,
                        const ml::vec3f& normal, bool isAligned = true);
/// The same in the middle of the wall, on the side that looks towards `side`.
xPolyDataPtr MakeNotch(const Plan& plan, const TAbutmentNotchParams& params, const ml::vec3f& side);

/// The same place with other sizes. `notch` was made here, and may have been moved since.
xPolyDataPtr ReshapeNotch(xPolyData* notch, const TAbutmentNotchParams& params);
/// Along its walls, upwards.
ml::vec3f AxisOfNotch(xPolyData& notch);

}  // namespace abutments
