/*
 * Converts between volume positions and device pixels, and moves the camera for zooming and
 * panning. For a parallel camera the conversions build a Screen from the camera and the frame size
 * on the spot; in perspective they go through the renderer, which holds the point between its
 * calls. A drag zoom is a sequence: StartZoom records the anchor, ZoomWidget uses and updates that
 * record at each step, and EndZoom takes the cross away again.
 */
#include <vtkCamera.h>
#include <vtkRenderer.h>

#include <QCursor>

#include "VexelView/views/ViewDrawing.h"
#include "VexelView/views/cursors.h"
#include "VexelView/views/xViewWidgetBase.h"

using namespace views;

namespace {

/// The parallel picture of a camera. Worked out here and not by the renderer, so that it also holds for a view
/// that hasn't been drawn yet.
struct Screen {
    VolumePoint Centre;
    VolumeVector Right, Up, Back;  // unit length
    double Pixel;                  // volume units
    double Width, Height;

    Screen(vtkCamera* camera, QSize size) : Width(size.width()), Height(size.height()) {
        camera->GetFocalPoint(Centre.v);
        Back = Unit(VolumePoint::From(camera->GetPosition()) - Centre);
        // View-up need not be square to the view line, so Right comes from a cross product and Up
        // is rebuilt from Back and Right.
        Right = Unit(Cross({{camera->GetViewUp()[0], camera->GetViewUp()[1], camera->GetViewUp()[2]}}, Back));
        Up = Cross(Back, Right);
        // The parallel scale is half the visible height: a scale of 50 on 500 rows gives 2 * 50 /
        // 500 = 0.2 units per pixel. The floor of 1 avoids dividing by zero for a frame without
        // rows.
        Pixel = 2 * camera->GetParallelScale() / std::max(1.0, Height);
    }
    // Gives the point in the plane through the focal point; the middle of the frame maps to
    // Centre.
    VolumePoint At(double x, double y) const {
        return Centre + Right * ((x - Width / 2) * Pixel) + Up * ((y - Height / 2) * Pixel);
    }
    // Inverse of At. The distance along Back is dropped, so points behind one another share a
    // pixel.
    DisplayPoint Of(const VolumePoint& p) const {
        const VolumeVector d = p - Centre;
        return {{Width / 2 + Dot(d, Right) / Pixel, Height / 2 + Dot(d, Up) / Pixel, 0}};
    }
};

}  // namespace

QSize xViewWidgetBase::DisplaySize() const {
    return FrameSize();
}

VolumePoint xViewWidgetBase::GetWidgetOrigin() const {
    return VolumePoint::From(m_camera->GetFocalPoint());
}
VolumeVector xViewWidgetBase::GetWidgetNormal() const {
    return VolumeVector::From(m_camera->GetViewPlaneNormal());
}
VolumeVector xViewWidgetBase::GetWidgetViewUp() const {
    return VolumeVector::From(m_camera->GetViewUp());
}
// Up cross normal points right on the screen, like Screen::Right; swapping the factors would
// mirror it.
VolumeVector xViewWidgetBase::GetWidgetTangent() const {
    return Cross(GetWidgetViewUp(), GetWidgetNormal());
}
// The getters are virtual, so a slice view gets the plane of its slice here and not the camera's.
ViewPlane xViewWidgetBase::GetWidgetPlane() const {
    return {GetWidgetOrigin(), GetWidgetNormal(), GetWidgetViewUp(), GetWidgetTangent()};
}

// The third component is 0 for a parallel camera and the renderer's depth in perspective, which
// GetWorldPointRay relies on.
DisplayPoint xViewWidgetBase::WorldToDisplay(const VolumePoint& point) const {
    if (m_camera->GetParallelProjection()) return Screen(m_camera, DisplaySize()).Of(point);
    m_renderer->SetWorldPoint(point.v[0], point.v[1], point.v[2], 1);
    m_renderer->WorldToDisplay();
    return DisplayPoint::From(m_renderer->GetDisplayPoint());
}

