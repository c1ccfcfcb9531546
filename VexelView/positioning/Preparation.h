#pragma once

#include "VexelView/positioning/Site.h"

namespace positioning {

/// Everything that the teeth share. Fails without a dental curve or bone, and when cancelled.
Result<std::unique_ptr<const Run>> PrepareRun(const Input& input, Job& job);

}  // namespace positioning
