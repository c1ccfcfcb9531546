#pragma once

#include <vector>

#include "foundation/Result.h"

class xPolyData;

namespace xMeshLibrary {

/// What lies within `radius` of closed curves, or with `outside` the rest. Near the curves the mesh is refined first,
/// so that the cut is round. `complement`, which may be null, gets the other part. Points on `protection`, a mesh that
/// may be null, are never inside. Attributes stay behind. The outputs may be the mesh; after a failure they are as they
/// were.
Status ExtractMeshInsideTubes(xPolyData* mesh, const std::vector<xPolyData*>& curves, xPolyData* output, float radius,
                              bool outside, xPolyData* complement, xPolyData* protection);
Status ExtractMeshInsideTube(xPolyData* mesh, xPolyData* curve, xPolyData* output, float radius, bool outside,
                             xPolyData* complement, xPolyData* protection);

}  // namespace xMeshLibrary
