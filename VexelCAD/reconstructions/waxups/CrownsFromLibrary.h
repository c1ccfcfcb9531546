#pragma once

#include "VexelCAD/reconstructions/engine/Workflow.h"

/// The workflow of crowns from the library, with its ways to telescopes and to a printable model.
namespace CrownsFromLibrary {

const WorkflowTable& Table();

void Register();

}  // namespace CrownsFromLibrary
