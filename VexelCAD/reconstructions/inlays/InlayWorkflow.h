#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Inlays, onlays and veneers: what fills the cavity of a tooth. The steps are those of crowns; what differs is where
/// they sit, which their designs say. Instead, an abutment may stand in the cavity and carry a crown.
namespace InlayWorkflow {

const WorkflowTable& Table();

void Register();

}  // namespace InlayWorkflow
