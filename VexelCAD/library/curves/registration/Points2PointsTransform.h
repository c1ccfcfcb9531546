#pragma once

class vtkPoints;
class vtkTransform;
class xPolyData;

/// Each sets the transform to the one that carries the first onto the second. False when there is none; the transform
/// then stays as it was.
namespace xMeshLibrary {

/// Point clouds whose points don't correspond, roughly in place already. `rigid` forbids scaling. `toolkit` uses the
/// toolkit's registration instead of the program's.
bool Points2PointsTransform(vtkPoints* source, vtkPoints* target, vtkTransform* output, bool rigid, bool toolkit);
/// Meshes whose points correspond by number; also scales.
bool RegisterCorrespondantMeshes(xPolyData* source, xPolyData* target, vtkTransform* transform);

}  // namespace xMeshLibrary
