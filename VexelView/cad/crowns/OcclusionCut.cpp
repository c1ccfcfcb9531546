/*
 * Builds the dialog, colours the crowns by their contacts while it is open, and turns its two
 * numbers into cuts for every design. The contacts are computed once, in the constructor, from the
 * crowns as they are then. Accepting collects the acts of all designs into a single change and
 * closes the dialog only if that succeeds. The workflow is held by reference and used even in the
 * destructor, so it has to outlive the dialog.
 */
#include "VexelView/cad/crowns/OcclusionCut.h"

#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/crowns/CutSteps.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace CrownWorkflow;

xOcclusionCutWidget::xOcclusionCutWidget(CrownReconstruction& workflow, QWidget& panel)
    : QDialog(&panel, Qt::Tool), m_workflow(workflow), m_controls(new TActiveToolWidget(&m_params, this)) {
    setObjectName("OcclusionCut");
    setWindowTitle(tr("Occlusion Cut"));
    // Closing deletes the dialog, so it has to be created with new and not on the stack.
    setAttribute(Qt::WA_DeleteOnClose);
    auto* const column = new QVBoxLayout(this);
    page::Section(column, "lblOcclusionCut", windowTitle());
    m_controls->setMinimumWidth(adjustWidth(300));
    column->addWidget(m_controls);
    column->addLayout(AnswerButtons(*this, tr("Cut")));
    ComputeContact();
    // Has to come before the move, which reads width(). With a right edge at 1919, a width of 300
    // and a margin of 16, the left edge lands at 1603.
    adjustSize();
    const QRect screen = panel.window()->geometry();
    move(screen.right() - width() - adjustWidth(16),
         screen.top() + adjustHeight(80));  // beside the space view's middle
}

xOcclusionCutWidget::~xOcclusionCutWidget() {
    // Members die before the base class deletes child widgets, so without this line the controls
    // would outlast m_params.
    delete m_controls;    // they read the parameters as long as they live
    m_workflow.Notify();  // the panel shows its own colours again
}

/// Of all crowns, with both jaws and with each other.
void xOcclusionCutWidget::ComputeContact() const {
    std::vector<xMeshLabel*> crowns;
    std::vector<const xMeshLabel*> others;
    for (const CrownDesign& design : m_workflow.Take()) {
        for (const Role& role : {Antagonist, Roles::Model})
            if (const xMeshLabel* const scan = m_workflow.Find({role, 0}, design.jaw)) others.push_back(scan);
        for (const int tooth : design.Restored())
            if (xMeshLabel* const crown = m_workflow.Find({Merged, tooth})) crowns.push_back(crown);
    }
    // The crowns also stand among the others, so contacts between two crowns show too. The scans
    // are only measured against, not coloured.
    others.insert(others.end(), crowns.begin(), crowns.end());
    if (SurfaceColors::Get()) SurfaceColors::Get()->Show(crowns, SurfaceColors::By::Contacts, others);
}

void xOcclusionCutWidget::accept() {
    const CutParams params{m_params.Offset.Value, m_params.Roundness.Value};
    const auto report = std::make_shared<CutReport>();
    std::vector<Act<CrownDesign>> acts;
    for (const CrownDesign& design : m_workflow.Take()) {
        // A design without the other jaw gets no occlusal cut, only the approximal one.
        if (design.Mesh(Antagonist))
            acts.push_back(CutIntersections(design.jaw, TCutIntersections::Occlusal, params, report));
        acts.push_back(CutIntersections(design.jaw, TCutIntersections::Approximal, params, report));
    }
    if (!Succeeded(m_workflow.Change(windowTitle(), acts), windowTitle())) return;
    if (!report->refused.isEmpty()) xError::ShowError(report->refused.join('\n'), windowTitle());
    QDialog::accept();
}
