#pragma once

#include <vector>

class xPolyData;

namespace xMeshLibrary {

/// The connected piece of the mesh that reaches farthest along the axis, or with `opposite` against it. `rest`, which
/// may be null, gets the others; when there is but one piece it stays as it is.
void ExtractMaxMeshAlongAxis(xPolyData* mesh, xPolyData* output, const float* axis, bool opposite,
                             xPolyData* rest = nullptr);
/// The same choice among whole meshes.
void ExtractMaxMeshAlongAxis(const std::vector<xPolyData*>& meshes, xPolyData* output, const float* axis,
                             bool opposite);

}  // namespace xMeshLibrary
