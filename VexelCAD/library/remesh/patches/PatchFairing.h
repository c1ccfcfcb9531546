#pragma once

class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

/// Fits a patch into the hole of a mesh whose rim `boundary` holds: meshes it anew with edges of that length, joins it,
/// and fairs it with the triangles around, so that the surface goes on without a crease. `taubin` smooths only the
/// patch. With `patches` the fair patch is added there, and the mesh serves as working space only.
void PatchFairing(xPolyData* mesh, vtkPoints* boundary, xPolyData* patch, float length, bool taubin,
                  xPolyData* patches);

}  // namespace xMeshLibrary
