/*
 * Gives two ways to move many teeth at once, both built on the shared teeth widget and differing
 * mainly in what Move does to the row. The first bends an arch after one dragged tooth: a mouse
 * press decides whether anchors count or toggles one, Move reads that state, and OnPlaced redraws
 * the balls that show it. The second applies a single motion to the whole jaw, and its switches
 * decide which handles are shown.
 */
#include "VexelCAD/tools/teeth/xLaplacianLandmarkWidget.h"

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/teeth/ArchShape.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

namespace {

constexpr double beside = 8, ballRadius = 0.7;

/// Outside of the arch.
vec3d BallOf(const teeth::RowTooth& tooth) {
    // Normalizing keeps the distance at 8 even when the pose is scaled: a centre at the origin
    // with x = (2, 0, 0) gives (-8, 0, 0).
    return tooth.Centre() - ml::normalized(tooth.pose.x) * beside;
}

}  // namespace

xLaplacianLandmarkWidget::xLaplacianLandmarkWidget(xMeshLabel* tooth) : xTeethSetupWidget(tooth) {
    m_parts.Add(m_balls);
    m_balls.Add(m_free, xColor(0, 1, 0));
    m_balls.Add(m_fixed, xColor(1, 0, 0));
    m_handles.SetRotationOptions(0);
    m_params.RigidMode.ChangedCallback = [this](bool, bool) { ShowOptions(); };
    SetHint(QObject::tr("Drag the tooth. Its arch follows, and anchors stay."));
    // Called here because the base constructor could not yet reach the overrides of this class.
    SetTeeth({});
}

void xLaplacianLandmarkWidget::ShowOptions() {
    const bool bends = !m_params.RigidMode.Value;
    m_params.SetKeepInContanctVisible(bends);
    m_params.SetMirrorVisible(bends && HasBothJaws());
    m_params.SetHelpVisible(bends);
    m_params.SetHelperTemplate1Visible(bends);
}

// Only the jaw of the active tooth gets balls; without an active tooth both lists stay empty.
void xLaplacianLandmarkWidget::OnPlaced(std::span<const teeth::RowTooth> row) {
    std::vector<vec3d> fixed, free;
    for (const teeth::RowTooth& tooth : row)
        if (m_active >= 0 && teeth::IsUpper(tooth.number) == teeth::IsUpper(Active().number))
            (m_anchors.count(tooth.number) ? fixed : free).push_back(BallOf(tooth));
    shapes::SetBalls(m_fixed.Get(), fixed, ballRadius);
    shapes::SetBalls(m_free.Get(), free, ballRadius);
    m_fixed.Get()->Modified();
    m_free.Get()->Modified();
}

bool xLaplacianLandmarkWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Set on every press, so an earlier Control drag leaves nothing behind. The base then gets
    // None and treats it as a plain drag.
    m_all = keys == TModifierKeys::Control;
    if (keys != TModifierKeys::Shift || m_active < 0)
        return xTeethSetupWidget::OnMouseLeftBeginDrag(x, y, m_all ? TModifierKeys::None : keys, view);
    // On the ball, or on its tooth.
    double nearest = 12 * view->GetPixelRatio();
    // The tooth under the cursor is the fallback, and the nearest ball in reach wins over it. At a
    // pixel ratio of 1, balls 9 and 5 pixels away are taken in turn, since 9 < 12 and 5 < 9.
    int chosen = FindTooth(x, y, view);
    for (const teeth::RowTooth& tooth : m_row) {
        const vec3d at = view->WorldToDisplay(BallOf(tooth));
        const double away = std::hypot(at.x - x, at.y - y);
        if (teeth::IsUpper(tooth.number) == teeth::IsUpper(Active().number) && away < nearest)
            nearest = away, chosen = tooth.number;
    }
    if (!chosen) return false;
    ToggleAnchor(chosen);
    // Toggling is its own inverse, so one call serves both directions.
    xDocument::GetUndoManager()->PushPop(this,
                                         std::make_unique<xLambdaExecuteUndo>([this, chosen] { ToggleAnchor(chosen); }),
                                         QObject::tr("Points Modified"), TUndoEvent::Refresh);
    return true;
}

void xLaplacianLandmarkWidget::ToggleAnchor(int tooth) {
    if (!m_anchors.insert(tooth).second) m_anchors.erase(tooth);
    OnPlaced(m_row);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xLaplacianLandmarkWidget::Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) {
    const vec3d centre = Active().Centre();
    // Only the shift of the centre counts: from (10, 0, 0) to (12, 1, 0) the way is (2, 1, 0).
    // Mirror must also be visible, as a hidden switch keeps its value.
    teeth::ArchMove move{.tooth = Active().number,
                         .way = moved(centre) - centre,
                         .rigid = m_params.RigidMode.Value,
                         .opposing = m_params.Mirror.Visible && m_params.Mirror.Value};
    if (!m_all) move.anchors.assign(m_anchors.begin(), m_anchors.end());
    // The dragged tooth may be an anchor itself and cannot both stay and move. If it was the only
    // one, the list is now empty and contacts are not closed.
    std::erase(move.anchors, move.tooth);
    teeth::MoveArch(row, move);
    if (m_params.KeepInContanct.Value && !move.rigid && !move.anchors.empty()) teeth::CloseContacts(row);
}

xReorientateTeethChainWidget::xReorientateTeethChainWidget(xMeshLabel* tooth) : xTeethSetupWidget(tooth, true) {
    m_params.ActivateWidget.ChangedCallback = [this](bool on, bool) {
        ShowHandles();
        if (on) m_handles.LaySlices();
    };
    m_params.ReOrientateWidget.ChangedCallback = [this](bool, bool) { ShowHandles(); };
    SetHint(QObject::tr("Drag the rings, the arrows or the balls. All teeth of the jaw go along."));
    ShowHandles();
    SetTeeth({});
}

void xReorientateTeethChainWidget::ShowHandles() {
    const bool shown = m_params.ActivateWidget.Value;
    // Must precede the last line here, which reads this switch again.
    if (!shown) m_params.SetReOrientateWidgetEmit(false, false);
    m_params.SetReOrientateWidgetEnable(shown);
    m_handles.SetTranslationOptions(shown ? 15 : 0);
    m_handles.SetRotationOptions(shown ? 15 : 0);
    m_handles.SetScaleOptions(shown ? 15 : 0);
    m_handles.SetReOrientate(m_params.ReOrientateWidget.Value);
}

// Multiplying from the left applies the same motion to each pose, so the teeth of the jaw keep
// their arrangement.
void xReorientateTeethChainWidget::Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) {
    for (teeth::RowTooth& tooth : row)
        if (teeth::IsUpper(tooth.number) == teeth::IsUpper(Active().number)) tooth.pose = moved * tooth.pose;
}
