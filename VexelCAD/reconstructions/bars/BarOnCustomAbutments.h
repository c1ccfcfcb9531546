#pragma once

#include "VexelCAD/reconstructions/engine/Workflow.h"

/// Titanium bases that were scanned in the mouth get abutments, and these a bar.
namespace BarOnCustomAbutments {

const WorkflowTable& Table();
void Register();

}  // namespace BarOnCustomAbutments
