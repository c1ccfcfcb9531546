/*
 * Lets the user set how crowns fit their teeth, and has their bottoms made.
 * TCrownBottomWidgetParams holds the controls and translates them to and from TMilledBottomParams,
 * while BottomsPanel turns buttons and switches into Acts that reach the design through Change.
 * Choosing a tooth fills the controls again from the design. Drawing the gap and tilting the
 * direction arrow are both step tools, so choosing a tooth, making bottoms and moving on call
 * EndDrawing first, which stores the strokes and brings the arrow back.
 */
#include "VexelView/cad/crowns/BottomsPanel.h"

#include <vtkMapper.h>

#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>
#include <numbers>

#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelView/cad/crowns/BorderPicture.h"
#include "VexelView/cad/crowns/TMillingLibraryWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/MaterialChooser.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/xError.h"

using CrownWorkflow::Bottom;
using Draws = xCrownBridgeCrownBottomsWidget::Draws;

namespace {

// The controls show degrees and TMilledBottomParams holds radians: 60 becomes about 1.047.
constexpr float degree = std::numbers::pi_v<float> / 180;

xCrownBridgeCrownBottomsWidget* Tool() {
    return FindStepTool<xCrownBridgeCrownBottomsWidget>();
}

}  // namespace

// The first four calls are static and so count for all mappers. They set the shared offsets to
// zero, which leaves the relative one of this surface's mapper to decide. Being negative, it pulls
// the surface towards the viewer.
void DrawInFront(const xMeshLabel& surface) {
    vtkMapper::SetResolveCoincidentTopologyToPolygonOffset();
    vtkMapper::SetResolveCoincidentTopologyPolygonOffsetParameters(0, 0);
    vtkMapper::SetResolveCoincidentTopologyLineOffsetParameters(0, 0);
    vtkMapper::SetResolveCoincidentTopologyPointOffsetParameter(0);
    surface.GetActor()->GetMapper()->SetRelativeCoincidentTopologyPolygonOffsetParameters(-2, -2);
}

TCrownBottomWidgetParams::TCrownBottomWidgetParams() {
    const auto group = [](const params::Collapsible& section, std::initializer_list<params::Element*> elements) {
        for (params::Element* const element : elements) element->Group = section.ChildrenGroup;
    };
    group(DirectionCollapsible, {&SetInsertDirectionFromView, &BestDirection, &ToothBestDirection});
    group(GapCollapsible, {&Gap, &CustomGap, &NoCementGapOffset, &NoCementGap, &NoCementGapCurve,
                           &ResetNoCementGapCurve, &CustomGapArea});
    group(UndercutCollapsible, {&ExtendUndercuts, &AllowUndercuts, &UndercutsUpTo});
    group(MillingCollapsible, {&AnticipateMilling, &FlatTool, &Diameter, &FlatPercentage, &Smooth});
    group(BorderCollapsible, {&Horizontal, &Angle, &Angled, &Vertical, &Border});
    group(ThicknessCollapsible, {&MinimalThickness});
    GapCollapsible.Expanded = true;
    // These three decide which other controls have a meaning, so a change of one of them works out
    // the visibility anew.
    for (params::Switch* const one : {&AllowUndercuts, &AnticipateMilling, &FlatTool})
        one->ChangedCallback = [this](bool, bool) { ShowWhatCounts(); };
    // The picture reads the controls each time it is painted, so the four numbers below only have
    // to announce that it is out of date.
    Border.ImageFunction = [this](int width, int height) { return DrawBorder(Get(), width, height); };
    for (params::Number<float>* const one : {&Horizontal, &Angle, &Angled, &Vertical})
        one->ChangedCallback = [this](float, float) { NotifyBorderImageModified(); };
    SetPostCoreVisible(false);
    SetApplyToAllVisible(false);
    ShowWhatCounts();
}

