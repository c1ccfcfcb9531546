#pragma once

#include "ai/head/TissueMap.h"

namespace ai {

/// The middle of a jaw's teeth, from the patient's right to the left in small steps; of its ridge where it has none.
/// NoResult if they make no arch, as beside heavy metal.
/// What lies more than twice `gap` mm from the rest belongs to something else.
Result<Line> FindCourse(const TissueMap& map, Jaw jaw, double gap = 3);

/// Seven points of it at even distances.
Result<Line> FindArch(const TissueMap& map, Jaw jaw);

}  // namespace ai
