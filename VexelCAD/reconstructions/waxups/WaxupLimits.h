#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

/// What the makers of the implants allow.
namespace WaxupLimits {

using Limits = std::vector<AbutmentWorkflow::Limit>;

/// For abutments that carry crowns of the same design.
Limits OfAbutment(const WaxupBridgeDesign& design, int tooth);
Status NeedAbutments(CrownDesign& design, Job& job);
/// For profiles through the gum.
Limits OfProfile(const WaxupBridgeDesign& design, int tooth);
Status NeedProfiles(CrownDesign& design, Job& job);

}  // namespace WaxupLimits
