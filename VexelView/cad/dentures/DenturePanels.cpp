#include "VexelView/cad/dentures/DenturePanels.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"
#include "VexelView/cad/dentures/BasePanel.h"
#include "VexelView/cad/dentures/FinalizePanel.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"

using namespace DentureWorkflow;

namespace {

template <class Panel>
void RegisterOwn(const char* name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new Panel(workflow, parent);
    });
}

}  // namespace

void RegisterDenturePanels() {
    RegisterDentureTools();
    RegisterOwn<DentureBasePanel>("DentureBase");
    RegisterOwn<DentureFinalizePanel>("DentureFinalize");
    for (const char* const name : {"DentureGingiva", "DentureFinalized"})
        RegisterToolPage(name, {.object =
                                    [](const xReconstruction& workflow, int jaw) {
                                        return workflow.Find({Base, 0}, jaw);
                                    },
                                .nothing = QObject::tr("Denture bases have to be defined first."),
                                .panel = MakeEditPanel});
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Base, "Denture"}, {DentureWorkflow::Tooth, "Denture Tooth"}},
               QObject::tr("The denture is in the plan. Its file is written on the export page."));
    });
}
