#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace articulator {

/// How near a surface comes to bodies while it moves, as an open sheet over them: no place of it gets behind the sheet.
/// `up` leads from the bodies to the surface. The sheet faces them. Empty where it is never over them.
Result<xPolyDataPtr> SweptSurface(xPolyData& moving, std::span<const teeth::ToothPose> places,
                                  std::span<xPolyData* const> bodies, const ml::vec3d& up, Job& job = Job::Silent());

/// A scan gives way to such a sheet over it: places that got behind it are led back by that part of the way. `up` leads
/// from the scan to the sheet. Tells how many there were.
std::size_t PressBelow(xPolyData& scan, xPolyData& sheet, const ml::vec3d& up, double part = 1);
/// What stands in the other jaw will give way, too: the sheet goes into the bodies only by half, and they end there.
/// `natural`: the same sheet of what doesn't give way; null: there is none.
void ShareWay(xPolyData& sheet, std::span<xPolyData* const> bodies, const ml::vec3d& up, xPolyData* natural = nullptr);

}  // namespace articulator
