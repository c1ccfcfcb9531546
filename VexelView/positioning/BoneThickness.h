#pragma once

#include "VexelView/positioning/ImplantParameters.h"

namespace positioning {

/// How much bone stands on both sides of an implant, towards cheek and tongue, as costs.
struct BoneThickness {
    std::array<double, 2> pPercentile20thPair{5, 5}, pMedianPair{5, 5};
    double meanAsymmetry = 10;
};

/// For an implant that lies in the bone; `toothNumber` in its quadrant.
BoneThickness MeasureThickness(const xImplantPositioningCollider& bone, const ImplantPose& pose, double width,
                               double height, int toothNumber);

}  // namespace positioning
