#pragma once

#include <span>

#include "VexelCAD/library/ml/topology.h"

class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

/// Whether a row of the mesh's points runs as the triangles at its sides do: at least half of its steps.
bool CheckPointsOrientation(std::span<const long long> ids, std::span<const ml::triangle_ids> triangles,
                            const ml::topology::point_poly_connectivity& around);
/// Reverses a curve that lies on the mesh, keeping its first point, when it doesn't run as `wanted`; true when it did
/// so.
bool CheckPointsOrientation(xPolyData* mesh, vtkPoints* curve, bool wanted);

}  // namespace xMeshLibrary
