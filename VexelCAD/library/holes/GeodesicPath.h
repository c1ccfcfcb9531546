#pragma once

#include <variant>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

class vtkPoints;

namespace xMeshLibrary {

/// The shortest ways over the surface from each of these mesh points to the next, one set of points each, smoothed
/// `passes` times over `window` neighbours on both sides. A way to a point that can't be reached is empty.
void GeodesicPath(xPolyData* mesh, const std::vector<long long>& ids,
                  std::vector<std::unique_ptr<vtkPoints, vtkDeleter<vtkPoints>>>& segments, int window, int passes);
/// The same as one curve that ends with its first point. Stays as it was when a way is missing.
void GeodesicPath(xPolyData* mesh, const std::vector<long long>& ids, vtkPoints* points);

/// The mesh point whose distance along the surface from a curve is nearest to the wanted one.
void GetFirstPointAtDistanceFromCurve(xPolyData* mesh, vtkPoints* curve, float distance,
                                      const std::variant<double*, float*>& result);

}  // namespace xMeshLibrary
