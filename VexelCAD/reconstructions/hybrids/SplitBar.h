#pragma once

#include "VexelCAD/reconstructions/bars/BarWorkflow.h"

/// A waxup becomes two bodies: a bar on the implants, within it, and what goes over that. The bar is a workflow of its
/// own that stands in for a step, and gets what other bars get.
namespace SplitBar {

/// The waxup, cut back by what has to stay over the bar.
inline constexpr Role SplitWaxup{"SplitBarWaxupId", TCADObjectType{220}, "Split Bar Waxup"};

/// Leads on from the step of the screws. Once the bar is finished, the rest of the waxup follows as an overdenture.
void AddStep(WorkflowTable& waxup, int screws, int number);

void Register();

}  // namespace SplitBar
