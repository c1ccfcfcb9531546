#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace ml::holes {

/// Replaces everything in the mesh by these points and triangles.
void write_mesh(std::span<const vec3f> points, std::span<const triangle_ids> triangles, xPolyData* mesh);

std::vector<xPolyData*> raw(const std::vector<xPolyDataPtr>& meshes);

}  // namespace ml::holes
