/*
 * Lets the user draw, move and resize a box in the slice views. A press finds out through Find
 * what was gripped, moves then compute the box anew from its state at the press, and the release
 * drops a box with practically no volume. Fit sets the extent across the slice of m_view, either a
 * thin layer or the whole space. Update follows each change: it redraws the outlines, calls
 * Changed and refreshes the views. Views join with their first repaint and leave when they close.
 */
#include "VexelCAD/tools/slices/BoxRegion.h"

#include <vtkPlane.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/voxels/DrawInSlice.h"
#include "VexelCAD/views/ModifierKeys.h"
#include "VexelCAD/views/x2DViewWidget.h"

using ml::vec3d;

static constexpr double thin = 0.01;  ///< mm, of a box in a slice

// The largest overshoot over the three axes, negative inside. For a box from 0 to 10 on each axis,
// (13, 5, 5) gives 3, (4, 5, 5) gives -4, and (13, 14, 5) gives 4, not the straight distance of 5.
double BoxRegion::Box::GetDistance(const vec3d& place) const {
    double away = -1e300;
    for (int axis = 0; axis < 3; ++axis) away = std::max({away, low[axis] - place[axis], place[axis] - high[axis]});
    return away;
}

// The views hold lambdas that point to this object, so they have to be taken back before it goes.
BoxRegion::~BoxRegion() {
    for (const auto& [view, axis] : m_views) {
        view->UnregisterLambda(this);
        static_cast<x2DViewWidget*>(view)->unsetCursor();
    }
}

void BoxRegion::Clear() {
    m_box.reset();
    m_all = m_dragging = false;
    Update();
}

// If no axial view is known yet, m_view stays null and Fit does nothing. OnViewWidgetEvent then
// calls this again once such a view appears. With m_all set, neither outlines nor grips exist.
void BoxRegion::SelectAll() {
    // The slice that the user worked in, or else the axial one.
    for (const auto& [view, axis] : m_views)
        if (!m_view && axis == 2) m_view = static_cast<x2DViewWidget*>(view);
    m_box = m_space;
    m_all = true;
    Fit();
    Update();
}

void BoxRegion::SetInSlice(bool inSlice) {
    m_inSlice = inSlice;
    Fit();
    Update();
}

// Only the axis across the slice of m_view is touched, so switching the mode keeps the drawn
// sides. In a slice at 12 the box reaches from 11.99 to 12.01, otherwise through the whole space.
// Without a box or a known view nothing happens.
void BoxRegion::Fit() {
    const auto own = m_views.find(m_view);
    if (!m_box || own == m_views.end()) return;
    const int axis = own->second;
    const double at = m_view->GetPlane()->GetOrigin()[axis];
    m_box->low[axis] = m_inSlice ? at - thin : m_space.low[axis];
    m_box->high[axis] = m_inSlice ? at + thin : m_space.high[axis];
}

void BoxRegion::Update() {
    m_lines.Hide();
    for (const auto& [view, axis] : m_views) {
        const double at = view->GetPlane()->GetOrigin()[axis];
        // A view shows the outline only where its slice cuts the box, and in the single-slice mode
        // only the view it was drawn in does.
        if (!m_box || m_all || (m_inSlice && view != m_view) || at < m_box->low[axis] || at > m_box->high[axis])
            continue;
        const int u = (axis + 1) % 3, v = (axis + 2) % 3;
        std::vector<ml::vec3f> line;
        constexpr int Pieces = 41;  // of a side, every other one is drawn
        // Walks once around the four sides with 41 points on each. The last step, 164, comes back
        // to side 0 with along 0, which closes the line at the first corner.
        for (int i = 0; i <= 4 * Pieces; ++i) {
            const double along = i % Pieces / double(Pieces);
            const double x[]{along, 1, 1 - along, 0}, y[]{0, along, 1, 1 - along};
            const int side = i / Pieces % 4;
            vec3d corner;
            corner[axis] = at;
            corner[u] = m_box->low[u] + x[side] * (m_box->high[u] - m_box->low[u]);
            corner[v] = m_box->low[v] + y[side] * (m_box->high[v] - m_box->low[v]);
            line.emplace_back(corner);
        }
        m_lines.Show(view, {line}, xColor(1, 1, 1), true);
    }
    if (Changed) Changed();
    for (const auto& [view, axis] : m_views) xDocument::GetDocumentState()->SceneRefresh(view);
}

