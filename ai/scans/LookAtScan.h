#pragma once

#include "ai/scans/HeightMap.h"

namespace ai {

/// What the network sees of a scanned jaw. It can't tell an upper from a lower one.
struct ScanSight {
    struct Tooth {
        int place;  ///< 0 to 15 from the left to the right, seen with the crowns towards the viewer and the lips up
        ml::vec3f middle;
    };
    double sure = 0;  ///< grows with the teeth and how clear they are
    ScanPose pose;    ///< how its teeth lie
    std::vector<Tooth> teeth;
    HeightMap map;
    std::vector<std::int8_t> places;  ///< of each second pixel in each second row; -1: no tooth
};

/// However the scan lies. NoResult if it shows no teeth.
Result<ScanSight> LookAtScan(const Scan& scan, const Models& models, Job& job);

}  // namespace ai
