#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"

/// A pocket that a bar gets where a locator or a screw stands on it. Lengths in mm, angles in degrees.
struct TSlotParams {
    float Angle = 60;  ///< between its wall and its floor's plane
    float Height = 5;
    float BaseDiameter = 4.5f;  ///< in projects this is the radius of a round one's floor
    float BaseRoundness = 0.5f;
    float Width = 8.5f, Depth = 4.5f;  ///< of one with corners, at its floor
    bool Cylinder = true;
    bool operator==(const TSlotParams&) const = default;
};

namespace bars {

/// The closed body that is taken out of the bar. Its floor is at the frame's origin, and it widens upwards.
xPolyDataPtr MakeSlot(const TSlotParams& params, const ml::frame& place);

}  // namespace bars
