#pragma once

#include <limits>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/triangle.h"
#include "foundation/Job.h"

namespace ml::rtree {
class triangles;
}
class xPolyData;

namespace xMeshLibrary {

/// Whether an edge of the mesh passes through one of its triangles, exactly. Surfaces that only lie on each other, or
/// touch with a corner, don't count. Stops at the first crossing, and when cancelled.
bool IsSelfIntersecting(xPolyData* mesh, Job& job = Job::Silent());
/// With the mesh's tree at hand.
bool IsSelfIntersecting(xPolyData* mesh, const ml::rtree::triangles& tree, Job& job = Job::Silent());

/// A few of the smallest triangles can pass through each other where a surface was moved or cut. Smooths them there, and
/// moves no point by more than `most`. Returns whether none do any more.
bool SmoothFolds(xPolyData* mesh, Job& job = Job::Silent(), float most = std::numeric_limits<float>::max());

/// The triangles that others pass through, ascending; not all of them after a cancel. `among`, unless it is empty,
/// marks those to look at.
std::vector<int> FindCrossingTriangles(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles,
                                       const ml::rtree::triangles& tree, std::span<const unsigned char> among = {},
                                       Job& job = Job::Silent());

}  // namespace xMeshLibrary
