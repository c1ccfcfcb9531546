#pragma once

#include "VexelCAD/reconstructions/engine/Workflow.h"

/// Abutments for the implants of the plan, under which the gum heals in the shape of the later teeth: what planes leave
/// of the crowns of a waxup.
namespace TessalyEvolution {

const WorkflowTable& Table();
void Register();

}  // namespace TessalyEvolution
