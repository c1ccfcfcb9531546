/*
 * Turns a private copy of a mesh label's transform, m_frame, while a ring that faces the camera is
 * dragged, and shows that copy's axes as arrows. WayTo gives the vector from the centre to the
 * mouse; OnMouseMove tests it against the band of the ring, or during a drag turns m_frame by the
 * angle since the previous vector. The end of a drag hands m_frame to the undo manager. Changes of
 * the label's own transform come back through m_follow and TakeAxes, so the arrows keep up with
 * them.
 */
#include "VexelCAD/tools/handles/xMeshLabelOrientateWidget.h"

#include <vtkAppendPolyData.h>
#include <vtkConeSource.h>
#include <vtkDiskSource.h>
#include <vtkProperty.h>

#include <cmath>

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/base/FaceViewer.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelCAD/vtk/xCallbackCommand.h"

using ml::vec3d;
using ml::vec3f;

namespace {

const xColor axisColors[]{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, ringColor(1, 0, 1), hoverColor(1, 1, 0);

vec3d Unit(int axis) {
    return {axis == 0 ? 1. : 0., axis == 1 ? 1. : 0., axis == 2 ? 1. : 0.};
}

/// From one place on an axis to another.
void SetArrow(vtkPolyData* shape, int axis, double from, double size) {
    // The shaft takes the first 60% of the size and the cone the rest, as its centre lies at the
    // middle of its height. From 11.5 with size 2, the shaft ends at 12.7 and the cone, centred at
    // 13.1 and 0.8 high, has its tip at 13.5.
    const vec3d way = Unit(axis), neck = way * (from + 0.6 * size), middle = way * (from + 0.8 * size);
    vtkNew<vtkPolyData> shaft;
    shapes::SetTube(shaft, {vec3f(way * from), vec3f(neck)}, false, 0.1 * size);
    vtkNew<vtkConeSource> head;
    head->SetResolution(50);
    head->SetHeight(0.4 * size);
    head->SetRadius(0.2 * size);
    head->SetDirection(way.data());
    head->SetCenter(middle.x, middle.y, middle.z);
    head->Update();
    vtkNew<vtkAppendPolyData> both;
    both->AddInputData(shaft);
    both->AddInputData(head->GetOutput());
    shapes::Join(shape, both);
}

}  // namespace

xMeshLabelOrientateWidget::xMeshLabelOrientateWidget(xMeshLabel* label)
    : m_label(label),
      m_alive(label->track_lifetime()),
      m_follow(vtkSmartPointer<xCallbackCommand>::Take(xCallbackCommand::New())) {
    double size = 1;
    m_label->WidgetRadiusScale(m_radius, size);
    m_width = size / 2;
    vtkNew<vtkDiskSource> disc;
    disc->SetInnerRadius(m_radius - m_width);
    disc->SetOuterRadius(m_radius);
    disc->SetCircumferentialResolution(100);
    disc->Update();
    m_ring->ShallowCopy(disc->GetOutput());
    m_ringActor.Add(m_ring, ringColor)->SetUserTransform(m_facing);
    // Leaves a gap between the ring's outer edge and the arrows: radius 10 and size 2 give 11.5.
    const double start = m_radius + size / 2 + 0.5;
    for (int axis = 0; axis < 3; ++axis) {
        SetArrow(m_arrows[axis], axis, start, size);
        m_marks.Add(m_arrows[axis], axisColors[axis])->SetUserTransform(m_axes);
    }
    shapes::SetBalls(m_ball, {vec3d()}, 0.25 * size);
    shapes::SetTube(m_line, {vec3f(Unit(2) * -start), vec3f(Unit(2) * start)}, false, 0.02 * size);
    m_marks.Add(m_ball, axisColors[2])->SetUserTransform(m_axes);
    m_marks.Add(m_line, xColor(0.6f, 0.6f, 0.6f))->SetUserTransform(m_axes);
    // Needed before TakeAxes, since ShowAxes writes it into the matrix. Ring and arrows keep this
    // centre as long as the widget lives.
    m_label->GetCenter(m_center.data(), false);
    TakeAxes();
    m_follow->SetCallbackVoid([this] { TakeAxes(); });
    // The callback holds `this`, so the destructor has to take the observer off a label that
    // outlives the widget.
    m_label->GetTransform()->AddObserver(vtkCommand::ModifiedEvent, m_follow);
    xDocument::GetInputMode()->xActiveCameraEventSource::Register(this);
}

xMeshLabelOrientateWidget::~xMeshLabelOrientateWidget() {
    if (const auto& input = xDocument::GetInputMode()) input->xActiveCameraEventSource::Unregister(this);
    if (m_alive) m_label->GetTransform()->RemoveObserver(m_follow);
}

void xMeshLabelOrientateWidget::TakeAxes() {
    // Later steps are then applied after the label's own matrix, so the turns in OnMouseMove
    // happen about world directions and not about the mesh's own.
    m_frame->PostMultiply();
    m_frame->SetMatrix(m_label->GetTransform()->GetMatrix());
    ShowAxes();
}

void xMeshLabelOrientateWidget::ShowAxes() {
    double matrix[16]{};
    for (int column = 0; column < 3; ++column) {
        vec3d axis = Unit(column);
        m_frame->TransformVector(axis.data(), axis.data());
        // Takes out the label's scale, so the arrows keep their size: under a scale of 2 a
        // transformed axis has length 2 and is brought back to 1.
        axis = normalized(axis);
        // VTK reads the 16 numbers row by row, so an axis fills a column.
        for (int row = 0; row < 3; ++row) matrix[4 * row + column] = axis[row];
    }
    for (int row = 0; row < 3; ++row) matrix[4 * row + 3] = m_center[row];
    matrix[15] = 1;
    m_axes->SetMatrix(matrix);
}

void xMeshLabelOrientateWidget::OnActiveCameraChange(IxActiveCameraEvent*, xView* view) {
    if (view->GetViewMode() == TViewMode::View3D) FaceViewer(m_facing, *view, m_center);
}

void xMeshLabelOrientateWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    // m_facing is shared by the views, so it is set for the view about to be painted before the
    // actors get the event.
    if (event == TViewEvent::Repaint) OnActiveCameraChange(nullptr, view);
    m_marks.OnViewWidgetEvent(view, event);
    m_ringActor.OnViewWidgetEvent(view, event);
}

