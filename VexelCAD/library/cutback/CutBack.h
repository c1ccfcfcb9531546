#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// How far a crown is cut back, so that there is room for veneering. In mm.
struct TCrownShrinkParams {
    bool SkipShrink = false;  ///< it keeps its whole shape
    float Shrink = 0.8f;
    float CustomShrink = 0.4f;   ///< within the areas that were painted for it
    float TubeThickness = 0.2f;  ///< of the wall that stays around the way to a screw
    float TubeTopOffset = 0;     ///< how far that ends below the whole crown's surface
    bool operator==(const TCrownShrinkParams&) const = default;
};

/// What the user painted on the outside of a crown: for each of its points about the distance from the area, up to a
/// millimetre, and below 0 within it. Empty when there is none.
struct ShrinkAreas {
    std::vector<float> keep;    ///< isn't cut back
    std::vector<float> custom;  ///< is cut back by its own amount
    bool operator==(const ShrinkAreas&) const = default;
};

namespace crowns {

struct CutBackCrown {
    xPolyDataPtr outside;  ///< with the border of the whole one
    /// The smallest cut where all of it was wanted. Less than the amount where the wall would get too thin.
    float least;
};

/// The outside of a crown, cut back: not at all up to a quarter of a millimetre from its border, and by the whole
/// amount from a millimetre farther on. Over `bottom` a wall of `thickness` stays, which runs out at the border. Both
/// as for FinishCrown. A pontic has no bottom, and its closed surface is cut back all around.
Result<CutBackCrown> CutBack(xPolyData* outside, xPolyData* bottom, const ml::vec3f& direction, float thickness,
                             const TCrownShrinkParams& params, const ShrinkAreas& areas = {}, Job& job = Job::Silent());

}  // namespace crowns
