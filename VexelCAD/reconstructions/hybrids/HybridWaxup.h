#pragma once

#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"

/// Crowns, bridges and full arches that were modelled in wax, which was scanned or is designed here. Each tooth may
/// stand on something else. To panels it is a Reconstruction<CrownDesign>.
namespace HybridWaxup {

enum Step : int {
    TeethAssignment = 0,
    MarginLines = 1,
    RegisterScanAbutments = 2,
    CrownBottoms = 3,
    SupportBottoms = 4,
    EmergenceProfiles = 6,
    Modelation = 7,
    ScrewAccesses = 9,
    ScrewAccessBridgeFromMergedCrowns = 10,
    Shrink = 11,
    ShrunkCrowns = 12,
    MillingDirection = 13,
    MillingSubtraction = 14,
    Overpress = 15,
    ParametricAbutments = 16,
    AbutmentNotch = 17,
    Finished = 19,
    CrownBridgeAbutments = 20,
    AbutmentOnlyFreeForm = 21,
    ModelBuilder = 23,
    DigitalWaxup = 24,
    WaxupEdit = 26,
    SplitBarMargin = 27,
};

const WorkflowTable& Table();
/// The same steps, for what is worn over a scanned bar or telescopes.
const WorkflowTable& StructureTable();
void Register();

}  // namespace HybridWaxup
