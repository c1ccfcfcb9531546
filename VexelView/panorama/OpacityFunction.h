#pragma once

#include <vector>

#include "VexelView/panorama/xCPR.h"

/// How much each voxel value counts in one of the four radiograph modes: the user's template, or ours.
std::vector<CPROpacityPoint> LoadOpacityFunction(TFilterMode mode);
