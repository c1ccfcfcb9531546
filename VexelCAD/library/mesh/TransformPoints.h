#pragma once

#include <variant>

class vtkFloatArray;
class vtkPoints;
class vtkTransform;

/// Moves points and normals in place, by the transform or by its inverse. Matrices are 16 doubles, row by row; their
/// last row has no effect. Missing and empty sets stay as they are.
namespace xMeshLibrary {

void TransformPoints(vtkPoints* points, vtkTransform* transform, bool inverse);
void TransformPoints(vtkPoints* points, const double* matrix, bool inverse);
void TransformPoints(const std::variant<double*, float*>& points, long long count, vtkTransform* transform,
                     bool inverse);
void TransformPoints(const std::variant<double*, float*>& points, long long count, const double* matrix, bool inverse);

/// Normals turn with the surface and come out with unit length.
void TransformNormals(float* normals, long long count, vtkTransform* transform, bool inverse);
void TransformNormals(vtkPoints* normals, vtkTransform* transform, bool inverse);
void TransformNormals(vtkFloatArray* normals, vtkTransform* transform, bool inverse);

/// Adds to `transform` the step that moves the points' centre to the origin and turns the axis onto +Z.
void PointsCenterAxis2ZeroZTransformation(vtkPoints* points, const float* axis, vtkTransform* transform);
/// Scales x and y about the origin so that the points become that wide and high. False for points on a line.
bool ScalePointsToXYExtents(vtkPoints* points, float width, float height);

}  // namespace xMeshLibrary
