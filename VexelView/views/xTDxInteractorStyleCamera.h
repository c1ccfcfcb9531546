#pragma once

#include <functional>

class QWidget;
class vtkCamera;
class xViewWidgetBase;

/// What a 3-D mouse reports: how far its cap was moved to the right, up and towards the user, and about which axis it
/// was turned, in the device's own measure.
struct TDxMotion {
    double X = 0, Y = 0, Z = 0;
    double Angle = 0, AxisX = 0, AxisY = 0, AxisZ = 0;
};

/// Lets a 3-D mouse hold what a view shows: it is turned about the focal point, moved and brought nearer. Slices are
/// only moved and enlarged.
class xTDxInteractorStyleCamera {
public:
    static void OnMotionEvent(xViewWidgetBase& view, const TDxMotion& motion);
    /// Moves a camera by what the user has set for the device; it turns only views in space.
    static void MoveCamera(vtkCamera& camera, const TDxMotion& motion, bool turns, double unitsPerMm);
    /// For views of another kind, which the widget with the focus may be: true when it was one.
    static std::function<bool(QWidget* focus, const TDxMotion& motion)> OtherViews;

    /// Listens to the 3-D mouse, if the computer has one, as long as the program runs; later calls change nothing.
    /// It moves the view that has the keyboard's focus, which is the one under the mouse.
    static void Connect();
};
