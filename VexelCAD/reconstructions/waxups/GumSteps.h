#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// What stands on an implant or on its base begins below the gum or above it. On an emergence profile it ends at the
/// gum all around.
namespace GumSteps {

using AbutmentWorkflow::Profile;

/// A step of its own on a way out of the step of the insides. That way can still be gone directly.
void Add(WorkflowTable& table, int bottoms, int step, int to);

/// That tooth's profile, or nothing.
std::optional<abutments::Profile> Find(const xReconstruction& workflow, int tooth);
Act<CrownDesign> Set(int tooth, const abutments::Profile& profile);
/// It ends on a closed line on the gum.
Act<CrownDesign> Trace(int tooth, const std::vector<ml::vec3f>& line);
/// It ends where it did before anything was traced.
Act<CrownDesign> Skip(int tooth);

}  // namespace GumSteps