VolumePoint xViewWidgetBase::DisplayToWorld(double x, double y) const {
    if (m_camera->GetParallelProjection()) {
        const Screen screen(m_camera, DisplaySize());
        const VolumePoint p = screen.At(x, y);
        // Moved back to the camera's own depth, the point is a start for a ray into the scene.
        if (Is3DLike(m_imageType)) return p + screen.Back * m_camera->GetDistance();
        return GetWidgetPlane().Project(p);
    }
    m_renderer->SetDisplayPoint(x, y, 0);
    m_renderer->DisplayToWorld();
    const double* const p = m_renderer->GetWorldPoint();
    // The renderer answers in homogeneous coordinates; in perspective the fourth one differs from
    // 1 and has to be divided out.
    return {{p[0] / p[3], p[1] / p[3], p[2] / p[3]}};
}

DisplayPoint xViewWidgetBase::ProjectToPlane(const VolumePoint& point) const {
    return WorldToDisplay(GetWidgetPlane().Project(point));
}

// Measures a step along the tangent, which runs across the screen and so isn't foreshortened.
double xViewWidgetBase::WorldToDisplayScalar(double length) const {
    const DisplayPoint a = WorldToDisplay({}), b = WorldToDisplay(VolumePoint{} + GetWidgetTangent() * length);
    return std::hypot(b.v[0] - a.v[0], b.v[1] - a.v[1]);
}

VolumeVector xViewWidgetBase::WorldToDisplayVector(const VolumeVector& v) const {
    // The step of 100 units keeps the difference well above the threshold below. A vector along
    // the view line shrinks to a dot and gives zero.
    const DisplayPoint a = WorldToDisplay({}), b = WorldToDisplay(VolumePoint{} + v * 100);
    const VolumeVector d{{b.v[0] - a.v[0], b.v[1] - a.v[1], 0}};
    return Length(d) > 1e-6 ? Unit(d) : VolumeVector{};
}

void xViewWidgetBase::GetWorldPointRay(int x, int y, const VolumePoint& reference, VolumePoint& origin,
                                       VolumeVector& direction) const {
    if (m_camera->GetParallelProjection()) {
        const Screen screen(m_camera, DisplaySize());
        origin = screen.At(x, y) + screen.Back * m_camera->GetDistance();
        direction = -screen.Back;
        return;
    }
    // Any depth on the pixel's line would do for the direction; the reference's depth puts the
    // second point near the object in question.
    m_renderer->SetDisplayPoint(x, y, WorldToDisplay(reference).v[2]);
    m_renderer->DisplayToWorld();
    const double* const p = m_renderer->GetWorldPoint();
    origin = VolumePoint::From(m_camera->GetPosition());
    direction = Unit(VolumePoint{{p[0] / p[3], p[1] / p[3], p[2] / p[3]}} - origin);
}

double xViewWidgetBase::GetFixedSizeScale(const VolumePoint& point, double size, double pixels,
                                          double tolerance) const {
    const DisplayPoint a = WorldToDisplay(point), b = WorldToDisplay(point + GetWidgetViewUp() * size);
    // `size` counts from the centre outwards, hence half of `pixels`. With 0.2 units per pixel, a
    // size of 5 covers 25 pixels; for 100 across the factor is 50 / 25 = 2. Within the tolerance,
    // or for a length near zero, the factor stays 1.
    const double length = std::hypot(b.v[0] - a.v[0], b.v[1] - a.v[1]);
    if (std::abs(length - pixels / 2) <= tolerance / 2 || length < 1e-9) return 1;
    return pixels / 2 / length;
}

// The base tests no surfaces: it takes the position from DisplayToWorld, leaves the prop as the
// caller set it and reports success.
bool xViewWidgetBase::GetPickPosition(int x, int y, VolumePoint& point, vtkProp*&, int) {
    point = DisplayToWorld(x, y);
    return true;
}

TObject3D* xViewWidgetBase::Pick(int, int, VolumePoint&, int) {
    return nullptr;
}

void xViewWidgetBase::UpdateCursor(const VolumePoint& point) {
    const DisplayPoint p = WorldToDisplay(point);
    const double ratio = devicePixelRatioF();
    // Qt counts logical pixels from the top. At a ratio of 2 and a height of 400, display (300,
    // 200) becomes (150, 300).
    QCursor::setPos(mapToGlobal(QPoint(int(p.v[0] / ratio), int(height() - p.v[1] / ratio))));
}

void xViewWidgetBase::SetCursorPicture(const QString& name) {
    setCursor(LoadCursorFromResources(name));
}

