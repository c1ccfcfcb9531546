#pragma once

#include "ai/head/TissueMap.h"

namespace ai {

/// The canal of the nerve in the lower jaw, from the back to the front: the way through the likely voxels of that side.
/// NoResult if they make none.
Result<Line> FindCanal(const TissueMap& map, Side side, Job& job);

}  // namespace ai
