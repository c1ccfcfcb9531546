/*
 * Shows a connector between two crowns and lets its contours be shaped by dragging handles. Show
 * takes a copy of the scene and turns the contour of this view into m_outline, one reach per
 * handle around the middle. The mouse then goes from event through Find and Drag to ShowHandles,
 * which redraws lines and balls from that copy. The body keeps its shape during a drag, and the
 * result leaves through Changed when the button is released. Positions are worked out in the
 * connector's frame and turned back for display.
 */
#include "VexelView/cad/crowns/ConnectorView.h"

#include <QMouseEvent>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/bridges/frame.h"
#include "VexelCAD/tools/base/Tubes.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double ball = 0.12, reach = 12;     ///< in mm, and in pixels
constexpr double least = 0.3, most = 5;       ///< of a contour's reach
constexpr double around = 5, distance = 100;  ///< what is seen, and from where
constexpr double arrow = 3.5;                 ///< of the section in the middle

using bridges::frame;
constexpr double Turn = 2 * std::numbers::pi;

/// With a look that doesn't show its triangles.
void Take(vtkPolyData* shown, xPolyData* mesh) {
    // Emptied first, so a missing mesh shows nothing instead of the previous one. The normals are
    // computed on a copy, not on the scene's mesh.
    shown->Initialize();
    if (!mesh) return;
    const xPolyDataPtr smooth = MakePolyData();
    smooth->ShallowCopy(mesh);
    smooth->ComputeNormals(false);
    shown->ShallowCopy(smooth.get());
}

}  // namespace

/// A mode of its own keeps the document's objects out.
ConnectorView::ConnectorView(Contour contour, QWidget* parent)
    : x3DViewWidget(parent, TViewMode::RegistrationResult3D), m_contour(contour) {
    // Without tracking, Qt sends no moves while all buttons are up, and the handle under the mouse
    // wouldn't light up.
    setMouseTracking(true);
    const xColor tooth(0.93f, 0.9f, 0.82f), blue(0.32f, 0.27f, 1, 0.5f);
    const auto add = [&](vtkPolyData* shape, const xColor& color, TRenderingLayer layer) {
        AddActor(m_actors.Add(shape, color), layer, TActorProperties::Unchanged, 1, true);
    };
    // The view of an end contour shows only its own crown, the middle section shows neither, and
    // the view without a contour shows both.
    if (contour != Middle && contour != Second) add(m_first, tooth, TRenderingLayer::Scene);
    if (contour != Middle && contour != First) add(m_second, tooth, TRenderingLayer::Scene);
    add(m_body, blue, TRenderingLayer::Scene);
    add(m_lines, {0, 0, 0}, TRenderingLayer::Overlay);
    add(m_balls, {0.9f, 0.1f, 0.1f}, TRenderingLayer::Overlay);
    add(m_active, {1, 1, 0}, TRenderingLayer::Overlay);
}

void ConnectorView::Show(const ConnectorScene& scene) {
    m_scene = scene;
    Take(m_first, scene.crowns[0].get());
    Take(m_second, scene.crowns[1].get());
    Take(m_body, scene.body.get());
    m_outline.clear();
    m_dragging = false;
    m_held = -1;
    if (m_contour != None) {
        const frame frame(scene.shape);
        const vec3d middle = frame.In(scene.shape.points[m_contour]);
        const std::vector<vec3f>& contour = scene.contours[m_contour];
        // The mean depth of the contour gives the handles one plane, though the contour itself
        // follows a curved crown. An empty contour leaves m_outline empty, and with it the view
        // without handles.
        m_depth = 0;
        for (const vec3f& p : contour) m_depth += frame.In(p).z / static_cast<double>(contour.size());
        for (int i = 0; i < Handles && !contour.empty(); ++i) {
            // Takes points at equal steps through the contour: with 64 points and 8 handles, every
            // eighth. Place later puts them at equal angles, so the contour is expected to go
            // round evenly from angle 0.
            const vec3d way = frame.In(contour[i * contour.size() / Handles]) - middle;
            // The ends follow the crowns, and only the section in the middle is flat.
            m_outline.push_back(static_cast<float>(m_contour == Middle ? length(way) : std::hypot(way.x, way.y)));
        }
    }
    ShowHandles();
}

