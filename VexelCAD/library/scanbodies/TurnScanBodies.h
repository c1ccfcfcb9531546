#pragma once

#include "VexelCAD/library/scanbodies/RemoveScanBodies.h"

/// A scan body that can stand in its implant in several ways.
struct TurnableScanBody : StandingScanBody {
    double step = 0;  ///< from one to the next, in degrees; 0: there is only one
    int steps = 0;    ///< by which it was turned
};

/// Turns them so that those that follow each other touch as little as they can, and then the scan.
void TurnApart(std::vector<TurnableScanBody>& bodies, xPolyData& scan);
