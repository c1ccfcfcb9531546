#pragma once

#include <array>
#include <vector>

class xPolyData;

namespace xMeshLibrary {

/// The longest side of a triangle; the lowest float without any.
float MaxMeshEdgeLength(xPolyData* mesh);
/// 0 without triangles. `once`: an edge of two triangles counts once, not twice; slower.
float MeanEdgeLength(xPolyData* mesh, bool once);
/// All edges as pairs of point ids, the smaller first, ascending and each once.
std::vector<std::array<int, 2>> MeshEdges(xPolyData* mesh);

}  // namespace xMeshLibrary
