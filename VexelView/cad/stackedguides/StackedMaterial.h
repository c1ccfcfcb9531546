#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/stackedguides/StackedSites.h"

class TSurface;
class TMainForm;

/// What the plan gives to guides that stack.
namespace stackedmaterial {

/// Settings: what is left between sleeves and guides, in mm.
inline constexpr auto Tolerances = "VadoraPlugin", PinToleranceKey = "PinSleeveTolerance",
                      SleeveToleranceKey = "ImplantSleeveTolerance";

/// The jaw's implants and pins.
Result<std::shared_ptr<const StackedPlan>> TakePlan(TMainForm& form, bool isUpper);
/// The usual scan with all that belongs to it, to begin with. `asksKind`: the user chooses which guides he wants.
Result<WorkflowCase> Take(TMainForm& form, bool asksKind);
/// As they are planned now; they are to be seen beside the guides.
std::vector<int> TakeNerves(TMainForm& form);

/// So that the guides know what they were made of: scans of the plan, and all that is planned for their jaw.
void KeepSources(const xReconstruction& workflow, const std::vector<TSurface*>& scans, bool isUpper,
                 const TMainForm& form);
/// The same for what they begin with.
void KeepSources(const xReconstruction& workflow, const TMainForm& form);
/// Before the user goes on with guides that were left: what has changed among their implants and pins is taken anew.
/// Guides that were cut already are made anew from their shell.
void FollowPlan(xReconstruction& workflow, TMainForm& form);

}  // namespace stackedmaterial
