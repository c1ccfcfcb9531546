/*
 * Ends the decoding workflow with an export in place of the usual finish. RegisterDecodingEnd ties
 * a label, a question and an end to the workflow's element name; the question runs Export when the
 * user finalizes, and its answer decides whether the step is left.
 */
#include "VexelView/cad/scanbodies/DecodingEnd.h"

#include <QTimer>

#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/scanabutments/TessalyDecoding.h"
#include "VexelView/cad/scanbodies/TTessalyDecodingPreviewWidget.h"
#include "VexelView/cad/workflows/EndLabels.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/window/TMainForm.h"

/// Who exports nothing stays in the step. A window that was opened to decode goes on with the next case, or closes.
static bool Export(const xReconstruction& workflow, TMainForm& form) {
    const bool isOnly = form.Services.Extra.task == PlannerTask::Decoding;
    const std::optional<bool> repeats = TTessalyDecodingPreviewWidget::Run(workflow, isOnly, &form);
    // No value from the preview means that nothing was exported, and the step stays open.
    // Otherwise an ordinary window just goes on.
    if (!repeats || !isOnly) return repeats.has_value();
    // Closing waits for the event loop, so that the callbacks still running on the form can return
    // first.
    if (!*repeats)
        QTimer::singleShot(0, &form, &QWidget::close);
    else if (TWorkflowPage* const page = TWorkflowPage::FindOpen(form))
        page->AddReconstruction(workflow.GetElementName());
    return true;
}

void RegisterDecodingEnd() {
    const QString element = TessalyDecoding::Table.element;
    EndLabels::Register(element, QObject::tr("Export"));
    WorkflowPanels::RegisterQuestion(element, [](xReconstruction& workflow, TMainForm& form, int choice) {
        return choice != WorkflowPanels::Finalize || Export(workflow, form);
    });
    // Empty, since the export was already done by the question.
    WorkflowPanels::RegisterEnd(element, [](xReconstruction&, TMainForm&) {});
}
