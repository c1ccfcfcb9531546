#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"

#include <vtkConeSource.h>
#include <vtkProperty.h>

#include <cmath>
#include <numbers>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelCAD/vtk/xCallbackCommand.h"

using ml::vec3d;
using ml::vec3f;

namespace {

const xColor axisColors[]{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, ballColor(0, 0, 1), hoverColor(1, 1, 0);
constexpr double ballRadius = 0.25, tubeRadius = 0.1, arrowSize = 0.2;
constexpr int segments = 100;
/// How far from the mouse a handle may be, in pixels before scaling.
constexpr double reach = 9;

vec3d Unit(int axis) {
    return {axis == 0 ? 1. : 0., axis == 1 ? 1. : 0., axis == 2 ? 1. : 0.};
}

/// On a circle around an axis.
vec3d OnRing(int axis, double angle, double radius) {
    return Unit((axis + 1) % 3) * (std::cos(angle) * radius) + Unit((axis + 2) % 3) * (std::sin(angle) * radius);
}

vec3d Look(const xViewWidget* view) {
    return vec3d(view->GetCamera()->GetDirectionOfProjection());
}

}  // namespace

xMeshLabelTransformWidget::xMeshLabelTransformWidget(xVisualObject* object)
    : m_object(object),
      m_alive(object->track_lifetime()),
      m_follow(vtkSmartPointer<xCallbackCommand>::Take(xCallbackCommand::New())) {
    for (int handle = 0; handle < Count; ++handle) {
        const xColor& color = handle == Ball ? ballColor : axisColors[handle < Arrows ? handle : (handle - Arrows) / 2];
        m_actors.Add(m_shapes[handle], color)->SetUserTransform(m_frame);
    }
    Layout();
    m_follow->SetCallbackVoid([this] { Layout(); });
    m_object->GetTransform()->AddObserver(vtkCommand::ModifiedEvent, m_follow);
}

xMeshLabelTransformWidget::~xMeshLabelTransformWidget() {
    if (m_alive) m_object->GetTransform()->RemoveObserver(m_follow);
}

void xMeshLabelTransformWidget::Layout() {
    m_frame->Identity();
    m_frame->PostMultiply();
    m_object->DecomposePureTransform(m_frame);
    double radius = m_radius, size = m_size;
    m_object->WidgetRadiusScale(radius, size);
    if (radius == m_radius && size == m_size && m_shapes[0]->GetNumberOfPoints() > 0) return;
    m_radius = radius;
    m_size = size;
    for (int ring = 0; ring < Arrows; ++ring) {
        std::vector<vec3f> line;
        for (int i = 0; i < segments; ++i)
            line.emplace_back(OnRing(ring, 2 * std::numbers::pi * i / segments, m_radius));
        shapes::SetTube(m_shapes[ring], line, true, tubeRadius * m_size);
    }
    for (int arrow = Arrows; arrow < Ball; ++arrow) {
        const vec3d way = Unit((arrow - Arrows) / 2) * (arrow % 2 ? 1 : -1);
        const vec3d middle = way * (m_radius + arrowSize * m_size);
        vtkNew<vtkConeSource> cone;
        cone->SetResolution(50);
        cone->SetHeight(2 * arrowSize * m_size);
        cone->SetRadius(0.75 * arrowSize * m_size);
        cone->SetDirection(way.x, way.y, way.z);
        cone->SetCenter(middle.x, middle.y, middle.z);
        cone->Update();
        m_shapes[arrow]->ShallowCopy(cone->GetOutput());
    }
    shapes::SetBalls(m_shapes[Ball], {vec3d()}, ballRadius * m_size);
}

vec3d xMeshLabelTransformWidget::Center() const {
    vec3d center;
    m_frame->TransformPoint(center.data(), center.data());
    return center;
}

vec3d xMeshLabelTransformWidget::Axis(int handle) const {
    vec3d axis = Unit(handle < Arrows ? handle : (handle - Arrows) / 2);
    m_frame->TransformVector(axis.data(), axis.data());
    return normalized(axis);
}

int xMeshLabelTransformWidget::Find(int x, int y, const xViewWidget* view) const {
    double nearest = reach * view->GetPixelRatio();
    int found = -1;
    const auto measure = [&](int handle, vec3d own) {
        m_frame->TransformPoint(own.data(), own.data());
        const vec3d at = view->WorldToDisplay(own);
        const double distance = std::hypot(at.x - x, at.y - y);
        if (distance >= nearest) return;
        nearest = distance;
        found = handle;
    };
    measure(Ball, {});
    for (int arrow = Arrows; arrow < Ball; ++arrow)
        measure(arrow, Unit((arrow - Arrows) / 2) * ((arrow % 2 ? 1 : -1) * (m_radius + arrowSize * m_size)));
    if (found >= 0) return found;
    for (int ring = 0; ring < Arrows; ++ring)
        for (int i = 0; i < segments; ++i) measure(ring, OnRing(ring, 2 * std::numbers::pi * i / segments, m_radius));
    return found;
}

void xMeshLabelTransformWidget::Highlight(int handle) {
    const int before = std::exchange(m_active, handle);
    if (before == handle) return;
    const auto paint = [this](int which, const xColor& color) {
        m_actors.Get(which)->GetProperty()->SetColor(color.red, color.green, color.blue);
    };
    if (before >= 0)
        paint(before, before == Ball ? ballColor : axisColors[before < Arrows ? before : (before - Arrows) / 2]);
    if (handle >= 0) paint(handle, hoverColor);
    xDocument::GetDocumentState()->SceneRefresh();
}

vec3d xMeshLabelTransformWidget::Target(int x, int y, const xViewWidget* view) const {
    const vec3d center = Center(), look = Look(view), under = view->DisplayToWorld(x, y, &center);
    if (m_active == Ball) return under;
    const vec3d axis = Axis(m_active), way = under - center;
    const double along = dot(axis, look);
    if (m_active >= Arrows)  // the place on the arrow's line that the line of sight passes most closely
        return center + axis * ((dot(way, axis) - along * dot(way, look)) / std::max(1 - along * along, 1e-3));
    constexpr double EdgeOn = 0.1;
    if (std::abs(along) > EdgeOn) return under - look * (dot(way, axis) / along);
    // A ring seen from its side turns as a wheel under the hand.
    const vec3d across = normalized(cross(axis, look));
    const double angle = dot(way, across) / m_radius;
    return center + (across * std::sin(angle) - look * std::cos(angle)) * m_radius;
}

void xMeshLabelTransformWidget::Move(const vec3d& target) {
    const vec3d center = Center();
    vtkNew<vtkTransform> delta;
    if (m_active >= Arrows) {
        delta->Translate((target - m_last).data());
        if (m_active < Ball) m_way += dot(target - m_last, Axis(m_active)) * (m_active % 2 ? 1 : -1);
    } else {
        const vec3d axis = Axis(m_active), from = m_last - center, to = target - center;
        const double angle = std::atan2(dot(cross(from, to), axis), dot(from, to) - dot(from, axis) * dot(to, axis));
        m_way += angle * 180 / std::numbers::pi;
        delta->Translate(center.data());
        delta->RotateWXYZ(angle * 180 / std::numbers::pi, axis.data());
        delta->Translate((-center).data());
    }
    m_last = target;
    if (m_active < Ball)
        m_value.Show(
            {{m_active < Arrows ? QString("%1°").arg(m_way, 0, 'f', 1) : QString("%1 mm").arg(m_way, 0, 'f', 2),
              target}});
    if (!std::exchange(m_moved, true)) {
        xDocument::GetUndoManager()->PushPop(m_object, std::make_unique<xVisualObjectTransformUndo>(m_object),
                                             m_active < Arrows ? QObject::tr("Rotate") : QObject::tr("Translate"),
                                             TUndoEvent::Refresh);
        if (OnTransformStart) OnTransformStart();
    }
    vtkNew<vtkTransform> placed;
    placed->SetMatrix(m_object->GetTransform()->GetMatrix());
    placed->PostMultiply();
    placed->Concatenate(delta);
    m_object->SetMatrix(placed->GetMatrix());
    if (OnTransformChanged) OnTransformChanged(delta);
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xMeshLabelTransformWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!m_alive || !view->IsViewMode3D()) return false;
    if (!m_dragging)
        Highlight(Find(x, y, view));
    else if (const vec3d target = Target(x, y, view); distance(target, m_last) > 0)
        Move(target);
    return m_active >= 0;
}

bool xMeshLabelTransformWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_alive || !view->IsViewMode3D() || keys != TModifierKeys::None) return false;
    Highlight(Find(x, y, view));
    if (m_active < 0) return false;
    m_last = Target(x, y, view);
    m_moved = false;
    m_way = 0;
    return m_dragging = true;
}

bool xMeshLabelTransformWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_dragging, false)) return false;
    m_value.Show({});
    xDocument::GetDocumentState()->SceneRefresh();
    if (m_moved && OnTransformEnd) OnTransformEnd();
    return true;
}

void xMeshLabelTransformWidget::OnLeave(xViewWidget*) {
    if (!m_dragging) Highlight(-1);
}
