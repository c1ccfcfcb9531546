#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"
#include "foundation/Result.h"

/// What a screw's head sits in, from its top down: the head, the collar around the shaft and the base on the bar.
/// Lengths in mm, angles in degrees.
struct TParametricScrewSeatParams {
    float HeadDiameter = 3.1f, HeadHeight = 2.5f;
    float CollarDiameter = 2.7f, CollarHeight = 5;
    float SeatAngle = 45;  ///< of the cone between them
    float ChamferHeigth = 0.25f, ChamferAngle = 45;
    float BaseDiameter = 3.5f, BaseHeight = 0.4f;
    float BaseAngle = 45, BaseAngledHeight = 0.4f;
    bool operator==(const TParametricScrewSeatParams&) const = default;
};

namespace bars {

/// For a screw of that size, upright.
TParametricScrewSeatParams SeatFor(const ml::vec3d& size);
/// The sleeve around the screw as a closed body, with its base at the frame's origin. Fails when the base is narrower
/// than the bore in it.
Result<xPolyDataPtr> MakeScrewSeat(const TParametricScrewSeatParams& params, const ml::frame& place);
/// The bore of that seat, and on from it.
xPolyDataPtr MakeSeatWay(const TParametricScrewSeatParams& params, const ml::frame& place);
/// By which a screw comes down to where it is: a little wider than itself, and nowhere narrower than below.
xPolyDataPtr MakeScrewWay(xPolyData& screw, const ml::frame& place);

}  // namespace bars
