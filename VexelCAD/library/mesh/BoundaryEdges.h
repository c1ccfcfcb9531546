#pragma once

#include <span>
#include <utility>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

/// The open boundary of a mesh. A table of the triangles around each point can be passed in when it is at hand.
namespace xMeshLibrary {

/// As curves: one line for each loop, with the surface on its left. A closed one ends with its first point. A mesh
/// without a boundary leaves the output as it was.
void BoundaryEdges(xPolyData* mesh, xPolyData* boundary, const ml::topology::point_poly_connectivity* around = nullptr);
/// Each loop as a mesh of its own, added to the list.
void BoundaryEdges(xPolyData* mesh, std::vector<xPolyDataPtr>& curves,
                   const ml::topology::point_poly_connectivity* around = nullptr);
/// Adds the edges that one triangle uses, as (smaller id, larger id).
void BoundaryEdges(xPolyData* mesh, std::vector<std::pair<int, int>>& edges);

/// Writes lists of point ids as curves with points of their own.
void MergeCurves(std::span<const ml::vec3f> points, const ml::topology::id_lists& lists, xPolyData* out);

}  // namespace xMeshLibrary

namespace ml::vtk::poly {
/// The triangles around each point of any mesh. An xPolyData keeps its own: mesh->point_poly_connectivity().
topology::point_poly_connectivity compute_point_poly_connectivity(vtkPolyData* mesh);
}  // namespace ml::vtk::poly
