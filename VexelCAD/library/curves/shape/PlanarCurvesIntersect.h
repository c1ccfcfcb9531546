#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

/// What two closed curves in one plane have in common. `normal` is the plane's, or null for the xy plane. `scale` is
/// the number of steps per unit in which places are told apart; 10,000 is usual.
namespace xMeshLibrary {

/// The common areas as closed curves; empty when there are none and for curves of fewer than three points.
std::vector<std::unique_ptr<vtkPoints, vtkDeleter<vtkPoints>>> PlanarCurvesIntersect(vtkPoints* first,
                                                                                     vtkPoints* second,
                                                                                     const float* normal, float scale);
/// False when one curve lies inside the other; true when they overlap in part or not at all.
bool PlanarCurvesIntersectArea(vtkPoints* first, vtkPoints* second, const float* normal, float scale);

}  // namespace xMeshLibrary
