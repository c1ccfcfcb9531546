#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace crowns {

/// The outside of a crown, grown wherever its sides leave less than `thickness` around the way to a screw, whose closed
/// parts may overlap. Where that comes out, and at the margin, the surface stays. `direction` leads out of the tooth.
/// Null when the walls are thick enough.
Result<xPolyDataPtr> CoverTube(xPolyData* outside, const std::vector<xPolyDataPtr>& way, const ml::vec3f& direction,
                               float thickness, Job& job = Job::Silent());

}  // namespace crowns
