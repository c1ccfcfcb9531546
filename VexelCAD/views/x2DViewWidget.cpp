#include "VexelCAD/views/x2DViewWidget.h"

#include <vtkCallbackCommand.h>
#include <vtkImageProperty.h>
#include <vtkImageResliceMapper.h>
#include <vtkImageSlice.h>
#include <vtkPlane.h>

#include "VexelCAD/document/observers/xDocumentState.h"

using ml::vec3d;

x2DViewWidget::x2DViewWidget(TViewMode mode, xDataset* dataset, QWidget* parent)
    : xViewWidget(mode, parent),
      m_dataset(dataset),
      m_plane(dataset ? dataset->GetPlane(mode) : nullptr),
      m_planeCommand(vtkSmartPointer<vtkCallbackCommand>::New()) {
    GetRenderer(TRenderingLayer::Scene)->SetBackground(0, 0, 0);
    GetRenderer(TRenderingLayer::Scene)->SetGradientBackground(false);
    if (m_plane) {
        m_mapper = vtkSmartPointer<vtkImageResliceMapper>::New();
        m_mapper->SetInputData(dataset->GetImage());
        m_mapper->SetSlicePlane(m_plane);
        m_mapper->ResampleToScreenPixelsOff();
        m_mapper->SeparateWindowLevelOperationOff();
        m_slice = vtkSmartPointer<vtkImageSlice>::New();
        m_slice->SetMapper(m_mapper);
        m_slice->GetProperty()->SetColorWindow(dataset->window);
        m_slice->GetProperty()->SetColorLevel(dataset->level);
        AddActor(m_slice, TRenderingLayer::Scene, TActorProperties::Unchanged, 1, false);
    } else {
        m_plane = vtkSmartPointer<vtkPlane>::New();
        const int axis = static_cast<int>(mode) - static_cast<int>(TViewMode::Sagittal);
        m_plane->SetNormal(axis == 0, axis == 1, axis != 0 && axis != 1);
    }
    m_planeCommand->SetClientData(this);
    m_planeCommand->SetCallback(
        [](vtkObject*, unsigned long, void* view, void*) { static_cast<x2DViewWidget*>(view)->OnPlaneChanged(); });
    m_plane->AddObserver(vtkCommand::ModifiedEvent, m_planeCommand);
    FaceSlice(false);
}

x2DViewWidget::~x2DViewWidget() {
    m_plane->RemoveObserver(m_planeCommand);
}

double x2DViewWidget::GetSliceSpacing() const {
    return m_dataset ? m_dataset->GetSliceSpacing(GetViewMode()) : 0;
}

void x2DViewWidget::OnPlaneChanged() {
    FaceSlice(false);
    Notify<std::function<void(vtkPlane*)>>(m_plane.Get());
    Refresh();
}

/// Patients lie on their backs with x to their left: axial slices are seen from below, the others from the front and
/// from the left.
void x2DViewWidget::FaceSlice(bool fit) {
    const vec3d normal(m_plane->GetNormal());
    const vec3d direction = GetViewMode() == TViewMode::Sagittal ? -normal : normal;
    const vec3d up = GetViewMode() == TViewMode::Axial ? vec3d(0, -1, 0) : vec3d(0, 0, 1);
    double bounds[6]{};
    if (m_dataset) m_dataset->GetImage()->GetBounds(bounds);
    MoveCamera([&](xCameraInterface& camera) {
        const vec3d focus(camera.GetFocalPoint()), origin(m_plane->GetOrigin());
        const vec3d on = focus + normal * dot(origin - focus, normal), from = on - direction * 100.;
        camera.SetFocalPoint(on.x, on.y, on.z);
        camera.SetPosition(from.x, from.y, from.z);
        camera.SetViewUp(up.x, up.y, up.z);
    });
    if (fit && m_dataset) ResetCamera(bounds);
}

vec3d x2DViewWidget::PickedWorldPoint(int x, int y) const {
    const vec3d normal(m_plane->GetNormal()), at = DisplayToWorld(x, y);
    return at + normal * dot(vec3d(m_plane->GetOrigin()) - at, normal);
}

void x2DViewWidget::SetScalarRange(double window, double level) {
    if (!m_slice) return;
    m_slice->GetProperty()->SetColorLevel(level);
    m_slice->GetProperty()->SetColorWindow(window);
    Refresh();
}

void x2DViewWidget::ShiftWindowLW(double window, double level) {
    if (!m_slice) return;
    const double w = m_slice->GetProperty()->GetColorWindow(), l = m_slice->GetProperty()->GetColorLevel();
    SetScalarRange(std::max(1., w + 2 * window), l + level);
}

void x2DViewWidget::OnResetView(double) {
    if (!isVisible()) return;
    FaceSlice(true);
    if (!m_dataset) xViewWidget::OnResetView(1.);
    Refresh();
}

void x2DViewWidget::showEvent(QShowEvent* event) {
    if (!std::exchange(m_fitted, true)) FaceSlice(true);
    xViewWidget::showEvent(event);
}
