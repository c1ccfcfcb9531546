#pragma once

#include <array>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/triangle.h"

class xPolyData;

namespace ml::csg {

/// Line segments as pairs of ids of their own points. Neighbours share a point.
struct cut_edges {
    std::vector<std::array<int, 2>> edges;
    std::vector<vec3f> points;
};

/// Where a value given for each point passes zero on a mesh. Seen from outside, each segment has the negative side on
/// its right. A triangle that only touches zero with a corner gives none.
cut_edges extract_cut_edges(std::span<const triangle_ids> triangles, std::span<const vec3f> points,
                            std::span<const float> scalars);

}  // namespace ml::csg

namespace xMeshLibrary {
/// Replaces the content of `output` by the segments.
void ExtractEdges(const ml::csg::cut_edges& cut, xPolyData* output);
}  // namespace xMeshLibrary
