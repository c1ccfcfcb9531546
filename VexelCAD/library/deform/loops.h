#pragma once

#include <vtkSmartPointer.h>

class vtkPoints;
class xPolyData;

/// Closed curves that meshes are fitted to.
namespace xMeshLibrary {

/// The points of the mesh's longest border, in order; null without a border.
vtkSmartPointer<vtkPoints> LongestBorder(xPolyData* mesh);

/// Makes two closed curves correspond point by point: both run the same way about the axis and start where they come
/// nearest, and `follower` gets as many points as `leader`.
void MatchLoops(vtkPoints* leader, vtkPoints* follower, const float* axis);

}  // namespace xMeshLibrary
