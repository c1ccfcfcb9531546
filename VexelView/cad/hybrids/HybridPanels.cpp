#include "VexelView/cad/hybrids/HybridPanels.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "VexelView/cad/hybrids/TeethAssignmentPanel.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

void RegisterHybridPanels() {
    WorkflowPanels::Register("TeethAssignment", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new TeethAssignmentPanel(dynamic_cast<CrownReconstruction&>(workflow), parent);
    });
    RegisterToolPage("WaxupEdit", {.object =
                                       [](const xReconstruction& workflow, int jaw) {
                                           return workflow.Find({WaxupWorkflow::Waxup, 0}, jaw);
                                       },
                                   .nothing = QObject::tr("Waxup has to be selected first."),
                                   .panel = MakeEditPanel});
}
