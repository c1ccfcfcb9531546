#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

/// Questions about a mesh that change nothing. Without points or triangles a mesh is neither closed nor manifold.
namespace xMeshLibrary {

/// Every edge has a triangle on each side.
bool IsMeshClosed(xPolyData* mesh, const ml::topology::point_poly_connectivity* around = nullptr);
/// No edge is shared by three or more triangles.
bool IsMeshManifold(xPolyData* mesh, const ml::topology::point_poly_connectivity* around = nullptr);
bool HasBoundaryEdges(xPolyData* mesh, const ml::topology::point_poly_connectivity* around = nullptr);
/// Triangles at edges that three or more share, ascending.
std::vector<int> GetNonManifoldTriangles(xPolyData* mesh);
/// The mesh is one line that ends where it begins.
bool IsCurveClosed(xPolyData* mesh);

}  // namespace xMeshLibrary
