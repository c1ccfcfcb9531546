#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// The step in which the screws get their ways through the prosthesis: margins and channels as provisionals have them.
namespace StackedPillars {

std::unique_ptr<xReconstruction> Open(const std::vector<StackedGuideDesign>& hosts);
/// All channels as one object.
Status Take(StackedGuideDesign& design, Job& job);
/// The prosthesis reaches down to the carrier guide, and is open to its screws.
Status FinishProsthesis(StackedGuideDesign& design, Job& job);

/// So that projects can hold it.
void Register();

}  // namespace StackedPillars
