#pragma once

#include <array>
#include <optional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace bridges {

/// Two closed teeth of opposite jaws that cut into each other: both end on one smooth surface half way between theirs
/// then, `gap` apart, or overlapping when that is below 0. Edges are rounded. `up` leads from the lower to the upper
/// one. Nothing when they don't cross.
Result<std::optional<std::array<xPolyDataPtr, 2>>> CutOcclusion(xPolyData* lower, xPolyData* upper, const ml::vec3f& up,
                                                                float gap, float roundness, Job& job = Job::Silent());

}  // namespace bridges
