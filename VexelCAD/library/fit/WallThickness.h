#pragma once

#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

namespace xMeshLibrary {

struct ThicknessOptions {
    int rays = 100;   ///< from each point
    float cone = 90;  ///< the full angle over which they spread, in degrees
    float most = 15;  ///< walls count as at most this thick, in millimetres
};

/// How thick the walls of a closed body are, at each of its points: the typical way to the opposite side.
Result<std::vector<float>> WallThickness(xPolyData* mesh, const ThicknessOptions& options = {},
                                         Job& job = Job::Silent());

}  // namespace xMeshLibrary