// Zoom and pan.

void xViewWidgetBase::StartZoom(int x, int y) {
    m_zoomAnchor = DisplayToScene(x, y);
    m_zoomFocal = VolumePoint::From(m_camera->GetFocalPoint());
    m_zoomShift = m_zoomFocal - m_zoomAnchor;
    // The way to the anchor is used up once the scale has changed by two thirds of its starting
    // value in total.
    m_zoomLimit = m_camera->GetParallelScale() / 3;
    m_zoomDone = 0;
}

double xViewWidgetBase::ZoomStep(double percent) {
    const double before = m_camera->GetParallelScale();
    const double scale =
        std::min(std::max(before * (1 - percent / 100), 1.0), 10.0 * std::max(1, DisplaySize().width()));
    // Changes count in both directions, so zooming out again also brings the picture nearer to the
    // anchor. From a scale of 90 the limit is 30; a step of 20 percent gives 72, 9 are done, 0.7
    // is left and the focal point keeps 0.49 of its first shift.
    m_zoomDone = std::min(m_zoomDone + std::abs(scale - before) / 2, m_zoomLimit);
    const double left = (m_zoomLimit - m_zoomDone) / m_zoomLimit;
    m_zoomFocal = m_zoomAnchor + m_zoomShift * (left * left);
    return scale;
}

void xViewWidgetBase::ZoomWidget(int, int dy) {
    // Must run before the camera moves: it reads the old scale and sets m_zoomFocal, which the
    // move uses.
    const double scale = ZoomStep(dy);
    MoveCamera([&](vtkCamera& camera) {
        // Shifting the position with the focal point keeps the view direction and distance.
        const VolumePoint position =
            m_zoomFocal + (VolumePoint::From(camera.GetPosition()) - VolumePoint::From(camera.GetFocalPoint()));
        camera.SetFocalPoint(m_zoomFocal.v);
        camera.SetPosition(position.v);
        camera.SetParallelScale(scale);
    });
    // Projected after the move, so that the cross sits on the anchor in the new picture.
    const DisplayPoint anchor = SceneToDisplay(m_zoomAnchor);
    const double gap = 20 * xViewWidgetParams::sPixelRatio;  // leaves the point itself free
    const auto beside = [&](double dx, double dy) {
        return DisplayPoint{{anchor.v[0] + dx * gap, anchor.v[1] + dy * gap, 0}};
    };
    m_marker->Clear();
    for (const int side : {-1, 1}) {
        m_marker->Line(beside(side, 0), beside(2 * side, 0), Qt::green);
        m_marker->Line(beside(0, side), beside(0, 2 * side), Qt::green);
    }
    Render(0);
}

void xViewWidgetBase::EndZoom() {
    // Without a ZoomWidget since the press there is no cross and nothing to redraw. Otherwise the
    // full render tells tools and items of the camera, which the steps of the drag left out.
    if (m_marker->IsEmpty()) return;
    m_marker->Clear();
    Render(1);
}

void xViewWidgetBase::PanWidget(int dx, int dy) {
    const Screen screen(m_camera, DisplaySize());
    // The camera goes against the drag so that the picture follows it: at 0.2 units per pixel, 10
    // pixels to the right move the centre 2 units to the left.
    const VolumePoint centre = screen.Centre - screen.Right * (dx * screen.Pixel) - screen.Up * (dy * screen.Pixel);
    // The qualified name bypasses overrides, so a drag moves the camera whatever a subclass does
    // for this call.
    xViewWidgetBase::PanToPosition3D(&centre);
    Render(0);
}

void xViewWidgetBase::PanToPosition3D(const VolumePoint* point) {
    if (!point) return;
    MoveCamera([&](vtkCamera& camera) {
        // Worked out before SetFocalPoint, which changes the point that the offset is taken from.
        // Drawing is left to the caller.
        const VolumePoint position =
            *point + (VolumePoint::From(camera.GetPosition()) - VolumePoint::From(camera.GetFocalPoint()));
        camera.SetFocalPoint(point->v);
        camera.SetPosition(position.v);
    });
}

void xViewWidgetBase::StepZoom(double factor) {
    MoveCamera([&](vtkCamera& camera) { camera.SetParallelScale(camera.GetParallelScale() / factor); });
    Render(0);
}
