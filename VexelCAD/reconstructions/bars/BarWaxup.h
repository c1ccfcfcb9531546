#pragma once

#include "VexelCAD/reconstructions/engine/Workflow.h"

/// Of what the patient will wear over a bar: a scan that the user has chosen, or teeth that he places here.
namespace BarWaxup {

/// As it was placed here, so that it can be moved on once the bar is finished.
inline constexpr Role Tooth{"WaxupToothId", TCADObjectType::Generic, "Waxup Tooth"};

bool Has(const Design& design);
bool HasTeeth(const Design& design);
/// On these jaws. Teeth that were placed before can be taken again.
std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& jaws);
/// What the user has made there, with its teeth.
Status Take(Design& design, Job& job);
/// For the workflow of the bar itself.
void HandOn(const Design& from, Design& to);

/// Leads there first from the step in which the work begins. `checks`: as many acts of its usual way come before the
/// waxup, and the others after it. A jaw without one may go on as it is.
void AddSteps(WorkflowTable& table, int first, std::size_t checks, int edit, int digital, WorkflowTable::Guest design);

}  // namespace BarWaxup