void ConnectorView::SetTransforms(bool on) {
    m_transforms = on;
    ShowHandles();
}

void ConnectorView::Look() {
    const frame frame(m_scene.shape);
    // The side view looks from where the scene's outwards points, so x is flipped when it runs
    // against that.
    const double side = dot(frame.x, m_scene.outwards) < 0 ? -1 : 1;
    const vec3d from = m_contour == None ? frame.x * side : m_contour == First ? frame.z : -frame.z;
    MoveCamera([&](xCameraInterface& camera) {
        const vec3d at = frame.origin + from * distance;
        camera.SetFocalPoint(frame.origin.x, frame.origin.y, frame.origin.z);
        camera.SetPosition(at.x, at.y, at.z);
        camera.SetViewUp(frame.y.x, frame.y.y, frame.y.z);
        camera.SetParallelScale(m_contour == None ? 1.4 * around : around);
    });
    Refresh();
}

std::vector<int> ConnectorView::GetHandles() const {
    if (m_contour == None) return m_transforms ? std::vector{Tip, Centre} : std::vector<int>();
    std::vector<int> all;
    // Goes one past the handles of the outline to take in the middle as well.
    for (int i = 0; i <= Handles && !m_outline.empty(); ++i) all.push_back(i);
    return all;
}

vec3d ConnectorView::Outwards(double angle) const {
    const vec3d way(std::cos(angle), std::sin(angle), 0);
    // The middle section may be tilted, so its directions are laid into it. Those of the ends stay
    // in the frame's xy plane.
    return m_contour == Middle || m_contour == None ? frame(m_scene.shape).InSection(way) : way;
}

// The one source for where a handle is, used for drawing, finding and dragging. Angles are shared
// out evenly: of 8 handles, number 2 stands at 90 degrees. Without a contour, the tip stands off
// the origin along the facing direction.
vec3d ConnectorView::Place(int handle) const {
    const frame frame(m_scene.shape);
    if (m_contour == None) return vec3d(frame.Out(handle == Tip ? frame.facing * arrow : vec3d()));
    vec3d at = frame.In(m_scene.shape.points[m_contour]);
    at.z = m_depth;
    if (handle != Centre) at += Outwards(Turn * handle / Handles) * static_cast<double>(m_outline[handle]);
    return vec3d(frame.Out(at));
}

void ConnectorView::ShowHandles() {
    std::vector<std::vector<vec3f>> lines;
    std::vector<vec3d> balls, active;
    // The contour of this view is left out, because it is drawn below from m_outline, which
    // changes during a drag. Four steps per handle make it look round between them.
    for (int i = 0; i < 3; ++i)
        if (i != m_contour) lines.push_back(m_scene.contours[i]);
    if (!m_outline.empty()) {
        std::vector<vec3f>& own = lines.emplace_back();
        constexpr int Steps = 4 * Handles;
        const frame frame(m_scene.shape);
        const vec3d middle = frame.In(vec3f(Place(Centre)));
        for (int i = 0; i < Steps; ++i) {
            const double angle = Turn * i / Steps;
            own.push_back(frame.Out(middle + Outwards(angle) * bridges::ReachAt(m_outline, angle)));
        }
    }
    for (const int handle : GetHandles()) (handle == m_held ? active : balls).push_back(Place(handle));
    if (m_contour == None && m_transforms) lines.push_back({vec3f(Place(Centre)), vec3f(Place(Tip))});
    shapes::SetTubes(m_lines, lines, true, 0.05);
    shapes::SetBalls(m_balls, balls, ball);
    shapes::SetBalls(m_active, active, 1.3 * ball);
    Refresh();
}

int ConnectorView::Find(const QPointF& at) const {
    int found = -1;
    // Starts at the furthest distance that counts and shrinks with each closer handle, so of two
    // at 10 and 4 pixels the second wins. With none in reach the result is -1.
    double nearest = reach * GetPixelRatio();
    for (const int handle : GetHandles()) {
        const vec3d there = WorldToDisplay(Place(handle));
        const double away = std::hypot(there.x - at.x(), there.y - at.y());
        if (away < nearest) nearest = away, found = handle;
    }
    return found;
}

