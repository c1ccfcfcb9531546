#pragma once

#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"

/// Crowns and bridges of library teeth, which are set up first. Then each tooth gets what it stands on. To panels it is
/// a Reconstruction<CrownDesign>.
namespace Hybrid {

const WorkflowTable& Table();
void Register();

}  // namespace Hybrid
