#pragma once

#include <functional>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"

namespace crowns {

/// The direction from which on no other one beside it costs less. All have length 1.
ml::vec3d FindLeast(ml::vec3d start, const std::function<double(const ml::vec3d& direction)>& cost, Job& job);

}  // namespace crowns