/// With its contour, which keeps its shape.
void ConnectorView::MoveMiddle(const vec3d& place) {
    // The reaches are measured from the old middle before anything moves, then laid out again
    // around the new frame.
    const vec3d before(m_scene.shape.points[1]);
    std::vector<vec3f>& contour = m_scene.contours[Middle];
    std::vector<double> reach;
    for (const vec3f& p : contour) reach.push_back(length(vec3d(p) - before));
    // A tip is accepted only if it points along the connector, within 60 degrees for a unit
    // vector; beyond that the last direction stays.
    if (m_held == Centre)
        m_scene.shape.points[1] = vec3f(place);
    else if (const vec3d way = normalized(place - before); dot(way, vec3d(m_scene.shape.along)) > 0.5)
        m_scene.shape.facing = vec3f(way);
    const frame frame(m_scene.shape);
    for (std::size_t i = 0; i < contour.size(); ++i)
        contour[i] =
            frame.Out(Outwards(Turn * static_cast<double>(i) / static_cast<double>(contour.size())) * reach[i]);
}

void ConnectorView::Drag(const QPointF& to) {
    // A place on the screen has no depth, so the handle's own place is given along.
    const vec3d from = Place(m_held), place = DisplayToWorld(to.x(), to.y(), &from);
    const frame frame(m_scene.shape);
    if (m_contour == None) {
        MoveMiddle(place);
    } else {
        vec3f& point = m_scene.shape.points[m_contour];
        const vec3d middle = frame.In(point), there = frame.In(vec3f(place));
        // The middle moves across the frame and keeps its depth. Turning reads m_before, the
        // outline at the press, so resampling doesn't wear the shape down with each move. Grabbed
        // at 0 and pulled to 90 degrees, the handle at 90 gets the reach that was at 0. Otherwise
        // only the held handle moves: the pull is projected on its ray and kept between 0.3 and 5,
        // so pulling it past the middle gives 0.3.
        if (m_held == Centre)
            point = frame.Out({there.x, there.y, middle.z});
        else if (m_transforms)
            for (int i = 0; i < Handles; ++i)
                m_outline[i] = static_cast<float>(bridges::ReachAt(
                    m_before, Turn * i / Handles + m_grabbed - std::atan2(there.y - middle.y, there.x - middle.x)));
        else
            m_outline[m_held] = static_cast<float>(
                std::clamp(dot(vec3d(there.x - middle.x, there.y - middle.y, m_contour == Middle ? there.z : 0),
                               Outwards(Turn * m_held / Handles)),
                           least, most));
    }
    m_moved = true;
    ShowHandles();
}

bool ConnectorView::event(QEvent* event) {
    const auto type = event->type();
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseMove && type != QEvent::MouseButtonRelease)
        return x3DViewWidget::event(event);
    const auto& mouse = static_cast<const QMouseEvent&>(*event);
    // Qt counts y from the top in logical pixels, the display from the bottom in device pixels. In
    // a view 100 high at ratio 2, y = 0 becomes 198.
    const QPointF at = QPointF(mouse.localPos().x(), height() - 1 - mouse.localPos().y()) * devicePixelRatioF();
    if (m_dragging && type == QEvent::MouseMove) {
        Drag(at);
        return true;
    }
    if (m_dragging && type == QEvent::MouseButtonRelease) {
        m_dragging = false;
        // A click without a move reports nothing, and the flag is cleared for the next drag.
        if (!std::exchange(m_moved, false)) return true;
        bridges::Connector shape = m_scene.shape;
        // Only a handle on the outline changes the contour. After a drag of the middle or the tip,
        // the moved points in the scene's shape are the whole change.
        if (m_held < Centre) shape.contours[m_contour] = m_outline;
        if (Changed) Changed(shape);
        return true;
    }
    // Between drags m_held is the handle under the mouse, and a redraw is needed only when that
    // changes.
    if (mouse.buttons() == Qt::NoButton && type == QEvent::MouseMove) {
        if (const int under = Find(at); std::exchange(m_held, under) != under) ShowHandles();
    }
    // A press beside all handles falls through to the base class. One on a handle keeps the
    // outline and its angle as the start for turning.
    if (type == QEvent::MouseButtonPress && mouse.button() == Qt::LeftButton && (m_held = Find(at)) >= 0) {
        m_dragging = true;
        m_before = m_outline;
        m_grabbed = Turn * m_held / Handles;
        return true;
    }
    return x3DViewWidget::event(event);
}
