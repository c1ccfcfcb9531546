#pragma once

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

/// Surfaces from points with normals, as scanners, partial scans and cut meshes give them.
namespace xPoissonReconstruction {

struct TParams {
    int depth = 8;          ///< the finest cubes are the longest side through 2 to the power of this; 5 to 9
    float scale = 1.1f;     ///< the space looked at, as a multiple of the points' box
    float pointWeight = 4;  ///< how closely the surface keeps to the points; less smooths noise
};

/// Makes `output` a closed surface through the points of `input`, smooth where there are none. The normals of its
/// points say where outside is; without them those of its triangles do. Cubes are no finer than the points allow. Both
/// may be the same mesh; after a failure or a cancel the output is as it was.
Status PoissonReconstruction(xPolyData* input, xPolyData* output, const TParams& params = {}, Job& job = Job::Silent());

}  // namespace xPoissonReconstruction
