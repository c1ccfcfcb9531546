/*
 * Shows a list of screw sources beside a preview and returns the channel plans of the chosen one.
 * Selecting a row builds simple channel meshes from its plans and shows them together with the
 * waxups of the current workflow. The meshes serve the preview alone; the caller gets the plans
 * themselves.
 */
#include "VexelView/cad/hybrids/TImportScrewAccessWidget.h"

#include <QListWidget>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/choose/ObjectsPreview.h"
#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xBackgroundOverlay.h"

TImportScrewAccessWidget::TImportScrewAccessWidget(const xReconstruction& workflow,
                                                   const std::vector<ScrewSources::Source>& sources, QWidget* parent)
    : QDialog(parent), m_sources(sources) {
    setObjectName("ImportScrewAccessWidget");
    setWindowTitle(tr("Import Screw Access"));
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    column->addLayout(row, 1);
    row->addWidget(lstObjects = Named(new QListWidget, "lstObjects"), 2);
    row->addWidget(m_preview = new ObjectsPreview(this), 3);
    column->addLayout(AnswerButtons(*this));
    lstObjects->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Jaws whose waxup does not exist yet are left out of the preview.
    for (const auto& design : workflow.Take())
        if (const xMeshLabel* const waxup = workflow.Find({WaxupWorkflow::Waxup, 0}, design->jaw))
            m_context.push_back(waxup);
    // Rows are added in the order of the sources, since the row number is later used as the index
    // into them. Sorting the list would break that.
    for (const ScrewSources::Source& source : sources) lstObjects->addItem(source.name);
    connect(lstObjects, &QListWidget::itemSelectionChanged, this, [this] { LoadObjects(); });
    connect(lstObjects, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    resize(adjustSz({1000, 600}));
    // Comes after the connection above, so that selecting the first row already fills the preview.
    lstObjects->setCurrentRow(0);
}

void TImportScrewAccessWidget::LoadObjects() {
    constexpr float Height = 14;
    std::vector<std::shared_ptr<xMeshLabel>> channels;
    std::vector<const xVisualObject*> shown = m_context;
    for (const auto& [tooth, plan] : m_sources.at(lstObjects->currentRow()).channels) {
        const xPolyDataPtr mesh = MakeChannelMesh(plan, Height);
        shown.push_back(
            channels.emplace_back(std::make_shared<xMeshLabel>("", CrownWorkflow::ScrewAccess.type, -1, mesh.get()))
                .get());
    }
    // The preview gets plain pointers, so the new meshes are kept in the member afterwards. The
    // former ones are released only once the preview has been given its new objects. Moving the
    // vector does not move the meshes it points to.
    m_preview->Show(shown);
    m_channels = std::move(channels);
}

std::optional<AbutmentPlans> TImportScrewAccessWidget::Ask(const xReconstruction& workflow,
                                                           const std::vector<ScrewSources::Source>& sources,
                                                           QWidget* parent) {
    TImportScrewAccessWidget dialog(workflow, sources, parent);
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    if (dialog.exec() != Accepted) return {};
    return sources.at(dialog.lstObjects->currentRow()).channels;
}
