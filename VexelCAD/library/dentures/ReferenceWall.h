#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Result.h"

namespace dentures {

/// A wall that stands on a plate along the ridge of a jaw, and rises `up` to a flat top.
struct WallPlan {
    xPolyData* plate;
    std::span<const ml::vec3d> ridge;
    ml::vec3d up;
    ml::vec3d top, normal;  ///< the plane in which it ends
    double half;            ///< of its width on the plate, in mm; it gets a little thinner on the way
};
/// Closed lines around it with as many points each: where it stands, just above that, and the edge of its top. The
/// user shapes it by the latter two; the first one tells where their points belong.
using WallCurves = std::vector<std::vector<ml::vec3f>>;

/// As the plan has them. Fails where the top isn't above the plate.
Result<WallCurves> StartWallCurves(const WallPlan& plan);
/// What was dragged up or down of the lower line returns to its height, so that the wall stays on its plate.
void KeepOnPlate(WallCurves& curves, const ml::vec3d& up);
/// Closed, and begins within the plate. It never gets wider upwards. Empty curves: none was moved.
Result<xPolyDataPtr> MakeReferenceWall(const WallPlan& plan, const WallCurves& curves = {});

}  // namespace dentures
