#pragma once

#include <functional>
#include <variant>

class xPolyData;

namespace xMeshLibrary {

/// The lines along which the mesh ends for somebody who looks along the direction, with its sharp edges; what the mesh
/// hides is left out. `opposite`: looked at from the other side.
void MeshOutline(xPolyData* mesh, xPolyData* output, const std::variant<double*, float*>& direction, bool opposite);
/// The points of the shadow's outline, in the plane at the mesh's near end.
void MeshProjectionOutline(xPolyData* mesh, xPolyData* output, const std::variant<double*, float*>& direction,
                           bool opposite);

/// Moves the points along their normals in steps. `hold(point)` is 0 for a full move and 1 for a point that stays;
/// after each step `keep(point)` is the share of its own place against the mean of its neighbours.
void MeshOffsetAlongNormals(xPolyData* mesh, const std::function<float(long long)>& hold,
                            const std::function<float(long long)>& keep, float offset, int steps);
void MeshOffsetAlongNormals(xPolyData* mesh, float offset, bool holdBorder, int steps);

}  // namespace xMeshLibrary
