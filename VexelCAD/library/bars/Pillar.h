#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"

/// The tube around a screw's channel. Lengths in mm.
struct TPillarTubeParams {
    float PillarOffset = 0.25f, PillarHeight = 4.9f;
    float PillarInnerRadii = 1.75f, PillarOuterRadii = 2.95f;
    float PillarTopRoundness = 0;
    bool operator==(const TPillarTubeParams&) const = default;

    /// For a margin that wide.
    static TPillarTubeParams On(float radius, float wall = 0.5f);
    /// The bore leaves at least a tenth of a millimetre around it.
    TPillarTubeParams Sound() const;
};

namespace bars {

/// A closed body that stands on the frame's origin.
xPolyDataPtr MakePillar(const TPillarTubeParams& params, const ml::frame& place);
/// What its bore takes away, from `below` its foot to `above` its top.
xPolyDataPtr MakeBore(const TPillarTubeParams& params, const ml::frame& place, float below, float above);

}  // namespace bars
