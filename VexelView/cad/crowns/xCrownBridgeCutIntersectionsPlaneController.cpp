/*
 * Makes a cutting plane from a line drawn over the crowns and lets the user adjust it by handles.
 * While there is no plane, a drag collects the crowns under the mouse in DrawLine, and its end
 * turns the line into a plane in MakePlane. Once there is one, Find tells which handle is under
 * the mouse and Drag changes the plane by it. Show rebuilds the shapes from the plane after each
 * change, and Changed is called when a drag ends.
 */
#include "VexelView/cad/crowns/xCrownBridgeCutIntersectionsPlaneController.h"

#include <vtkProperty.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/tools/base/ArrowShape.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Arrow = 4, BehindMiddle = 1.25, Ball = 0.3, Thin = 0.06;  // mm
constexpr double Near = 9;                                                 // pixels
constexpr double Narrowest = 0.5, Widest = 40;                             // of the plane's radius, in mm

vec3d Looking(const xViewWidget* view) {
    return normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
}

/// How far along a direction something has gone that is seen to move by `way`; 0 when it points at the viewer.
double Along(const vec3d& direction, const vec3d& way, const vec3d& looking) {
    // Moving by t along the direction is seen as t times this part of it, so t is the way along it
    // divided by its squared length. If half of a unit direction is seen, a mouse way of 1 mm
    // means 1 * 0.5 / 0.25 = 2 mm.
    const vec3d seen = direction - looking * dot(direction, looking);
    // The limit is a seen length of 0.01, about half a degree from the line of sight. Closer to it
    // the division would turn tiny mouse moves into huge ones.
    return length2(seen) > 1e-4 ? dot(way, seen) / length2(seen) : 0;
}

}  // namespace

xCrownBridgeCutIntersectionsPlaneController::xCrownBridgeCutIntersectionsPlaneController(std::vector<vtkActor*> crowns,
                                                                                         const vec3d& up)
    : m_crowns(std::move(crowns)), m_up(up) {
    const xColor dark(0.1f, 0.1f, 0.1f);
    // Without lighting the disc keeps its colour from whichever side it is seen.
    m_actors.Add(m_disc, xColor(0.6f, 0.25f, 0.95f, 0.5f))->GetProperty()->LightingOff();
    m_handles.Add(m_rim, dark);
    m_handles.Add(m_arrow, xColor(0.22f, 0.87f, 0.13f));
    m_handles.Add(m_balls, xColor(0.9f, 0.1f, 0.1f));
    m_handles.Add(m_held, xColor(1, 1, 0));
    m_handles.Add(m_line, xColor(1, 0.9f, 0.1f));
}

vec3d xCrownBridgeCutIntersectionsPlaneController::Tip() const {
    return m_plane->origin + m_plane->normal * Arrow;
}

vec3d xCrownBridgeCutIntersectionsPlaneController::Behind() const {
    // The fixed part keeps the ball of the depth apart from the middle even at depth 0; at depth 3
    // it stands 4.25 mm behind.
    return m_plane->origin - m_plane->normal * (BehindMiddle + m_plane->depth);
}

std::vector<vec3d> xCrownBridgeCutIntersectionsPlaneController::Rim() const {
    // A point every 5 degrees. The first is not repeated at the end, so users of the ring close it
    // themselves.
    constexpr int Around = 72;
    const ml::frame f = ml::frame::upright(m_plane->origin, m_plane->normal);
    std::vector<vec3d> rim;
    for (int i = 0; i < Around; ++i) {
        const double angle = 2 * std::numbers::pi * i / Around;
        rim.push_back(f.origin + (f.x * std::cos(angle) + f.y * std::sin(angle)) * double{m_plane->radius});
    }
    return rim;
}

