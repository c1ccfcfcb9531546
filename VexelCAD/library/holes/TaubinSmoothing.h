#pragma once

#include <vector>

class vtkIdList;
class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

/// Moves points whose mask byte is 0, one a point, in turns towards their neighbours and a little further back: that
/// smooths without shrinking.
void TaubinSmoothing(xPolyData* mesh, const std::vector<unsigned char>& mask, int iterations);

/// For each point of a closed curve on the mesh its direction and the surface's normal across it, three floats each and
/// smoothed along the curve. `ids` are the mesh points that it runs through; without them the nearest are taken. Curve
/// and ids are turned round when they run along the triangles. The mesh gets normals, with `smooth` smoothed ones.
void TangentsAndNormalsAtMeshBoundary(xPolyData* mesh, vtkPoints* curve, vtkIdList* ids, std::vector<float>& tangents,
                                      std::vector<float>& normals, bool smooth);

}  // namespace xMeshLibrary
