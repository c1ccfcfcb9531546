#pragma once

#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"

/// Crowns, bridges and full arches that were modelled in wax, which was scanned or is designed here. Each tooth may
/// stand on something else. To panels it is a Reconstruction<CrownDesign>.
namespace HybridWaxup {

enum Step : int { TeethAssignment = 0, SplitBarMargin = 27 };

const WorkflowTable& Table();
/// The same steps, for what is worn over a scanned bar or telescopes.
const WorkflowTable& StructureTable();
void Register();

}  // namespace HybridWaxup
