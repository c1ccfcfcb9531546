#pragma once

#include <variant>

class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

/// Adds a wall of `layers` rows along a closed loop of the mesh's points. It ends at `distance` times `direction` from
/// there, with `reverse` on the other side.
void ExtrudeMesh(xPolyData* mesh, vtkPoints* loop, float distance, const float* direction, bool reverse, int layers);
/// The same at the longest (true) or shortest (false) rim of the mesh, or at all rims. Triangles then agree in their
/// orientation.
void ExtrudeMesh(xPolyData* mesh, float distance, const float* direction, bool reverse,
                 std::variant<bool, std::monostate> which, int layers);

/// Turns a profile about the z axis, by degrees.
void RotationalExtrusion(xPolyData* profile, xPolyData* output, int resolution, double angle);

}  // namespace xMeshLibrary
