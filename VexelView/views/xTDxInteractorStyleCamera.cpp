/*
 * Carries the motion of a 3-D mouse to the camera of the view with the keyboard focus. Connect
 * opens the device once and has its socket call ReadDevice, which adds up the waiting events and
 * offers the sum to OtherViews first. If that declines, OnMotionEvent lets the active tool take
 * the motion and otherwise passes it to MoveCamera. MoveCamera needs no view, so it also serves a
 * bare camera.
 */
#include "VexelView/views/xTDxInteractorStyleCamera.h"

#include <vtkCamera.h>

#include <QApplication>
#include <QSocketNotifier>

#include "VexelView/core/TRawData.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

// clang-format off
#include <spnav.h>  // brings X11's macros: nothing of ours may follow it
// clang-format on

using namespace views;

static double Sensitivity(const char* key) {
    return ReadFloatSetting("3DMouse", key, 0.005);
}

std::function<bool(QWidget*, const TDxMotion&)> xTDxInteractorStyleCamera::OtherViews;

void xTDxInteractorStyleCamera::OnMotionEvent(xViewWidgetBase& view, const TDxMotion& motion) {
    xActiveTool* const tool = view.Host().Tools.ActiveTool();
    if (tool && tool->OnTDxMotionEvent(&view)) return;
    // The device settings are in millimetres, the camera in volume units; without a volume one
    // counts as the other.
    const double unitsPerMm = view.Volume() ? view.Volume()->ConvertScalar_mm_3D({1}).units : 1;
    view.MoveCamera([&](vtkCamera& camera) { MoveCamera(camera, motion, Is3DLike(view.GetImageType()), unitsPerMm); });
    view.Render(0);
}

// Works with the frame right, up and back, where back leads from the focal point to the eye and so
// carries the distance along. With a sensitivity of 0.005 and 2 units per mm, a reading of 200
// moves the focal point by 2 units, or turns by 1 degree.
void xTDxInteractorStyleCamera::MoveCamera(vtkCamera& camera, const TDxMotion& motion, bool turns, double unitsPerMm) {
    const double x = motion.X * Sensitivity("TranslationXSensitivity") * unitsPerMm;
    const double y = motion.Y * Sensitivity("TranslationYSensitivity") * unitsPerMm;
    const double z = motion.Z * Sensitivity("TranslationZSensitivity") * unitsPerMm;
    const double angle = turns ? motion.Angle * Sensitivity("AngleSensitivity") * M_PI / 180 : 0;
    VolumePoint focal = VolumePoint::From(camera.GetFocalPoint());
    VolumeVector up = VolumeVector::From(camera.GetViewUp());
    VolumeVector back = VolumePoint::From(camera.GetPosition()) - focal;
    VolumeVector right = Unit(Cross(up, back));
    const VolumeVector axis = right * motion.AxisX + up * motion.AxisY + Unit(back) * motion.AxisZ;
    if (angle != 0 && Length(axis) > 0) {
        // The camera turns against the cap, so that the volume seems to turn with it. All three
        // vectors must turn together, as the shift below runs along right and up.
        up = Rotated(up, -angle, axis), back = Rotated(back, -angle, axis), right = Rotated(right, -angle, axis);
    }
    focal = focal - (right * x + up * y);
    camera.SetViewUp(up.v);
    camera.SetFocalPoint(focal.v);
    camera.SetPosition((focal + back).v);
    // Exponential, so the factor stays positive and equal pushes there and back cancel. At z = 20
    // it is 1.1: a parallel view divides its scale by that, a perspective one its distance to the
    // focal point.
    const double nearer = std::pow(1.1, 0.05 * z);
    camera.GetParallelProjection() ? camera.SetParallelScale(camera.GetParallelScale() / nearer) : camera.Dolly(nearer);
}

static void ReadDevice() {
    // Whatever has gathered while a frame was drawn is one move.
    TDxMotion sum;
    // The direction is the axis and the length the angle, so small turns can be added like shifts,
    // and opposite ones cancel.
    VolumeVector turn;
    bool moved = false;
    spnav_event event;
    while (spnav_poll_event(&event) != 0) {
        if (event.type != SPNAV_EVENT_MOTION) continue;
        // The device's third axis points away from the user.
        sum.X += event.motion.x, sum.Y += event.motion.y, sum.Z -= event.motion.z;
        // Reversing one axis reverses the sense of turns about the other two, which is why rx and
        // ry change sign here and rz doesn't.
        turn = turn + VolumeVector{{-double(event.motion.rx), -double(event.motion.ry), double(event.motion.rz)}};
        moved = true;
    }
    if (!moved) return;
    sum.Angle = Length(turn);
    sum.AxisX = turn.v[0], sum.AxisY = turn.v[1], sum.AxisZ = turn.v[2];
    QWidget* const focus = QApplication::focusWidget();
    if (xTDxInteractorStyleCamera::OtherViews && xTDxInteractorStyleCamera::OtherViews(focus, sum)) return;
    // With no focus, or with the focus on a widget of another kind, the cast gives null and the
    // motion is dropped.
    if (auto* const view = qobject_cast<xViewWidgetBase*>(focus)) xTDxInteractorStyleCamera::OnMotionEvent(*view, sum);
}

void xTDxInteractorStyleCamera::Connect() {
    // Tried once for the whole run: a device service that isn't there at the first call is not
    // looked for again.
    static const bool found = spnav_open() != -1;
    static QSocketNotifier* notifier = nullptr;
    if (!found || notifier) return;
    notifier = new QSocketNotifier(spnav_fd(), QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, qApp, &ReadDevice);
    // The notifier belongs to qApp, so the connection is closed when the application object goes.
    QObject::connect(notifier, &QObject::destroyed, [] { spnav_close(); });
}