BoxRegion::Grip BoxRegion::Find(const vec3d& place, xViewWidget& view) const {
    constexpr double Reach = 8;  // pixels before scaling
    Grip grip;
    const auto own = m_views.find(&view);
    if (!m_box || m_all || own == m_views.end() || (m_inSlice && &view != m_view)) return grip;
    // The size of a pixel in the world, taken from two neighbouring ones, so that the reach stays
    // the same on the screen at any zoom.
    const double pixel = distance(view.DisplayToWorld(0, 0), view.DisplayToWorld(1, 0)) * view.GetPixelRatio();
    if (m_box->GetDistance(place) > Reach * pixel) return grip;
    grip.inside = true;
    for (int axis = 0; axis < 3; ++axis) {
        if (axis == own->second) continue;
        const double low = m_box->low[axis], high = m_box->high[axis];
        // A border takes at most a quarter of the box, so the middle half can still be gripped to
        // move it. With sides at 0 and 4 and a reach of 4 mm the limit is 1: below 1 the low side
        // is gripped, above 3 the high one.
        const double reach = std::min(Reach * pixel, (high - low) / 4);
        grip.side[axis] = place[axis] < low + reach ? -1 : place[axis] > high - reach ? 1 : 0;
    }
    return grip;
}

bool BoxRegion::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    if (!m_views.count(view)) return false;
    auto* const slice = static_cast<x2DViewWidget*>(view);
    m_pressed = slice->PickedWorldPoint(x, y);
    m_grip = Find(m_pressed, *view);
    m_dragging = true;
    // A press outside starts an empty box at that place with the high sides of both slice axes
    // gripped. It can be drawn in any direction, as Resize sorts the sides. m_before is taken
    // last, so that it includes what Fit did.
    if (!m_grip.inside) {
        m_all = false;
        m_view = slice;
        m_box = {m_pressed, m_pressed};
        for (int axis = 0; axis < 3; ++axis) m_grip.side[axis] = axis != m_views[view];
        Fit();
        Update();
    }
    m_before = m_box;
    return true;
}

// Starts from the box at the press each time, not from the last result, so Shift and Alt can be
// pressed or let go during the drag without leaving a trace. m_before has to be set.
void BoxRegion::Resize(const vec3d& place, int across, TModifierKeys keys) {
    Box box = *m_before;
    const auto& side = m_grip.side;
    const vec3d middle = (box.low + box.high) / 2;
    double longest = 0;
    for (int axis = 0; axis < 3; ++axis) {
        if (!side[axis]) continue;
        (side[axis] > 0 ? box.high : box.low)[axis] = place[axis];
        longest = std::max(longest, std::abs(box.high[axis] - box.low[axis]));
    }
    // Shift makes the box square in the slice, with the longest pulled side as measure. copysign
    // keeps the direction: with the fixed side at 0, the moved one at -3 and a longest of 8 it
    // goes to -8.
    if (Holds(keys, TModifierKeys::Shift))
        for (int axis = 0; axis < 3; ++axis) {
            if (axis == across) continue;
            double& moved = (side[axis] < 0 ? box.low : box.high)[axis];
            const double fixed = (side[axis] < 0 ? box.high : box.low)[axis];
            moved = fixed + std::copysign(longest, moved - fixed);
        }
    // Alt mirrors the pulled side at the old middle. In a box from 0 to 10 whose high side is
    // pulled to 12, the low side goes to -2.
    for (int axis = 0; axis < 3 && Holds(keys, TModifierKeys::Alt); ++axis) {
        if (side[axis] > 0) box.low[axis] = 2 * middle[axis] - box.high[axis];
        if (side[axis] < 0) box.high[axis] = 2 * middle[axis] - box.low[axis];
    }
    // A side may have been pulled past its opposite: a low of 14 and a high of 10 become 10 and
    // 14. This has to come after Shift and Alt, which still need to know which side was moved.
    for (int axis = 0; axis < 3; ++axis) {
        const auto [low, high] = std::minmax({box.low[axis], box.high[axis]});
        box.low[axis] = std::clamp(low, m_space.low[axis], m_space.high[axis]);
        box.high[axis] = std::clamp(high, m_space.low[axis], m_space.high[axis]);
    }
    m_box = box;
}

