#pragma once

#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

struct SeatCover {
    const char* question;       ///< untranslated; names the teeth as %1
    bool waxEndsAbove = false;  ///< the margins, to which the crowns are led down anyway
    /// Where it holds, a little is left to the finishing of the crown.
    std::function<bool(int tooth)> sparesLittle = {};
};

/// An implant may stand beside the middle of its crown, and what the crown sits on comes through the wax. It grows
/// there, by more than a little only once the user agrees. Returns the teeth whose crowns grew.
Result<std::vector<int>> CoverSeats(CrownDesign& design, const SeatCover& how, Job& job);
