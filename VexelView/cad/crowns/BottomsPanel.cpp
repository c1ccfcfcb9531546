#include "VexelView/cad/crowns/BottomsPanel.h"

#include <QVBoxLayout>
#include <numbers>

#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"

using CrownWorkflow::Bottom;

namespace {

constexpr float degree = std::numbers::pi_v<float> / 180;

}  // namespace

TCrownBottomWidgetParams::TCrownBottomWidgetParams() {
    const auto group = [](const params::Collapsible& section, std::initializer_list<params::Element*> elements) {
        for (params::Element* const element : elements) element->Group = section.ChildrenGroup;
    };
    group(DirectionCollapsible, {&SetInsertDirectionFromView, &BestDirection, &ToothBestDirection});
    group(GapCollapsible, {&Gap, &NoCementGapOffset, &NoCementGap});
    group(UndercutCollapsible, {&ExtendUndercuts, &AllowUndercuts, &UndercutsUpTo});
    group(MillingCollapsible, {&AnticipateMilling, &FlatTool, &Diameter, &FlatPercentage, &Smooth});
    group(BorderCollapsible, {&Horizontal, &Angle, &Angled, &Vertical});
    group(ThicknessCollapsible, {&MinimalThickness});
    GapCollapsible.Expanded = true;
    for (params::Switch* const one : {&AllowUndercuts, &AnticipateMilling, &FlatTool})
        one->ChangedCallback = [this](bool, bool) { ShowWhatCounts(); };
    ShowWhatCounts();
}

void TCrownBottomWidgetParams::ShowWhatCounts() {
    SetUndercutsUpToVisible(AllowUndercuts.Value);
    SetFlatToolVisible(AnticipateMilling.Value);
    SetDiameterVisible(AnticipateMilling.Value);
    SetSmoothVisible(AnticipateMilling.Value);
    SetFlatPercentageVisible(AnticipateMilling.Value && FlatTool.Value);
}

TMilledBottomParams TCrownBottomWidgetParams::Get() const {
    TMilledBottomParams values;
    values.TightHeight = NoCementGap.Value;
    values.Offset = Gap.Value;
    values.TightOffset = NoCementGapOffset.Value;
    values.ApplyTool = AnticipateMilling.Value;
    values.FlatTool = FlatTool.Value;
    values.ToolDiameter = Diameter.Value;
    values.ToolRoundness = 1 - FlatPercentage.Value / 100;
    values.FillIters = Smooth.Value;
    values.ExtendUndercuts = ExtendUndercuts.Value;
    values.AllowUndercuts = AllowUndercuts.Value;
    values.UndercutUpTo = UndercutsUpTo.Value;
    values.HorizontalOffset = Horizontal.Value;
    values.Angle = Angle.Value * degree;
    values.AngledLength = Angled.Value;
    values.VerticalOffset = Vertical.Value;
    values.MinimalThickness = MinimalThickness.Value;
    return values;
}

void TCrownBottomWidgetParams::Show(const TMilledBottomParams& values) {
    SetNoCementGapEmit(values.TightHeight, true);
    SetGapEmit(values.Offset, true);
    SetNoCementGapOffsetEmit(values.TightOffset, true);
    SetAnticipateMillingEmit(values.ApplyTool, true);
    SetFlatToolEmit(values.FlatTool, true);
    SetDiameterEmit(values.ToolDiameter, true);
    SetFlatPercentageEmit((1 - values.ToolRoundness) * 100, true);
    SetSmoothEmit(values.FillIters, true);
    SetExtendUndercutsEmit(values.ExtendUndercuts, true);
    SetAllowUndercutsEmit(values.AllowUndercuts, true);
    SetUndercutsUpToEmit(values.UndercutUpTo, true);
    SetHorizontalEmit(values.HorizontalOffset, true);
    SetAngleEmit(values.Angle / degree, true);
    SetAngledEmit(values.AngledLength, true);
    SetVerticalEmit(values.VerticalOffset, true);
    SetMinimalThicknessEmit(values.MinimalThickness, true);
}

BottomsPanel::BottomsPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
    const auto button = [this](params::Button& one, const std::function<void()>& act) {
        one.InvokeCallback = [this, act] { dispatch(act); };
    };
    button(m_params.SetInsertDirectionFromView, [this] {
        const xView* const space = xDocument::GetViewLayout()->GetView(TViewMode::View3D);
        if (!space) return;
        const ml::vec3f direction(-ml::vec3d(space->GetCamera()->GetDirectionOfProjection()));
        Change(tr("Insert Direction"), {CrownWorkflow::SetDirection(direction, Tooth())});
    });
    button(m_params.BestDirection, [this] {
        const int jaw = Jaw();
        Change(tr("Insert Direction"), {[jaw](CrownDesign& design, Job& job) -> Status {
                   return design.jaw == jaw ? CrownWorkflow::FindBestDirection({}, true)(design, job) : Status();
               }});
    });
    button(m_params.ToothBestDirection,
           [this] { Change(tr("Insert Direction"), {CrownWorkflow::FindBestDirection(Tooth(), false)}); });
    button(m_params.CreateBottom,
           [this] { Change(tr("Create Crown Bottom"), {CrownWorkflow::MakeBottoms(m_params.Get(), Tooth())}); });
    button(m_params.CreateAllBottoms,
           [this] { Change(tr("Create Crown Bottoms"), {CrownWorkflow::MakeBottoms(m_params.Get(), {})}); });
    OnToothChosen();
    AddControls(m_params);
    m_items->addStretch();
    ShowTeeth();
}

bool BottomsPanel::IsDone(const CrownDesign& design, int tooth) const {
    return design.Mesh(Bottom, tooth);
}
