#pragma once

#include "VexelCAD/library/dentures/DentureBase.h"

namespace dentures {

/// Where a jaw's scan ends its gum goes on, nobody knows how. There it is taken to stay as high as the scan's edge, so
/// that teeth and gum that hang over the edge don't reach down beside it. `jaw`: closed, as it is blocked out along
/// `up`, which leads out of the gum; `scan`: the open one that it was made of. Null where no tooth comes so low, and
/// without a scan.
Result<xPolyDataPtr> ContinueJaw(xPolyData* jaw, xPolyData* scan, const ml::vec3d& up, std::span<const Tooth> teeth,
                                 Job& job = Job::Silent());

}  // namespace dentures
