/*
 * Previews a circle through the picked point around the axis of a round part, and reports the
 * point on a click. SetLocator must come first, since without bodies the mouse is ignored. The
 * finished circles have a mesh of their own, which mouse moves leave alone.
 */
#include "VexelCAD/tools/barparts/xBarLocatorMarginLinesWidget.h"

#include <numbers>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/xViewWidget.h"

constexpr double TubeRadius = 0.08;

xBarLocatorMarginLinesWidget::xBarLocatorMarginLinesWidget(xMeshLabel*) : xWidget(false) {
    m_actors.Add(m_done, xColor(0.2f, 0.8f, 0.3f, 1));
    m_actors.Add(m_next, xColor(1, 0, 0, 1));
    m_parts.Add(m_actors);
    SetHint(QObject::tr("Click the edge around which the margin is to run."));
}

void xBarLocatorMarginLinesWidget::SetLocator(const ml::frame& place, std::vector<vtkActor*> bodies,
                                              const std::vector<std::vector<ml::vec3f>>& done) {
    m_place = place;
    m_bodies = std::move(bodies);
    shapes::SetTubes(m_done, done, true, TubeRadius);
    shapes::SetTubes(m_next, {}, true, TubeRadius);
    xDocument::GetDocumentState()->SceneRepaint();
}

bool xBarLocatorMarginLinesWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (m_bodies.empty() || !view->IsViewMode3D()) return false;
    constexpr int Steps = 80;
    std::vector<ml::vec3f> circle;
    const bool hit = view->Pick(x, y, m_bodies, m_point);
    const ml::vec3d own = m_place.In(ml::vec3f(m_point));
    // Radius and height come from the point in the part's own frame: (3, 4, 2) gives radius 5 at
    // height 2, starting at (5, 0, 2) in steps of 4.5 degrees. On a miss the circle stays empty,
    // so no preview is left.
    for (int i = 0; hit && i < Steps; ++i) {
        const double angle = 2 * std::numbers::pi * i / Steps, radius = std::hypot(own.x, own.y);
        circle.push_back(m_place.Out({radius * std::cos(angle), radius * std::sin(angle), own.z}));
    }
    shapes::SetTubes(m_next, {circle}, true, TubeRadius);
    xDocument::GetDocumentState()->SceneRefresh();
    return hit;
}

bool xBarLocatorMarginLinesWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Picks again, so that m_point belongs to the click and not to an earlier move.
    if (!OnMouseMove(x, y, x, y, keys, view)) return false;
    if (Defined) Defined(ml::vec3f(m_point));
    return true;
}
