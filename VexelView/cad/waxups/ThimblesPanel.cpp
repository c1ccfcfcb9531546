/*
 * Lets the user shape the thimbles under crowns, turn the direction they come off in and correct
 * them with a brush. The buttons queue calls to Make, Redirect and Brush; the first two pass acts
 * from m_source to Change and then have ShowDirection put the arrow on the thimble. Dragging that
 * arrow leads back to Redirect. Plans and acts come through m_source, which the waxup panel fills
 * from WaxupThimbles before adding its controls for screw access.
 */
#include "VexelView/cad/waxups/ThimblesPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/thimbles/Preparation.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByBrushWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"

ThimblesPanel::ThimblesPanel(CrownReconstruction& workflow, const ThimbleSource& source, QWidget* parent, bool pontics)
    : CrownPanel(workflow, parent, pontics), m_source(source) {
    m_params.ShrinkSelected.InvokeCallback = [this] { dispatch([this] { Make(Tooth()); }); };
    m_params.ShrinkAll.InvokeCallback = [this] { dispatch([this] { Make({}); }); };
    m_params.SetDirectionFromView.InvokeCallback = [this] { dispatch([this] { Redirect(TowardsViewer(), true); }); };
    m_params.OffsetByBrush.InvokeCallback = [this] { dispatch([this] { Brush(); }); };
    m_params.SetShoulderValueVisible(m_source.smoothsShoulder);
    m_params.SetBottomRadiusVisible(!m_source.smoothsShoulder);
    m_params.Shape.ChangedCallback = [this](int selected, int) { ShowRotation(selected); };
    ShowRotation(m_params.Shape.Selected);
    LetMarkTeeth();
    AddControls(m_params);
    auto* const brush = new TActiveToolWidget(this);  // its size, and the button that applies what it painted
    brush->SetEnabledFor({xMeshCutByBrushWidget::OffsetKind});
    m_items->addWidget(brush);
    m_items->addStretch();
    ShowTeeth();
    OnToothChosen();
}

ThimblesPanel::~ThimblesPanel() {
    EndStepTool<xVolumeUndercutWidget>();
    EndStepTool<xMeshCutByBrushWidget>();
}

void ThimblesPanel::OnToothChosen() {
    // Without a plan the controls keep what they show, so such a tooth starts from the values last
    // used.
    if (const auto plan = m_source.find(SettingsTooth())) {
        m_params.SetShapeSelectedItemEmit(plan->params.Shape, true);
        m_params.SetShapeRotationEmit(plan->params.ShapeRotation, true);
        m_params.SetShrinkValueEmit(plan->params.ShrinkValue, true);
        m_params.SetShrinkAngleEmit(plan->params.Angle, true);
        m_params.SetBottomRadiusEmit(plan->params.BottomRadius, true);
        // A plan stores a radius alone. The count of smoothings is derived from it here, and Make
        // turns it back with RoundnessOf when smoothsShoulder is set.
        m_params.SetShoulderValueEmit(thimbles::SmoothingsOf(plan->params.BottomRadius), true);
    }
    ShowDirection();
}

void ThimblesPanel::ShowRotation(int shape) {
    m_params.SetShapeRotationVisible(shape == static_cast<int>(TAbutmentShape::Angular));
}

void ThimblesPanel::Make(std::optional<int> tooth) {
    TAbutmentParams params{.Kind = TAbutmentKind::Anatomical, .FlatTop = false};
    params.Shape = static_cast<TAbutmentShape>(m_params.Shape.Selected);
    params.ShapeRotation = m_params.ShapeRotation.Value;
    params.ShrinkValue = m_params.ShrinkValue.Value;
    params.Angle = m_params.ShrinkAngle.Value;
    params.BottomRadius =
        m_source.smoothsShoulder ? thimbles::RoundnessOf(m_params.ShoulderValue.Value) : m_params.BottomRadius.Value;
    // The brush works on the thimble as it is now, so it is put away before the shape is made
    // again.
    EndStepTool<xMeshCutByBrushWidget>();
    Change(tr("Abutments"), {m_source.shape(params, tooth)});
    ShowDirection();
}

