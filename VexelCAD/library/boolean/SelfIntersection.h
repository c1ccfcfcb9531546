#pragma once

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

}  // namespace xMeshLibrary
