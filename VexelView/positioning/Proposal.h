#pragma once

#include "VexelView/positioning/Optimisation.h"

namespace positioning {

/// The record of a tooth that gets no implant.
xImplantPosition Refused(const Site& site, PositioningStatus status);

/// Whether the canal on the tooth's side is known; the upper jaw has none.
bool IsNerveTraced(const Run& run, const MissingTooth& tooth);
/// The record of a tooth for which nothing is tried as long as the canal isn't known.
xImplantPosition NeedsNerve(const MissingTooth& tooth);

/// What is proposed in the end: an implant of a size that exists, if its screw reaches the crown and it is safe.
xImplantPosition Propose(const Run& run, const Site& site, const OptimisedImplant& found);

}  // namespace positioning
