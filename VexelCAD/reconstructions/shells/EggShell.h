#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"

/// Abutments for the implants of the plan, under which the gum heals, and over them hollow crowns and bridges with ways
/// to their screws. These are lined in the mouth.
namespace EggShell {

const WorkflowTable& FromLibrary();
const WorkflowTable& FromWaxup();

void Register();

}  // namespace EggShell
