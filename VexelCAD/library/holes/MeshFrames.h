#pragma once

#include <variant>
#include <vector>

class vtkPoints;
class vtkTransform;
class xPolyData;

/// Meshes and the transforms that place them.
namespace xMeshLibrary {

/// Moves the points only.
void TransformMesh(xPolyData* mesh, vtkTransform* transform, bool inverse);

/// The box along the object's own axes, the shortest being x and the longest z: `transform`, an identity, becomes the
/// way into its frame, where one corner is the origin, and `bounds` the box there, wider by `margin` on each side. With
/// `useCells` a mesh counts by its surface. Both stay as they are when there is no box.
void AlignedBoundingBox(const std::variant<xPolyData*, vtkPoints*>& object, vtkTransform* transform, double* bounds,
                        double margin, bool useCells);

/// Makes the transform rigid. The points take over what it scaled, so that the placed mesh stays where it is;
/// `companions` move along. `center` gets the mesh's centre in its new frame.
void ApplyScale(xPolyData* mesh, double* center, vtkTransform* transform, const std::vector<xPolyData*>& companions);

/// Adds to `result` the mean placement of the meshes: their x axes decide before their z axes. The lists need the same
/// length.
void MeanTransform(const std::vector<xPolyData*>& meshes, const std::vector<vtkTransform*>& transforms,
                   vtkTransform* result);

}  // namespace xMeshLibrary
