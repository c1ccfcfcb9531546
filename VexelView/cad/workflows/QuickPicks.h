#pragma once

#include "VexelView/cad/workflows/ReconstructionDesigns.h"

/// A design that the user begins often, and how.
struct QuickPick {
    const ReconstructionDesign* design;
    const ReconstructionWay* way;
};

/// At most three: the last one, then by how often they were begun, then the first way of each design.
std::vector<QuickPick> FindQuickPicks(const std::vector<ReconstructionDesign>& designs);
void CountUse(const QuickPick& begun);
