#pragma once

#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

/// Outputs hold points and triangles only and may be the input. An input without points or triangles, a failure and a
/// cancel leave them as they were.
namespace xOpenMeshLibrary {

/// Removes the share `ratio` of the points, as far as the surface allows.
Status Decimater(xPolyData* in, double ratio, xPolyData* out, Job& job = Job::Silent());
/// `ratio` is the share of the points, or with `toFaceCount` of the triangles. Points with a non-zero byte in
/// `protection` stay; it comes back for the output's points. No triangle gets longer than `maxAspectRatio` times its
/// height and no edge longer than `maxEdgeLength`, where these are above 1 and 0. A ratio that would remove nothing or
/// everything changes nothing.
Status Decimater(xPolyData* in, xPolyData* out, double ratio, std::vector<unsigned char>& protection, bool toFaceCount,
                 double maxAspectRatio, double maxEdgeLength, Job& job = Job::Silent());

/// Moves each inner point to the middle of its neighbours, `iterations` times.
void SimpleSmoother(xPolyData* in, int iterations, xPolyData* out);

}  // namespace xOpenMeshLibrary
