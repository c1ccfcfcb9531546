#pragma once

#include "VexelCAD/tools/review/FinishedBody.h"
#include "VexelView/cad/crowns/CrownPanel.h"

/// The finished bodies with what they have to fit. Copies of the bodies, since tools still work on them.
std::vector<FinishedBody> TakeFinishedBodies(const CrownReconstruction& workflow);
/// What the design itself tells: connectors that are too thin.
std::vector<Finding> FindThinConnectors(const CrownReconstruction& workflow);
