#pragma once

class vtkPoints;
class xPolyData;

/// Bands of triangles between two curves of points. Closed curves don't repeat their first point. Unusable curves leave
/// the output as it was.
namespace xMeshLibrary {

/// Joins each point to the nearest one across, and uses all. Curves of 2 points or more should start side by side.
/// Distances along `direction`, which may be null, don't count. True when the first curve has more points.
bool TriangulateContours(vtkPoints* first, vtkPoints* second, xPolyData* output, bool closed, const float* direction);
/// For curves of equal size: a grid with `rows` rows of pairs of triangles.
void TriangulateEqualCurves(vtkPoints* first, vtkPoints* second, xPolyData* output, bool closed, int rows);

}  // namespace xMeshLibrary
