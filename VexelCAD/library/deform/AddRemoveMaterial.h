#pragma once

#include <functional>

class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

/// Reshapes a mesh near some points: what lies within `radius` along the surface is relaxed and moved by up to `amount`
/// along its normals, or for negative amounts against them, in each pass. `locked`, which may be empty, names point ids
/// that stay; it is called from many threads. The mesh ends with new normals if it had both kinds, else with none.
void AddRemoveMaterial(xPolyData* mesh, vtkPoints* points, float radius, float amount, int passes,
                       const std::function<bool(long long)>& locked = {});

}  // namespace xMeshLibrary
