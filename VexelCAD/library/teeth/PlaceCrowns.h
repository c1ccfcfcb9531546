#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "foundation/Job.h"

namespace teeth {

/// Where a crown is wanted.
struct CrownSite {
    int tooth = 0;                  ///< 11 to 48
    std::vector<ml::vec3f> margin;  ///< the closed line around the prepared tooth; empty: a pontic of a bridge
    ml::vec3f direction;            ///< out of the gum; not needed for pontics
};

/// Poses for the library's crowns over prepared teeth of one jaw, one for each site: in the row of the arch, as wide as
/// the gap between their neighbours in the scan, which they touch, and as high as these, but not into the other jaw.
/// Pontics stand on the gum between prepared teeth; the pose is that of the library's pontic.
/// `antagonist` may be null. Fails with the tooth that has no place.
Result<std::vector<ToothPose>> PlaceCrowns(std::span<const CrownSite> sites, xPolyData* jaw, xPolyData* antagonist,
                                           Job& job = Job::Silent());

}  // namespace teeth
