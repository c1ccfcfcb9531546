#pragma once

#include "ai/scans/FindScanTeeth.h"

namespace ai {

/// Where these teeth stood on a jaw that has lost them all, as they usually lie along its ridge. That goes from one end
/// to the other; `up` leads out of the gum. Empty without a ridge.
std::vector<ScanTooth> PlacesOnRidge(const std::vector<int>& teeth, std::vector<ml::vec3d> ridge, const ml::vec3d& up,
                                     Jaw jaw);

}  // namespace ai
