#include "ai/scans/FindScanTeeth.h"

#include "ai/scans/LookAtScan.h"

namespace ai {

int NumberOf(int place, Jaw jaw) {
    const int tooth = place < 8 ? 8 - place : place - 7;
    return (jaw == Jaw::Upper ? (place < 8 ? 10 : 20) : (place < 8 ? 30 : 40)) + tooth;
}

std::vector<ScanTooth> TeethOf(const ScanSight& sight, Jaw jaw) {
    std::vector<ScanTooth> teeth;
    for (const auto& [place, middle] : sight.teeth) teeth.push_back({NumberOf(place, jaw), middle});
    return teeth;
}

Result<std::vector<ScanTooth>> FindScanTeeth(const Scan& scan, Jaw jaw, const Models& models, Job& job) {
    return LookAtScan(scan, models, job).map([jaw](const ScanSight& sight) { return TeethOf(sight, jaw); });
}

}  // namespace ai
