/*
 * Shows one plane of the dataset, or a plane of its own without one, and keeps the camera facing
 * it. Mouse actions don't change the view directly: they go to the dataset, which moves planes
 * shared by several views, and the planes' ModifiedEvent comes back to each view that observes
 * them. A change of its own plane turns the camera and informs listeners, a change of a crossing
 * plane only repaints. HoverHandle has to light a handle before DragHandle can move or turn
 * anything. Places from the mouse and from WorldToDisplay count y from the bottom, those for
 * painting from the top.
 */
#include "VexelCAD/views/x2DViewWidget.h"

#include <vtkCallbackCommand.h>
#include <vtkCamera.h>
#include <vtkImageProperty.h>
#include <vtkImageResliceMapper.h>
#include <vtkImageSlice.h>
#include <vtkPlane.h>

#include <QPainter>
#include <QPainterPath>
#include <QPixmap>
#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/picture/SideLetters.h"
#include "VexelCAD/views/xInfoOverlayCAD.h"
#include "foundation/widgets/CursorPictures.h"

using ml::vec3d;

namespace {

/// The first and the second of the two that cross a slice.
TViewMode OtherSlice(TViewMode mode, int line) {
    const int first = static_cast<int>(TViewMode::Sagittal);
    return TViewMode(first + (static_cast<int>(mode) - first + 1 + line) % 3);
}

/// The vector after the shortest turn that takes one direction to another. Both have length 1.
vec3d TurnedAlong(const vec3d& v, const vec3d& from, const vec3d& to) {
    // The axis isn't normalized: its length is the sine of the angle, which the formula below
    // needs as a factor. Dividing by 1 + cosine stands for (1 - cosine) / sine², so equal
    // directions, with an axis of zero, simply return v. Only opposite directions have no single
    // shortest turn and are handled apart.
    const vec3d axis = cross(from, to);
    const double cosine = dot(from, to);
    if (cosine < -1 + 1e-9) return v;  // seen from behind, with the same side up
    return v * cosine + cross(axis, v) + axis * (dot(axis, v) / (1 + cosine));
}

}  // namespace

