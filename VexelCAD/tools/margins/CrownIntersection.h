#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Result.h"

/// The closed curves in which a crown cuts through the scan, long enough for a tooth. Both lie in the patient.
Result<std::vector<std::vector<ml::vec3f>>> FindCrownIntersections(xPolyData* scan, xPolyData* crown);

/// Where a crown that stands on the scan ends, and which way it stands from there.
struct CrownEdge {
    std::vector<ml::vec3f> line;
    ml::vec3f up;
};

/// To which of as many teeth each of the crowns belongs, by their order along the jaw. Empty where the scan doesn't
/// tell.
std::vector<int> FindTeethOfCrowns(xPolyData* scan, std::span<const CrownEdge> crowns, std::vector<int> numbers);
