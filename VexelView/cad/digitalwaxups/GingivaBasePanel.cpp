/*
 * Lets the user draw gum contours jaw by jaw with the waxup tool and turns them into a denture
 * base. The tool is ended and started anew for each jaw, so what belongs to a jaw is kept in
 * m_drawn. TakeShown copies from the tool into that map, Follow copies back, and Generate hands
 * the stored entry to the workflow. Code that restarts the tool or writes into it has to call
 * TakeShown first, or the latest drawing is lost.
 */
#include "VexelView/cad/digitalwaxups/GingivaBasePanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/digitalwaxups/GumContours.h"
#include "VexelCAD/tools/gingiva/xDigitalWaxupWidget.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using Roles::BlockoutSurface;

GingivaBasePanel::GingivaBasePanel(Reconstruction<SetupDesign>& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    std::vector<int> jaws;
    for (const SetupDesign& design : workflow.Take()) jaws.push_back(design.jaw);
    column->addWidget(m_jaws = new JawButtons(
                          jaws, [this](int jaw) { dispatch([this, jaw] { ShowJaw(jaw); }); }, this));
    column->addWidget(new TActiveToolWidget(this));
    column->addStretch();
    // Needs a workflow with at least one design, as front() of an empty vector is undefined.
    ShowJaw(jaws.front());
}

GingivaBasePanel::~GingivaBasePanel() {
    if (Tool()) Tool()->GenerateBase = Tool()->DeleteBase = {};
}

xDigitalWaxupWidget* GingivaBasePanel::Tool() {
    return FindStepTool<xDigitalWaxupWidget>();
}

void GingivaBasePanel::ShowJaw(int jaw) {
    // Has to come before m_jaw changes and the tool ends: it files what the old tool shows under
    // the old jaw.
    TakeShown();
    m_jaw = jaw;
    m_jaws->Check(jaw);
    ShowOneJaw(m_workflow, jaw);
    LookAtJaw(jaw);
    EndStepTool<xDigitalWaxupWidget>();
    auto* const tool = StartStepTool<xDigitalWaxupWidget>(m_workflow.Find({BlockoutSurface, 0}, jaw));
    if (!tool) return;
    tool->GenerateBase = [this] {
        // Generate reads m_drawn and not the tool, so the newest points have to be stored first.
        TakeShown();
        Generate(m_jaw);
    };
    tool->Propose = [this](float height, int smoothness) {
        dispatch([=, this] {
            // Follow writes the stored settings back into the tool. Without this line it would
            // undo what the user has set since.
            TakeShown();
            Propose(height, smoothness);
            Follow();
        });
    };
    std::vector<std::pair<xPolyData*, ml::vec3d>> teeth;
    const SetupDesign design = m_workflow.TakeJaw(jaw);
    for (const SetupWorkflow::NeckLine& tooth : SetupWorkflow::FindNeckLines(design))
        teeth.emplace_back(design.Mesh(SetupWorkflow::Body, tooth.tooth), tooth.stands.z);
    tool->SetTeeth(teeth);
    // A proposal is made when the jaw is shown for the first time and its design has neither
    // contours nor a base. The Follow at the end leaves an entry in m_drawn, so a jaw whose
    // contours the user erased stays empty when he comes back to it.
    if (!m_drawn.count(jaw) && design.gingiva.BaseContours.empty() && !design.Mesh(DigitalWaxup::DentureBase))
        Propose(tool->GetBaseParams().CurveHeight.Value, tool->GetBaseParams().CurveSmoothness.Value);
    tool->DeleteBase = [this] {
        const QString what = tr("Delete Base");
        Succeeded(m_workflow.Change(what, {DigitalWaxup::DeleteBase(m_jaw)}), what);
        Follow();
    };
    Follow();
}

void GingivaBasePanel::Propose(float height, int smoothness) {
    const SetupDesign design = m_workflow.TakeJaw(m_jaw);
    // The entry starts from the design's settings if the jaw has none yet; an existing one is
    // kept. Just its contours are replaced, and after a cancelled job not even those.
    TGingivaParams& drawn = m_drawn.try_emplace(m_jaw, design.gingiva).first->second;
    (void)RunWithProgress(tr("Contours"), [&](Job& job) -> Status {
        auto contours = DigitalWaxup::ProposeContours(design, height, smoothness, job);
        if (!job.IsCancelled()) drawn.BaseContours = std::move(contours);
        return {};
    });
}