x2DViewWidget::x2DViewWidget(TViewMode mode, xDataset* dataset, QWidget* parent)
    : xViewWidget(mode, parent),
      m_dataset(dataset),
      m_plane(dataset ? dataset->GetPlane(mode) : nullptr),
      m_planeCommand(vtkSmartPointer<vtkCallbackCommand>::New()),
      m_crossCommand(vtkSmartPointer<vtkCallbackCommand>::New()),
      m_info(std::make_unique<xInfoOverlayCAD>(
          *this, [this](const xVisualObject& object, const vec3d& place) { return FindOutline(object, place); })) {
    GetRenderer(TRenderingLayer::Scene)->SetBackground(0, 0, 0);
    GetRenderer(TRenderingLayer::Scene)->SetGradientBackground(false);
    if (m_plane) {
        m_mapper = vtkSmartPointer<vtkImageResliceMapper>::New();
        m_mapper->SetInputData(dataset->GetImage());
        m_mapper->SetSlicePlane(m_plane);
        // Both settings favour speed while slices move: the texture is scaled by the graphics card
        // instead of being resampled for each screen pixel, and the contrast is applied together
        // with the reslicing.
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
    // The command keeps a bare pointer to this view, so the destructor has to remove it from each
    // plane.
    m_planeCommand->SetClientData(this);
    m_planeCommand->SetCallback(
        [](vtkObject*, unsigned long, void* view, void*) { static_cast<x2DViewWidget*>(view)->OnPlaneChanged(); });
    m_plane->AddObserver(vtkCommand::ModifiedEvent, m_planeCommand);
    m_crossCommand->SetClientData(this);
    m_crossCommand->SetCallback(
        [](vtkObject*, unsigned long, void* view, void*) { static_cast<x2DViewWidget*>(view)->Refresh(); });
    if (dataset && mode != TViewMode::DentalCurve)
        for (const int line : {0, 1}) m_crossing.emplace_back(dataset->GetPlane(OtherSlice(mode, line)));
    // The order follows OtherSlice, so an index here is also the line number in the indicators.
    // The list stays empty without a dataset and for the DentalCurve mode.
    for (const auto& plane : m_crossing) plane->AddObserver(vtkCommand::ModifiedEvent, m_crossCommand);
    FaceSlice(false);
}

x2DViewWidget::~x2DViewWidget() {
    // Planes of a dataset live on after the view and would otherwise call into a destroyed object.
    m_plane->RemoveObserver(m_planeCommand);
    for (const auto& plane : m_crossing) plane->RemoveObserver(m_crossCommand);
}

double x2DViewWidget::GetSliceSpacing() const {
    return m_dataset ? m_dataset->GetSliceSpacing(GetViewMode()) : 0;
}

void x2DViewWidget::OnPlaneChanged() {
    // The camera turns first, so that listeners already find the view facing the new plane.
    FaceSlice(false);
    Notify<std::function<void(vtkPlane*)>>(m_plane.Get());
    Refresh();
}

/// Patients lie on their backs with x to their left: axial slices are seen from below, the others from the front and
/// from the right, as in the planning window. The camera turns with its slice, on the shortest way.
void x2DViewWidget::FaceSlice(bool fit) {
    const vec3d normal(m_plane->GetNormal());
    const int axis = static_cast<int>(GetViewMode()) - static_cast<int>(TViewMode::Sagittal);
    const vec3d straight(axis == 0, axis != 0 && axis != 2, axis == 2);
    const vec3d up = GetViewMode() == TViewMode::Axial ? vec3d(0, -1, 0) : vec3d(0, 0, 1);
    double bounds[6]{};
    if (m_dataset) m_dataset->GetImage()->GetBounds(bounds);
    MoveCamera([&](xCameraInterface& camera) {
        const vec3d focus(camera.GetFocalPoint()), origin(m_plane->GetOrigin());
        // The focus moves only along the normal, which keeps what the user has panned to. A focus
        // of (5, 5, 10) and a plane through (0, 0, 30) with normal z give (5, 5, 30), and a camera
        // at (5, 5, -70) that looks along the normal.
        const vec3d on = focus + normal * dot(origin - focus, normal), from = on - normal * 100.;
        // Before the first fit, or when fitting, the turn starts from the upright pose of the
        // mode; later it starts from the present camera, so a roll of the picture survives. For an
        // untilted axial slice the camera looks along z with -y up, which puts +x at the right.
        const vec3d turned =
            fit || !m_fitted ? TurnedAlong(up, straight, normal)
                             : TurnedAlong(vec3d(camera.GetViewUp()), vec3d(camera.GetDirectionOfProjection()), normal);
        camera.SetFocalPoint(on.x, on.y, on.z);
        camera.SetPosition(from.x, from.y, from.z);
        camera.SetViewUp(turned.x, turned.y, turned.z);
    });
    if (fit && m_dataset) ResetCamera(bounds);
}

vec3d x2DViewWidget::PickedWorldPoint(int x, int y) const {
    const vec3d normal(m_plane->GetNormal()), at = DisplayToWorld(x, y);
    // The picked point may lie at another depth; this shifts it along the normal, which has length
    // 1, onto the plane.
    return at + normal * dot(vec3d(m_plane->GetOrigin()) - at, normal);
}

void x2DViewWidget::MoveOrigin(int x, int y) {
    if (m_dataset) m_dataset->SetOrigin(PickedWorldPoint(x, y));
}

void x2DViewWidget::SetScalarRange(double window, double level) {
    if (!m_slice) return;
    m_slice->GetProperty()->SetColorLevel(level);
    m_slice->GetProperty()->SetColorWindow(window);
    Refresh();
}

std::pair<double, double> x2DViewWidget::GetScalarRange() const {
    if (!m_slice) return {0, 0};
    return {m_slice->GetProperty()->GetColorWindow(), m_slice->GetProperty()->GetColorLevel()};
}

QColor x2DViewWidget::GetSliceColor(TViewMode mode) {
    return {mode == TViewMode::Axial ? 230 : 60, mode == TViewMode::Sagittal ? 200 : 60,
            mode == TViewMode::Coronal ? 255 : 60, 190};
}

void x2DViewWidget::ShiftWindowLW(double window, double level) {
    if (!m_slice) return;
    const auto [w, l] = GetScalarRange();
    // The window changes by twice the step and never falls below 1: 400 with a step of -250 would
    // be -100 and becomes 1.
    SetScalarRange(std::max(1., w + 2 * window), l + level);
}

void x2DViewWidget::OnResetView(double) {
    if (!isVisible()) return;
    // Straightening planes fires their events at once, here and in other views. The fit has to
    // come afterwards, to start from the final normal.
    if (m_dataset) m_dataset->ResetOrientations();
    FaceSlice(true);
    if (!m_dataset) xViewWidget::OnResetView(1.);
    Refresh();
}

QString x2DViewWidget::GetOrientationLabels() const {
    vtkCamera& camera = *GetCamera()->GetVtkCamera();
    const QString sides = SideLetters(camera);
    if (!m_dataset || !m_dataset->IsAcrossArch() || GetViewMode() != TViewMode::Coronal) return sides;
    // The sagittal plane stands on the arch there and leads to the tongue.
    const vec3d right = cross(vec3d(camera.GetDirectionOfProjection()), vec3d(camera.GetViewUp()));
    // The normal points to the tongue, so its opposite points out to the cheek.
    const vec3d out = vec3d(m_dataset->GetPlane(TViewMode::Sagittal)->GetNormal()) * -1.;
    // Top and bottom keep the patient's letters, only left and right are replaced.
    return sides.left(2) + SectionLetters(right.data(), out.data()).right(2);
}

QPointF x2DViewWidget::FromTop(QPointF pixel) const {
    // Flips between counting rows from the bottom and from the top. With a height of 600, row 0
    // becomes 599 and 599 becomes 0, so the same call works both ways.
    return {pixel.x(), FrameSize().height() - 1 - pixel.y()};
}

void x2DViewWidget::UpdateLineIndicators() {
    // Has to come before the lines are set, as SetLine decides with it whether a line gets rings.
    // The crossing planes are read by index, so both must be there. Their normals' cross product
    // runs along the common line; for parallel planes it is zero and the line is hidden.
    m_indicators.DisableRotation(!m_dataset->AreRotationsEnabled());
    for (int line = 0; line < 2; ++line)
        ShowLine(line, OtherSlice(GetViewMode(), line), m_dataset->GetOrigin(),
                 cross(vec3d(m_plane->GetNormal()), vec3d(m_crossing[line]->GetNormal())));
}

void x2DViewWidget::ShowLine(int line, TViewMode slice, const vec3d& through, const vec3d& along) {
    // Projecting two points gives the direction on the screen. Its y changes sign below because
    // SetLine counts from the top; its length doesn't matter, since SetLine scales it to the view.
    const vec3d at = WorldToDisplay(through), way = WorldToDisplay(through + along) - at;
    m_indicators.SetLine(line, FromTop({at.x, at.y}), {way.x, -way.y}, GetSliceColor(slice),
                         QRectF(QPointF(), QSizeF(FrameSize())), devicePixelRatioF());
}

bool x2DViewWidget::HoverHandle(int x, int y, Lines lines) {
    if (!m_dataset) return false;
    // Planes or camera may have changed since the last painting, so the places are computed anew
    // before the search.
    UpdateLineIndicators();
    int handle = m_indicators.OnHover(FromTop(QPointF(x, y)), lines != Lines::Nothing);
    if (lines == Lines::Turn)
        handle = x2DSliceIndicators::IsLine(handle) ? m_indicators.RingOf(x2DSliceIndicators::LineOf(handle))
                                                    : x2DSliceIndicators::Nothing;
    // ShowHandles must run on each call, as it also stores the state. If neither it nor
    // UpdateHover reports a change, the view isn't painted again.
    const bool entered = m_indicators.ShowHandles(true), found = handle != x2DSliceIndicators::Nothing;
    if (m_indicators.UpdateHover(handle)) {
        if (x2DSliceIndicators::IsRing(handle))
            setCursor(
                QCursor(QPixmap::fromImage(RotationPicture(static_cast<int>(32 * devicePixelRatioF()), Qt::white))));
        else
            found ? setCursor(Qt::PointingHandCursor) : unsetCursor();
    } else if (!entered)
        return found;
    Refresh();
    return found;
}

void x2DViewWidget::LeaveHandles() {
    if (m_indicators.UpdateHover(x2DSliceIndicators::Nothing)) unsetCursor();
    if (m_indicators.ShowHandles(false)) Refresh();
}

void x2DViewWidget::DragHandle(QPoint from, QPoint to) {
    const int handle = m_indicators.GetHovered();
    // HoverHandle lights nothing without a dataset, so this covers a null one too.
    if (handle == x2DSliceIndicators::Nothing) return;
    const vec3d origin = m_dataset->GetOrigin(), normal(m_plane->GetNormal());
    // Each call adds to the present origin, so `from` has to be the previous place of the mouse,
    // not the start of the drag.
    const vec3d before = PickedWorldPoint(from.x(), from.y()), now = PickedWorldPoint(to.x(), to.y());
    if (x2DSliceIndicators::IsRing(handle)) {
        const vec3d a = before - origin, b = now - origin;
        // The signed angle about the normal; the lengths of a and b cancel out. From (1, 0, 0) to
        // (0, 1, 0) about z it is atan2(1, 0), a quarter turn. This view's own plane keeps its
        // normal, while both others turn together.
        m_dataset->Rotate(std::atan2(dot(cross(a, b), normal), dot(a, b)), normal);
    } else {
        // Within this slice, which the other one may cross aslant.
        const vec3d other(m_crossing[x2DSliceIndicators::LineOf(handle)]->GetNormal());
        // Only the movement square to the line counts. With normals z and (0.6, 0, 0.8) this
        // direction is x, so a drag by (3, 4, 0) shifts the origin by 3 along x.
        const vec3d across = normalized(other - normal * dot(other, normal));
        m_dataset->SetOrigin(origin + across * dot(now - before, across));
    }
}

void x2DViewWidget::ShowCurve(std::vector<vec3d> curve, const QColor& color) {
    m_curve = std::move(curve);
    m_curveColor = color;
    Refresh();
}

void x2DViewWidget::PaintOver(QPainter& painter) {
    if (!m_dataset) return;
    QPolygonF curve;
    for (const vec3d& p : m_curve) {
        const vec3d at = WorldToDisplay(p);
        curve << FromTop({at.x, at.y});
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(m_curveColor, 2 * devicePixelRatioF()));
    painter.drawPolyline(curve);
    // Done at each painting, so that the lines follow the camera as well as the planes.
    UpdateLineIndicators();
    m_indicators.Paint(painter);
    const QSize size = FrameSize();
    const double ratio = devicePixelRatioF(), edge = 5 * ratio;
    QFont font("Roboto");
    // Sizes are in device pixels: at a ratio of 2, a width of 500 is below 600 and gives letters
    // of 32 pixels.
    font.setPixelSize(static_cast<int>(std::lround((size.width() < 300 * ratio ? 16 : 22) * ratio)));
    font.setWeight(QFont::Medium);
    const QFontMetricsF metrics(font);
    const QString letters = GetOrientationLabels();
    painter.setRenderHint(QPainter::Antialiasing);
    for (int side = 0; side < 4; ++side) {
        const double width = metrics.horizontalAdvance(letters[side]), high = metrics.capHeight();
        // Sides run top, bottom, left, right, as in the labels. Text is placed by its baseline, so
        // the top letter needs its own height added: with a height of 600, capitals of 16 and an
        // edge of 5 the baselines are 21, 595 and, at the sides, 308.
        const double x = side == 2 ? edge : side == 3 ? size.width() - width - edge : (size.width() - width) / 2;
        const double y = side == 0 ? high + edge : side == 1 ? size.height() - edge : (size.height() + high) / 2;
        QPainterPath path;
        path.addText(x, y, font, letters.mid(side, 1));
        // A dark rim keeps them readable on bone.
        painter.strokePath(path, QPen(QColor(0, 0, 0, 170), 4 * ratio, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.fillPath(path, Qt::white);
    }
}

std::optional<vec3d> x2DViewWidget::FindOutline(const xVisualObject& object, const vec3d& place) {
    const vec3d at = WorldToDisplay(place);
    const auto nearest = object.FindClosestPoint(this, static_cast<int>(at.x), static_cast<int>(at.y));
    // A negative id means that the object has no point to offer in this view.
    return nearest.id < 0 ? std::nullopt : std::optional(vec3d(nearest.point));
}

/// Labels give way to the handles of other slices, and to whoever measures.
bool x2DViewWidget::event(QEvent* event) {
    // Only presses are withheld from the labels; moves and releases still reach them. An event
    // that the labels use up doesn't get to the base class.
    const bool taken =
        event->type() == QEvent::MouseButtonPress &&
        (ViewInput::Guest || ViewInput::ChangesContrast || m_indicators.GetHovered() != x2DSliceIndicators::Nothing);
    return (!taken && m_info->Process(*event)) || xViewWidget::event(event);
}

void x2DViewWidget::paintEvent(QPaintEvent* event) {
    xViewWidget::paintEvent(event);
    // Created after the base class has painted, so the labels lie on top and no two painters are
    // active on the widget.
    QPainter painter(this);
    m_info->Paint(painter);
}

void x2DViewWidget::showEvent(QShowEvent* event) {
    // Only the first showing fits the picture; a view that is hidden and shown again keeps its pan
    // and zoom.
    if (!std::exchange(m_fitted, true)) FaceSlice(true);
    xViewWidget::showEvent(event);
}
