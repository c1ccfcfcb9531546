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

bridges::frame FrameOf(const bridges::Connector& shape) {
    return {vec3d(shape.points[1]), shape.along, shape.up};
}

vec3d Way(int handle, int handles) {
    const double angle = 2 * std::numbers::pi * handle / handles;
    return {std::cos(angle), std::sin(angle), 0};
}

/// With a look that doesn't show its triangles.
void Take(vtkPolyData* shown, xPolyData* mesh) {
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
    setMouseTracking(true);
    const xColor tooth(0.93f, 0.9f, 0.82f), blue(0.32f, 0.27f, 1, 0.5f);
    const auto add = [&](vtkPolyData* shape, const xColor& color, TRenderingLayer layer) {
        AddActor(m_actors.Add(shape, color), layer, TActorProperties::Unchanged, 1, true);
    };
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
        const bridges::frame frame = FrameOf(scene.shape);
        const vec3d middle = frame.In(scene.shape.points[m_contour]);
        const std::vector<vec3f>& contour = scene.contours[m_contour];
        m_depth = 0;
        for (const vec3f& p : contour) m_depth += frame.In(p).z / static_cast<double>(contour.size());
        for (int i = 0; i < Handles && !contour.empty(); ++i) {
            const vec3d way = frame.In(contour[i * contour.size() / Handles]) - middle;
            m_outline.push_back(static_cast<float>(std::hypot(way.x, way.y)));
        }
    }
    ShowHandles();
}

void ConnectorView::Look() {
    const bridges::frame frame = FrameOf(m_scene.shape);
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

vec3d ConnectorView::Place(int handle) const {
    const bridges::frame frame = FrameOf(m_scene.shape);
    const vec3d middle = frame.In(m_scene.shape.points[m_contour]);
    const vec3d way = handle == Centre ? vec3d() : Way(handle, Handles) * static_cast<double>(m_outline[handle]);
    return vec3d(frame.Out({middle.x + way.x, middle.y + way.y, m_depth}));
}

void ConnectorView::ShowHandles() {
    std::vector<std::vector<vec3f>> lines;
    std::vector<vec3d> balls, active;
    for (int i = 0; i < 3; ++i)
        if (i != m_contour) lines.push_back(m_scene.contours[i]);
    if (!m_outline.empty()) {
        const bridges::frame frame = FrameOf(m_scene.shape);
        const vec3d middle = frame.In(m_scene.shape.points[m_contour]);
        std::vector<vec3f>& own = lines.emplace_back();
        constexpr int Steps = 4 * Handles;
        for (int i = 0; i < Steps; ++i) {
            const vec3d way = Way(i, Steps) * bridges::ReachAt(m_outline, 2 * std::numbers::pi * i / Steps);
            own.push_back(frame.Out({middle.x + way.x, middle.y + way.y, m_depth}));
        }
        for (int i = 0; i <= Handles; ++i) (i == m_held ? active : balls).push_back(Place(i));
    }
    shapes::SetTubes(m_lines, lines, true, 0.05);
    shapes::SetBalls(m_balls, balls, ball);
    shapes::SetBalls(m_active, active, 1.3 * ball);
    Refresh();
}

int ConnectorView::Find(const QPointF& at) const {
    int found = -1;
    double nearest = reach * GetPixelRatio();
    for (int i = 0; i <= Handles && !m_outline.empty(); ++i) {
        const vec3d there = WorldToDisplay(Place(i));
        const double away = std::hypot(there.x - at.x(), there.y - at.y());
        if (away < nearest) nearest = away, found = i;
    }
    return found;
}

void ConnectorView::Drag(const QPointF& to) {
    const vec3d from = Place(m_held);
    const bridges::frame frame = FrameOf(m_scene.shape);
    vec3f& point = m_scene.shape.points[m_contour];
    const vec3d middle = frame.In(point), there = frame.In(vec3f(DisplayToWorld(to.x(), to.y(), &from)));
    const double angle = std::atan2(there.y - middle.y, there.x - middle.x);
    if (m_held == Centre)
        point = frame.Out({there.x, there.y, middle.z});
    else if (m_transforms)
        for (int i = 0; i < Handles; ++i)
            m_outline[i] = static_cast<float>(
                bridges::ReachAt(m_before, 2 * std::numbers::pi * i / Handles - (angle - m_grabbed)));
    else
        m_outline[m_held] = static_cast<float>(
            std::clamp(dot(vec3d(there.x - middle.x, there.y - middle.y, 0), Way(m_held, Handles)), least, most));
    m_moved = true;
    ShowHandles();
}

bool ConnectorView::event(QEvent* event) {
    const auto type = event->type();
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseMove && type != QEvent::MouseButtonRelease)
        return x3DViewWidget::event(event);
    const auto& mouse = static_cast<const QMouseEvent&>(*event);
    const QPointF at = QPointF(mouse.localPos().x(), height() - 1 - mouse.localPos().y()) * devicePixelRatioF();
    if (m_dragging && type == QEvent::MouseMove) {
        Drag(at);
        return true;
    }
    if (m_dragging && type == QEvent::MouseButtonRelease) {
        m_dragging = false;
        if (!std::exchange(m_moved, false)) return true;
        bridges::Connector shape = m_scene.shape;
        if (m_held != Centre) shape.contours[m_contour] = m_outline;
        if (Changed) Changed(shape);
        return true;
    }
    if (mouse.buttons() == Qt::NoButton && type == QEvent::MouseMove) {
        if (const int under = Find(at); std::exchange(m_held, under) != under) ShowHandles();
    }
    if (type == QEvent::MouseButtonPress && mouse.button() == Qt::LeftButton && (m_held = Find(at)) >= 0) {
        m_dragging = true;
        m_before = m_outline;
        m_grabbed = 2 * std::numbers::pi * m_held / Handles;
        return true;
    }
    return x3DViewWidget::event(event);
}
