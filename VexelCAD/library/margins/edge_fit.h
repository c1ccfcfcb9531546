#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/margins/crest_ground.h"

namespace ml::crest {

/// Moves the points of a closed line to where the surfaces on both sides would meet, as far as 0.35 mm. On a mesh whose
/// triangles cut the edge off, that is nearer to the true edge than any of its points. Points without an edge near them
/// stay.
std::vector<vec3f> settle_on_edge(std::span<const vec3f> line, const crest_ground& ground,
                                  std::span<const vec3f> points, std::span<const vec3f> normals,
                                  const rtree::points& tree);

}  // namespace ml::crest
