#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// Where the guides end at the back. In sets for taking bone away they end where they are drawn.
namespace StackedGuideWorkflow {

inline constexpr Role Limit{"TailCuttingPlaneId", TCADObjectType{199}, "Start Limit"};
inline constexpr int EndLimit = 2;  ///< the number of the other one

/// Behind the outermost implants and pins. A single implant has no line that could end.
Status InitializeLimits(StackedGuideDesign& design, Job& job);
Act<StackedGuideDesign> SetLimits(const std::vector<ml::vec3d>& line);
std::vector<ml::vec3d> MiddleOf(const StackedGuideDesign& design);
Status CutLimits(stacked::GuidePieces& pieces, const StackedGuideDesign& design, Job& job);

}  // namespace StackedGuideWorkflow