// Hiding a control doesn't reset it, and Get still reads its value. The flat percentage needs both
// switches, since it describes a flat tool that is being anticipated.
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
    values.CustomOffset = CustomGap.Value;
    values.TightOffset = NoCementGapOffset.Value;
    values.ApplyTool = AnticipateMilling.Value;
    values.FlatTool = FlatTool.Value;
    values.ToolDiameter = Diameter.Value;
    // The control counts the flat part in percent and the parameter the round part as a fraction:
    // 80 % flat gives a roundness of 0.2.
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

// The inverse of Get, field by field. A parameter added to one has to be added to the other, or it
// is lost when Limit or a preset passes values through both.
void TCrownBottomWidgetParams::Show(const TMilledBottomParams& values) {
    SetNoCementGapEmit(values.TightHeight, true);
    SetGapEmit(values.Offset, true);
    SetCustomGapEmit(values.CustomOffset, true);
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

// Min and Max are plain fields, so the controls learn of new limits only through the
// notifications. The values are set once more at the end, when all the limits stand. Custom gap,
// no cement gap height, undercut depth and the milling values don't depend on the material here.
void TCrownBottomWidgetParams::Limit(const TProductionCenterMaterial& material) {
    const auto narrow = [](params::Number<float>& number, const TProductionCenterMaterial::Limit& limit) {
        number.Min = limit.least;
        number.Max = limit.most;
    };
    narrow(Gap, material.Gap);
    narrow(NoCementGapOffset, material.NoCementGapOffset);
    narrow(Horizontal, material.Horizontal);
    narrow(Angle, material.Angle);
    narrow(Angled, material.Angled);
    narrow(Vertical, material.Vertical);
    narrow(MinimalThickness, material.MinimalThickness);
    NotifyGapAllChanged();
    NotifyNoCementGapOffsetAllChanged();
    NotifyHorizontalAllChanged();
    NotifyAngleAllChanged();
    NotifyAngledAllChanged();
    NotifyVerticalAllChanged();
    NotifyMinimalThicknessAllChanged();
    Show(Get());
}

// The act may be run on designs of both jaws, so it leaves those of the other jaw as they are. The
// empty list of teeth names none in particular.
Act<CrownDesign> BestForAll(int jaw) {
    return [jaw](CrownDesign& design, Job& job) -> Status {
        return design.jaw == jaw ? CrownWorkflow::FindBestDirection({})(design, job) : Status();
    };
}

BottomsPanel::BottomsPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
    const auto button = [this](params::Button& one, const std::function<void()>& act) {
        one.InvokeCallback = [this, act] { dispatch(act); };
    };
    // Marked teeth go first; without marks only the current tooth is turned.
    button(m_params.SetInsertDirectionFromView, [this] {
        const std::vector<int> teeth = Marked().empty() ? std::vector{Tooth()} : Marked();
        Change(tr("Insert Direction"), {CrownWorkflow::SetDirection(TowardsViewer(), teeth)});
        ShowDirection();
    });
    // Without marks this one takes the whole jaw, unlike the button for the view's direction.
    button(m_params.BestDirection, [this] {
        Change(tr("Insert Direction"),
               {Marked().empty() ? BestForAll(Jaw()) : CrownWorkflow::FindBestDirection(Marked())});
        ShowDirection();
    });
    button(m_params.ToothBestDirection, [this] {
        Change(tr("Insert Direction"), {CrownWorkflow::FindBestDirection({Tooth()})});
        ShowDirection();
    });
    button(m_params.NoCementGapCurve, [this] { Draw(Draws::Curve); });
    button(m_params.CustomGapArea, [this] { Draw(Draws::Area); });
    // The drawing has to end before GapOf is read, so that strokes just made are in the copy. Only
    // the curve is cleared, and the rest of the drawn gap goes back as it was.
    button(m_params.ResetNoCementGapCurve, [this] {
        EndDrawing();
        GapDrawing drawn = Design().GapOf(Tooth());
        drawn.tightCurve.clear();
        Change(tr("Reset No Cement Gap Curve"), {CrownWorkflow::SetGap(drawn, Tooth())});
    });
    // The params' own callback is kept and called first. Replacing it outright would leave the
    // depth control's visibility stuck when the switch changes.
    const auto allow = m_params.AllowUndercuts.ChangedCallback;
    m_params.AllowUndercuts.ChangedCallback = [this, allow](bool now, bool before) {
        allow(now, before);
        ShowUndercuts();
    };
    m_params.UndercutsUpTo.ChangedCallback = [this](float, float) { ShowUndercuts(); };
    button(m_params.CreateBottom, [this] { Make(tr("Create Crown Bottom"), Tooth()); });
    button(m_params.CreateAllBottoms, [this] { Make(tr("Create Crown Bottoms"), {}); });
    const auto setPosts = [this](std::optional<int> tooth) {
        Change(tr("Post Core"), {CrownWorkflow::SetPostCore(m_params.PostCore.Value, tooth)});
    };
    // Only a switch that differs from the design makes a change. When OnToothChosen sets the
    // switch from the design, the two agree and nothing is written back.
    m_params.PostCore.ChangedCallback = [this, setPosts](bool on, bool) {
        if (on != (Design().posts.count(Tooth()) > 0)) dispatch([this, setPosts] { setPosts(Tooth()); });
    };
    button(m_params.ApplyToAll, [setPosts] { setPosts({}); });
    LetMarkTeeth();
    WarnOfCollisions();
    const TProductionCenterMaterial material = Design().material;
    // The limits come before OnToothChosen, which fills the controls with the tooth's values. That
    // call also writes to m_bridge, so the label has to exist by then.
    m_params.Limit(material);
    m_bridge = page::Text(m_items, "lblBridge", {});
    m_bridge->setWordWrap(true);
    OnToothChosen();
    auto* const preSets = new MillingPreSetChooser(
        material, [this] { return m_params.Get(); },
        [this](const TMilledBottomParams& chosen) { m_params.Show(chosen); });
    const auto take = [this, preSets](const TProductionCenterMaterial& chosen) {
        // Compared before the change, because afterwards the design already holds the chosen
        // material and the two would always match.
        const bool sameLimits = chosen.MaterialId == Design().material.MaterialId;
        if (!Change(tr("Material Library"), {CrownWorkflow::SetMaterial(chosen)}) || sameLimits) return;
        preSets->SetMaterial(chosen);
        // The current values are the base, and a chosen material puts its defaults over them. They
        // are shown only after Limit, so that they meet the new limits and not those of the
        // previous material.
        TMilledBottomParams values = m_params.Get();
        if (chosen.IsChosen()) chosen.SetDefaults(values);
        m_params.Limit(chosen);
        m_params.Show(values);
        ShowBottoms();
    };
    auto* const materials = new MaterialChooser(MaterialChooser::AllMaterials, material, take);
    m_items->addWidget(materials);
    materials->setVisible(materials->HasMaterials());
    m_items->addWidget(preSets);
    auto* const drawing = new TActiveToolWidget(this);
    drawing->SetEnabledFor({xCrownBridgeCrownBottomsWidget::Kind});
    m_items->addWidget(drawing);
    AddControls(m_params);
    AddCopings();
    m_items->addStretch();
    ShowTeeth();
    ShowBottoms();
}

