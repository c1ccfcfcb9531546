#pragma once

#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

/// What the makers of the implants allow.
namespace WaxupLimits {

/// For abutments that carry crowns of the same design.
Status NeedAbutments(CrownDesign& design, Job& job);
/// For profiles through the gum.
Status NeedProfiles(CrownDesign& design, Job& job);

}  // namespace WaxupLimits
