/*
 * Handles what slice drawing tools share: which view and volume are drawn on, whether a shape adds
 * or removes, the keys, and the lines shown. Aim comes first, since it sets m_view and m_target,
 * on which IsNear, ShowLines and Draw rely. Places are given in coordinates of the slice plane, so
 * the same drawing can be put into the world again after the slice has moved. The derived class
 * holds the drawing itself and is reached through HasDrawing, Accept, Reject and Redraw.
 */
#include "VexelCAD/tools/voxels/xSliceDrawWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;

namespace {

const QString settings = "CONTOURING_DRAW", operation = "Operation";

}  // namespace

xSliceDrawWidget::xSliceDrawWidget(const xVolumeLabel* label)
    : xWidget(false), m_fixed(label ? label->GetId() : -1), m_adds(ReadIntegerSetting(settings, operation, 0) == 0) {
    m_parts.Add(m_lines);
}

xSliceDrawWidget::~xSliceDrawWidget() {
    // Reject can't be called here, as the derived class that implements it is already destroyed.
    // The view has to drop its callback, which captures this.
    Leave();
    WriteIntegerSetting(settings, operation, m_adds ? 0 : 1);
}

void xSliceDrawWidget::SetModeButtons(xSliceDrawParams& params) {
    m_modes = &params;
    params.Add.InvokeCallback = [this] { SetMode(true, false); };
    params.Remove.InvokeCallback = [this] { SetMode(false, false); };
    SetMode(m_adds, false);
}

// The chosen mode and the turn by Control are kept apart, so that releasing the key brings back
// the chosen one, and only that one is stored in the settings.
void xSliceDrawWidget::SetMode(bool adds, bool turned) {
    m_adds = adds;
    m_turned = turned;
    if (m_modes) {
        m_modes->SetAddState(Adds());
        m_modes->SetRemoveState(!Adds());
    }
    if (m_view) Redraw();
}

void xSliceDrawWidget::Leave() {
    if (m_view) m_view->UnregisterLambda(this);
    m_view = nullptr;
}

std::optional<vec3d> xSliceDrawWidget::Find(int x, int y, const xViewWidget* view) {
    const auto* const slice = dynamic_cast<const x2DViewWidget*>(view);
    if (!slice || !slice->ShowsWorld() || !slice->GetPlane()) return {};
    vec3d at = GetSlicePlane(*slice).In(ml::vec3f(slice->PickedWorldPoint(x, y)));
    at.z = 0;
    return at;
}

std::optional<vec3d> xSliceDrawWidget::Aim(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // A dialog may have heard that the key was released.
    if (m_turnsByControl) SetMode(m_adds, keys == TModifierKeys::Control);
    const auto place = Find(x, y, view);
    if (!place) return {};
    // Find has already checked the type of the view.
    auto* const slice = static_cast<x2DViewWidget*>(view);
    const xVolumeLabel* const target = FindVolumeAt(GetVolumesToDraw(m_fixed), slice->PickedWorldPoint(x, y));
    if (!target) return {};
    if (slice != m_view) {
        // Before Leave, while m_view is still the view that the drawing belongs to.
        if (HasDrawing()) Reject();
        Leave();
        m_view = slice;
        m_view->RegisterLambda(this, [this](vtkPlane*) { Redraw(); });
    }
    // Kept as a number and looked up at each use, so that no pointer to a deleted volume stays
    // here.
    m_target = target->GetId();
    return place;
}

bool xSliceDrawWidget::IsNear(const vec3d& a, const vec3d& b, double pixels) const {
    const ml::frame plane = GetSlicePlane(*m_view);
    // Measured on the screen and without the depth, so the reach stays the same at any zoom. With
    // a pixel ratio of 2, 10 pixels become 20 of the display's.
    const vec3d way = m_view->WorldToDisplay(vec3d(plane.Out(a))) - m_view->WorldToDisplay(vec3d(plane.Out(b)));
    return std::hypot(way.x, way.y) < pixels * m_view->GetPixelRatio();
}

void xSliceDrawWidget::ShowLines(const std::vector<PlaneShape::Line>& lines, bool closed) {
    if (!m_view) return;
    const ml::frame plane = GetSlicePlane(*m_view);
    SliceLines::Lines placed;
    for (const PlaneShape::Line& line : lines) {
        auto& own = placed.emplace_back();
        for (const vec3d& p : line) own.push_back(plane.Out(p));
        if (closed && !own.empty()) own.push_back(own.front());
    }
    m_lines.Show(m_view, placed, Adds() ? xColor(0, 1, 0) : xColor(1, 0, 0));
    xDocument::GetDocumentState()->SceneRefresh(m_view);
}

xVolumeLabel* xSliceDrawWidget::GetTarget() const {
    return GetVolumeLabelById(m_target);
}

void xSliceDrawWidget::Draw(const PlaneShape& shape) {
    if (!shape.IsEmpty()) Draw(Adds() ? SliceEdit::Add : SliceEdit::Remove, shape);
}

void xSliceDrawWidget::Draw(SliceEdit edit, const PlaneShape& shape, const PlaneShape::Line& around) {
    xVolumeLabel* const label = GetTarget();
    if (label && m_view) DrawInSlice(*label, *m_view, edit, shape, GetLabel(), around);
}

bool xSliceDrawWidget::OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    if (m_turnsByControl && key == Qt::Key_Control) {
        if (!autoRepeat) SetMode(m_adds, true);
        return true;
    }
    if (key == Qt::Key_Return || key == Qt::Key_Escape) {
        // Both keys are taken even with nothing drawn, so they don't reach the base class.
        if (HasDrawing() && !autoRepeat) key == Qt::Key_Return ? Accept() : Reject();
        return true;
    }
    return xWidget::OnKeyPress(key, autoRepeat, keys, view);
}

bool xSliceDrawWidget::OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    if (!m_turnsByControl || key != Qt::Key_Control) return xWidget::OnKeyRelease(key, autoRepeat, keys, view);
    if (!autoRepeat) SetMode(m_adds, false);
    return true;
}

void xSliceDrawWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    xWidget::OnViewWidgetEvent(view, event);
    if (event != TViewEvent::Closed || view != m_view) return;
    if (HasDrawing()) Reject();
    Leave();
}