void xCrownBridgeCutIntersectionsPlaneController::Show() {
    // Emptied even without a plane, which is how its shapes vanish. The drawn line is left alone,
    // as it belongs to the running drag.
    for (vtkPolyData* const shape : {m_disc.Get(), m_rim.Get(), m_arrow.Get(), m_balls.Get(), m_held.Get()})
        shape->Initialize();
    if (m_plane) {
        const vec3d middle = m_plane->origin;
        const std::vector<vec3d> around = Rim();
        const std::vector<vec3f> rim(around.begin(), around.end()), shaft{vec3f(middle), vec3f(Tip())};
        m_disc->ShallowCopy(bridges::SurfaceOf(*m_plane).get());
        shapes::SetTube(m_rim, rim, true, Thin);
        shapes::SetArrow(m_arrow, middle, Tip(),
                         {.start = shapes::TStartEndShape::Disc, .end = shapes::TStartEndShape::TruncatedCone});
        shapes::SetBalls(m_balls, {Behind()}, Ball);
        // The mark is thicker than what it covers, 0.12 mm on a rim of 0.06 mm, so that it shows
        // around it.
        if (m_handle == Handle::Rim)
            shapes::SetTube(m_held, rim, true, 2 * Thin);
        else if (m_handle == Handle::Shaft)
            shapes::SetTube(m_held, shaft, false, 3 * Thin);
        else if (m_handle != Handle::None)
            shapes::SetBalls(m_held,
                             {m_handle == Handle::Tip      ? Tip()
                              : m_handle == Handle::Middle ? middle
                                                           : Behind()},
                             1.3 * Ball);
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void xCrownBridgeCutIntersectionsPlaneController::FlipDirection() {
    if (!m_plane) return;
    // The disc stays where it is, while arrow and depth change sides. Changed is not called from
    // here.
    m_plane->normal = -m_plane->normal;
    Show();
}

xCrownBridgeCutIntersectionsPlaneController::Handle xCrownBridgeCutIntersectionsPlaneController::Find(
    int x, int y, const xViewWidget* view) const {
    if (!m_plane) return Handle::None;
    const double reach = Near * view->GetPixelRatio();
    const vec3d middle = view->WorldToDisplay(m_plane->origin), tip = view->WorldToDisplay(Tip()),
                behind = view->WorldToDisplay(Behind());
    // A segment with equal ends measures the distance to a point. The points come before the
    // shaft, which runs from the middle to the tip and would otherwise take both.
    if (DisplayDistance(tip, tip, x, y) < reach) return Handle::Tip;
    if (DisplayDistance(middle, middle, x, y) < reach) return Handle::Middle;
    if (DisplayDistance(behind, behind, x, y) < reach) return Handle::Depth;
    if (DisplayDistance(middle, tip, x, y) < reach) return Handle::Shaft;
    std::vector<vec3d> rim = Rim();
    for (vec3d& p : rim) p = view->WorldToDisplay(p);
    // The remainder joins the last point to the first, so the ring has no gap.
    for (std::size_t i = 0; i < rim.size(); ++i)
        if (DisplayDistance(rim[i], rim[(i + 1) % rim.size()], x, y) < reach) return Handle::Rim;
    return Handle::None;
}

void xCrownBridgeCutIntersectionsPlaneController::Drag(int x, int y, TModifierKeys keys, const xViewWidget* view) {
    // The mouse is taken at the depth of the plane's middle, and `way` is what it moved since the
    // last call, not since the press.
    const vec3d looking = Looking(view), to = view->DisplayToWorld(x, y, &m_plane->origin), way = to - m_anchor;
    bridges::CutPlane& plane = *m_plane;
    if (m_handle == Handle::Tip) {
        // The arrow's end moves on a ball around the middle.
        vec3d aside = to - plane.origin;
        aside -= looking * dot(aside, looking);
        // Seen 2 mm from the middle, the arrow of 4 mm has 0.5 of its direction across the view
        // and the root of 0.75, about 0.87, along it. From 4 mm on it lies flat in the view.
        const double far = std::min(length(aside) / Arrow, 1.);
        // Exactly over the middle there is no direction to take, and the normal stays as it was.
        if (length(aside) > 0)
            plane.normal = normalized(normalized(aside) * far + looking * (m_side * std::sqrt(1 - far * far)));
    } else if (m_handle == Handle::Shaft || (m_handle == Handle::Middle && keys == TModifierKeys::Shift)) {
        // Moves along the normal alone, so the tilt and the sideways position are kept.
        plane.origin += plane.normal * Along(plane.normal, way, looking);
    } else if (m_handle == Handle::Middle) {
        plane.origin += way;
    } else if (m_handle == Handle::Depth) {
        // Depth counts against the normal, hence the minus.
        const double deeper = -Along(plane.normal, way, looking);
        plane.depth = static_cast<float>(std::clamp(plane.depth + deeper, 0., Widest));
    } else {
        // Where the mouse is on the plane, unless that is seen from its edge.
        const double across = dot(looking, plane.normal);
        // Follows the line of sight from the mouse to the plane. Below 0.1, within about 6 degrees
        // of the edge, that point would run far away, so the mouse position itself is used.
        const vec3d there =
            std::abs(across) > 0.1 ? to + looking * (dot(plane.origin - to, plane.normal) / across) : to;
        plane.radius = static_cast<float>(std::clamp(length(there - plane.origin), Narrowest, Widest));
    }
    // The next call measures from here; otherwise the shifts above would add up twice.
    m_anchor = to;
    Show();
}

void xCrownBridgeCutIntersectionsPlaneController::DrawLine(int x, int y, const xViewWidget* view) {
    Met met;
    // Entered at each move over a crown, so one crown can stand in the list several times.
    if ((met.crown = view->Pick(x, y, m_crowns, met.place))) m_met.push_back(met);
    // The parallel scale is half the height of the view in mm. With a scale of 20 and 800 pixels,
    // a pixel is 0.05 mm and the line about 3 pixels wide at any zoom.
    const double pixel = view->GetCamera()->GetParallelScale() * 2 / view->FrameSize().height();
    // The first crown met gives the depth of the line; until then there is none to give.
    const vec3d* const depth = m_met.empty() ? nullptr : &m_met.front().place;
    shapes::SetTube(m_line,
                    {vec3f(view->DisplayToWorld(m_from.x, m_from.y, depth)), vec3f(view->DisplayToWorld(x, y, depth))},
                    false, 1.5 * pixel);
    xDocument::GetDocumentState()->SceneRefresh();
}

/// Through the line and the way in which it is looked at, in the middle of the crowns that lie under it, and so wide
/// that it cuts them from front to back.
void xCrownBridgeCutIntersectionsPlaneController::MakePlane(int x, int y, const xViewWidget* view) {
    constexpr double Least = 4;  // pixels
    // A plain click makes no plane.
    if (std::hypot(x - m_from.x, y - m_from.y) < Least) return;
    const vec3d looking = Looking(view);
    const vec3d* const depth = m_met.empty() ? nullptr : &m_met.front().place;
    const vec3d from = view->DisplayToWorld(m_from.x, m_from.y, depth), to = view->DisplayToWorld(x, y, depth);
    bridges::CutPlane plane;
    // At right angles to both the line and the line of sight, so the plane contains both and is
    // seen from its edge at first.
    plane.normal = normalized(cross(to - from, looking));
    // Drawing the line from left to right or back gives the same side.
    if (dot(plane.normal, m_up) < 0) plane.normal = -plane.normal;
    plane.origin = (from + to) * 0.5;
    double radius = length(to - from) / 2, deep = 0;
    for (const Met& met : m_met) {
        const double* const b = met.crown->GetBounds();
        // Sums of the bounds, so this is twice the middle of the box; the half follows in the next
        // step.
        const vec3d middle(b[0] + b[1], b[2] + b[3], b[4] + b[5]), size(b[1] - b[0], b[3] - b[2], b[5] - b[4]);
        // The mean over the entries: crowns 3 and 5 mm behind the line, met equally often, put the
        // plane 4 mm back.
        deep += dot(middle * 0.5 - plane.origin, looking) / static_cast<double>(m_met.size());
        const vec3d seen(std::abs(looking.x), std::abs(looking.y), std::abs(looking.z));
        // The product is the extent of the box along the line of sight. Looking along x at a box
        // 10 mm long in x, the radius becomes at least 5.
        radius = std::max(radius, dot(size, seen) / 2);
    }
    // Shifted along the line of sight only, so the plane still passes under the drawn line.
    plane.origin += looking * deep;
    plane.radius = static_cast<float>(std::clamp(radius, Narrowest, Widest));
    m_plane = plane;
}

bool xCrownBridgeCutIntersectionsPlaneController::OnMouseMove(int x, int y, int, int, TModifierKeys keys,
                                                              xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    if (m_dragging) {
        m_plane ? Drag(x, y, keys, view) : DrawLine(x, y, view);
        return true;
    }
    const Handle found = Find(x, y, view);
    if (std::exchange(m_handle, found) != found) Show();
    return found != Handle::None;
}

bool xCrownBridgeCutIntersectionsPlaneController::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    m_handle = Find(x, y, view);
    if (m_plane) {
        m_anchor = view->DisplayToWorld(x, y, &m_plane->origin);
        // Remembers whether the arrow points away from the viewer, 1, or towards him, -1. The
        // mouse position alone fits both, and Drag would not know which to keep.
        m_side = dot(m_plane->normal, Looking(view)) > 0 ? 1 : -1;
        // While a plane stands, a press beside its handles begins no new line.
        return m_dragging = m_handle != Handle::None;
    }
    m_from = {static_cast<double>(x), static_cast<double>(y), 0};
    // Crowns met by an earlier line must not count for the depth and width of this one.
    m_met.clear();
    return m_dragging = true;
}

bool xCrownBridgeCutIntersectionsPlaneController::OnMouseLeftEndDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    if (!std::exchange(m_dragging, false)) return false;
    m_line->Initialize();
    if (!m_plane) MakePlane(x, y, view);
    Show();
    // Also called when the line was too short, so the listener has to expect that there is still
    // no plane.
    if (Changed) Changed();
    return true;
}

void xCrownBridgeCutIntersectionsPlaneController::OnLeave(xViewWidget*) {
    // A drag goes on outside the view and needs its handle.
    if (!m_dragging && std::exchange(m_handle, Handle::None) != Handle::None) Show();
}
