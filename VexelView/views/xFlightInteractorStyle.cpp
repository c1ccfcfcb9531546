/*
 * Flies the camera on a 50 ms timer. A pressed button starts it through Fly, each tick has Step
 * turn the camera towards the mouse and carry it on, and Land ends the flight when the button that
 * set the present direction is released. The state they share is m_direction: 1 ahead, -1 back, 0
 * at rest.
 */
#include "VexelView/views/xFlightInteractorStyle.h"

#include <vtkCamera.h>
#include <vtkObjectFactory.h>
#include <vtkRenderWindowInteractor.h>

#include "VexelView/core/TRawData.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xViewWidgetBase.h"

using namespace views;

vtkStandardNewMacro(xFlightInteractorStyle);

static constexpr int StepTime = 50;      // ms
static constexpr double Turn = 0.06;     // radians a step, with the mouse at the edge of the view
static constexpr double Crossing = 120;  // steps through the whole volume

xFlightInteractorStyle::xFlightInteractorStyle() {
    QObject::connect(&m_timer, &QTimer::timeout, [this] { Step(); });
}

void xFlightInteractorStyle::Fly(int direction) {
    if (!m_view) return;
    m_direction = direction;
    m_timer.start(StepTime);
}

void xFlightInteractorStyle::Land(int direction) {
    // The other button may have turned the flight round meanwhile.
    if (!m_view || direction != m_direction) return;
    m_direction = 0;
    m_timer.stop();
    m_view->SetRenderInteracive(false);
    m_view->Render(1);
}

void xFlightInteractorStyle::OnMouseMove() {
    // In flight the mouse steers through the position that Step reads, so the base style must not
    // move the camera as well.
    if (m_direction == 0 && GetMotion() != Motion::None) xCInteractorStyle::OnMouseMove();
}

void xFlightInteractorStyle::Step() {
    if (!m_view) return m_timer.stop();
    m_view->SetRenderInteracive(true);
    TCoordinateSystem* const cross = Cross();
    if (Host().IsCPRLayout() && cross && cross->FlyAlongCurve(-m_direction)) return;
    const QSize size = m_view->DisplaySize();
    const int* const mouse = Interactor->GetEventPosition();
    // Runs from -1 at the left edge to 1 at the right; the clamp holds a mouse that was dragged
    // out of the view. At x = 600 of 800 it is 0.5, so the view turns by 0.03 radians a step.
    const double aside = std::clamp(2.0 * mouse[0] / size.width() - 1, -1.0, 1.0);
    const double above = std::clamp(2.0 * mouse[1] / size.height() - 1, -1.0, 1.0);
    const double extent = m_view->Volume() ? Length(VolumeVector::From(m_view->Volume()->Get3DDims().data())) : 500;
    m_view->MoveCamera([&](vtkCamera& camera) {
        const VolumeVector up = VolumeVector::From(camera.GetViewUp());
        VolumeVector ahead = VolumeVector::From(camera.GetDirectionOfProjection());
        const VolumeVector right = Unit(views::Cross(ahead, up));
        // The yaw goes about up, and up later gets the same pitch as ahead, so the angle between
        // the two stays as it was.
        ahead = Rotated(Rotated(ahead, -aside * Turn, up), above * Turn, right);
        const VolumePoint eye = VolumePoint::From(camera.GetPosition()) + ahead * (m_direction * extent / Crossing);
        const double distance = camera.GetDistance();
        camera.SetPosition(eye.v);
        camera.SetFocalPoint((eye + ahead * distance).v);
        camera.SetViewUp(Rotated(up, above * Turn, right).v);
    });
    m_view->Render(0);
}
