#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/sheet.h"

namespace crowns {

/// For each point of a stump how much room the crown leaves it.
struct cement_gap {
    std::vector<float> gap;
    /// Points far enough from the tight band that a milling tool may work there without spoiling its fit.
    std::vector<unsigned char> open;
};

/// `drawn` lies in the stump's frame.
Result<cement_gap> MeasureGap(const sheet& stump, const loop& margin, const TMilledBottomParams& params,
                              const GapDrawing& drawn);

}  // namespace crowns
