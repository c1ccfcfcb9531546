#pragma once

#include "VexelView/positioning/CostFunction.h"

namespace positioning {

struct OptimisedImplant {
    Parameters parameters;  ///< seven, in real units
    std::optional<AbutmentLean> abutment;
    Vec screwEntryPoint;  ///< where the screw has to leave the crown
};

/// Looks for the best implant at the selected site. Nothing comes back after a cancel. `progress` hears the part of the
/// tooth's work that is done.
std::optional<OptimisedImplant> OptimiseImplant(const Run& run, const Site& site, Job& job,
                                                const std::function<void(double)>& progress);

}  // namespace positioning
