#pragma once

#include "VexelCAD/library/stackedguides/GuideLevels.h"

namespace stacked {

/// The pinned base ends in a flat face in the mouth, whose border would be sharp. As it was where that can't be done
/// soundly.
xPolyDataPtr RoundLowerEdge(xPolyData* base, const GuideLevels& levels, Job& job = Job::Silent());

}  // namespace stacked
