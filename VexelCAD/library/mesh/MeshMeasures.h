#pragma once

#include <array>
#include <variant>
#include <vector>

class vtkPoints;
class vtkPolyData;

namespace xMeshLibrary {

/// The mean of all points; zero without points.
void PointsCenter(vtkPoints* points, const std::variant<double*, float*>& center);
inline void PointsCenter(vtkPoints* points, double* center) {
    PointsCenter(points, std::variant<double*, float*>(center));
}
inline void PointsCenter(vtkPoints* points, float* center) {
    PointsCenter(points, std::variant<double*, float*>(center));
}

/// The longest side of any triangle; the lowest float without triangles.
float MaxMeshEdgeLength(vtkPolyData* mesh);
/// The mean length of all edges, each `once`, or else of all triangles' sides, which is faster. 0 without triangles.
float MeanEdgeLength(vtkPolyData* mesh, bool once);
/// All edges as (smaller id, larger id), each once, ascending.
std::vector<std::array<int, 2>> MeshEdges(vtkPolyData* mesh);

}  // namespace xMeshLibrary
