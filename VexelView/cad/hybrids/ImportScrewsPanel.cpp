#include "VexelView/cad/hybrids/ImportScrewsPanel.h"

#include <QListWidget>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/hybrids/HybridWaxup.h"
#include "VexelCAD/reconstructions/hybrids/ScrewSources.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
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
    if (!sources.empty()) {
        auto* const list = Named(new QListWidget, "lstScrewSources");
        for (const auto& source : sources) {
            QStringList teeth;
            for (const auto& [tooth, plan] : source.channels) teeth << ToothText(tooth);
            list->addItem(source.name + ": " + teeth.join(", "));
        }
        list->setCurrentRow(0);
        column->addWidget(list);
        QObject::connect(
            page::Button(column, "btnImportScrews", QObject::tr("Import")), &QToolButton::clicked, panel,
            [&workflow, list, sources] {
                const QString what = QObject::tr("Import Screw Access");
                const auto import = ScrewSources::Import(sources.at(list->currentRow()).channels);
                Succeeded(workflow.Change(what, {Workflow<CrownDesign>::Any(import)}), what);
            },
            Qt::QueuedConnection);
    }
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
