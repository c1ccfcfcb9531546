#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Result.h"

namespace dentures {

/// A wall that stands on a plate along the ridge of a jaw, and rises `up` to a flat top, which its place and its normal
/// tell. `half`: of its width on the plate, in mm; it gets a little thinner on the way. Closed, and begins within the
/// plate. Fails where the top isn't above the plate.
Result<xPolyDataPtr> MakeReferenceWall(xPolyData* plate, std::span<const ml::vec3d> ridge, const ml::vec3d& up,
                                       const ml::vec3d& top, const ml::vec3d& normal, double half);

}  // namespace dentures
