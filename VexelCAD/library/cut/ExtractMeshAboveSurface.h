#pragma once

#include "foundation/Result.h"

class xPolyData;

namespace xMeshLibrary {

/// The part of a mesh that lies more than `offset` above a surface, seen along `direction`, or with `keepBelow` the
/// rest. What looks at the surface along the direction lies under it; a negative offset keeps a band under the surface
/// too. Attributes go along. The output may be the mesh; after a failure it is as it was.
Status ExtractMeshAboveSurface(xPolyData* mesh, xPolyData* surface, xPolyData* output, const float* direction,
                               bool keepBelow, float offset);

}  // namespace xMeshLibrary
