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
    bool isWhole = false;           ///< the margin is the neck of a tooth, where the library's crown ends as well
};

/// Poses for the library's crowns over prepared teeth of one jaw, one for each site: in the row of the arch, as wide as
/// the gap between their neighbours in the scan, which they touch, and as high as these. Where the other jaw is in the
/// way over most of a crown that becomes lower, and front teeth lean away from it; PlacedCrown does the rest.
/// Pontics stand on the gum between prepared teeth; the pose is that of the library's pontic.
/// `antagonist` may be null. Fails with the tooth that has no place.
Result<std::vector<ToothPose>> PlaceCrowns(std::span<const CrownSite> sites, xPolyData* jaw, xPolyData* antagonist,
                                           Job& job = Job::Silent());

/// Stretches a crown up to the other jaw, unless that is too far away for a bite. `antagonist` may be null.
void ReachBite(xPolyData& crown, const ml::vec3d& up, xPolyData* antagonist);
/// What of a crown would cut into the other jaw gives way. `inwards` leads to the tongue; `antagonist` may be null.
void ClearBite(xPolyData& crown, int tooth, const ml::vec3d& up, const ml::vec3d& inwards, xPolyData* antagonist);
/// A copy where the pose puts it, with a neck as wide as its margin, and clear of the other jaw.
xPolyDataPtr PlacedCrown(const CrownSite& site, xPolyData* shape, const ToothPose& pose, xPolyData* antagonist);

}  // namespace teeth
