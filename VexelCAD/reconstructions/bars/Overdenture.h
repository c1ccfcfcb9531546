#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/steps/Blockout.h"

/// To panels of crowns it is a bridge, a Reconstruction<CrownDesign>.
struct OverdentureDesign : CrownDesign {
    ml::vec3d up;                              ///< out of the gum, between the abutments of the bar
    TBlockoutParams blockout{.Retention = 0};  ///< the bar is rigid, too: nothing can click onto it
    bool isModelled = false;                   ///< its wax was before the bar

    static void Fields(auto&& field) {
        CrownDesign::Fields(field);
        field("Axis", &OverdentureDesign::up);
        field("BlockoutReconstruction", &OverdentureDesign::blockout);
        field("WaxupModelled", &OverdentureDesign::isModelled);
    }
};

/// What the patient wears over a finished bar, from the scan of its waxup. It stands in for a step after the bar.
namespace Overdenture {

enum Step : int {
    Blockout = 0,
    FreeFormModeling = 1,
    Direction = 2,
    MillingDirection = 3,
    MillingSubtraction = 4,
    Milled = 5,
    WaxupModelation = 6
};

/// To the panels of crowns it is the finished body.
inline constexpr Role Body{CrownWorkflow::Finished.element, TCADObjectType{60}, "Overdenture"};

const WorkflowTable& Table();
/// `hosts`: bars.
std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts);

}  // namespace Overdenture
