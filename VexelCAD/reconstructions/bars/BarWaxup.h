#pragma once

#include "VexelCAD/reconstructions/engine/Workflow.h"

/// Of what the patient will wear over a bar: a scan that the user has chosen, or teeth that he places here.
namespace BarWaxup {

bool Has(const Design& design);

/// Leads there first from the step in which the work begins. `checks`: as many acts of its usual way come before the
/// waxup, and the others after it. A jaw without one may go on as it is.
void AddSteps(WorkflowTable& table, int first, std::size_t checks, int edit, int digital, WorkflowTable::Guest design);

}  // namespace BarWaxup
