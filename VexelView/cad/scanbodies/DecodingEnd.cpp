#include "VexelView/cad/scanbodies/DecodingEnd.h"

#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/scanabutments/TessalyDecoding.h"
#include "VexelView/cad/scanbodies/TTessalyDecodingPreviewWidget.h"
#include "VexelView/cad/workflows/EndLabels.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/window/TMainForm.h"

void RegisterDecodingEnd() {
    const QString element = TessalyDecoding::Table.element;
    EndLabels::Register(element, QObject::tr("Export"));
    // Who exports nothing stays in the step.
    WorkflowPanels::RegisterQuestion(element, [](xReconstruction& workflow, TMainForm& form, int choice) {
        return choice != WorkflowPanels::Finalize ||
               TTessalyDecodingPreviewWidget::Run(workflow, false, &form).has_value();
    });
    WorkflowPanels::RegisterEnd(element, [](xReconstruction&, TMainForm&) {});
}
