#pragma once

#include "ai/head/TissueMap.h"
#include "ai/scans/LookAtScan.h"

namespace ai {

/// How much rather a scan shows the upper jaw, by how far its teeth stand from each other: incisors are much wider
/// there, molars a little narrower. Below 0 it is rather the lower one; within `kUnsureJaw` nobody should rely on it.
double RatherUpper(const ScanSight& sight);
inline constexpr double kUnsureJaw = 9;

/// From the middle of one place along the usual arch to that of another; below 0 backwards.
double WayBetween(int from, int to, Jaw jaw);

}  // namespace ai
