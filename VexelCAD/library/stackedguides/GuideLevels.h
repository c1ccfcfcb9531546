#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace stacked {

/// The planes that part a stacked guide. They all lie along the one down to which the bone is taken away; heights over
/// that are in mm.
struct GuideLevels {
    ml::frame Reduction;  ///< z leads out of the jaw
    double Base = -4;     ///< where the part ends that is pinned to the bone
    double Platform = 1.25, Carrier = 3;
    double Model = -17;  ///< the bottom of printed models
    double Gap = 0;      ///< between the pinned part and what stands on it
};

/// What lies between two heights of a closed body. Fails, and names the step, when that is nothing.
Result<xPolyDataPtr> KeepBetween(xPolyData* body, const ml::frame& level, double low, double high,
                                 const std::string& step, Job& job = Job::Silent());

/// A body as high as that, over all of another one's width.
xPolyDataPtr MakeLayer(xPolyData* body, const ml::frame& level, double low, double high);

/// An upright body over a closed outline, of which the heights don't count. Null when the outline encloses nothing.
xPolyDataPtr MakePrism(const std::vector<ml::vec3f>& outline, const ml::frame& level, double low, double high);

}  // namespace stacked
