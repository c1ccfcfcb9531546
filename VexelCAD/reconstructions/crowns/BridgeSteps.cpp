/*
 * Adds the bridge part to the table of steps: from Modelation one way leads through a step with
 * connectors to one united bridge, and the other joins touching crowns directly.
 */
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

using namespace CrownWorkflow;
using Roles::Model;

namespace {

bool HasSeveral(const CrownDesign& design) {
    return design.teeth.size() > 1;
}

}  // namespace

// clang-format off
void CrownWorkflow::AddBridgeSteps(Workflow<CrownDesign>& table) {
    // Both ways run FinishCrowns(Whole) first, as FindConnectors and JoinTouching work on the
    // Whole meshes. The connectors are offered only for two teeth or more.
    table.from(Modelation)
            .next(1, Connectors, QT_TR_NOOP("Fully Anatomical Connectors"), {FinishCrowns(Whole), FindConnectors})
                .when(HasSeveral)
            .next(2, MergedBridge, QT_TR_NOOP("Fully Anatomical"), {FinishCrowns(Whole), JoinTouching})
        .step(MergedBridge, QT_TR_NOOP("Free Form Modeling"), "CrownFinish").makes({Whole, Finished})
            .shows({{Model, 1}, {Finished, 1}})
        .step(Connectors, QT_TR_NOOP("Connectors"), "CrownConnectors").makes({Whole, ConnectorBody})
            .shows({{Model, 1}, {Whole, 1}, {ConnectorBody, 1}})
            .next(0, ConnectedBridge, QT_TR_NOOP("Next Step"), {CreateBridges})
        .step(ConnectedBridge, QT_TR_NOOP("Free Form Modeling"), "CrownFinish").makes({Finished})
            .shows({{Model, 1}, {Finished, 1}});
}
// clang-format on
