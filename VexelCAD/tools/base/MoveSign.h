#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class vtkPolyData;

namespace shapes {

/// Arrowheads around a place: the ways in which it can be dragged from there, each of length 1. `radius` is that of the
/// ball at the place.
void SetMoveSign(vtkPolyData* shape, const ml::vec3d& place, const std::vector<ml::vec3d>& ways, double radius);

}  // namespace shapes
