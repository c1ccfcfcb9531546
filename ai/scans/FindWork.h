#pragma once

#include "ai/head/TissueMap.h"
#include "ai/scans/LookAtScan.h"

namespace ai {

/// What there is to do in a scanned jaw, as far as the forms of its teeth tell. Numbers from 11 to 48; wisdom teeth
/// that aren't there aren't missed.
struct ScanWork {
    std::vector<int> prepared;  ///< for crowns
    std::vector<int> hollow;    ///< for inlays
    std::vector<int> implants;  ///< with scan bodies on them
    std::vector<int> missing;   ///< without one
};
ScanWork FindWork(const ScanSight& sight, Jaw jaw);

}  // namespace ai
