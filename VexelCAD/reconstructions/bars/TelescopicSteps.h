#pragma once

#include "VexelCAD/reconstructions/bars/BarWorkflow.h"

/// In place of a bar from abutment to abutment: a band around all of them, along whose wall the denture slides down.
/// Merged with them it goes the way of other bars.
namespace TelescopicBar {

enum Step : int { InsertDirection = 23, MarginLine = 24, Shape = 25 };

/// What it is made of changes, and the body, if it is there already.
Act<BarDesign> SetShape(const TelescopicShape& plan);

void AddSteps(Workflow<BarDesign>& bar);
/// `start`: as for other bars. Its margin line is drawn around the abutments first. `inRows`: where teeth are left out
/// between them another bar begins.
std::unique_ptr<xReconstruction> Open(std::vector<BarDesign> start, const WorkflowTable& table = BarWorkflow::Table(),
                                      bool inRows = false);

}  // namespace TelescopicBar
