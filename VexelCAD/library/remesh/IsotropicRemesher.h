#pragma once

#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

/// Remeshing to edges of one length. Outputs hold points and triangles only and may be the input. An input without
/// points or triangles, a failure and a cancel leave them as they were.
namespace xMeshLibrary {

/// `keepBorder`: the points of the border stay where they are.
Status IsotropicRemesher(xPolyData* in, double length, bool keepBorder, xPolyData* out, Job& job = Job::Silent());

}  // namespace xMeshLibrary

namespace xOpenMeshLibrary {

Status IsotropicRemesher(xPolyData* in, double length, xPolyData* out, Job& job = Job::Silent());
/// `fixed`: one flag for each input point.
Status IsotropicRemesher(xPolyData* in, double length, const bool* fixed, xPolyData* out, Job& job = Job::Silent());
/// `protection`: one byte for each point, non-zero for those that stay, or empty; comes back for the output's points.
/// `splitCollapseOnly` leaves out flips, relaxation and projection; `smooth` evens out each round.
Status IsotropicRemesher(xPolyData* in, double length, std::vector<unsigned char>& protection, xPolyData* out,
                         bool splitCollapseOnly, bool projectToSurface, int iterations, bool smooth,
                         Job& job = Job::Silent());
/// Only flips edges and moves points, so that six triangles meet in most points; the length plays no part.
Status EqualizeValences(xPolyData* in, double length, std::vector<unsigned char>& protection, xPolyData* out, bool,
                        bool projectToSurface, int iterations, bool smooth, Job& job = Job::Silent());

}  // namespace xOpenMeshLibrary
