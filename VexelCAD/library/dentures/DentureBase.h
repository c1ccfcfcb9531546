#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/dentures/TDentureParams.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace dentures {

using Curve = std::vector<ml::vec3f>;

/// A plate on the jaw within closed curves that lie there, one for each piece. `jaw`: closed and without the undercuts
/// that the plate is not to go into.
Result<xPolyDataPtr> MakeBase(xPolyData* jaw, std::span<const Curve> outlines, const TDentureParams& shape,
                              Job& job = Job::Silent());

/// A tooth that stands over the base.
struct Tooth {
    int number = 0;
    xPolyData* body = nullptr;  ///< closed
    Curve neck;                 ///< where the gum is to end on it
    ml::vec3d up;               ///< the way out of its pocket
};

/// Grows gum on the base: it rises to the necks of the teeth, fills what is between and beneath them, and runs out
/// smoothly into the plate. The side on the jaw stays as it is.
Result<xPolyDataPtr> AddGum(xPolyData* base, xPolyData* jaw, std::span<const Tooth> teeth, const TDentureParams& shape,
                            Job& job = Job::Silent());

}  // namespace dentures
