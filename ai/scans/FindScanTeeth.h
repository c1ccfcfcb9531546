#pragma once

#include <span>

#include "VexelCAD/library/ml/triangle.h"
#include "ai/head/Models.h"
#include "ai/head/TissueMap.h"

namespace ai {

/// A scanned jaw as it lies in memory. Triangles are counter-clockwise seen from outside.
struct Scan {
    std::span<const ml::vec3f> points;
    std::span<const ml::triangle_ids> triangles;
};

struct ScanTooth {
    int number;       ///< 11 to 48
    ml::vec3f place;  ///< on the middle of the crown
};

struct ScanSight;
/// Of a tooth that a sight has at that place.
int NumberOf(int place, Jaw jaw);
/// By their numbers in that jaw.
std::vector<ScanTooth> TeethOf(const ScanSight& sight, Jaw jaw);

/// The teeth of a scanned jaw, however it lies. NoResult if it shows none.
Result<std::vector<ScanTooth>> FindScanTeeth(const Scan& scan, Jaw jaw, const Models& models, Job& job);

}  // namespace ai
