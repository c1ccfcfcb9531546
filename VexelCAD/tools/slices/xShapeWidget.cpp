/*
 * Turns a drag or two clicks in a slice into a rectangle or an ellipse and hands it on as a closed
 * outline. A press fixes the first corner, moves update the other one and redraw the outline, and
 * the release accepts it. The corners lie in the plane's own coordinates, and the outline is
 * worked out anew from them and the keys of the last move.
 */
#include "VexelCAD/tools/slices/xShapeWidget.h"

#include <numbers>

#include "VexelCAD/views/ModifierKeys.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;

static const QString settings = "CONTOURING_SHAPE", shape = "Shape";

xShapeWidget::xShapeWidget(const xVolumeLabel* label) : xSliceDrawWidget(label) {
    m_params.Shapes.Selected = ReadIntegerSetting(settings, shape, 0) == 1;
    SetModeButtons(m_params);
    SetHint(QObject::tr("Drag from one corner to the other in a slice."));
}

xShapeWidget::~xShapeWidget() {
    WriteIntegerSetting(settings, shape, m_params.Shapes.Selected);
}

PlaneShape::Line xShapeWidget::GetOutline() const {
    const ml::frame plane = GetSlicePlane(*m_view);
    // As the screen shows them.
    const vec3d top(m_view->GetCamera()->GetViewUp());
    // The camera's up is brought into plane coordinates, and right is up turned by a quarter: up
    // (0, 1) gives right (1, 0). So the sides stay parallel to the screen's edges.
    const vec3d up = normalized(vec3d(dot(top, plane.x), dot(top, plane.y), 0)), right(up.y, -up.x, 0);
    const vec3d way = m_to - *m_from;
    double width = dot(way, right), height = dot(way, up);
    // Height takes the size of width but keeps its own sign: 30 across and -10 up becomes 30 by
    // -30.
    if (Holds(m_keys, TModifierKeys::Shift)) height = std::copysign(width, height);
    const bool centred = Holds(m_keys, TModifierKeys::Alt);
    // These are half sides. With Alt the drag covers only half the shape, so 10 across makes it 20
    // wide.
    const vec3d x = right * (centred ? width : width / 2), y = up * (centred ? height : height / 2);
    const vec3d middle = centred ? *m_from : *m_from + x + y;
    if (m_params.Shapes.Selected == 0) return {middle - x - y, middle + x - y, middle + x + y, middle - x + y};
    PlaneShape::Line circle;
    constexpr int Corners = 180;
    for (int i = 0; i < Corners; ++i) {
        const double angle = 2 * std::numbers::pi * i / Corners;
        circle.push_back(middle + x * std::cos(angle) + y * std::sin(angle));
    }
    return circle;
}

void xShapeWidget::Redraw() {
    if (m_from)
        ShowLines({GetOutline()}, true);
    else
        ShowLines({}, true);
}

void xShapeWidget::Reject() {
    m_from.reset();
    Redraw();
}

void xShapeWidget::Accept() {
    const PlaneShape drawn({GetOutline()});
    // Must come after the outline is taken, since this clears the corner that GetOutline reads.
    Reject();
    Draw(drawn);
}

bool xShapeWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // The second click of two lands here and moves the far corner instead of starting afresh.
    if (HasDrawing() && view == m_view) return OnMouseMove(x, y, x, y, keys, view);
    m_from = Aim(x, y, keys, view);
    if (m_from) m_to = *m_from;
    return HasDrawing();
}

bool xShapeWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    const auto place = HasDrawing() && view == m_view ? Find(x, y, view) : std::nullopt;
    if (!place) return HasDrawing();
    m_to = *place;
    m_keys = keys;
    Redraw();
    return true;
}

bool xShapeWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!HasDrawing()) return false;
    // After a click the shape follows the mouse to the next one.
    if (!IsNear(*m_from, m_to, 3)) Accept();
    return true;
}
