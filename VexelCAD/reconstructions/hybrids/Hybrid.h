#pragma once

#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"

/// Crowns and bridges of library teeth, which are set up first. Then each tooth gets what it stands on. To panels it is
/// a Reconstruction<CrownDesign>.
namespace Hybrid {

enum Step : int {
    TeethLandmarks = 0,
    TeethAssignment = 2,
    MarginLines = 3,
    RegisterScanAbutments = 4,
    CrownBottoms = 5,
    SupportBottoms = 6,
    EmergenceProfiles = 8,
    Modelation = 9,
    ScrewAccesses = 11,
    ScrewAccessBridgeFromMergedCrowns = 12,
    Connectors = 13,
    Bridge = 14,
    Shrink = 15,
    ShrinkingConnectors = 16,
    ShrunkBridge = 17,
    ShrunkCrowns = 19,
    MillingDirection = 20,
    MillingSubtraction = 21,
    Overpress = 22,
    ParametricAbutments = 23,
    AbutmentNotch = 25,
    AbutmentOnlyFreeForm = 26,
    Finished = 28,
    CrownBridgeAbutments = 29,
    ModelBuilder = 30,
};

const WorkflowTable& Table();
void Register();

}  // namespace Hybrid
