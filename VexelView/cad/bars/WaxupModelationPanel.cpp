/*
 * Builds the page on which a waxup is shaped: contacts at the top, then the cuts against other
 * scans, and the edit tools in the remaining height. A cut runs as one change of the workflow,
 * with the offset, roundness and jaws chosen in its controls.
 */
#include "VexelView/cad/bars/WaxupModelationPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/reconstructions/bars/Overdenture.h"
#include "VexelCAD/reconstructions/waxups/CutWaxup.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "VexelView/cad/smile/ContactsBar.h"
#include "VexelView/cad/smile/OcclusalCut.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

using WaxupWorkflow::Waxup;

namespace {

QWidget* MakePanel(xReconstruction& workflow, TMainForm& form, QWidget* parent) {
    auto* const page = new QWidget(parent);
    auto* const column = new QVBoxLayout(page);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(new ContactsBar(workflow, Waxup, page));
    const auto add = [&](const Role& scan, const OcclusalCut::Texts& texts) {
        const auto designs = workflow.Take();
        // The cut is offered as soon as one design has the scan, and left out only when none has
        // it.
        if (std::ranges::none_of(designs, [&](const auto& design) { return design->Mesh(scan); })) return;
        // The role and the title are copied because the cut runs after this function has returned;
        // the workflow is held by reference and must outlive the page.
        const auto cut = [&workflow, scan, title = texts.title](float offset, float roundness, const auto& jaws) {
            const Act<Design> act = WaxupWorkflow::CutWaxup(scan, offset, roundness, jaws);
            return workflow.Change(title, {Workflow<Design>::Any(act)});
        };
        column->addWidget(new OcclusalCut(cut, form, page, texts));
    };
    add(CrownWorkflow::Antagonist,
        {"btnCutOcclusal", QObject::tr("Cut Occlusal"), QObject::tr("Nothing reaches into the other jaw.")});
    // The same page serves several workflows. Over a bar, the scan of the own jaw is cut as gum,
    // so only the wording changes.
    const bool isOverBar = workflow.GetTable().element == QString(Overdenture::Table().element);
    add(Roles::Model, {"btnCutApproximal", isOverBar ? QObject::tr("Cut Gingiva") : QObject::tr("Cut Approximal"),
                       QObject::tr("The waxup doesn't reach into the scan of its jaw."), 0});
    column->addWidget(WorkflowPanels::Open("WaxupEdit", workflow, form, page), 1);
    return page;
}

}  // namespace

void RegisterWaxupModelation() {
    WorkflowPanels::Register("WaxupModelation", MakePanel);
}
