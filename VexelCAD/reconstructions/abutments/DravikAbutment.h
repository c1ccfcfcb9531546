#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"

/// Custom abutments on implants that coded healing abutments tell of.
namespace DravikAbutment {

const WorkflowTable& Table();
void Register();

}  // namespace DravikAbutment
