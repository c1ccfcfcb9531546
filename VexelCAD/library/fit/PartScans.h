#pragma once

#include <array>
#include <optional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace xMeshLibrary {

/// Two scans that pass through each other where the teeth bite. Copies of both that give way by half, until they are
/// `gap` mm apart there; what changes ends softly within `roundness` mm. Nothing when they are that far apart already.
/// Fails when they lie deeper in each other than scans of a bite do.
Result<std::optional<std::array<xPolyDataPtr, 2>>> PartScans(xPolyData* one, xPolyData* other, float gap,
                                                             float roundness, Job& job = Job::Silent());

}  // namespace xMeshLibrary
