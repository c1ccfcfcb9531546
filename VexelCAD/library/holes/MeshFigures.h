#pragma once

#include <variant>

class vtkPoints;
class xPolyData;

/// Numbers and directions of whole meshes.
namespace xMeshLibrary {

/// 0 for a missing or empty mesh.
double GetMeshArea(xPolyData* mesh);
/// A number that changes with the mesh; projects of this version were saved with it.
unsigned long long GetHash(xPolyData* mesh, int projectVersion);
/// The middle of each triangle.
void FaceCentroids(xPolyData* mesh, vtkPoints* output);

/// Exact for closed meshes, also below edges and corners. Points on the surface may count either way.
bool IsPointInsideClosedMesh(const float* point, xPolyData* mesh);

/// The unit mean of all normals, each counting alike: those of points or of triangles.
void MeshMeanNormal(xPolyData* mesh, const std::variant<double*, float*>& out, bool ofPoints);
/// The share of all directions, in percent, that the mesh's smoothed surface faces. Smooths the mesh.
float MeshSphereNormalsCoverage(xPolyData* mesh);

/// Makes triangles with a corner inside the bounds (xmin, xmax, ymin, ymax, zmin, zmax) invisible: all three corners
/// become point 0. Nothing is renumbered. The point array "Thickness" goes.
void HideInsideBounds(xPolyData* mesh, const double* bounds);

/// One line through all points in their order, in place of the mesh's lines.
void AssignLines(xPolyData* mesh, bool closed);

}  // namespace xMeshLibrary
