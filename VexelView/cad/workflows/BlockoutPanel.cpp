/*
 * Edits the blockout values of one jaw at a time and makes, deletes or retouches its surface. The
 * controls hold the values of the shown jaw, and m_seen those of the jaws met so far; TakeShown
 * copies from the controls into m_seen, and ShowJaw goes the other way. Change stores values in
 * the design together with a choice to make, delete or leave the surface, then calls Follow to fit
 * controls, arrow and sculpting tools to whether a surface exists. MayGoOn goes through the jaws
 * and makes the surfaces that are still lacking.
 */
#include "VexelView/cad/workflows/BlockoutPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByBrushWidget.h"
#include "VexelView/cad/workflows/FillingColors.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/xBlockoutAreaWidget.h"
#include "foundation/widgets/Succeeded.h"

TBlockoutPanelParams::TBlockoutPanelParams() {
    for (params::Switch* const one : {&AllowUndercuts, &AnticipateMilling, &FlatTool})
        one->ChangedCallback = [this](bool, bool) { ShowWhatCounts(); };
    ActiveTool.EnabledFor = {xBlockoutAreaWidget::Kind, xMeshCutByBrushWidget::OffsetKind};
    ShowWhatCounts();
}

// Values that shape a surface can be set until it is made; after that, colouring, deleting and the
// brush take their place. The tool's settings also need AnticipateMilling, and the flat percentage
// needs FlatTool as well. The protection mode and the thickness aren't touched here: the mode may
// still change with a surface in place, and MayGoOn stores it then.
void TBlockoutPanelParams::ShowWhatCounts() {
    const bool open = !m_made, milled = open && AnticipateMilling.Value;
    SetSetInsertDirectionFromViewVisible(open);
    SetBlockoutOffsetVisible(open);
    SetBlockoutCustomOffsetVisible(open);
    SetDefineBlockoutCustomOffsetAreaVisible(open);
    SetBlockoutAngleVisible(open);
    SetAllowUndercutsVisible(open);
    SetRetentionVisible(open && !AllowUndercuts.Value);
    SetSmoothDiameterVisible(open);
    SetRepairMeshFilterVisible(open);
    SetAnticipateMillingVisible(open);
    SetFlatToolVisible(milled);
    SetDiameterVisible(milled);
    SetSmoothVisible(milled);
    SetFlatPercentageVisible(milled && FlatTool.Value);
    SetGenerateBlockoutSurfaceVisible(open);
    SetShowUndercutColorVisible(m_made);
    SetDeleteBlockoutSurfaceVisible(m_made);
    SetOffsetByBrushVisible(m_made);
}

void TBlockoutPanelParams::SetMade(bool made) {
    m_made = made;
    ShowWhatCounts();
}

void TBlockoutPanelParams::Show(const TBlockoutParams& values) {
    SetBlockoutOffsetEmit(values.Offset, false);
    SetBlockoutCustomOffsetEmit(values.CustomOffset, false);
    SetBlockoutProtectionModeSelectedItemEmit(int(values.BlockoutProtectionMode), false);
    SetBlockoutAngleEmit(values.BlockoutAngle, false);
    SetAllowUndercutsEmit(values.AllowUndercuts, false);
    SetRetentionEmit(values.Retention, false);
    SetSmoothDiameterEmit(values.Smooth, false);
    SetRepairMeshFilterEmit(values.RepairMesh, false);
    SetAnticipateMillingEmit(values.ApplyTool, false);
    SetFlatToolEmit(values.FlatTool, false);
    SetDiameterEmit(values.ToolDiameter, false);
    SetFlatPercentageEmit(values.FlatPercentage, false);
    SetSmoothEmit(values.FillIters, false);
    SetMinimalThicknessEmit(values.MinimalThickness, false);
    ShowWhatCounts();
}

// The direction, the painted area and Made aren't written here and stay as they are in `values`,
// so pass the jaw's existing set and not a fresh one.
void TBlockoutPanelParams::Take(TBlockoutParams& values) const {
    values.Offset = BlockoutOffset.Value;
    values.CustomOffset = BlockoutCustomOffset.Value;
    values.BlockoutProtectionMode =
        TBlockoutParams::Protection(BlockoutProtectionMode.Items[BlockoutProtectionMode.Selected]);
    values.BlockoutAngle = BlockoutAngle.Value;
    values.AllowUndercuts = AllowUndercuts.Value;
    values.Retention = Retention.Value;
    values.Smooth = SmoothDiameter.Value;
    values.RepairMesh = RepairMeshFilter.Value;
    values.ApplyTool = AnticipateMilling.Value;
    values.FlatTool = FlatTool.Value;
    values.ToolDiameter = Diameter.Value;
    values.FlatPercentage = FlatPercentage.Value;
    values.FillIters = Smooth.Value;
    values.MinimalThickness = MinimalThickness.Value;
}

