#pragma once

#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

namespace CrownWorkflow {

/// Every pontic needs a prepared tooth on each side, and a jaw at least one crown.
Status CheckTeeth(const CrownDesign& design);

/// What the tooth gets; nothing: it leaves the design, with its margin line. Another one is added. Refuses what can't
/// be made. For the step of the margin lines.
Act<CrownDesign> SetTooth(int tooth, std::optional<Tooth> kind);

/// Neighbours whose crowns run into each other at their margins.
std::vector<std::pair<int, int>> GetBottomCollisionPairs(const CrownDesign& design);

}  // namespace CrownWorkflow
