#pragma once

#include "VexelCAD/reconstructions/bars/BarDesign.h"

/// Titanium bases that were scanned in the mouth get abutments, and these a bar.
namespace BarOnCustomAbutments {

const WorkflowTable& Table();

// For other workflows that put a bar on abutments of this kind (WaxupAbutments). They hold WaxupBridgeDesigns.

/// What the base takes up of the abutment, a little wider, so that the bar keeps clear of it.
Status MakeRooms(CrownDesign& design, Job& job);
/// Each jaw's abutments on its BarRoles::Gum.
std::vector<BarDesign> Start(const WorkflowTable::Designs& hosts);

void Register();

}  // namespace BarOnCustomAbutments
