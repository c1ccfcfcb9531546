#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"

namespace xMeshLibrary {

/// Rounds the edges that a cut or a boolean left: what lies within `radius` of the curves is meshed finely and
/// smoothed, while its border stays where it is. Near `protect`, a mesh that may be null, nothing changes. With `patch`
/// the rounded strip goes there and the mesh keeps the rest. After a failure or a cancel all is as it was.
Status RoundMeshAlongCurves(xPolyData* mesh, xPolyData* curves, float radius, xPolyData* protect, xPolyData* patch,
                            Job& job = Job::Silent());
Status RoundMeshAlongCurves(xPolyData* mesh, const std::vector<xPolyDataPtr>& curves, float radius, xPolyData* protect,
                            xPolyData* patch, Job& job = Job::Silent());

}  // namespace xMeshLibrary
