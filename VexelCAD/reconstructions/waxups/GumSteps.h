#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// What stands on an implant or on its base begins below the gum or above it. On an emergence profile it ends at the
/// gum all around.
namespace GumSteps {

using AbutmentWorkflow::Profile;

/// For all teeth where there is room for one.
Status FindProfiles(CrownDesign& design, Job& job);
/// The same for what doesn't follow any wax.
Status ProposeProfiles(CrownDesign& design, Job& job);
/// The insides go on to the ends of their profiles, and the wax is open there.
Status LeadInsides(CrownDesign& design, Job& job);
Status OpenWax(CrownDesign& design, Job& job);

/// That tooth's profile, or nothing.
std::optional<abutments::Profile> Find(const xReconstruction& workflow, int tooth);
Act<CrownDesign> Set(int tooth, const abutments::Profile& profile);
/// It ends on a closed line on the gum. `gum`: that was scanned apart; null: it is seen on the jaw.
Act<CrownDesign> Trace(int tooth, const std::vector<ml::vec3f>& line, const MeshPtr& gum = {});
/// It ends where it did before anything was traced.
Act<CrownDesign> Skip(int tooth);

}  // namespace GumSteps
