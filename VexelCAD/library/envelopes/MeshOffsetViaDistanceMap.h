#pragma once

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

namespace xMeshLibrary {

/// Makes `output` the surface at a distance from the mesh: outside it for a positive one, inside for a negative one.
/// Unlike a move along normals this may join or part pieces. `samples` is the number of voxels along the longest side.
/// An input without triangles gives an empty output, and is no failure. Both may be the same mesh; after a failure, or
/// a cancel behind the progress window, the output is as it was.
Status MeshOffsetViaDistanceMap(xPolyData* mesh, float offset, xPolyData* output, bool showProgress, int samples,
                                Job& job = Job::Silent());

}  // namespace xMeshLibrary
