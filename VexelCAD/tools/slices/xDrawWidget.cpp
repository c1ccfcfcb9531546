/*
 * Collects strokes into one outline and fills it once its end is back at its start. Each press
 * begins a stroke, moving adds points, and letting go either closes the outline or records the
 * stroke as an undo step. m_left tells a line that has come back from one that has hardly begun.
 * Reject clears strokes, flags and undo steps together, both when the line is given up and when it
 * is done.
 */
#include "VexelCAD/tools/slices/xDrawWidget.h"

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/base/SwapUndo.h"
#include "VexelCAD/views/x2DViewWidget.h"

using ml::vec3d;

namespace {

/// Takes the trembling of the hand out, and leaves the line where it was drawn.
PlaneShape::Line Smoothed(const PlaneShape::Line& stroke) {
    // Short strokes, such as clicked corners, stay exact. In longer ones each inner point is
    // weighted 1-2-1 with its neighbours: heights 0, 4, 0 give 2 in the middle. The ends don't
    // move, so strokes still join where they were drawn.
    if (stroke.size() < 5) return stroke;
    PlaneShape::Line smooth = stroke;
    for (std::size_t i = 1; i + 1 < stroke.size(); ++i) smooth[i] = (stroke[i - 1] + stroke[i] * 2 + stroke[i + 1]) / 4;
    return smooth;
}

}  // namespace

xDrawWidget::xDrawWidget(const xVolumeLabel* label) : xSliceDrawWidget(label) {
    SetModeButtons(m_params);
    SetHint(QObject::tr("Draw a line around a place in a slice, back to where it begins."));
}

xDrawWidget::~xDrawWidget() {
    // The view outlives the tool and would keep its cursor.
    if (m_view) m_view->unsetCursor();
}

PlaneShape::Line xDrawWidget::GetOutline() const {
    PlaneShape::Line outline;
    for (const PlaneShape::Line& stroke : m_strokes)
        for (const vec3d& p : Smoothed(stroke)) outline.push_back(p);
    return outline;
}

void xDrawWidget::Redraw() {
    PlaneShape::Line outline = GetOutline();
    if (m_hovered && !outline.empty()) outline.push_back(*m_hovered);
    ShowLines({outline}, false);
}

// A first click has its end on its start, yet m_left is still false, so it doesn't close the line.
// m_left also implies that there is a stroke to look at.
bool xDrawWidget::IsBack() const {
    return m_left && IsNear(m_strokes.back().back(), m_strokes.front().front());
}

void xDrawWidget::Reject() {
    if (m_view) m_view->unsetCursor();
    m_strokes.clear();
    m_hovered.reset();
    m_drawing = m_left = false;
    // Steps left behind would bring back strokes of a line that is already finished.
    xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
    Redraw();
}

bool xDrawWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Once it has begun, the line may also lead past the volume.
    const auto place = HasDrawing() && view == m_view ? Find(x, y, view) : Aim(x, y, keys, view);
    if (!place) return false;
    // Taken before the new stroke is added, as this is what undo returns to.
    m_before = m_strokes;
    // From the second stroke on the line counts as having been away, so a click near the start
    // closes it.
    m_left = m_left || !m_strokes.empty();
    m_strokes.push_back({*place});
    m_drawing = true;
    m_hovered.reset();
    Redraw();
    return true;
}

bool xDrawWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!HasDrawing() || view != m_view) return m_drawing;
    const auto place = Find(x, y, view);
    if (!place) return m_drawing;
    if (!m_drawing) {
        m_hovered = place;
    } else if (distance(*place, m_strokes.back().back()) > 0.02) {
        m_strokes.back().push_back(*place);
        m_left = m_left || !IsNear(*place, m_strokes.front().front());
        // Letting go would close the line.
        m_view->setCursor(IsBack() ? Qt::PointingHandCursor : Qt::CrossCursor);
    }
    Redraw();
    return true;
}

bool xDrawWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_drawing, false)) return false;
    if (IsBack()) {
        // Built before Reject, which clears the strokes.
        const PlaneShape shape({GetOutline()});
        Reject();
        Draw(shape);
        return true;
    }
    xDocument::GetUndoManager()->PushPop(this,
                                         std::make_unique<SwapUndo<Strokes>>(m_strokes, std::move(m_before),
                                                                             [this] {
                                                                                 // Undo and redo swap the strokes but not the flag,
                                                                                 // so it is derived again from what is there.
                                                                                 m_left = !m_strokes.empty();
                                                                                 Redraw();
                                                                             }),
                                         GetLabel(), TUndoEvent::Refresh);
    return true;
}

void xDrawWidget::OnLeave(xViewWidget*) {
    if (std::exchange(m_hovered, std::nullopt)) Redraw();
}
