#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/library/ml/vec3.h"

namespace ml::crest {

/// The cheapest closed way along the edges of a mesh through the stops, in their order. A step costs its length times
/// the cost of the point that it leads to. The way enters no point twice where it can help it; `crosses` tells that it
/// couldn't. Empty when a stop can't be reached.
struct closed_way {
    std::vector<int> points;
    std::vector<int> halfway;  ///< the point in the middle of the way from each stop to the next
    bool crosses = false;
};
closed_way find_closed_way(const topology::point_point_connectivity& next, std::span<const vec3f> points,
                           std::span<const float> costs, std::span<const int> stops);

}  // namespace ml::crest
