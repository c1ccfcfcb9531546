#pragma once

#include <vector>

#include "VexelCAD/library/ml/rtree.h"

class vtkIdList;
class vtkPoints;
class vtkTransform;
class xPolyData;

/// From free points to a mesh. Missing and empty inputs leave every output as it was.
namespace xMeshLibrary {

/// For each of `points` the id of the nearest reference point. The array needs room for one id a point.
void PointOnMeshIds(vtkPoints* reference, vtkPoints* points, long long* ids);
void PointOnMeshIds(vtkPoints* reference, vtkPoints* points, std::vector<long long>& ids);
void PointOnMeshIds(vtkPoints* reference, vtkPoints* points, vtkIdList* ids);
/// The same among all points of a mesh, by its own search tree.
void PointOnMeshIds(xPolyData* mesh, vtkPoints* points, long long* ids);
void PointOnMeshIds(xPolyData* mesh, vtkPoints* points, std::vector<long long>& ids);
void PointOnMeshIds(xPolyData* mesh, vtkPoints* points, vtkIdList* ids);

/// Moves each point to the nearest one on the surface. `transform`, which may be null, places the mesh.
void ProjectPointsToMesh(const ml::rtree::triangles& tree, vtkTransform* transform, vtkPoints* points);
void ProjectPointsToMesh(xPolyData* mesh, vtkTransform* transform, vtkPoints* points);

}  // namespace xMeshLibrary
