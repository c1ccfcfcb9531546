#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace dentures {

/// A base on a jaw that is at least that thick, in mm, wherever it covers the jaw. `gap`: between them. The side on the
/// jaw and what is thick enough stay as they are.
Result<xPolyDataPtr> Thicken(xPolyData* base, xPolyData* jaw, float gap, float least, Job& job = Job::Silent());

}  // namespace dentures
