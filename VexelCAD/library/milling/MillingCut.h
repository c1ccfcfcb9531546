#pragma once

#include <optional>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// A rotating tool whose side runs along a curve. Lengths in mm.
struct TMillingSubtractorParams {
    float depth = 3;  ///< how far its tip reaches below the curve
    float diameter = 1;
    float angle = 0;            ///< by which the wall leans outwards, in degrees
    float flatPercentage = 0;   ///< the share of the tip that is flat
    float cutRoundness = 0.1f;  ///< of the edges that the cut leaves
    float offset = 0;           ///< how far it keeps away from the curve and the depth
    bool operator==(const TMillingSubtractorParams&) const = default;
};

namespace milling {

/// An open curve, evenly spaced, in a plane across the direction in which the tool points. It stands on the left of the
/// curve, as seen along that direction.
struct path {
    std::vector<ml::vec3f> curve;
    ml::vec3f direction;
};

/// The surface that the tool leaves: a wall, its foot and a floor. Nothing for less than two points.
xPolyDataPtr MakeSurface(const path& way, const TMillingSubtractorParams& tool);

/// The pieces of the curve, from point to point, that bend too tightly for the tool.
std::vector<std::vector<ml::vec3f>> FindTightBends(const path& way, const TMillingSubtractorParams& tool);

struct milled {
    xPolyDataPtr body;
    bool isRounded = true;  ///< false: its edges stay sharp, since a thin wall leaves no room for round ones
    xPolyDataPtr curves;    ///< along which it was cut
};
/// The closed body without what the tool takes away; nothing when it doesn't touch it. Edges are rounded except near
/// `keep`, which may be null. Refuses a curve that ends within the body, since no tool leaves it there.
Result<std::optional<milled>> Subtract(xPolyData* body, const path& way, const TMillingSubtractorParams& tool,
                                       xPolyData* keep = nullptr, Job& job = Job::Silent());

/// The closed body united with another one, or without what that cuts out of it; nothing when they don't meet. Edges of
/// a cut are rounded except near `keep`, which may be null.
Result<std::optional<milled>> Attach(xPolyData* body, xPolyData* other, bool subtract, float roundness,
                                     xPolyData* keep = nullptr, Job& job = Job::Silent());

}  // namespace milling
