#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// One surface of two scans that lie on each other.
namespace mergescans {

/// For each point of `from` how far it lies from the other scan; more where that faces another way. Beyond 2.5 mm the
/// largest number there is.
std::vector<float> WeightedDistances(xPolyData& from, xPolyData& to);

struct Merged {
    xPolyDataPtr Mesh = MakePolyData();   ///< closed
    std::vector<unsigned char> Original;  ///< for each point 1 where one of the scans was, 0 at the seam
};
/// All of `to`, and of `from` what lies farther away than that.
Result<Merged> Merge(xPolyData& from, xPolyData& to, const std::vector<float>& distances, float limit, bool simplify,
                     Job& job = Job::Silent());

/// For each point 0 when it lies within a distance of the seam.
std::vector<unsigned char> BesideSeam(xPolyData& mesh, const std::vector<unsigned char>& original, float width);
/// Smooths what lies within a distance of the seam.
void SmoothSeam(xPolyData& mesh, const std::vector<unsigned char>& original, float width, int strength);

}  // namespace mergescans