BlockoutPanel::BlockoutPanel(xReconstruction& workflow, Access access, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_access(std::move(access)) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    std::vector<int> jaws;
    for (const auto& design : workflow.Take()) jaws.push_back(design->jaw);
    column->addWidget(m_jaws = new JawButtons(
                          jaws,
                          [this](int jaw) {
                              dispatch([this, jaw] {
                                  // The edits are saved under the old jaw before ShowJaw
                                  // overwrites the controls.
                                  TakeShown();
                                  ShowJaw(jaw);
                              });
                          },
                          this));
    // Each act gets its own copy of the values, taken from the controls when the queued call runs.
    const auto bind = [this](params::Button& button, std::function<void(TBlockoutParams)> act) {
        button.InvokeCallback = [this, act] { dispatch([this, act] { act(TakeShown()); }); };
    };
    bind(m_params.SetInsertDirectionFromView, [this](const TBlockoutParams&) { Redirect(ml::vec3d(TowardsViewer())); });
    m_params.Retention.ChangedCallback = [](float depth, float) {
        if (auto* const arrow = FindStepTool<xVolumeUndercutWidget>()) arrow->ShowDepths(depth);
    };
    bind(m_params.GenerateBlockoutSurface,
         [this](const TBlockoutParams& values) { Change(m_jaw, tr("Blockout"), values, Surface::Make); });
    bind(m_params.DeleteBlockoutSurface, [this](const TBlockoutParams& values) {
        Change(m_jaw, tr("Delete Blockout Surface"), values, Surface::Delete);
    });
    bind(m_params.DefineBlockoutCustomOffsetArea,
         [this](const TBlockoutParams&) { PaintArea(!FindStepTool<xBlockoutAreaWidget>()); });
    m_params.ShowUndercutColor.InvokeCallback = [this] { ShowColors(!m_params.ShowUndercutColor.State); };
    m_params.OffsetByBrush.InvokeCallback = [this] {
        ShowColors(false);
        if (!FindSurface()) return;
        FindSurface()->SetPickable(true, false);
        xDocument::GetInputMode()->SetTool(xMeshCutByBrushWidget::OffsetKind, ToolFor(FindSurface()));
    };
    m_params.SetMinimalThicknessVisible(m_access.thickness.has_value());
    if (const auto& limits = m_access.thickness) {
        params::Number<float>& thickness = m_params.MinimalThickness;
        std::tie(thickness.Min, thickness.Max, thickness.Step) = std::tie(limits->least, limits->most, limits->step);
        if (limits->label) thickness.Label = tr(limits->label);
    }
    column->addWidget(m_controls = new TActiveToolWidget(&m_params, this));
    column->addStretch();
    // Kept as it was on opening; LikeShown compares with it to see whether another jaw was set
    // differently. There must be at least one jaw.
    m_first = m_access.get(jaws.front());
    ShowJaw(jaws.front());
}

BlockoutPanel::~BlockoutPanel() {
    EndStepTool<xVolumeUndercutWidget>();
    EndStepTool<xBlockoutAreaWidget>();
    EndStepTool<xMeshCutByBrushWidget>();
    if (xDocument::GetInstance()) ShowColors(false);
    // As a child it would otherwise go in the QWidget destructor, after m_params has been
    // destroyed.
    delete m_controls;  // they read the parameters as long as they live
}

void BlockoutPanel::ShowJaw(int jaw) {
    EndStepTool<xBlockoutAreaWidget>();
    EndStepTool<xMeshCutByBrushWidget>();
    m_jaw = jaw;
    m_jaws->Check(jaw);
    // Stored values are taken over at the first visit; later visits bring back the edits kept in
    // m_seen. This has to come before Follow, which may reach m_seen.at for this jaw.
    m_params.Show(m_seen.try_emplace(jaw, m_access.get(jaw)).first->second);
    Follow();
    ShowOneJaw(m_workflow, jaw);
    LookAtJaw(jaw);
}

const TBlockoutParams& BlockoutPanel::TakeShown() {
    m_params.Take(m_seen.at(m_jaw));
    // Painted places live in the tool while it is open, so they must be fetched before
    // PaintArea(false) ends it without saving them.
    if (const auto* const tool = FindStepTool<xBlockoutAreaWidget>())
        m_seen.at(m_jaw).CustomOffsetArea = tool->GetPlaces();
    return m_seen.at(m_jaw);
}

bool BlockoutPanel::Change(int jaw, const QString& what, const TBlockoutParams& params, Surface surface) {
    PaintArea(false);
    const bool done = Succeeded(m_workflow.Change(what, {m_access.set(jaw, params, surface)}), what);
    // A refused change leaves m_seen alone, so after a failed Redirect the arrow goes back to the
    // old direction.
    if (done) m_seen[jaw] = params;
    Follow();
    return done;
}

