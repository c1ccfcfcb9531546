/*
 * Edits how teeth and base are joined, one jaw at a time, and keeps the user from going on while
 * the jaws intersect. The parameter object carries values between the controls and a design: they
 * are read when a jaw is opened and stored when it is left or the next step is asked for. Cutting
 * works on the stored designs and is a change of its own, while the offset brush is a tool on the
 * base of the jaw shown. Open resets the tools before it switches jaws.
 */
#include "VexelView/cad/dentures/FinalizePanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/dentures/DentureFiles.h"
#include "VexelCAD/tools/cutting/xMeshCutByBrushWidget.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace DentureWorkflow;

xDentureFinalizeParams::xDentureFinalizeParams() {
    // These three switches decide which other fields matter, so each of them updates the
    // visibility when it changes.
    for (params::Switch* const one : {&ToothReductionCoping, &AnticipateMilling, &FlatTool})
        one->ChangedCallback = [this](bool, bool) { ShowWhatCounts(); };
    ShowWhatCounts();
}

// With coping and milling on but the flat tool off, diameter and smoothness are shown and the flat
// percentage isn't. With coping off, all fields handled here are hidden. Hiding leaves the values
// alone, and Take still stores them.
void xDentureFinalizeParams::ShowWhatCounts() {
    const bool apart = ToothReductionCoping.Value, milled = apart && AnticipateMilling.Value;
    SetTeethOffsetVisible(apart);
    SetHeelProtectionThicknessVisible(apart && m_hasBoughtTeeth);
    SetAnticipateMillingVisible(apart);
    SetFlatToolVisible(milled);
    SetDiameterVisible(milled);
    SetSmoothVisible(milled);
    SetFlatPercentageVisible(milled && FlatTool.Value);
}

void xDentureFinalizeParams::Show(const DentureDesign& design) {
    SetTeethOffsetEmit(design.TeethOffset, false);
    SetMinDentureThicknessEmit(design.MinDentureThickness, false);
    SetHeelProtectionThicknessEmit(design.ToothHeelsOffset, false);
    // Has to be known before ShowWhatCounts runs at the end, which shows the heel protection only
    // with bought teeth.
    m_hasBoughtTeeth = DentureFiles::HasBoughtTeeth(design);
    SetToothReductionCopingEmit(design.ToothReductionCoping, false);
    SetAnticipateMillingEmit(design.anticipatesMilling, false);
    SetFlatToolEmit(design.flatTool, false);
    SetDiameterEmit(design.toolDiameter, false);
    SetFlatPercentageEmit(design.flatPercentage, false);
    SetSmoothEmit(design.PocketSmoothness, false);
    ShowWhatCounts();
}

// The counterpart of Show, field by field. A parameter that is added to only one of them is lost
// or overwritten when the jaw changes. CutOffset is in neither, because Cut reads it directly.
void xDentureFinalizeParams::Take(DentureDesign& design) const {
    design.TeethOffset = TeethOffset.Value;
    design.MinDentureThickness = MinDentureThickness.Value;
    design.ToothHeelsOffset = HeelProtectionThickness.Value;
    design.ToothReductionCoping = ToothReductionCoping.Value;
    design.anticipatesMilling = AnticipateMilling.Value;
    design.flatTool = FlatTool.Value;
    design.toolDiameter = Diameter.Value;
    design.flatPercentage = FlatPercentage.Value;
    design.PocketSmoothness = Smooth.Value;
}

DentureFinalizePanel::DentureFinalizePanel(xReconstruction& workflow, TMainForm& form, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_form(form) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    std::vector<int> jaws;
    for (const DentureDesign& design : Take(workflow)) jaws.push_back(design.jaw);
    const auto open = [this](int jaw) {
        dispatch([this, jaw] {
            // If the values can't be stored, the jaw stays open and what was entered remains in
            // the controls.
            if (Keep()) Open(jaw);
        });
    };
    column->addWidget(m_jaws = new JawButtons(jaws, open, this));
    m_params.CutIntersection.InvokeCallback = [this] { dispatch([this] { Cut(); }); };
    m_params.OffsetByBrush.InvokeCallback = [this] { dispatch([this] { StartBrush(); }); };
    column->addWidget(m_controls = new TActiveToolWidget(&m_params, this));
    auto* const brush = new TActiveToolWidget(this);
    brush->SetEnabledFor({xMeshCutByBrushWidget::OffsetKind});
    column->addWidget(brush);
    column->addWidget(MakeFreeformTools([this] { return FindBase(); }, this));
    column->addStretch();
    Open(jaws.front());
}

// Members are destroyed before QWidget deletes its children, so leaving the controls to Qt would
// let them outlive m_params.
DentureFinalizePanel::~DentureFinalizePanel() {
    delete m_controls;  // they read the parameters as long as they live
}

void DentureFinalizePanel::Open(int jaw) {
    xDocument::GetInputMode()->ResetTools(false);  // they hold the other base
    m_jaw = jaw;
    m_jaws->Check(jaw);
    ShowOneJaw(m_workflow, jaw);
    LookAtJaw(jaw);
    m_params.Show(TakeJaw(m_workflow, jaw));
}

bool DentureFinalizePanel::Keep() {
    const Act<DentureDesign> take = [this, jaw = m_jaw](DentureDesign& design, Job&) -> Status {
        // Designs of other jaws pass unchanged, since the controls show the values of one jaw
        // only.
        if (design.jaw == jaw) m_params.Take(design);
        return {};
    };
    return Succeeded(Change(m_workflow, tr("Finalize"), take), tr("Finalize"));
}

// Stores the values first, because the intersections are searched in the stored designs. If the
// jaw shown isn't among those found, the first of them is opened, so that the message appears
// beside a jaw that can be cut.
bool DentureFinalizePanel::MayGoOn() {
    if (!Keep()) return false;
    const std::vector<int> jaws = FindIntersections(Take(m_workflow));
    if (jaws.empty()) return true;
    if (!std::ranges::count(jaws, m_jaw)) Open(jaws.front());
    xError::ShowError(tr("Cut intersection has to be applied first."), tr("Error"));
    return false;
}

xMeshLabel* DentureFinalizePanel::FindBase() const {
    return m_workflow.Find({Base, 0}, m_jaw);
}

void DentureFinalizePanel::StartBrush() {
    if (FindStepTool<xMeshCutByBrushWidget>()) return EndStepTool<xMeshCutByBrushWidget>();  // pressed again
    if (!FindBase()) return;
    constexpr float Usual = 2;  // mm
    auto tool = ToolFor(FindBase());
    // Set before the tool is handed over, because the pointer is moved away in the next call.
    tool->SetProperty("DefaultOffset", Usual);
    xDocument::GetInputMode()->SetTool(xMeshCutByBrushWidget::OffsetKind, std::move(tool), TToolLayer::Default, true,
                                       nullptr, true);
}

void DentureFinalizePanel::Cut() {
    xDocument::GetInputMode()->ResetTools(false);
    // Taken once, so that the test and the cut work on the same state of both jaws.
    const auto designs = Take(m_workflow);
    const QString title = tr("Cut");
    if (!std::ranges::count(FindIntersections(designs), m_jaw))
        return m_form.ShowInfo(tr("The denture doesn't reach into the other jaw."));
    (void)Succeeded(Change(m_workflow, title, CutIntersection(m_jaw, designs, m_params.CutOffset.Value)), title);
}
