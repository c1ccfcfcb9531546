/*
 * Shows a slot as tubes along its edges and lets the user drag its sides, uprights and top edges
 * in the space view. Find decides what lies under the mouse, a press holds on to it, and each move
 * pushes that part of the prism and draws again. The grip is shared by these steps: it names the
 * marked part and the point from which the next move is measured. Listeners hear of the new shape
 * once, at the release.
 */
#include "VexelCAD/tools/slotguides/SlotShape.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

static constexpr xColor edgeColor(252 / 255.f, 0.4f, 0), hoverColor(1, 1, 0), dragColor(0, 1, 0);
static constexpr double tubeRadius = 0.06;

SlotShape::SlotShape(SlotPrism slot) : m_slot(std::move(slot)) {
    m_actors.Add(m_edges, edgeColor);
    m_actors.Add(m_hovered, hoverColor);
    m_actors.Add(m_dragged, dragColor);
    Draw();
}

/// What looks away from the viewer lies behind the slot.
SlotShape::Grip SlotShape::Find(int x, int y, const xViewWidget* view) const {
    // Reach is in pixels, before the screen's pixel ratio. Edgewise is the cosine at which a side
    // counts as seen, so one turned about 87 degrees or more from the viewer is left out.
    constexpr double Reach = 6, Edgewise = 0.05;
    const vec3d toViewer = normalized(vec3d(view->GetCamera()->GetViewPlaneNormal()));
    const auto &bottom = m_slot.GetBottom(), &top = m_slot.GetTop();
    const std::size_t count = bottom.size();
    // The remainder lets callers name the side before i as i + count - 1, which avoids going below
    // zero: with four sides, i = 0 gives side 3.
    const auto isSeen = [&](std::size_t side) { return dot(m_slot.GetOut(side % count), toViewer) > Edgewise; };
    Grip found;
    double nearest = Reach * view->GetPixelRatio();
    const auto tryEdge = [&](Part part, std::size_t place, const vec3d& from, const vec3d& to) {
        double t = 0;
        const double away = DisplayDistance(view->WorldToDisplay(from), view->WorldToDisplay(to), x, y, &t);
        // Whatever was found last sets the new limit, so the nearest edge is left at the end and
        // the first of two equal ones stays.
        if (away >= nearest) return;
        nearest = away;
        found = {part, place, from + (to - from) * t};
    };
    const bool topIsSeen = dot(m_slot.GetUp(), toViewer) > Edgewise;
    for (std::size_t i = 0; i < count; ++i) {
        // Top edge i borders side i and the top, while upright i stands between side i and the one
        // before. Either neighbour facing the viewer is enough to make it reachable.
        if (isSeen(i) || topIsSeen) tryEdge(Part::TopEdge, i, top[i], top[(i + 1) % count]);
        if (isSeen(i) || isSeen(i + count - 1)) tryEdge(Part::Upright, i, bottom[i], top[i]);
    }
    // Edges win over sides. They are thin and border the sides, so a side would otherwise cover
    // them.
    if (found.part != Part::None) return found;
    double highest = std::numeric_limits<double>::lowest();
    for (std::size_t i = 0; i < count; ++i) {
        if (!isSeen(i)) continue;
        const std::size_t next = (i + 1) % count;
        std::vector<vec3d> corners;
        for (const vec3d& corner : {bottom[i], bottom[next], top[next], top[i]})
            corners.push_back(view->WorldToDisplay(corner));
        const vec3d middle = (bottom[i] + top[next]) * 0.5;
        // Among the sides under the mouse the one whose middle lies closest to the viewer is kept.
        if (ml::geom::room_inside(corners, vec3d(x, y, 0)) < 0 || dot(middle, toViewer) < highest) continue;
        highest = dot(middle, toViewer);
        found = {Part::Side, i, view->DisplayToWorld(x, y, &middle)};
    }
    return found;
}

bool SlotShape::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    if (!m_dragging) {
        const Grip before = std::exchange(m_grip, Find(x, y, view));
        // The point under the mouse changes with each move, but only another part needs drawing.
        if (before.part != m_grip.part || before.place != m_grip.place) Draw();
        return m_grip.part != Part::None;
    }
    vec3d way = view->DisplayToWorld(x, y, &m_grip.at) - m_grip.at;
    // Takes out the part along the slot's way up, so a drag never changes its height: (3, 0, 2)
    // with up along z becomes (3, 0, 0).
    way -= m_slot.GetUp() * dot(way, m_slot.GetUp());
    const bool moved = m_grip.part == Part::Side      ? m_slot.PushSide(m_grip.place, way)
                       : m_grip.part == Part::Upright ? m_slot.PushUpright(m_grip.place, way)
                                                      : m_slot.PushTopEdge(m_grip.place, way);
    if (!moved) return true;  // the next move begins at the same place
    // Moves the grip along with the part, so the next way is measured from here and not from the
    // start of the drag.
    m_grip.at += way;
    m_changed = true;
    Draw();
    return true;
}

bool SlotShape::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    // Looked up again, as the view may have turned since the last move.
    m_grip = Find(x, y, view);
    m_dragging = m_grip.part != Part::None;
    m_changed = false;
    Draw();
    return m_dragging;
}

bool SlotShape::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_dragging, false)) return false;
    Draw();
    // A press and release without a successful push changes nothing and is not reported.
    if (std::exchange(m_changed, false) && Shaped) Shaped(m_slot);
    return true;
}

void SlotShape::Draw() {
    const auto &bottom = m_slot.GetBottom(), &top = m_slot.GetTop();
    const std::size_t i = m_grip.place, next = (i + 1) % bottom.size();
    const auto ring = [](const std::vector<vec3d>& corners) {
        std::vector<vec3f> line(corners.begin(), corners.end());
        line.push_back(line.front());
        return line;
    };
    std::vector<std::vector<vec3f>> edges{ring(bottom), ring(top)};
    for (std::size_t k = 0; k < bottom.size(); ++k) edges.push_back({vec3f(bottom[k]), vec3f(top[k])});
    shapes::SetTubes(m_edges, edges, false, tubeRadius);

    vtkPolyData *marked = m_hovered, *other = m_dragged;
    // Marks go into the mesh with the drag colour during a drag and into the hover one otherwise.
    // Both are emptied, so the colour changes without leaving the old mark behind.
    if (m_dragging) std::swap(marked, other);
    other->Initialize();
    marked->Initialize();
    if (m_grip.part == Part::Side) {
        // Lifts the marked side outward to the height of the tubes, so it does not lie in the same
        // plane as the slot's own face.
        const vec3d off = m_slot.GetOut(i) * tubeRadius;
        const std::vector<vec3f> points{vec3f(bottom[i] + off), vec3f(bottom[next] + off), vec3f(top[next] + off),
                                        vec3f(top[i] + off)};
        const std::vector<ml::triangle_ids> triangles{{0, 1, 2}, {0, 2, 3}};
        marked->ShallowCopy(MakeMesh(points, triangles).get());
    } else if (m_grip.part != Part::None) {
        const bool isTop = m_grip.part == Part::TopEdge;
        // Both kinds of edge end in top[i]: an upright comes from the bottom, a top edge from the
        // next corner. Twice the radius hides the plain tube beneath.
        shapes::SetTube(marked, {vec3f(isTop ? top[next] : bottom[i]), vec3f(top[i])}, false, 2 * tubeRadius);
    }
    xDocument::GetDocumentState()->SceneRefresh();
}
