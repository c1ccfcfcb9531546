#pragma once

#include "ai/head/TissueMap.h"

namespace ai {

/// Seven points along the middle of a jaw's teeth, evenly spaced from the patient's right to the left; of its ridge
/// where it has none. NoResult if they make no arch, as beside heavy metal.
Result<Line> FindArch(const TissueMap& map, Jaw jaw);

}  // namespace ai
