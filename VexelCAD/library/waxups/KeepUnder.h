#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace waxups {

/// What of a closed body lies at least `distance` below the wax, which covers it as seen from `up`. Pieces stay unless
/// they are crumbs. Fails when nothing is left.
Result<xPolyDataPtr> KeepUnder(xPolyData* body, xPolyData* wax, const ml::vec3f& up, float distance,
                               Job& job = Job::Silent());

}  // namespace waxups