/// Where crowns of a tooth's shape would come next.
void BottomsPanel::AddCopings() {
    // The button appears only if the first way out of this step leads to one that makes crowns,
    // and the design sits on a stump. A step without ways out gets none.
    const auto& table = m_workflow.GetTable();
    const auto& ways = table.steps.at(m_workflow.GetWizardStep()).ways;
    const auto next = ways.empty() ? table.steps.end() : table.steps.find(ways.front().to);
    if (next == table.steps.end() || !next->second.makes.count(CrownWorkflow::Crown) ||
        Design().seat != crowns::Seat::Stump)
        return;
    QToolButton* const copings = page::Button(m_items, "btnOffsetCoping", tr("Offset Coping"), true);
    const std::vector<CrownDesign> designs = m_workflow.Take();
    // Checked only when every crowned tooth of all designs has its coping. One tooth without it
    // leaves the button off, and the next click then turns copings on for all.
    copings->setChecked(std::ranges::all_of(designs, [](const CrownDesign& design) {
        return std::ranges::all_of(design.Crowned(), [&](int tooth) { return design.copings.count(tooth) > 0; });
    }));
    // Queued, so the change runs from the event loop once the button has finished handling its
    // click.
    connect(
        copings, &QToolButton::clicked, this,
        [this](bool on) { Change(tr("Offset Coping"), {CrownWorkflow::SetOffsetCopings(on)}); }, Qt::QueuedConnection);
}

