#pragma once

#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

namespace CrownWorkflow {

/// Every pontic needs a prepared tooth on each side, and a jaw at least one crown.
Status CheckTeeth(const CrownDesign& design);

/// What the tooth gets; nothing: it leaves the design, with its margin line. Another one is added. Refuses what can't
/// be made. For the step of the margin lines.
Act<CrownDesign> SetTooth(int tooth, std::optional<Tooth> kind);

/// The same once there are crowns: what the others have by then is made for the tooth, too. A prepared tooth needs its
/// margin line.
Act<CrownDesign> ChangeTooth(int tooth, std::optional<Tooth> kind);
/// Another margin line for a tooth whose crown is there: it is led to its new edge.
Act<CrownDesign> ReviseMargin(const xMarginLine& line);
/// Other directions for such teeth. Their insides are made anew with the values that each had.
Act<CrownDesign> Redirect(const Act<CrownDesign>& turn);

/// Neighbours whose crowns run into each other at their margins.
std::vector<std::pair<int, int>> GetBottomCollisionPairs(const CrownDesign& design);

}  // namespace CrownWorkflow
