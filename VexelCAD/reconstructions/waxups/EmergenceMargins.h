#pragma once

#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

/// Crowns that are split: below a line that the user traces on them they become the lower part of their abutments.
namespace EmergenceMargins {

/// What is left of the crown. Its border is the line.
inline constexpr Role Above{"EmergenceMarginId", TCADObjectType{5}, "Crown Merged"};

/// Crowns on screws that don't lead through the gum on a profile of their own.
std::vector<int> TeethOf(const Design& design);
bool IsFor(const xReconstruction& workflow, int tooth);
/// Splits the tooth's crown there. A line that isn't defined leaves it whole.
Act<CrownDesign> Trace(const xMarginLine& line);
/// Refuses while a tooth lacks its line.
Status Need(CrownDesign& design, Job& job);

/// An abutment's underside up to the line; null for a crown that isn't split.
Result<xPolyDataPtr> LeadOut(const CrownDesign& design, int tooth, xPolyData* inside, Job& job);

}  // namespace EmergenceMargins
