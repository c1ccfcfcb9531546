#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Result.h"

/// The closed curves in which a crown cuts through the scan, long enough for a tooth. Both lie in the patient.
Result<std::vector<std::vector<ml::vec3f>>> FindCrownIntersections(xPolyData* scan, xPolyData* crown);
