#pragma once

class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

/// Joins two meshes that meet along a curve, such as a mesh with a hole and what fills it. Points of `second` nearest
/// to the curve become points of `first` where these are nearer than 0.01. Everything else stays: first all triangles
/// of `first`, then those of `second`. With `checkOrientation` the second mesh is turned over when it faces the other
/// way; the curve needs four points for that. The output may be one of the meshes.
void MergeMeshesByBoundary(xPolyData* first, xPolyData* second, vtkPoints* boundary, xPolyData* output,
                           bool checkOrientation);

}  // namespace xMeshLibrary
