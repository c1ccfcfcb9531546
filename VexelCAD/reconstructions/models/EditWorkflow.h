#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"

/// Mends and shapes scans with the tools of the CAD module. What is done so far stays in the project.
namespace EditWorkflow {

extern const Workflow<Design> Table;

void Register();

}  // namespace EditWorkflow
