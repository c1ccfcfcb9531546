#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace ml::random_walker {

/// Divides a mesh between two groups of its points: each point goes to the group that a random walk over the mesh
/// reaches first more often, 0 to `first` and 1 to `second`. Walks turn back at hollow folds. The chances are solved
/// for, not tried, so that the same mesh always gives the same labels. Points that reach neither get 0.
std::vector<int> label_points(xPolyData* mesh, std::span<const int> first, std::span<const int> second);

}  // namespace ml::random_walker
