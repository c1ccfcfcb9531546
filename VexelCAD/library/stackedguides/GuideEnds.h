#pragma once

#include "VexelCAD/library/stackedguides/GuideLevels.h"

namespace stacked {

/// Where guides end at the back. The line leads through the implants at the carrier's height, and beyond the outermost
/// ones to both ends.
using MiddleLine = std::vector<ml::vec3d>;

/// `implants`: places and ways, in the order of the teeth. `pins`: places that the guides have to reach, too. Empty for
/// fewer than two implants.
MiddleLine ProposeEnds(const std::vector<std::pair<ml::vec3d, ml::vec3d>>& implants, const std::vector<ml::vec3d>& pins,
                       const GuideLevels& levels);

/// How the line leaves at its beginning or its end: z is that way, y leads out of the jaw.
ml::frame EndOf(const MiddleLine& line, bool last, const GuideLevels& levels);

/// What of a guide lies before its ends, or higher than `high` over the reduction.
Result<xPolyDataPtr> CutEnds(xPolyDataPtr guide, const std::string& name, const MiddleLine& line,
                             const GuideLevels& levels, Job& job = Job::Silent(), double high = 100);

}  // namespace stacked
