#pragma once

#include "VexelCAD/library/stackedguides/GuideLevels.h"

namespace stacked {

/// What a closed prosthesis has above the level, with pegs beneath it for the holes of the printed bone. A hole over
/// which it doesn't stand gets none.
Result<xPolyDataPtr> PlugIntoBone(xPolyData* prosthesis, const std::vector<xPolyData*>& holes,
                                  const GuideLevels& levels, Job& job = Job::Silent());

}  // namespace stacked
