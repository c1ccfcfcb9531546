#pragma once

#include <utility>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Result.h"

namespace xMeshLibrary {

/// Cuts each closed mesh into its parts inside and outside an envelope of the reference: all that is nearer to it than
/// `offset`, and what lies in the shadow of that, seen along `direction`. `voxel` is the envelope's resolution, if half
/// the offset isn't finer. Nothing comes back, and that is no failure, without a reference, a direction or an offset
/// above 0.
Result<std::vector<std::pair<xPolyDataPtr, xPolyDataPtr>>> SplitClosedMeshesByReference(
    const std::vector<xPolyData*>& meshes, xPolyData* reference, const float* direction, float offset,
    float voxel = 0.08f);

}  // namespace xMeshLibrary
