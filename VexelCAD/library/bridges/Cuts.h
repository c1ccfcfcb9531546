#pragma once

#include <array>
#include <optional>

#include "VexelCAD/library/bottoms/CrownBottom.h"

/// Crowns are cut where they meet what is around them.
namespace bridges {

/// The outside of a crown, and the inside that it ends on; a pontic has none, and is closed. Both are only read.
struct Shape {
    xPolyData* outside;
    xPolyData* inside;
    ml::vec3f up;  ///< out of the gum
    crowns::Seat seat = crowns::Seat::Stump;
    float thickness = 0;  ///< of its walls; thinner ones grow outwards first
};

/// The outside without what lies behind a surface or nearer to it than `distance`; below 0 it may reach into it. The
/// surface belongs to the crown's own jaw, whose tooth is spared, or to the other one. Edges are rounded. Nothing when
/// they don't meet.
Result<std::optional<xPolyDataPtr>> CutAtSurface(const Shape& crown, xPolyData* surface, bool ofOtherJaw,
                                                 float distance, float roundness, Job& job = Job::Silent());

/// The same for a body that ends on no inside, and may have several pieces.
Result<std::optional<xPolyDataPtr>> CutPieces(xPolyData* body, xPolyData* surface, bool ofOtherJaw, const ml::vec3f& up,
                                              float distance, float roundness, Job& job = Job::Silent());

/// Parts two neighbours by a flat gap. Fails where it would run through a margin, or where no plane parts them.
Result<std::array<xPolyDataPtr, 2>> CutInterdental(const Shape& first, const Shape& second, float gap, float roundness,
                                                   Job& job = Job::Silent());

/// A round plane across crowns. With a depth it is a dome, which bulges away from its normal.
struct CutPlane {
    ml::vec3d origin, normal{0, 0, 1};
    float radius = 5, depth = 0;
};
xPolyDataPtr SurfaceOf(const CutPlane& plane);

/// The outside without what lies beyond the plane, where its normal points. The inside keeps its wall. Nothing when
/// the plane doesn't meet the crown.
Result<std::optional<xPolyDataPtr>> CutByPlane(const Shape& crown, const CutPlane& plane, float roundness,
                                               Job& job = Job::Silent());

}  // namespace bridges
