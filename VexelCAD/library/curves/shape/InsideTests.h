#pragma once

#include <vector>

class vtkPoints;
class xPolyData;

/// How much of one thing lies inside another. A closed curve is looked at along a direction, or along z without one.
namespace xMeshLibrary {

bool IsAtLeastOnePointInsideClosedCurve(vtkPoints* points, vtkPoints* curve, const float* direction = nullptr);
/// The part of the points inside, from 0 to 1.
float PercentageOfPointsInsideClosedCurve(vtkPoints* points, vtkPoints* curve, const float* direction);
bool AreAllPointsInsideClosedCurve(vtkPoints* points, vtkPoints* curve, const float* direction, float minimumPart);

/// How many points of the mesh are inside a closed one, within 0.01 of its surface, and outside.
std::vector<int> AreMeshPointsInsideAnotherMesh(xPolyData* mesh, xPolyData* other, bool = false);

/// Whether all points are within 0.1 of the plane through the first three.
bool ArePointsFlat(vtkPoints* points);

}  // namespace xMeshLibrary
