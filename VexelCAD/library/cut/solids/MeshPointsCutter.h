#pragma once

class vtkPoints;
class xPolyData;

/// Open bodies to cut with, made from closed curves.
namespace xMeshLibrary {

/// Grows a loop by `offset` away from its centre, moves it by `shift` times the direction, closes it with a lid, and
/// draws it back against the direction over half the height of the reference mesh. Without a loop or a mesh the output
/// stays as it was. The loop isn't changed.
void MeshPointsCutter(xPolyData* reference, vtkPoints* loop, const float* direction, float offset, float shift,
                      xPolyData* output);
/// The same with the mesh's whole height above the loop and below it.
void MeshPointsExtrusion(xPolyData* reference, vtkPoints* loop, const float* direction, xPolyData* output);

}  // namespace xMeshLibrary
