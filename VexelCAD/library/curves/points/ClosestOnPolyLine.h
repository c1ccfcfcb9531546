#pragma once

#include <variant>
#include <vector>

#include "VexelCAD/library/ml/rtree.h"

class vtkPoints;

namespace xMeshLibrary {

/// The point on the curve nearest to a position. A `closed` curve has a piece from its last point to its first.
/// Without points nothing is written.
void FindClosestPointOnPolyLine(vtkPoints* curve, const std::variant<const double*, const float*>& position,
                                const std::variant<double*, float*>& point, bool closed);
/// The point on the curve that a ray passes most closely, and how closely; the largest number without points.
double FindClosestPointOnPolyLine(vtkPoints* curve, const ml::rtree::ray& ray,
                                  const std::variant<double*, float*>& point, bool closed);

/// For a point of the first curve the one that faces it on each further curve, looking across the first curve at right
/// angles to the axis. Centre and axis may be null. `tangent`, the first curve's at that point, comes back flat and
/// turned into the axis' frame. -1 where there is none.
std::vector<long long> FindClosestPointAlongTangent(const std::vector<vtkPoints*>& curves, const float* center,
                                                    const float* axis, long long start, float* tangent);

}  // namespace xMeshLibrary
