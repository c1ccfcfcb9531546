#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Crowns on finished abutments, or in their place: the steps of crowns on prepared teeth, whose margins are known
/// here.
namespace AbutmentCrowns {

using CrownWorkflow::Antagonist;

std::unique_ptr<xReconstruction> Open(const std::vector<AbutmentDesign>& hosts);
/// They are cemented onto the bases of the implants, or screwed onto the implants themselves, and lead through the gum.
std::unique_ptr<xReconstruction> OpenOnImplants(const std::vector<AbutmentDesign>& hosts);
/// What the first ones begin with.
CrownDesign Begin(const AbutmentDesign& host);
/// The workflow of the first ones, for whoever has something else that is prepared already.
const WorkflowTable& CrownTable();
/// Where such a crown sits: on the base, or on the implant's platform.
xPolyDataPtr MakeSeat(const AbutmentDesign& host, int tooth);
/// The closed bodies by their teeth.
std::map<int, MeshPtr> Finished(const xReconstruction& crowns, int jaw);
/// The tooth under which the body of each tooth in a bridge is kept.
PerTooth<int> Bridges(const xReconstruction& crowns, int jaw);
/// What was pressed over them, if anything.
std::map<int, MeshPtr> Layers(const xReconstruction& crowns, int jaw);

/// So that projects can hold them.
void Register();

}  // namespace AbutmentCrowns
