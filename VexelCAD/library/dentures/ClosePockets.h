#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Dentures whose teeth are made apart, as other programs write them, become solid again.
namespace dentures {

/// A closed tooth of what stands out of the base and the surface of its pocket, whichever way that faces.
Result<xPolyDataPtr> CloseTooth(xPolyData* cap, xPolyData* pocket);
/// The base with its surface led on where the pockets were: in one sweep over all that is nearer than that to a tooth.
/// Open where it has no pockets yet it is closed, too.
Result<xPolyDataPtr> ClosePockets(xPolyData* base, std::span<xPolyData* const> teeth, float near,
                                  Job& job = Job::Silent());
/// The side that faces the jaw, as a scan of that.
xPolyDataPtr TakeBottom(xPolyData* base, const ml::vec3d& up);

}  // namespace dentures
