#include "VexelView/cad/stackedguides/FinishPanels.h"

#include <QListWidget>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelView/cad/workflows/AskForMesh.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/ListStates.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

using namespace StackedGuideWorkflow;

std::vector<std::pair<Role, QString>> GuidesToExport(const StackedGuideDesign& design) {
    std::vector<std::pair<Role, QString>> guides;
    for (const PieceRow& row : Pieces())
        if (design.Mesh(row.role))
            guides.emplace_back(row.role, design.isReduction && row.reductionName ? row.reductionName : row.role.name);
    return guides;
}

bool MayLeave(const StackedGuideDesign& design, TMainForm& form) {
    const auto faults =
        RunWithProgress(QObject::tr("Export Data"), [&](Job&) -> Result<QStringList> { return FindFaults(design); });
    if (!faults) return false;
    return faults->isEmpty() ||
           form.AskCautiously(QObject::tr("Warning"),
                              faults->join('\n') + "\n\n" + QObject::tr("Do you want to proceed anyway?"));
}

ProsthesisPanel::ProsthesisPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    QToolButton* const import = page::Button(m_items, "btnImportProsthesis", tr("Import Prosthesis"));
    connect(import, &QToolButton::clicked, this, [this] { dispatch([this] { Import(); }); });
    Edit();
}

/// In place of the one that is there.
void ProsthesisPanel::Import() {
    const QString title = tr("Import Prosthesis");
    const MeshPtr prosthesis = AskForMesh(title);
    if (!prosthesis) return;
    delete std::exchange(m_tools, nullptr);
    Change(title, {SetProsthesis(prosthesis)});
    Edit();
}

void ProsthesisPanel::Edit() {
    if (xMeshLabel* const prosthesis = Find(Prosthesis))
        m_items->addWidget(m_tools = MakeEditPanel(*prosthesis, this), 1);
}

EditGuidesPanel::EditGuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent), m_list(Named(new QListWidget, "lstGuides")) {
    m_list->setMaximumHeight(adjustHeight(120));
    m_items->addWidget(m_list);
    for (const auto& [role, name] : GuidesToExport(Design())) {
        m_guides.push_back(role);
        m_list->addItem(QObject::tr(role.name));
    }
    connect(m_list, &QListWidget::currentRowChanged, this, [this](int row) {
        ShowListStates(*m_list);
        dispatch([this, row] { Edit(row); });
    });
    m_list->setCurrentRow(0);
}

/// It is shown alone, so that nothing hides its inner side.
void EditGuidesPanel::Edit(int row) {
    if (row < 0) return;
    delete std::exchange(m_tools, nullptr);
    for (std::size_t i = 0; i < m_guides.size(); ++i)
        if (xMeshLabel* const guide = Find(m_guides[i])) guide->SetVisibility(static_cast<int>(i) == row, false);
    if (xMeshLabel* const guide = Find(m_guides[row])) m_items->addWidget(m_tools = MakeEditPanel(*guide, this), 1);
    xDocument::GetDocumentState()->SceneRepaint();
}

ExportGuidesPanel::ExportGuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    QToolButton* const write =
        page::Button(m_items, "btnExport", Design().isReduction ? tr("Export BRG Guides") : tr("Export Vadora Guides"));
    connect(write, &QToolButton::clicked, this, [this] { dispatch([this] { Write(); }); });
    m_items->addStretch();
}

void ExportGuidesPanel::Write() {
    const StackedGuideDesign design = Design();
    if (!MayLeave(design, m_form)) return;
    std::vector<ExportPart> parts;
    for (const auto& [role, name] : GuidesToExport(design))
        parts.push_back(ExportPart::Stl(QString(name).replace(' ', '_'), design.Shared(role)));
    ExportParts(m_workflow, parts, m_form);
}