vec3d xMeshLabelOrientateWidget::WayTo(int x, int y, const xViewWidget* view) const {
    return view->DisplayToWorld(x, y, &m_center) - m_center;
}

void xMeshLabelOrientateWidget::Hover(bool on) {
    // Stores the new state and leaves when it equals the old one, so mouse moves that change
    // nothing cause no refresh.
    if (std::exchange(m_over, on) == on) return;
    const xColor& color = on ? hoverColor : ringColor;
    m_ringActor.Get(0)->GetProperty()->SetColor(color.red, color.green, color.blue);
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xMeshLabelOrientateWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!m_alive || !view->IsViewMode3D()) return false;
    const vec3d way = WayTo(x, y, view);
    if (!m_dragging) {
        const double away = length(way);
        // With radius 10 and width 0.5, a mouse 9.7 from the centre is on the ring and one at 9.4
        // is inside it.
        Hover(away <= m_radius && away >= m_radius - m_width);
        return m_over;
    }
    const vec3d look(view->GetCamera()->GetDirectionOfProjection()), from = std::exchange(m_last, way);
    // The signed angle about the view direction; the lengths of both vectors cancel out, so the
    // mouse may stray from the ring. From (1,0,0) to (0,2,0), looking along (0,0,1), it is
    // atan2(2, 0), or 90 degrees.
    const double angle = std::atan2(dot(cross(from, way), look), dot(from, way));
    if (angle == 0) return true;
    // Brings the centre to the origin, turns, and puts it back; without the two shifts the frame
    // would swing around the world's origin.
    m_frame->Translate((-m_center).data());
    m_frame->RotateWXYZ(angle * 180 / M_PI, look.data());
    m_frame->Translate(m_center.data());
    m_turned = true;
    ShowAxes();
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xMeshLabelOrientateWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // As no drag is on yet, OnMouseMove answers whether the mouse is over the ring, and so serves
    // as the hit test.
    if (keys != TModifierKeys::None || !OnMouseMove(x, y, x, y, keys, view)) return false;
    // The first move of the drag measures its angle from here.
    m_last = WayTo(x, y, view);
    m_turned = false;
    return m_dragging = true;
}

bool xMeshLabelOrientateWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_dragging, false)) return false;
    // A click that turned nothing leaves no step in the history.
    if (m_alive && m_turned)
        xDocument::GetUndoManager()->PushPop(m_label, std::make_unique<xMeshLabelOrientationUndo>(m_label, m_frame),
                                             QObject::tr("Orientation"), TUndoEvent::Refresh);
    return true;
}

void xMeshLabelOrientateWidget::OnLeave(xViewWidget*) {
    // A drag may go on outside the view, so the ring keeps its highlight until then.
    if (!m_dragging) Hover(false);
}
