#pragma once

#include "VexelView/positioning/CostFunction.h"

namespace positioning {

/// How a screw can reach the crown from an implant that was found, and where it has to come out.
struct AbutmentChoice {
    std::optional<AbutmentLean> optimizationAbutmentAngle;  ///< only when abutments are wanted
    Vec screwEntryPoint;
    /// On which side the next search may go further: -1 or 1, for the shift to the side and for the lean.
    std::pair<double, double> abutmentOptimizationDistanceAngleOffsetSign{-1, -1};

    AbutmentChoice(const Run& run, const Site& site, const Parameters& parameters);
};

}  // namespace positioning
