#pragma once

#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

namespace CrownWorkflow {

/// Asks before whole crowns become one body that pass through each other, though no pontic joins them.
Status ConfirmJoining(CrownDesign& design, Job& job);

}  // namespace CrownWorkflow
