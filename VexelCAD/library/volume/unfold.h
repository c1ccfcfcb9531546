#pragma once

#include "foundation/Job.h"

class xPolyData;

namespace ml::voxel {

/// At sharp creases and thin places a few triangles of an offset surface can lie back to back on their neighbours.
/// Turns or merges edges there until none do, as far as that is possible; no point moves. The surface stays as it was
/// where it would pass through itself, and after a cancel.
void unfold(xPolyData* surface, Job& job);

}  // namespace ml::voxel
