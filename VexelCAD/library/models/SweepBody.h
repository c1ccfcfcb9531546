#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// All that a closed body passes through on a straight way.
Result<xPolyDataPtr> SweepBody(xPolyData* body, const ml::vec3d& way, Job& job = Job::Silent());
