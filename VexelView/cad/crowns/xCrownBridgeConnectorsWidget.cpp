/*
 * Shows three balls for each connector of a bridge and lets the mouse drag them. SetConnectors
 * fills the list; moving the mouse looks up the ball under it with Find and marks it, a press
 * holds it, and Drag changes the shape in the widget's own list. On release the changed shape goes
 * out through Keep, and the owner is expected to come back with SetConnectors. The held point is
 * an index into that list, so both are replaced together.
 */
#include "VexelView/cad/crowns/xCrownBridgeConnectorsWidget.h"

#include <vtkAppendPolyData.h>
#include <vtkTubeFilter.h>

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double radius = 0.15, reach = 12;  ///< of the balls in mm, of the mouse in pixels
const xColor red{0.9, 0.1, 0.1};

}  // namespace

xCrownBridgeConnectorsWidget::xCrownBridgeConnectorsWidget(xMeshLabel* scan) : xMeshEditWidget(scan, false) {
    m_actors.Add(m_balls, red);
    m_actors.Add(m_active, {1, 1, 0});
    m_actors.Add(m_collisions, red);
    m_parts.Add(m_actors, m_labels);
    SetHint(QObject::tr("Drag the points. With Control all three of a connector move."));
}

void xCrownBridgeConnectorsWidget::SetCollisions(const std::vector<xPolyDataPtr>& curves) {
    // Emptied before anything else, so that an empty list of curves removes the tubes shown so
    // far.
    m_collisions->Initialize();
    vtkNew<vtkAppendPolyData> all;
    for (const xPolyDataPtr& curve : curves) all->AddInputData(curve.get());
    if (curves.empty()) return;
    vtkNew<vtkTubeFilter> tube;
    tube->SetInputConnection(all->GetOutputPort());
    tube->SetRadius(0.2);
    tube->SetNumberOfSides(12);
    tube->Update();
    // Copied into the same object, because that is the one given to the actors in the constructor.
    m_collisions->ShallowCopy(tube->GetOutput());
}

void xCrownBridgeConnectorsWidget::SetConnectors(std::vector<Held> connectors, std::vector<ToolLabels::Label> names) {
    m_connectors = std::move(connectors);
    m_names = std::move(names);
    // The old index could lie outside the new list, and Show would read through it.
    m_held = {};
    m_dragging = false;
    Show();
}

void xCrownBridgeConnectorsWidget::Show() {
    std::vector<vec3d> places;
    // Starts from a copy of the names, so the thickness texts do not pile up in m_names with
    // repeated calls.
    std::vector<ToolLabels::Label> labels = m_names;
    for (const Held& one : m_connectors) {
        for (const vec3f& p : one.shape.points) places.emplace_back(p);
        labels.push_back({one.text, vec3d(one.shape.points[1]), one.isThin ? xColor{1, 0.35, 0.3} : xColor{1, 1, 1}});
    }
    shapes::SetBalls(m_balls, places, radius);
    std::vector<vec3d> active;
    // With nothing held the list stays empty, which clears the yellow ball. Otherwise it is drawn
    // at 0.18 mm over the red one of 0.15 mm and hides it.
    if (m_held.connector >= 0) active.emplace_back(m_connectors[m_held.connector].shape.points[m_held.place]);
    shapes::SetBalls(m_active, active, radius * 1.2);
    m_labels.Show(labels);
    xDocument::GetDocumentState()->SceneRefresh();
}

/// Ends of short connectors lie over each other: the middle comes first then.
xCrownBridgeConnectorsWidget::Point xCrownBridgeConnectorsWidget::Find(int x, int y, TModifierKeys keys,
                                                                       const xViewWidget* view) const {
    Point found;
    double least = reach * view->GetPixelRatio();
    for (std::size_t i = 0; i < m_connectors.size(); ++i)
        for (const int place : {1, 0, 2}) {
            // With Control a connector is gripped by its middle alone.
            if (place != 1 && keys == TModifierKeys::Control) continue;
            const vec3d at = view->WorldToDisplay(vec3d(m_connectors[i].shape.points[place]));
            const double away = std::hypot(at.x - x, at.y - y);
            // A later point must be nearer by more than a pixel: with the middle 5 pixels away, an
            // end at 4.5 does not win, one at 3.5 does. The margin also applies to the first
            // point, so at pixel ratio 1 the mouse catches within 11 pixels.
            if (away < least - 1) least = away, found = {static_cast<int>(i), place};
        }
    return found;
}

bool xCrownBridgeConnectorsWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    if (m_dragging) {
        Drag(x, y, keys == TModifierKeys::Control, view);
        return true;
    }
    const Point under = Find(x, y, keys, view);
    // Show rebuilds balls and labels, so it runs just when the mark changes.
    if (!(under == m_held)) {
        m_held = under;
        Show();
    }
    return under.connector >= 0;
}

bool xCrownBridgeConnectorsWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    m_held = Find(x, y, keys, view);
    m_dragging = m_held.connector >= 0;
    m_moved = false;
    return m_dragging;
}

void xCrownBridgeConnectorsWidget::Drag(int x, int y, bool all, const xViewWidget* view) {
    Held& held = m_connectors[m_held.connector];
    vec3f& point = held.shape.points[m_held.place];
    const vec3d from(point);
    vec3d to;
    // The middle moves across the view at its present depth. An end has to stay on its crown:
    // place 0 belongs to crowns[0] and place 2 to crowns[1].
    if (m_held.place == 1)
        to = view->DisplayToWorld(x, y, &from);
    else if (vtkActor* const crown = held.crowns[m_held.place / 2]; !crown || !view->Pick(x, y, {crown}, to))
        return;  // beside the crown the end stays
    m_moved = true;
    // `from` is a copy, so the shift stays the same while the loop also moves the point that
    // `point` refers to.
    if (all)
        for (vec3f& p : held.shape.points) p += vec3f(to - from);
    else
        point = vec3f(to);
    Show();
}

bool xCrownBridgeConnectorsWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_dragging, false)) return false;
    const Held& held = m_connectors[m_held.connector];
    // A press without movement reports nothing.
    if (m_moved && Keep)
        // The drag has to be over before a window opens.
        dispatch([this, tooth = held.tooth, shape = held.shape] {
            // Checked again, since Keep may have been taken away before this runs. Tooth and shape
            // are copies for the same reason: the list may be another by then.
            if (Keep) Keep(tooth, shape);
        });
    return true;
}
