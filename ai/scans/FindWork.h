#pragma once

#include "ai/scans/FindScanTeeth.h"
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

/// Where these teeth stand on the scan, or where on the gum they stood. Those of which neither can be told are left
/// out.
std::vector<ScanTooth> PlacesOf(const std::vector<int>& teeth, const ScanSight& sight, Jaw jaw);

}  // namespace ai
