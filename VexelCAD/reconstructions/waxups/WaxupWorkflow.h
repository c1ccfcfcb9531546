#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Crowns and bridges that were modelled in wax. They go the way of those from the library: only their outsides come
/// from a scan.
namespace WaxupWorkflow {

/// As it was scanned.
inline constexpr Role Waxup{"WaxupId", TCADObjectType{12}, "Waxup"};
/// Its part for one tooth, as the user shaped it for an earlier design.
inline constexpr Role Shaped{"WaxupMergedId", TCADObjectType{67}, "Waxup Merged"};

const WorkflowTable& Table();

/// The crowns' table for waxups, with its steps under the numbers that projects know. Steps without one are left out,
/// and so are the ways there. `labels`: of the ways out of the first two.
WorkflowTable MakeTable(const std::map<int, int>& numbers, std::array<const char*, 2> labels);
/// The scan that was chosen for that jaw, of one or both that get something; or null.
MeshPtr WaxupOf(const WorkflowCase& material, int jaw, std::size_t jaws);
/// The first designs, with the waxup in them.
Result<std::vector<CrownDesign>> Begin(const WorkflowCase& material);
/// The same for tables with AddDigitalWaxup, which also begin without one.
Result<std::vector<CrownDesign>> BeginAnyhow(const WorkflowCase& material);

/// The waxup's parts stand where crowns from the library would. Those that were shaped before, for what these crowns
/// stand on now, keep that shape. Parts that stand there already stay.
Status TakeWaxup(CrownDesign& design, Job& job);
/// The neck of a closed tooth may end above the margin, and its underside would be folded into the crown, which
/// couldn't be closed. What comes through the wax keeps it from closing, too, and has to be covered before.
Status OpenFolded(CrownDesign& design, Job& job);

/// Wax of neighbours may reach into the room for a prepared tooth, and a bridge wouldn't go on.
Status ClearSeats(CrownDesign& design, Job& job);

/// A way from the margins to a printable model with them, under that number.
void AddModelSetup(WorkflowTable& table, int step);
/// Who has no waxup designs one in that step, before the usual way from the margins goes on.
void AddDigitalWaxup(WorkflowTable& table, int step);

void Register();

}  // namespace WaxupWorkflow
