#pragma once

#include "VexelView/positioning/Site.h"

namespace positioning {

/// Everything that the teeth share. Fails without a dental curve or bone, and when cancelled.
Result<std::unique_ptr<Run>> PrepareRun(const Input& input, Job& job);

/// The teeth that come next keep clear of it.
Status AddStanding(Run& run, const Standing& implant);

/// The bone without these teeth and half a millimetre around them. Null when they can't be taken out; all of the bone
/// when there are none.
xPolyDataPtr TakeOut(xPolyData* bone, xPolyData* teeth, Job& job = Job::Silent());

}  // namespace positioning
