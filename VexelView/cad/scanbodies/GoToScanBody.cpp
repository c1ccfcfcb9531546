/*
 * Goes back to a workflow step and, if a scan body panel opens there, makes the tooth active
 * before ReplaceMarker, which takes no tooth.
 */
#include "VexelView/cad/scanbodies/GoToScanBody.h"

#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"

void GoToScanBody(TWorkflowPage& page, int step, int tooth, bool replace, std::function<void()> arrived) {
    page.GoBackTo(step, std::move(arrived), [=](QWidget& opened) {
        auto* const panel = dynamic_cast<ScanBodiesPanel*>(&opened);
        if (!panel) return;
        panel->Choose(tooth);
        if (replace) panel->ReplaceMarker(false);
    });
}
