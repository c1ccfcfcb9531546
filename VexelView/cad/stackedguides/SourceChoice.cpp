/*
 * Offers the scans of one kind in a list, with a button to import another, and hands the chosen
 * mesh to the question's `take`. An import is either taken at once or first matched to the model,
 * in a small panel that stays until Finalize or Exit. All ways to a choice end in Take, which
 * remembers the mesh only if it was accepted and then fills the list anew.
 */
#include "VexelView/cad/stackedguides/SourceChoice.h"

#include <QComboBox>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/tools/registration/TMatchingWidgetParams.h"
#include "VexelView/cad/workflows/TImportFromFileWidget.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Named.h"

SourceChoice::SourceChoice(const xReconstruction& workflow, Question question, TMainForm& form, QWidget* parent)
    : QWidget(parent),
      m_workflow(workflow),
      m_question(std::move(question)),
      m_form(form),
      m_scans(form, *xDocument::GetInstance()),
      m_now(m_question.now) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    QToolButton* const import = page::Button(column, "btnImport", m_question.import);
    connect(import, &QToolButton::clicked, this, [this] { dispatch([this] { Import(); }); });
    column->addWidget(m_list = Named(new QComboBox, m_question.name));
    m_list->setMinimumContentsLength(6);
    // Keeps long scan names from widening the panel.
    m_list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    List();
    // The signal `activated` comes only from the user. A signal for each change of index would
    // also fire while List fills the box, and take a scan nobody chose.
    connect(m_list, QOverload<int>::of(&QComboBox::activated), this,
            [this] { dispatch([this] { Take(m_list->currentData().toInt()); }); });
}

SourceChoice::~SourceChoice() {
    // The tool is reset only if matching is open, as otherwise it belongs to someone else.
    if (m_placing && xDocument::GetInputMode()) xDocument::GetInputMode()->ResetTool(TToolLayer::Default);
    delete m_placing;
}

void SourceChoice::List() {
    m_list->clear();
    m_scans.Fill(*m_list, m_question.kind);
    // Runs from the end, so that removing a row doesn't shift those still to be checked.
    for (int i = m_list->count() - 1; i >= 0; --i)  // what designs copied is among the others
        if (const int scan = m_list->itemData(i).toInt(); scan < 0 || m_scans.GetDesign(scan)) m_list->removeItem(i);
    int own = -1;
    // The first scan that contains the current mesh wins. Without a current mesh the loop doesn't
    // run at all.
    for (int i = 0; m_now && i < m_list->count() && own < 0; ++i)
        if (m_scans.IsIn(m_list->itemData(i).toInt(), *m_now)) own = i;
    // A mesh that no listed scan contains gets a row of its own at the top, as does having none.
    // Its number is -1, which List drops on the next filling.
    if (own < 0) m_list->insertItem(own = 0, m_now ? tr("As It Is") : tr("None"), -1);
    m_list->setCurrentIndex(own);
}

void SourceChoice::Import() {
    EndPlacing();
    xDocument& document = *xDocument::GetInstance();
    const ScanImport::Choice chosen = TImportFromFileWidget::Ask(document, std::nullopt, this);
    if (chosen.files.isEmpty()) return;
    ScanImport::Import(m_form, document, chosen);
    const int found = m_scans.Find();
    if (!found) return;
    const int scan = m_scans.FindLast(found, m_question.kind);
    // Nothing is taken yet: the scan reaches the design only through Finalize.
    if (chosen.matches) return BringToPlace(scan);
    m_workflow.WizardShow();  // without what the design copies
    Take(scan);
}

void SourceChoice::BringToPlace(int scan) {
    const auto* const brought = dynamic_cast<const xMeshLabel*>(m_scans.GetLook(scan, m_question.kind));
    const xMeshLabel* const still = m_workflow.Find({Roles::Model, 0});
    // Matching needs both sides. If either is missing, the import stays in the document but isn't
    // taken.
    if (!brought || !still) return;
    m_placing = new QWidget(this);
    auto* const column = new QVBoxLayout(m_placing);
    column->setContentsMargins(0, 0, 0, 0);
    page::Section(column, "lblMatching", tr("Matching"));
    auto* const params = new TMatchingWidgetParams;
    params->FillPairs({{brought, still}});
    auto* const tools = new TActiveToolWidget(params, m_placing);
    // The chain of parents makes the parameters and tools go together with m_placing.
    params->setParent(tools);
    column->addWidget(tools);
    auto* const ends = new QHBoxLayout;
    column->addLayout(ends);
    // Matching ends before the scan is taken, so the tool is off and the wizard's view is back
    // when the design changes.
    connect(page::Button(ends, "btnFinalize", tr("Finalize")), &QToolButton::clicked, this, [this, scan] {
        dispatch([this, scan] {
            EndPlacing();
            Take(scan);
        });
    });
    connect(page::Button(ends, "btnExit", tr("Exit")), &QToolButton::clicked, this,
            [this] { dispatch([this] { EndPlacing(); }); });
    layout()->addWidget(m_placing);
    // Only the two surfaces to be matched stay visible; EndPlacing has the wizard show its own
    // objects again.
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        object->SetVisibility(object.get() == brought || object.get() == still, false);
    xDocument::GetDocumentState()->SceneRepaint(true);
    params->OnShow();
}

void SourceChoice::EndPlacing() {
    // Does nothing when no matching is open, so Import can call it first in any case.
    if (!m_placing) return;
    xDocument::GetInputMode()->ResetTool(TToolLayer::Default);
    delete std::exchange(m_placing, nullptr);
    m_workflow.WizardShow();
}

void SourceChoice::Take(int scan) {
    const MeshPtr mesh = m_scans.GetMesh(scan);
    if (mesh && m_question.take(mesh, m_scans.GetOriginals(scan))) m_now = mesh;
    // Also after a refusal, so that the list returns to the scan that is really in use.
    List();
}
