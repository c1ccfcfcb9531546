#include "VexelView/cad/hybrids/HybridPanels.h"

#include <QApplication>
#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/hybrids/TeethAssignmentPanel.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/xError.h"

namespace {

bool IsCrown(const CrownReconstruction& workflow, const xVisualObject& object) {
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Restored())
            for (const Role& role : {CrownWorkflow::Merged, CrownWorkflow::Crown, CrownWorkflow::Bottom})
                if (workflow.Find({role, tooth}) == &object) return true;
    return false;
}

/// Leads back to where that is decided. What was traced, found and shaped comes back on the way on.
bool LeadToKinds(CrownReconstruction& workflow, TMainForm& form) {
    const auto step = FindStep(workflow, "TeethAssignment");
    TWorkflowPage* const page = TWorkflowPage::FindOpen(form);
    if (!step || !page) return false;
    const auto keep = [&workflow, before = workflow.Take()] {
        (void)workflow.Change(QObject::tr("Modify Reconstruction Type"),
                              {ScanAbutmentWorkflow::KeepShapes(before)});  // can't fail
    };
    page->GoBackTo(*step, keep, {});
    return true;
}

void AddKindEntry(QMenu& menu, const xVisualObject& object) {
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const int id = known->GetId();
        const CrownReconstruction* const workflow = FindCrownWorkflow(id);
        const auto step = workflow ? FindStep(*workflow, "TeethAssignment") : std::nullopt;
        if (!step || *step == workflow->GetWizardStep() || !IsCrown(*workflow, object)) continue;
        QObject::connect(
            menu.addAction(QObject::tr("Modify Reconstruction Type")), &QAction::triggered, qApp,
            [id] {
                auto* const found = FindCrownWorkflow(id);
                auto* const form = dynamic_cast<TMainForm*>(frmmainform.data());
                if (found && form) LeadToKinds(*found, *form);
            },
            Qt::QueuedConnection);
    }
}

}  // namespace

void RegisterHybridPanels() {
    OfferObjectEntries(AddKindEntry);
    OfferKinds(LeadToKinds);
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
