#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"

class xPolyData;

namespace xMeshLibrary {

/// How deep each point lies under an overhang, measured across the unit vector `out`, along which something comes off
/// the surface; 0 where nothing is in its way. `inside` marks points of an inside, which comes off the other way, and
/// may be empty. `lift`: how far above the surface the search begins.
std::vector<float> UndercutDepths(xPolyData* mesh, const ml::vec3d& out, std::span<const unsigned char> inside = {},
                                  float lift = 0.02f, Job& job = Job::Silent());

}  // namespace xMeshLibrary
