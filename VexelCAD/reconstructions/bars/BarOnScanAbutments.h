#pragma once

#include "VexelCAD/reconstructions/engine/Workflow.h"

/// Implants that are found by their scan bodies get abutments, and these a bar.
namespace BarOnScanAbutments {

const WorkflowTable& Table();
void Register();

}  // namespace BarOnScanAbutments
