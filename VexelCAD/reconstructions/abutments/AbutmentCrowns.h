#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Crowns on implants.
struct ImplantCrownDesign : CrownDesign {
    AbutmentPlans profiles;  ///< only their seats and profiles count
    PerTooth<int> bases;     ///< 1 where the implant has one

    Result<xPolyDataPtr> LeadOn(int tooth, xPolyDataPtr inside, Job& job) const override;
    static void Fields(auto&& field) {
        CrownDesign::Fields(field);
        field("EmergencyProfiles", &ImplantCrownDesign::profiles);
        field("ImplantBases", &ImplantCrownDesign::bases);
    }
};

/// Crowns on finished abutments, or in their place: the steps of crowns on prepared teeth, whose margins are known
/// here.
namespace AbutmentCrowns {

using CrownWorkflow::Antagonist;

std::unique_ptr<xReconstruction> Open(const std::vector<AbutmentDesign>& hosts);
/// They are cemented onto the bases of the implants, or screwed onto the implants themselves, and lead through the gum.
std::unique_ptr<xReconstruction> OpenOnImplants(const std::vector<AbutmentDesign>& hosts);
/// What the first ones begin with.
CrownDesign Begin(const AbutmentDesign& host);
/// Where such a crown sits: on the base, or on the implant's platform.
xPolyDataPtr MakeSeat(const AbutmentDesign& host, int tooth);
/// The closed bodies by their teeth.
std::map<int, MeshPtr> Finished(const xReconstruction& crowns, int jaw);
/// The tooth under which the body of each tooth in a bridge is kept.
PerTooth<int> Bridges(const xReconstruction& crowns, int jaw);
/// What was pressed over them, if anything.
std::map<int, MeshPtr> Layers(const xReconstruction& crowns, int jaw);

}  // namespace AbutmentCrowns
