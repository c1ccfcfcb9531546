#pragma once

#include "VexelView/positioning/Optimisation.h"

namespace positioning {

/// The record of a tooth that gets no implant.
xImplantPosition Refused(const Site& site, PositioningStatus status);

/// What is proposed in the end: an implant of a size that exists, if its screw reaches the crown and it is safe.
xImplantPosition Propose(const Run& run, const Site& site, const OptimisedImplant& found);

}  // namespace positioning
