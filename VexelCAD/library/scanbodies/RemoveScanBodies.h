#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// A scan body of a library, and where it stands in a scan.
struct StandingScanBody {
    xPolyData* mesh;
    teeth::ToothPose pose;
};

/// The scan without them, closed over their places as the gum around them goes on. Other holes stay as they are, and so
/// does a place at the scan's end. Colours go on from around, too. `clear`: so far around them the scan still leads up
/// to them, in mm.
Result<xPolyDataPtr> RemoveScanBodies(xPolyData* scan, const std::vector<StandingScanBody>& bodies,
                                      Job& job = Job::Silent(), double clear = 0.3);
