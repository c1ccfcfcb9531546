/*
 * Puts together the panels that edit one object and registers two of them as tool pages,
 * "ObjectEdit" and "ModelEdit". Both pages find their object by the role Model of a jaw and differ
 * in the function that builds the panel: the second calls the first and may then choose a tool in
 * it. MakeFreeformTools gives the sculpting palette alone, for callers that name their object
 * later. The end of the edit workflow, registered here too, passes the model on to the plan.
 */
#include "VexelView/cad/workflows/ObjectPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/edit/TModelEditPanel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/models/EditWorkflow.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/repair/xFillHolesWidget.h"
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

// The tools are enabled for as long as the palette lives. `object` is copied into the callback and
// asked at each call, so the caller may exchange the object meanwhile, but whatever the function
// refers to has to outlive the palette.
QWidget* MakeFreeformTools(const std::function<const xVisualObject*()>& object, QWidget* parent) {
    auto* const palette = new TFreeformToolsPalette(new TActiveToolWidget(nullptr), parent);
    xDocument::GetInputMode()->EnableFreeformTools(TToolLayer::Default, false, TFreeformTools{},
                                                   [object] { return ToolFor(object()); });
    // Runs while the palette is being destroyed, so it captures nothing of it. The input mode is
    // tested because it may be gone by then.
    QObject::connect(palette, &QObject::destroyed, [] {
        if (const auto& input = xDocument::GetInputMode()) input->DisableFreeformTools(TToolLayer::Default);
    });
    return palette;
}

/// A base needs a scan with one border: the tool for the others is open at once.
static QWidget* MakeModelEditPanel(xVisualObject& object, QWidget* parent) {
    QWidget* const panel = MakeEditPanel(object, parent);
    const xPolyDataPtr borders = MakePolyData();
    xMeshLibrary::BoundaryEdges(object.GetMesh(), borders.get());
    // More than one line among the boundary edges counts as more than one border: with 0 or 1 the
    // panel stays as MakeEditPanel built it, with 2 the tool that fills holes is chosen.
    if (borders->GetNumberOfLines() > 1)
        panel->findChild<TModelEditPanel*>()->GetParams().SetTool(xFillHolesWidget::Kind);
    return panel;
}

void RegisterObjectPanel() {
    for (const auto& [name, panel] : {std::pair("ObjectEdit", &MakeEditPanel), {"ModelEdit", &MakeModelEditPanel}})
        RegisterToolPage(name, {.object =
                                    [](const xReconstruction& workflow, int jaw) {
                                        return workflow.Find({Roles::Model, 0}, jaw);
                                    },
                                .nothing = QObject::tr("The project has no scan to edit."),
                                .panel = panel,
                                .pieces = &Roles::Model});
    WorkflowPanels::RegisterEnd(EditWorkflow::Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Roles::Model, workflow.GetName()}}, QObject::tr("The edited surface is in the plan."));
    });
}