void GingivaBasePanel::Follow() {
    if (!Tool()) return;
    const auto& known = m_drawn.try_emplace(m_jaw, m_workflow.TakeJaw(m_jaw).gingiva).first->second;
    Tool()->Show(known.BaseContours, m_workflow.Find({DigitalWaxup::DentureBase, 0}, m_jaw));
    xGingivaBaseParams& params = Tool()->GetBaseParams();
    params.SetOffsetEmit(known.Offset, false);
    params.SetThicknessEmit(known.Thickness, false);
    params.SetGingivaExtensionEmit(known.GingivaExtension, false);
    params.SetGingivaThicknessEmit(known.GingivaThickness, false);
    params.SetGingivaSmoothnessEmit(known.GingivaSmoothness, false);
}

void GingivaBasePanel::TakeShown() {
    // While the jaw has a base, its entry stays as it was and the tool isn't read.
    if (!Tool() || m_workflow.Find({DigitalWaxup::DentureBase, 0}, m_jaw)) return;
    const xGingivaBaseParams& params = Tool()->GetBaseParams();
    TGingivaParams& drawn = m_drawn[m_jaw];
    drawn.BaseContours = Tool()->GetContours();
    drawn.Offset = params.Offset.Value;
    drawn.Thickness = params.Thickness.Value;
    drawn.GingivaExtension = params.GingivaExtension.Value;
    drawn.GingivaThickness = params.GingivaThickness.Value;
    drawn.GingivaSmoothness = params.GingivaSmoothness.Value;
}

// Throws if the jaw has no entry in m_drawn. Follow makes one for the shown jaw, and MayGoOn
// checks for it. The reference outlasts the Follow below, since std::map doesn't move its
// elements.
bool GingivaBasePanel::Generate(int jaw) {
    const TGingivaParams& drawn = m_drawn.at(jaw);
    const auto isShort = [](const auto& contour) { return contour.size() < 3; };
    // One short contour refuses them all: with contours of 5 and 2 points the second message
    // appears and nothing changes.
    if (drawn.BaseContours.empty() || std::ranges::any_of(drawn.BaseContours, isShort)) {
        xError::ShowError(drawn.BaseContours.empty()
                              ? tr("At least 3 contour points have to be defined!")
                              : tr("At least 3 contour points have to be defined for each contour!"),
                          tr("Warning"));
        return false;
    }
    // Who takes the gum back still has its contours.
    const QString what = tr("Generate Base");
    // The base is made from the design, so the contours have to be in it first; if that fails, no
    // base is tried.
    const bool done = Succeeded(m_workflow.Change(tr("Contours"), {DigitalWaxup::SetGingiva(jaw, drawn)}), what) &&
                      Succeeded(m_workflow.Change(what, {DigitalWaxup::MakeBase(jaw)}), what);
    Follow();
    return done;
}

bool GingivaBasePanel::MayGoOn() {
    TakeShown();
    bool any = false;
    for (const SetupDesign& design : m_workflow.Take()) {
        const auto drawn = m_drawn.find(design.jaw);
        const bool made = design.Mesh(DigitalWaxup::DentureBase);
        // A jaw without base and contours is passed over. With a base above and nothing drawn
        // below the answer is yes; with nothing in either jaw it is no.
        if (!made && (drawn == m_drawn.end() || drawn->second.BaseContours.empty())) continue;
        if (!made && !Generate(design.jaw)) return false;
        any = true;
    }
    if (!any) xError::ShowError(tr("Denture base has to be defined first."), tr("Error"));
    return any;
}

void RegisterDigitalWaxupPanels() {
    RegisterGingivaTools();
    WorkflowPanels::Register("GingivaBase", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new GingivaBasePanel(dynamic_cast<Reconstruction<SetupDesign>&>(workflow), parent);
    });
}
