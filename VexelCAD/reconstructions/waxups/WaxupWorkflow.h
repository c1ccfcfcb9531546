#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Crowns and bridges that were modelled in wax. They go the way of those from the library: only their outsides come
/// from a scan.
namespace WaxupWorkflow {

/// As it was scanned.
inline constexpr Role Waxup{"WaxupId", TCADObjectType{12}, "Waxup"};

const WorkflowTable& Table();

/// The crowns' table for waxups, with its steps under the numbers that projects know. Steps without one are left out,
/// and so are the ways there. `labels`: of the ways out of the first two.
WorkflowTable MakeTable(const std::map<int, int>& numbers, std::array<const char*, 2> labels);
/// The first designs, with the waxup in them.
Result<std::vector<CrownDesign>> Begin(const WorkflowCase& material);

void Register();

}  // namespace WaxupWorkflow
