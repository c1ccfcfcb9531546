#pragma once

#include "VexelCAD/library/stackedguides/GuideLevels.h"

namespace stacked {

/// A groove around a printed bone shows where it is taken away. It is shallower where the bone is thin, and a bone that
/// it would cut in two stays as it is.
Result<xPolyDataPtr> MarkLevel(xPolyData* bone, const ml::frame& level, Job& job = Job::Silent());

}  // namespace stacked
