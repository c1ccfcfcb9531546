/*
 * Collects a fixed number of clicked points and hands them to OnFinished. A press picks a place,
 * stores it in m_places and redraws; moves of the mouse only redraw, with the outline drawn on to
 * the place under it. m_needed is set by the constructor, so the tool for lines differs only in
 * the count.
 */
#include "VexelCAD/tools/teeth/xAddReferencePlaneWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

xAddReferencePlaneWidget::xAddReferencePlaneWidget(xMeshLabel* surface, std::size_t needed)
    : xMeshEditWidget(surface), m_needed(needed) {
    m_parts.Add(m_actors);
    m_actors.Add(m_balls, xColor(1, 1, 0));
    m_actors.Add(m_line, xColor(1, 1, 0));
    Tell();
}

void xAddReferencePlaneWidget::Tell() {
    SetHint(QObject::tr("Click on %n more point(s).", nullptr, static_cast<int>(m_needed - m_places.size())));
}

/// Through the places, and on to the mouse.
void xAddReferencePlaneWidget::Draw(const std::optional<vec3d>& next) {
    shapes::SetBalls(m_balls, m_places, 0.7);
    std::vector<ml::vec3f> line;
    for (const vec3d& place : m_places) line.emplace_back(place);
    // Once all places are set, the outline no longer runs to the mouse.
    if (next && !line.empty() && m_places.size() < m_needed) line.emplace_back(*next);
    shapes::SetTube(m_line, line, line.size() > 2, 0.2);
    m_balls->Modified();
    m_line->Modified();
    xDocument::GetDocumentState()->SceneRefresh();
}

std::optional<vec3d> xAddReferencePlaneWidget::Pick(int x, int y, xViewWidget* view) const {
    if (!m_onSurface) return PickPlace(x, y, view);
    xPicker picker;
    // The picker knows the tool's own object alone, so nothing in front of it can be hit. A
    // negative result is a miss.
    picker.Add(m_object);
    return picker.Pick(x, y, view) < 0 ? std::nullopt : std::optional(picker.PickedPoint());
}

bool xAddReferencePlaneWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (view->IsViewMode3D() && !m_places.empty()) Draw(Pick(x, y, view));
    return xMeshEditWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
}

bool xAddReferencePlaneWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // A full set takes no more clicks, so OnFinished is called once at most.
    if (!view->IsViewMode3D() || keys != TModifierKeys::None || m_places.size() == m_needed) return false;
    const auto place = Pick(x, y, view);
    if (!place) return false;
    m_places.push_back(*place);
    Draw({});
    // The callback and the places are copied, since the call comes after this event, when the tool
    // may already be gone.
    if (m_places.size() < m_needed)
        Tell();
    else if (OnFinished)
        dispatch([finished = OnFinished, places = m_places] { finished(places); });
    return true;
}
