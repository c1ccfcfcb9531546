#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// What was modelled in wax and scanned, in the frame of the jaw's scan. Lengths in mm.
namespace waxups {

/// A tooth that the wax stands for.
struct Site {
    int tooth = 0;
    std::vector<ml::vec3f> margin;  ///< of the prepared tooth; none for a pontic: at least two others have one
    ml::vec3f direction;            ///< out of the gum
    float reach = 2.5f;             ///< from the margin to the wax, at most
};

/// The wax over each site as a closed body. Sites stand in their order along the arch. Where wax goes on from one to
/// the next both bodies hold the same thin slice of it, so that they can be united again.
///
/// Small holes are closed, and a crown may be open to its tooth. Refuses, and names the tooth, when more is missing.
Result<std::vector<xPolyDataPtr>> PartWaxup(xPolyData* scan, std::span<const Site> sites, Job& job = Job::Silent());

}  // namespace waxups
