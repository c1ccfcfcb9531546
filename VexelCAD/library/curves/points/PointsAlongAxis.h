#pragma once

#include <utility>
#include <variant>
#include <vector>

class vtkPoints;

namespace xMeshLibrary {

/// Sorts the points by the side of the plane through `origin` across the axis: (id, signed distance), the nearest to
/// the plane first. Those in the plane are behind it. What the lists hold already is sorted in.
void OrderedIdsOfPointsAlongOriginAndAxis(const std::variant<double*, float*>& origin,
                                          const std::variant<double*, float*>& axis, vtkPoints* points,
                                          std::vector<std::pair<long long, float>>& behind,
                                          std::vector<std::pair<long long, float>>& ahead);

}  // namespace xMeshLibrary
