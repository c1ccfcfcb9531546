#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Crowns and bridges that were modelled in wax. They go the way of those from the library: only their outsides come
/// from a scan.
namespace WaxupWorkflow {

/// As it was scanned.
inline constexpr Role Waxup{"WaxupId", TCADObjectType{12}, "Waxup"};
/// Its part for one tooth, as the user shaped it for an earlier design.
inline constexpr Role Shaped{"WaxupMergedId", TCADObjectType{67}, "Waxup Merged"};

/// The scan that was chosen for that jaw, of one or both that get something; or null.
MeshPtr WaxupOf(const WorkflowCase& material, int jaw, std::size_t jaws);
/// The first designs, with the waxup in them.
Result<std::vector<CrownDesign>> Begin(const WorkflowCase& material);
/// The same for those that also begin without one, and have it designed.
Result<std::vector<CrownDesign>> BeginAnyhow(const WorkflowCase& material);

/// The waxup's parts stand where crowns from the library would. Those that were shaped before, for what these crowns
/// stand on now, keep that shape. Parts that stand there already stay.
Status TakeWaxup(CrownDesign& design, Job& job);
/// Another scan, for that jaw. Crowns that have their shapes from the old one are taken anew.
Act<CrownDesign> ReplaceWaxup(int jaw, const MeshPtr& scan);
/// The neck of a closed tooth may end above the margin, and its underside would be folded into the crown, which
/// couldn't be closed. What comes through the wax keeps it from closing, too, and has to be covered before.
Status OpenFolded(CrownDesign& design, Job& job);

/// Merges the crowns, once they are open where they have to be.
Status MergeWaxup(CrownDesign& design, Job& job);
/// Opens the design of a waxup. Crowns of the library stand over the prepared teeth already, down to their margins:
/// where the user marks a tooth on its stump, that would come through it.
std::unique_ptr<xReconstruction> DesignWaxup(const WorkflowTable::Designs& hosts);
Status TakeDigitalWaxup(Design& design, Job& job);
Status NeedWaxup(CrownDesign& design, Job& job);
/// The jaw with its margins, to print it.
std::unique_ptr<xReconstruction> SetUpModel(const WorkflowTable::Designs& hosts);

/// Wax of neighbours may reach into the room for a prepared tooth, and a bridge wouldn't go on.
Status ClearSeats(CrownDesign& design, Job& job);

}  // namespace WaxupWorkflow
