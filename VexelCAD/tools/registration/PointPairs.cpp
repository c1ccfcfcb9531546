/*
 * Keeps two lists of picked points, one for each object, and draws them as numbered balls. The
 * mouse handlers look for a point under the cursor or pick the surface, change the lists and call
 * Show, which rebuilds the marks of both sides, calls Changed and refreshes the scene. Points are
 * stored in the frame of their object and led into the world when they are drawn or searched. User
 * edits go through Record first, so that the history can bring the former lists back.
 */
#include "VexelCAD/tools/registration/PointPairs.h"

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/base/SwapUndo.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

PointPairs::Marks::Marks() {
    actors.Add(balls, xColor(1, 0, 0));
    actors.Add(around, xColor(1, 0, 0, 0.2f));
}

// Lifetimes are tracked beside the bare pointers, so that Object gives null for one that was
// deleted later. The lists are emptied without a step in the history.
void PointPairs::SetObjects(xMeshLabel* left, xMeshLabel* right) {
    m_objects = {left, right};
    for (int side = 0; side < Sides; ++side) {
        m_alive[side] = m_objects[side] ? std::optional(m_objects[side]->track_lifetime()) : std::nullopt;
        if (!m_objects[side]) continue;
        m_marks[side].actors.SetViewMode(m_objects[side]->GetViewMode());
        m_marks[side].labels.SetViewMode(m_objects[side]->GetViewMode());
    }
    m_points = {};
    Show();
}

vec3d PointPairs::InWorld(int side, const vec3f& own) const {
    vec3d world(own);
    Object(side)->GetTransform()->TransformPoint(world.data(), world.data());
    return world;
}

// Has to run before the lists change, because the step is made from the points as they are at this
// moment. Undoing it calls Show, so the marks follow.
void PointPairs::Record() {
    xDocument::GetUndoManager()->PushPop(m_owner,
                                         std::make_unique<SwapUndo<Points>>(m_points, m_points, [this] { Show(); }),
                                         QObject::tr("Points Modified"), TUndoEvent::Refresh);
}

void PointPairs::RemoveLast(Side side) {
    if (m_points[side].empty()) return;
    Record();
    m_points[side].pop_back();
    Show();
}

void PointPairs::Clear() {
    Record();
    m_points = {};
    Show();
}

void PointPairs::SetVisibility(bool visible) {
    m_visible = visible;
    Show();
}

void PointPairs::SetReach(double radius) {
    m_reach = radius;
    Show();
}

void PointPairs::Show() {
    for (int side = 0; side < Sides; ++side) {
        std::vector<vec3d> places;
        std::vector<ToolLabels::Label> labels;
        for (std::size_t i = 0; m_visible && Object(side) && i < m_points[side].size(); ++i) {
            places.push_back(InWorld(side, m_points[side][i]));
            labels.push_back({QString::number(i + 1), places.back()});
        }
        Marks& marks = m_marks[side];
        // Pictures have no size of their own yet.
        const bool sized = !Object(side) || !IsPicture(Object(side)->GetType());
        // The balls on a picture grow with it instead: one with a radius of 120 gets balls of 2.
        shapes::SetBalls(marks.balls, places, sized ? m_radius : Object(side)->GetRadius() / 60);
        marks.balls->Modified();
        // A reach no larger than the ball would be hidden inside it, so no places are passed and
        // the outer balls vanish. That is also the case at the start, when the reach is 0.
        shapes::SetBalls(marks.around, m_reach > m_radius ? places : std::vector<vec3d>(), m_reach);
        marks.around->Modified();
        marks.labels.Show(labels);
    }
    if (Changed) Changed();
    xDocument::GetDocumentState()->SceneRefresh();
}

bool PointPairs::IsIn(int side, const xViewWidget& view) const {
    return Object(side) && Object(side)->GetViewMode() == view.GetViewMode();
}

PointPairs::Place PointPairs::Find(int x, int y, const xViewWidget* view) const {
    // Ten pixels of the screen as the user sees it; at a pixel ratio of 2 that is 20 in display
    // coordinates. When nothing lies nearer, the side stays -1.
    double nearest = 10 * view->GetPixelRatio();
    Place found;
    for (int side = 0; side < Sides; ++side)
        for (std::size_t i = 0; IsIn(side, *view) && i < m_points[side].size(); ++i) {
            const vec3d at = view->WorldToDisplay(InWorld(side, m_points[side][i]));
            const double far = std::hypot(at.x - x, at.y - y);
            if (far < nearest) nearest = far, found = {side, i};
        }
    return found;
}

bool PointPairs::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Points are only taken while both objects live.
    if (!Object(Left) || !Object(Right)) return false;
    m_held = Find(x, y, view);
    if (m_held.side >= 0) {
        // One step covers the whole drag, since OnMouseMove records nothing.
        Record();
        if (keys == TModifierKeys::Control) {
            auto& points = m_points[m_held.side];
            // Later points of this side move down by one number, so they pair with other points of
            // the other side than before.
            points.erase(points.begin() + std::ptrdiff_t(m_held.number));
            Show();
            return true;
        }
        return m_dragging = true;
    }
    std::vector<vtkActor*> shown;
    for (const int side : {Left, Right})
        if (IsIn(side, *view)) shown.push_back(Object(side)->GetActor());
    vec3d place;
    const vtkActor* const hit = shown.empty() ? nullptr : view->Pick(x, y, shown, place);
    if (!hit) return false;
    const int side = hit == Object(Left)->GetActor() ? Left : Right;
    Record();
    // The pick is in the world. Stored in the object's own frame, the point stays on its spot when
    // the object is moved.
    Object(side)->GetInverseTransform()->TransformPoint(place.data(), place.data());
    m_points[side].emplace_back(place);
    m_held = {side, m_points[side].size() - 1};
    Show();
    return m_dragging = true;
}

bool PointPairs::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!m_dragging) return false;
    vec3d place;
    xMeshLabel* const object = IsIn(m_held.side, *view) ? Object(m_held.side) : nullptr;
    // The number is checked again because the list may have become shorter since the drag began.
    // When the cursor leaves the surface the point waits at its last place, and the drag still
    // takes the event.
    if (object && m_held.number < m_points[m_held.side].size() && view->Pick(x, y, {object->GetActor()}, place)) {
        object->GetInverseTransform()->TransformPoint(place.data(), place.data());
        m_points[m_held.side][m_held.number] = vec3f(place);
        Show();
    }
    return true;
}

void PointPairs::OnViewWidgetEvent(xView* view, TViewEvent event) {
    for (Marks& marks : m_marks) {
        marks.actors.OnViewWidgetEvent(view, event);
        marks.labels.OnViewWidgetEvent(view, event);
    }
}