void ThimblesPanel::Redirect(const ml::vec3f& direction, bool same) {
    EndStepTool<xMeshCutByBrushWidget>();
    // Read before Change, because the other marked teeth are turned by the difference between this
    // and the new direction.
    const auto before = m_source.find(Tooth());
    std::vector<Act<CrownDesign>> acts{m_source.redirect(Tooth(), direction)};
    // Unless `same` is set, each marked tooth keeps its own tilt. If the chosen one goes from (0,
    // 0, 1) to (0.6, 0, 0.8), a tooth at (0, 0.6, 0.8) gets the sum (0.6, 0.6, 0.6), normalized to
    // about 0.58 on each axis. Teeth without a plan are passed over, and so are all the others
    // when the chosen tooth has none.
    for (const int tooth : Marked())
        if (const auto plan = m_source.find(tooth); plan && before && tooth != Tooth())
            acts.push_back(m_source.redirect(
                tooth, same ? direction : normalized(plan->direction + direction - before->direction)));
    Change(tr("Insert Direction"), acts);
    ShowDirection();
}

void ThimblesPanel::ShowDirection() {
    xMeshLabel* const thimble = Find(m_source.role);
    const auto plan = m_source.find(Tooth());
    if (!thimble || !plan) return;
    thimble->SetUndercutDirection(ml::vec3d(plan->direction).data());
    auto* const arrow = StartStepTool<xVolumeUndercutWidget>(thimble);
    if (!arrow) return;
    // The direction is copied at once and Redirect runs later, outside the arrow's own callback,
    // because it ends in ShowDirection, which starts the arrow tool again.
    arrow->Dragged = [this, arrow] {
        dispatch([this, direction = ml::vec3f(arrow->GetDirection())] { Redirect(direction, false); });
    };
}

void ThimblesPanel::Brush() {
    if (FindStepTool<xMeshCutByBrushWidget>()) {
        EndStepTool<xMeshCutByBrushWidget>();
        return ShowDirection();
    }
    xMeshLabel* const thimble = Find(m_source.role);
    if (!thimble) return;
    auto tool = ToolFor(thimble);
    tool->SetProperty("OffsetBoundaryProtection", true);
    xDocument::GetInputMode()->SetTool(xMeshCutByBrushWidget::OffsetKind, std::move(tool));
}

static ThimbleSource ThimblesOf(const CrownReconstruction& workflow) {
    // The lambda keeps a reference, so the workflow must outlive the panel. smoothsShoulder stays
    // false, which shows the radius.
    return {WaxupThimbles::Thimble, [&workflow](int tooth) { return WaxupThimbles::Find(workflow, tooth); },
            WaxupThimbles::Shape, WaxupThimbles::Redirect};
}

WaxupThimblesPanel::WaxupThimblesPanel(CrownReconstruction& workflow, QWidget* parent)
    : ThimblesPanel(workflow, ThimblesOf(workflow), parent, true) {
    // The stored values are set before the callbacks below are attached, so opening the panel
    // doesn't record a change.
    const auto [open, tolerance] = WaxupThimbles::AreCrownsOpen(workflow);
    m_screws.SetExtendEmit(open, false);
    m_screws.SetExtendToleranceOffsetEmit(tolerance, false);
    const auto changed = [this](auto, auto) {
        dispatch([this] {
            Change(tr("Screw Access"),
                   {WaxupThimbles::OpenCrowns(m_screws.Extend.Value, m_screws.ExtendToleranceOffset.Value)});
        });
    };
    m_screws.Extend.ChangedCallback = changed;
    m_screws.ExtendToleranceOffset.ChangedCallback = changed;
    AddControls(m_screws);
}
