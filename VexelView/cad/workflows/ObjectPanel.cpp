#include "VexelView/cad/workflows/ObjectPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/edit/TModelEditPanel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/models/EditWorkflow.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/window/TMainForm.h"

QWidget* MakeEditPanel(xVisualObject& object, QWidget* parent) {
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(new TFreeformToolsPalette(new TActiveToolWidget(nullptr), panel));
    column->addWidget(new TModelEditPanel(&object, {}, panel), 1);
    return panel;
}

void RegisterObjectPanel() {
    RegisterToolPage("ObjectEdit", {.object =
                                        [](const xReconstruction& workflow, int jaw) {
                                            return workflow.Find({Roles::Model, 0}, jaw);
                                        },
                                    .nothing = QObject::tr("The project has no scan to edit."),
                                    .panel = MakeEditPanel});
    WorkflowPanels::RegisterEnd(EditWorkflow::Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Roles::Model, workflow.GetName()}}, QObject::tr("The edited surface is in the plan."));
    });
}
