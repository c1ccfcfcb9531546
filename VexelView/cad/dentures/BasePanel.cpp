/*
 * Lets the user draw the border of a denture base on one jaw at a time and turns the drawing into
 * changes of the workflow. Opening a jaw starts the step tool on its blockout surface and hands it
 * teeth, contour and plate; the tool answers through callbacks, and a change that succeeds opens
 * the jaw again with the new design. The jaw shown is kept outside the panel, so a panel made anew
 * returns to it.
 */
#include "VexelView/cad/dentures/BasePanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/dentures/ScanHoles.h"
#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/widgets/Succeeded.h"

using namespace DentureWorkflow;
using SetupWorkflow::Body;

static OfStudy<int> lastJaw(-1);  // stays when undo makes the panel anew

DentureBasePanel::DentureBasePanel(xReconstruction& workflow, QWidget* parent, bool forSplints)
    : QWidget(parent), m_workflow(workflow), m_forSplints(forSplints) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    std::vector<int> jaws;
    for (const DentureDesign& design : Take(workflow)) jaws.push_back(design.jaw);
    column->addWidget(m_jaws = new JawButtons(
                          jaws,
                          [this](int jaw) {
                              dispatch([this, jaw] {
                                  // Has to come before Open, which overwrites the remembered jaw
                                  // under which the contour is stored.
                                  KeepDrawn();
                                  Open(jaw);
                              });
                          },
                          this));
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor({xDentureWidget::Kind});
    column->addWidget(controls);
    column->addStretch();
    // With jaws 0 and 1 and a remembered 1, jaw 1 opens again. The initial -1, or a jaw this
    // workflow lacks, leads to the first one, so at least one design is needed.
    Open(std::ranges::count(jaws, *lastJaw) ? *lastJaw : jaws.front());
}

DentureBasePanel::~DentureBasePanel() {
    // The callbacks hold this panel and the tool may still be there when it goes, so they are
    // emptied.
    if (auto* const tool = FindStepTool<xDentureWidget>()) tool->Generate = {}, tool->Delete = {}, tool->Propose = {};
}

int DentureBasePanel::Shown() {
    return *lastJaw;
}

void DentureBasePanel::KeepDrawn() {
    const auto* const tool = FindStepTool<xDentureWidget>();
    const DentureDesign design = TakeJaw(m_workflow, *lastJaw);
    // Once there is a plate the drawing isn't stored, and an unchanged contour is skipped so that
    // switching jaws adds no needless change.
    if (!tool || design.Mesh(Plate) || tool->GetContour() == design.contour) return;
    (void)Succeeded(Change(m_workflow, tr("Contour"), KeepContour(*lastJaw, tool->GetContour())), tr("Contour"));
}

void DentureBasePanel::Open(int jaw) {
    *lastJaw = jaw;
    m_jaws->Check(jaw);
    ShowOneJaw(m_workflow, jaw);
    LookAtJaw(jaw);
    auto* const tool = StartStepTool<xDentureWidget>(m_workflow.Find({Roles::BlockoutSurface, 0}, jaw));
    if (!tool) return;
    const DentureDesign design = TakeJaw(m_workflow, jaw);
    std::vector<std::pair<xPolyData*, ml::vec3d>> teeth;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Body) teeth.emplace_back(mesh.get(), TeethLibraryWorkflow::DirectionOf(design, part.second));
    if (m_forSplints) tool->SetForSplints();
    tool->SetTeeth(teeth);
    if (!design.Mesh(Plate)) tool->SetHoles(dentures::FindHoles(design.Mesh(Roles::Model)));
    tool->Set(design.contour, design, design.Mesh(Plate));
    const auto change = [this, jaw](const QString& what, const Act<DentureDesign>& act) {
        if (!Succeeded(Change(m_workflow, what, act), what)) return;  // what the user drew stays, and can be undone
        // The tool still holds the design from before the change. It is ended, and Open starts one
        // with the new contour and plate.
        xDocument::GetInputMode()->ResetTools(false);
        Open(jaw);
    };
    tool->Generate = [=](const TDentureParams& values, std::vector<ml::vec3f> contour, std::vector<ml::vec3f> path) {
        change(tr("Generate Base"), MakeBase(jaw, values, std::move(contour), std::move(path)));
    };
    tool->Delete = [=] { change(tr("Delete Base"), DeleteBase(jaw)); };
    tool->Propose = [=, this](float height, int smoothness) {
        dispatch([=] { change(tr("Curve Height"), ProposeContourAt(jaw, height, smoothness)); });
    };
}