/// The way to another step ends all tools.
BottomsPanel::~BottomsPanel() {
    // KeepDrawing and not EndDrawing, which would start a new arrow for a panel that is going
    // away.
    KeepDrawing();
}

// Strokes are stored first, so that bottoms made by NeedBottoms take them into account. If that
// change fails the step stays. The question comes up only when margins collide, and the answer 0
// means going on.
bool BottomsPanel::MayGoOn() {
    EndDrawing();
    if (!Change(tr("Create Crown Bottoms"), {CrownWorkflow::NeedBottoms})) return false;
    const QString pairs = FindCollisions();
    return pairs.isEmpty() ||
           xError::ShowError(tr("Margin borders are colliding (%1), which may result in unacceptable behaviour.\n"
                                "Do you want to proceed anyway?")
                                 .arg(pairs),
                             tr("Margin Borders Error"), true, true) == 0;
}

void BottomsPanel::ShowBottoms() {
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Crowned())
            if (xMeshLabel* const bottom = m_workflow.Find({Bottom, tooth})) {
                DrawInFront(*bottom);
                // Designs of both jaws may come by, and bottoms of the jaw that isn't worked on
                // are hidden.
                if (design.jaw != Jaw()) bottom->SetVisibility(false, false);
            }
    WarnOfCollisions();
    xDocument::GetDocumentState()->SceneRefresh();
}

void BottomsPanel::ShowDirection() {
    xMeshLabel* const prepared = Find(CrownWorkflow::Prepared);
    if (!prepared) return;
    prepared->SetUndercutDirection(ml::vec3d(Design().margins.at(Tooth()).direction).data());
    auto* const arrow = StartStepTool<xVolumeUndercutWidget>(prepared);
    if (!arrow) return;
    ShowUndercuts();
    // The tooth is captured now and the direction when the drag reports, both by value. The
    // dispatched act therefore doesn't touch the arrow, which ShowDirection may replace at its
    // end.
    arrow->Dragged = [this, arrow, tooth = Tooth()] {
        dispatch([this, tooth, direction = ml::vec3f(arrow->GetDirection())] {
            const CrownDesign design = Design();
            // The others get the same difference added, not the same direction. From (0, 0, 1) to
            // (0.1, 0, 0.995) the difference is (0.1, 0, -0.005), so a tooth at (0, 0.1, 0.995)
            // goes to (0.1, 0.1, 0.99), then back to unit length. They follow only if the dragged
            // tooth is marked itself.
            const ml::vec3f way = direction - design.DirectionOf(tooth);
            std::vector<Act<CrownDesign>> turns;
            if (std::ranges::count(Marked(), tooth))
                for (const int other : Marked())  // they tilt together
                    if (other != tooth)
                        turns.push_back(
                            CrownWorkflow::SetDirection(normalized(design.DirectionOf(other) + way), {other}));
            turns.push_back(CrownWorkflow::SetDirection(direction, {tooth}));  // the last one counts in a bridge
            Change(tr("Change Insert Direction"), turns);
            ShowDirection();
        });
    };
}

// With undercuts not allowed the depth is 0, whatever the hidden control says. Without an arrow
// there is nothing to colour.
void BottomsPanel::ShowUndercuts() const {
    if (auto* const arrow = FindStepTool<xVolumeUndercutWidget>())
        arrow->ShowDepths(m_params.AllowUndercuts.Value ? m_params.UndercutsUpTo.Value : 0);
}

// A bottom counts as done once its mesh exists, even if the controls have changed since.
bool BottomsPanel::IsDone(const CrownDesign& design, int tooth) const {
    return design.Mesh(Bottom, tooth);
}