bool BoxRegion::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!m_views.count(view)) return m_dragging;
    const vec3d place = static_cast<x2DViewWidget*>(view)->PickedWorldPoint(x, y);
    if (!m_dragging) {
        const Grip grip = Find(place, *view);
        if (!grip.inside) return view->unsetCursor(), false;
        // Where the hand pulls, as the screen shows it.
        const vec3d middle = (m_box->low + m_box->high) / 2;
        vec3d pulled = middle;
        for (int axis = 0; axis < 3; ++axis) pulled[axis] += grip.side[axis];
        // The cursor follows the direction on the screen, since the axes of a slice may be turned
        // or mirrored there. A part below a tenth of the other one doesn't count as diagonal.
        const vec3d way = view->WorldToDisplay(pulled) - view->WorldToDisplay(middle);
        const bool wide = std::abs(way.x) > 0.1 * std::abs(way.y), tall = std::abs(way.y) > 0.1 * std::abs(way.x);
        view->setCursor(!grip.IsBorder()    ? Qt::SizeAllCursor
                        : !tall             ? Qt::SizeHorCursor
                        : !wide             ? Qt::SizeVerCursor
                        : way.x * way.y > 0 ? Qt::SizeBDiagCursor
                                            : Qt::SizeFDiagCursor);
        return true;
    }
    if (!m_before) return true;
    if (m_grip.IsBorder()) {
        Resize(place, m_views[view], keys);
    } else {
        vec3d way = place - m_pressed;
        // A move stays within the slice, so the extent that Fit set across it is kept.
        way[m_views[view]] = 0;
        m_box = {m_before->low + way, m_before->high + way};
    }
    Update();
    return true;
}

bool BoxRegion::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_dragging, false)) return false;
    const vec3d size = m_box ? m_box->high - m_box->low : vec3d();
    constexpr double Least = 1e-5;  // mm3
    // A click without a drag ends here with a volume of 0. In a single slice the box is 0.02 mm
    // thick, so 1 by 1 mm gives 0.02 mm3 and stays.
    if (size.x * size.y * size.z <= Least) Clear();
    return true;
}

void BoxRegion::OnLeave(xViewWidget* view) {
    if (!m_dragging) view->unsetCursor();
}

void BoxRegion::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_lines.OnViewWidgetEvent(view, event);
    const int axis = GetSliceAxis(view);
    // m_view must not outlive its view, as Fit reads the plane from it.
    if (event == TViewEvent::Closed && m_views.erase(view)) {
        view->UnregisterLambda(this);
        if (m_view == view) m_view = nullptr;
    }
    // try_emplace succeeds only for a view not yet known, so the lambda is registered once however
    // often the view repaints. A negative axis marks a view without a slice.
    if (event != TViewEvent::Repaint || axis < 0 || !m_views.try_emplace(view, axis).second) return;
    view->RegisterLambda(this, [this, view](vtkPlane*) {
        // In the single-slice mode the thin box follows the slice of its own view. The outlines
        // are redrawn for any view, since its slice may now cut the box or miss it.
        if (m_inSlice && view == m_view) Fit();
        if (m_box) Update();
    });
    if (m_all && !m_view && axis == 2) SelectAll();
}
