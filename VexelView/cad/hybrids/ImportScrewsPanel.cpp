/*
 * Offers a side panel, on the screw step of a hybrid made over a scanned structure, that takes
 * over screw channels from another reconstruction. The possible sources are collected when the
 * panel is made; the button then lets the user choose one in a dialog and writes its channels into
 * the workflow as one change.
 */
#include "VexelView/cad/hybrids/ImportScrewsPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/hybrids/HybridWaxup.h"
#include "VexelCAD/reconstructions/hybrids/ScrewSources.h"
#include "VexelView/cad/hybrids/TImportScrewAccessWidget.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Succeeded.h"

namespace {

QWidget* MakePanel(xReconstruction& workflow, TMainForm&, QWidget* parent) {
    const auto sources = ScrewSources::Find(workflow);
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    page::Text(column, "lblImportScrews",
               sources.empty()
                   ? QObject::tr("There is no reconstruction that has screw accesses to import.")
                   : QObject::tr("Choose the reconstruction whose screw accesses lead through the scanned structure."))
        ->setWordWrap(true);
    // Without sources there is no button, which the dialog relies on: it selects the first row and
    // reads the source behind it.
    if (!sources.empty())
        QObject::connect(
            page::Button(column, "btnImportScrews", QObject::tr("Import")), &QToolButton::clicked, panel,
            [&workflow, panel, sources] {
                // The dialog only refers to the list, so the copy held by this callback has to
                // last until the dialog has closed. Cancelling leaves the workflow untouched.
                const auto channels = TImportScrewAccessWidget::Ask(workflow, sources, panel->window());
                if (!channels) return;
                const QString what = QObject::tr("Import Screw Access");
                Succeeded(workflow.Change(what, {Workflow<CrownDesign>::Any(ScrewSources::Import(*channels))}), what);
            },
            Qt::QueuedConnection);
    column->addStretch();
    return panel;
}

}  // namespace

void OfferImportOfScrews() {
    const auto isFor = [](const xReconstruction& workflow) {
        return workflow.GetTable().type == HybridTeeth::OnStructure && workflow.Panel() == "WaxupScrews";
    };
    WorkflowPanels::OfferAside({"btnImportScrewAccess", QObject::tr("Import Screw Access"), isFor, MakePanel});
}