void BottomsPanel::OnToothChosen() {
    // Comes before the design is read. KeepDrawing stores the strokes under the tool's own tooth,
    // so they don't land on the one just chosen.
    EndDrawing();
    const CrownDesign design = Design();
    m_params.Show(design.BottomOf(SettingsTooth()));
    // A cavity has no border to shape but may carry a post core, so the two sets of controls take
    // turns.
    const bool isCavity = design.SeatKindOf(Tooth()) == crowns::Seat::Cavity;
    m_params.SetBorderCollapsibleVisible(!isCavity);
    m_params.SetPostCoreVisible(isCavity);
    m_params.SetApplyToAllVisible(isCavity);
    m_params.SetPostCoreEmit(design.posts.count(Tooth()) > 0, true);
    const std::vector<int> bridge = design.BridgeOf(Tooth());
    m_bridge->setText(tr("%1: a bridge, with one insert direction for all its teeth.").arg(TeethName(bridge)));
    m_bridge->setVisible(bridge.size() > 1);
    ShowDirection();
}

// No tooth means all of them. The warning doesn't stop the work, and the parameters go on
// unchanged. A gap of 0.03 with a custom gap of -0.02 is enough to warn, as the smaller one
// counts.
void BottomsPanel::Make(const QString& step, std::optional<int> tooth) {
    EndDrawing();
    const TMilledBottomParams params = m_params.Get();
    if (params.ApplyTool && std::min(params.Offset, params.CustomOffset) < 0)
        xError::ShowError(tr("The milling tool will not be anticipated because the gap (custom gap) is negative."),
                          tr("Anticipate Milling Tool Warning"));
    Change(step, {CrownWorkflow::MakeBottoms(params, tooth)});
    ShowBottoms();
}

void BottomsPanel::Draw(Draws what) {
    const auto* const now = Tool();
    // Asked before EndDrawing, which takes the tool away. The same button for the same tooth ends
    // drawing, while the other button stores the first drawing and starts its own.
    const bool ends = now && now->GetDraws() == what && now->GetTooth() == Tooth();
    EndDrawing();
    if (ends) return;
    // Read after EndDrawing, so that it includes the strokes just stored.
    const CrownDesign design = Design();
    xMeshLabel* const bottom = Find(Bottom);
    // The curve follows from the prepared tooth and the height in the controls. The bottom is
    // needed too, since the tool is set on its surface, and its absence is reported the same way
    // as a curve that can't be found.
    const Result<std::vector<ml::vec3f>> curve =
        bottom ? crowns::FindTightCurve(design.Mesh(CrownWorkflow::Prepared, Tooth()), m_params.NoCementGap.Value)
               : Fail(Failure::Kind::NotFound, tr("Create the crown bottom first. It is drawn on.").toStdString());
    if (!curve) {
        xError::ShowError(QString::fromStdString(curve.error().text), tr("Crown Bottoms"));
        return;
    }
    xDocument::GetInputMode()->SetTool(xCrownBridgeCrownBottomsWidget::Kind, ToolFor(bottom));
    if (auto* const tool = Tool()) tool->Begin(what, Tooth(), design.GapOf(Tooth()), *curve);
}

// All that is needed from the tool is read before ResetTools takes it down. An empty change means
// there is nothing to store, so no step is made, yet the result is still true because a tool was
// ended.
bool BottomsPanel::KeepDrawing() {
    const auto* const tool = Tool();
    if (!tool) return false;
    const int tooth = tool->GetTooth();
    const std::optional<GapDrawing> drawn = tool->TakeChange();
    xDocument::GetInputMode()->ResetTools();
    if (drawn) Change(tr("Cement Gap"), {CrownWorkflow::SetGap(*drawn, tooth)});
    return true;
}

void BottomsPanel::EndDrawing() {
    // Resetting the tools leaves the tooth without its arrow, so it is started again, but only if
    // a drawing really ended.
    if (KeepDrawing()) ShowDirection();
}
