#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace BarWorkflow {

/// The bar with so much around it, in mm: what goes over it has to hold that at least, or it breaks there.
Result<xPolyDataPtr> CoverBar(xPolyData* bar, float distance, Job& job);

}  // namespace BarWorkflow