void BlockoutPanel::PaintArea(bool on) {
    if (on == (FindStepTool<xBlockoutAreaWidget>() != nullptr)) return;
    if (FindSurface()) FindSurface()->SetVisibility(!on, true);
    if (!on) {
        EndStepTool<xBlockoutAreaWidget>();
        return ShowDirection();
    }
    if (auto* const tool = StartStepTool<xBlockoutAreaWidget>(FindScan()))
        tool->SetPlaces(m_seen.at(m_jaw).CustomOffsetArea);
}

void BlockoutPanel::ShowColors(bool on) {
    const xMeshLabel* const scan = FindScan();
    m_params.SetShowUndercutColorState(on && FindSurface() && scan);
    // Switching off is skipped when no values are shown. The colours use the stored offset, not
    // the one in the controls.
    if (FindSurface() && (on || FindSurface()->AreValuesShown()))
        ShowFillings(*FindSurface(), on ? scan : nullptr, m_access.get(m_jaw).Offset);
}

void BlockoutPanel::ShowDirection() {
    xMeshLabel* const scan = FindScan();
    if (FindSurface() || !scan) return EndStepTool<xVolumeUndercutWidget>();
    // A zero vector counts as no direction; then the jaw's up direction serves, if the workflow
    // gives one. If that is zero too, the scan keeps the direction it has, as a zero vector can't
    // be normalized.
    ml::vec3d off = m_seen.at(m_jaw).UndercutDir;
    if (length(off) == 0 && m_access.up) off = m_access.up(m_jaw);
    if (length(off) > 0) scan->SetUndercutDirection(normalized(off).data());
    auto* const arrow = StartStepTool<xVolumeUndercutWidget>(scan);
    if (!arrow) return;
    arrow->ShowDepths(m_params.Retention.Value);
    arrow->Dragged = [this, arrow] { dispatch([this, direction = arrow->GetDirection()] { Redirect(direction); }); };
}

void BlockoutPanel::Redirect(const ml::vec3d& direction) {
    TBlockoutParams values = TakeShown();
    values.UndercutDir = direction;
    Change(m_jaw, tr("Insert Direction"), values, Surface::Leave);
}

void BlockoutPanel::Follow() {
    ShowColors(false);
    m_params.SetMade(FindSurface());
    delete std::exchange(m_sculpting, nullptr);
    if (FindSurface()) {
        FindSurface()->SetPickable(true, false);
        m_sculpting = MakeFreeformTools([this] { return FindSurface(); }, this);
        auto* const column = static_cast<QVBoxLayout*>(layout());
        column->insertWidget(column->indexOf(m_controls) + 1, m_sculpting);
    }
    ShowDirection();
}

// Gives a jaw the values of the shown one, but only if it is stored like the first jaw was on
// opening, leaving aside its direction, area and Made. With an offset of 0.1 stored for both jaws
// and 0.2 now set for the shown one, the other gets 0.2; had it stored 0.3, the result would be
// empty.
std::optional<TBlockoutParams> BlockoutPanel::LikeShown(int jaw) const {
    const TBlockoutParams own = m_access.get(jaw);
    const auto asOwn = [&own](TBlockoutParams values) {
        values.UndercutDir = own.UndercutDir;
        values.CustomOffsetArea = own.CustomOffsetArea;
        values.Made = own.Made;
        return values;
    };
    if (asOwn(m_first) != own) return {};
    return asOwn(m_seen.at(m_jaw));
}

bool BlockoutPanel::MayGoOn() {
    TakeShown();
    for (const auto& design : m_workflow.Take()) {
        const auto values = m_seen.find(design->jaw);
        // An existing surface isn't made again: of the edited values just the protection mode is
        // stored, and the rest stay as they were.
        if (design->Mesh(m_access.surface)) {
            TBlockoutParams made = m_access.get(design->jaw);
            if (values == m_seen.end() || made.BlockoutProtectionMode == values->second.BlockoutProtectionMode)
                continue;
            made.BlockoutProtectionMode = values->second.BlockoutProtectionMode;
            if (!Change(design->jaw, tr("Blockout Protection"), made, Surface::Leave)) return false;
            continue;
        }
        const auto wanted = values == m_seen.end() ? LikeShown(design->jaw) : values->second;
        // The comma operator shows the jaw and then returns false, so that the user can look at
        // its values. ShowJaw also enters the jaw in m_seen, so the next attempt finds values for
        // it and makes the surface.
        if (!wanted) return ShowJaw(design->jaw), false;
        if (!Change(design->jaw, tr("Blockout"), *wanted, Surface::Make)) return false;
    }
    return true;
}
