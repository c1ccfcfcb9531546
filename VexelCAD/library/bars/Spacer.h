#pragma once

#include "VexelCAD/library/abutments/Rings.h"
#include "VexelCAD/library/ml/frame.h"

/// The room that a denture leaves around what stands on a bar: a cap on a flange. Lengths in mm.
struct TSpacerParams {
    float BottomOffset = 0.3f;                             ///< height of the flange
    float BottomExtRadii = 2.75f, BottomIntRadii = 2.75f;  ///< of the flange, and of the wall on it
    float BottomExtRoundness = 0, BottomIntRoundness = 0;
    float BottomExtension = 0;  ///< below the margin
    float Height = 6.5f;        ///< above the flange
    float TopRadii = 2.25f, TopRoundness = 0.5f;
    bool operator==(const TSpacerParams&) const = default;
};

namespace bars {

/// For a round margin, with that much room around it.
TSpacerParams SpacerFor(float marginRadius, float room);
/// A closed body; the margin lies around the frame's origin. Roundings are as large as there is room for them.
xPolyDataPtr MakeSpacer(const TSpacerParams& params, const ml::frame& place);

/// Its outside as a crown is made for it: open below, where its rim is. It never widens upwards.
xPolyDataPtr MakeCap(const TSpacerParams& params, const ml::frame& place);
abutments::Ring RimOf(xPolyData& cap);

/// Points on a circle around the upright axis.
abutments::Ring MakeCircle(double radius, double height, const ml::frame& place);

}  // namespace bars
