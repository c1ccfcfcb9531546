#pragma once

#include "VexelView/positioning/CostFunction.h"

namespace positioning {

/// Moves an implant out of the bone in small steps, as far as its wall stays covered and its sleeve has room.
/// Afterwards, with `lengthen`, it grows as far as bone and nerves allow. Without a lean it moves along its own axis,
/// otherwise along the abutment's. With `keepApex` it grows while it moves.
struct AxialAdjustment {
    AbutmentLean lean;
    int stepLimit = 30;
    bool keepApex = false;
    bool lengthen = false;
};
void axialAdjustment(const Run& run, const Site& site, Parameters& parameters, const AxialAdjustment& how);

}  // namespace positioning
