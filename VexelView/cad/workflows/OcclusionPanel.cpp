/*
 * Two panels for jaws that pass through each other. OcclusionCutPanel computes new meshes for both
 * jaws at the press of its button and enters them in the undo history as one step.
 * OcclusionCollisionPanel starts a tool on the lower jaw instead and calls back when that tool is
 * left. Both set up something outside themselves in the constructor, contact colours in one case,
 * a tool and a listener in the other, and take it back in the destructor.
 */
#include "VexelView/cad/workflows/OcclusionPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/fit/PartScans.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/tools/review/xOcclusionCollisionWidget.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

// Keeps the numbers of the jaws instead of pointers, so Cut can find out whether they still exist.
// m_params is declared before m_controls and so is ready when the controls get its address.
OcclusionCutPanel::OcclusionCutPanel(const TDefineOcclusionWidget::Jaws& jaws, QWidget* parent)
    : QWidget(parent),
      m_lower(jaws.lower->GetId()),
      m_upper(jaws.upper->GetId()),
      m_controls(new TActiveToolWidget(&m_params, this)) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(m_controls);
    column->addStretch();
    m_params.Cut.InvokeCallback = [this] { Cut(); };
    if (SurfaceColors::Get())
        SurfaceColors::Get()->Show({jaws.lower, jaws.upper}, SurfaceColors::By::Contacts, {jaws.lower, jaws.upper});
}

// Members are destroyed before the QWidget base deletes its children. Left to the base, the
// controls would outlive m_params.
OcclusionCutPanel::~OcclusionCutPanel() {
    delete m_controls;  // they read the parameters as long as they live
    if (SurfaceColors::Get()) SurfaceColors::Get()->Hide();
}

void OcclusionCutPanel::Cut() {
    const xDocument& document = *xDocument::GetInstance();
    xMeshLabel *const lower = document.GetMeshLabelById(m_lower), *const upper = document.GetMeshLabelById(m_upper);
    if (!lower || !upper) return;
    const QString title = QObject::tr("Occlusion Cut");
    const MeshPtr below = PatientMesh(*lower), above = PatientMesh(*upper);
    const float gap = m_params.Offset.Value, roundness = m_params.Roundness.Value;
    const auto parted = RunWithProgress(
        title, [&](Job& job) { return xMeshLibrary::PartScans(below.get(), above.get(), gap, roundness, job); });
    // There are two answers to test: whether the job succeeded, and whether it gave any meshes. An
    // empty result means that there was nothing to cut, and the document stays as it is.
    if (!Succeeded(parted, title)) return;
    if (!*parted) return (void)xError::ShowError(QObject::tr("The jaws don't pass through each other."), title);
    {
        auto* const history = xDocument::GetUndoManager().get();
        // The step spans both changes and ends with the block, before the repaint. Result 0
        // belongs to the lower jaw and 1 to the upper one, in the order in which the meshes went
        // into PartScans.
        const xUndoStep step(history, title);
        history->Add(lower, std::make_unique<xMeshLabelUpdateUndo>(lower, (**parted)[0].get(), true));
        history->Add(upper, std::make_unique<xMeshLabelUpdateUndo>(upper, (**parted)[1].get(), true));
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

OcclusionCollisionPanel::OcclusionCollisionPanel(const TDefineOcclusionWidget::Jaws& jaws, std::function<void()> ended,
                                                 QWidget* parent)
    : QWidget(parent) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor({xOcclusionCollisionWidget::Kind});
    column->addWidget(controls);
    column->addStretch();
    StartStepTool<xOcclusionCollisionWidget>(jaws.lower);
    xDocument::GetInputMode()->RegisterLambda(
        this, [ended = std::move(ended)](TTool, TTool before, TToolLayer, xInputMode::TToolEndChange) {
            // Looks at the tool that was left, so changes between other tools don't call `ended`.
            if (before == xOcclusionCollisionWidget::Kind) ended();
        });
}

OcclusionCollisionPanel::~OcclusionCollisionPanel() {
    // The listener goes first: ending the tool is itself a change away from it and could otherwise
    // call `ended` out of the destructor.
    if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(this);
    EndStepTool<xOcclusionCollisionWidget>();
}
