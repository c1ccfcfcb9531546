#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

using namespace CrownWorkflow;
using Roles::Model;

// clang-format off
void CrownWorkflow::AddBridgeSteps(Workflow<CrownDesign>& table) {
    table.from(Modelation)
            .next(2, MergedBridge, QT_TR_NOOP("Fully Anatomical"), {FinishCrowns(Finished)})
        .step(MergedBridge, QT_TR_NOOP("Free Form Modeling"), "CrownFinish").makes({Finished})
            .shows({{Model, 1}, {Finished, 1}});
}
// clang-format on
