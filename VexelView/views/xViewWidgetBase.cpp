/*
 * Joins a VTK render window to a Qt widget, as the common ground of the views. Two renderers share
 * one camera, so what lies in the overlay stays in line with the scene. Requests to draw end in
 * Refresh, and the frame follows when the widget repaints. Changes of the camera are gathered into
 * one notice in CameraModified, while showing, hiding, drawing and destruction go to the host and
 * then to the tools through NotifyViewEvent. Derived classes call OnDestroy from their own
 * destructors, and only its first call counts.
 */
#include "VexelView/views/xViewWidgetBase.h"

#include <QVTKInteractor.h>
#include <vtkCamera.h>
#include <vtkRenderWindow.h>
#include <vtkRenderer.h>

#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QScreen>
#include <QWheelEvent>

#include "VexelView/views/TCubeIndicator.h"
#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/views/ViewDrawing.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewLetters.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xCInteractorStyle.h"
#include "VexelView/views/xTDxInteractorStyleCamera.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xColorScheme.h"

double xViewWidgetParams::sPixelRatio = 1;

/// Large screens that don't scale their programs still need handles and type of a readable size.
static double PixelRatio(const QWidget& widget) {
    // Where Qt already scales, its own ratio holds.
    if (widget.devicePixelRatioF() > 1) return widget.devicePixelRatioF();
    const QSize screen = QGuiApplication::primaryScreen()->size();
    // Rounds down to half steps from a 1920 by 1080 screen and never goes below 1: 3840 by 2160
    // gives 2, 2880 by 1620 gives 1.5, and 2560 by 1440, at 1.33, still gives 1.
    return std::max(1.0, std::floor(std::min(screen.width() / 1920.0, screen.height() / 1080.0) * 2) / 2);
}

static vtkSmartPointer<vtkRenderer> Layer(vtkCamera* camera, int layer) {
    auto renderer = vtkSmartPointer<vtkRenderer>::New();
    renderer->SetActiveCamera(camera);
    renderer->SetLayer(layer);
    // Mouse events must find the scene's renderer, so the overlay takes none.
    renderer->SetInteractive(layer == 0);
    return renderer;
}

xViewWidgetBase::xViewWidgetBase(QWidget* parent, TImageType type, TRawData* volume, ViewHost& host)
    : QVTKWidgetPlanner(parent),
      m_host(host),
      m_volume(volume),
      m_imageType(type),
      m_camera(vtkSmartPointer<vtkCamera>::New()),
      m_renderer(Layer(m_camera, 0)),
      m_overlay(Layer(m_camera, 1)),
      m_style(vtkSmartPointer<xCInteractorStyle>::New()),
      m_marker(std::make_unique<ViewDrawing>(*this)) {
    // One value is shared by all views, and the view built last sets it.
    xViewWidgetParams::sPixelRatio = PixelRatio(*this);
    m_camera->ParallelProjectionOn();
    // The window draws only as many layers as it is told of, and the overlay is the second.
    renderWindow()->SetNumberOfLayers(2);
    renderWindow()->AddRenderer(m_renderer);
    renderWindow()->AddRenderer(m_overlay);

    InitializeInteractor(m_style);
    xTDxInteractorStyleCamera::Connect();
    // Frames are drawn when the widget repaints, so that ten mouse events between two repaints cost one frame.
    interactor()->EnableRenderOff();
    const auto observe = [this](vtkObject* object, unsigned long event, void (xViewWidgetBase::*call)()) {
        return object->AddObserver(event, this, call);
    };
    // With rendering off, the interactor's Render still sends this event, which RenderAsked turns
    // into a repaint.
    observe(interactor(), vtkCommand::RenderEvent, &xViewWidgetBase::RenderAsked);
    m_cameraObserver = observe(m_camera, vtkCommand::ModifiedEvent, &xViewWidgetBase::CameraModified);
}

// The old style is detached first, since others may still hold it. The constructor passes m_style
// itself, which works because the parameter is a copy and SetView(this) comes last.
void xViewWidgetBase::InitializeInteractor(vtkSmartPointer<xCInteractorStyle> style) {
    m_style->SetView(nullptr);
    m_style = std::move(style);
    m_style->SetView(this);
    interactor()->SetInteractorStyle(m_style);
}

xViewWidgetBase::~xViewWidgetBase() {
    OnDestroy();
    // The context stays current until the props, the marker and the style are gone.
    makeCurrent();  // VTK frees its textures and buffers here
    m_renderer->RemoveAllViewProps();
    m_overlay->RemoveAllViewProps();
    m_marker.reset();
    interactor()->SetInteractorStyle(nullptr);
    m_style->SetView(nullptr);
    doneCurrent();
}

void xViewWidgetBase::OnDestroy() {
    // Derived destructors and the base one both come here; exchange lets only the first through.
    // The flag is also what keeps UpdateCubeIndicator from making a new cube later.
    if (std::exchange(m_destroyed, true)) return;
    m_camera->RemoveObserver(m_cameraObserver);
    delete m_cube;
    NotifyViewEvent(TViewEvent::Destroyed);
}

TPresenterWindow* xViewWidgetBase::PresenterWindow() const {
    return qobject_cast<TPresenterWindow*>(parentWidget());
}
IxPresenterWindow* xViewWidgetBase::GetPresenterWindow() const {
    return PresenterWindow();
}

// A 3-D view and a view on a report page count as main without asking a window. Others are main
// only if their window says so.
bool xViewWidgetBase::IsMainWidget() const {
    if (m_imageType == TImageType::View3D || m_reportPage || m_implantReportPage) return true;
    const TPresenterWindow* const window = PresenterWindow();
    return window && window->GetMainWidgetVTK() == this;
}

QRectF xViewWidgetBase::ToolbarArea() const {
    const TPresenterWindow* const window = PresenterWindow();
    const QWidget* const toolbar = window && !m_reportPage ? window->ObjectToolbar() : nullptr;
    if (!toolbar) return {};
    const double ratio = devicePixelRatioF();
    // The toolbar's geometry is taken to be in the parent's coordinates, like pos(), and is cut to
    // the part over this view.
    const QRect covered = toolbar->geometry().translated(-pos()).intersected(rect());
    if (covered.isEmpty()) return {};
    // Device pixels counted from the bottom, as VTK does. QRect's bottom is its last row, hence
    // the 1: at ratio 2, a toolbar over rows 0 to 39 of a view 1200 device pixels high starts at
    // 1200 - 80 = 1120 and is 80 high.
    return {covered.left() * ratio, DisplaySize().height() - (covered.bottom() + 1) * ratio, covered.width() * ratio,
            covered.height() * ratio};
}

QColor xViewWidgetBase::GetViewColor() const {
    return m_filterMode == TFilterMode::SCT ? QColor(Qt::yellow) : m_color;
}
void xViewWidgetBase::SetColor(const QColor& color) {
    m_color = color;
}

bool xViewWidgetBase::AddActor(vtkProp* prop, int layer) {
    vtkRenderer* const renderer = layer == 0 ? m_renderer.Get() : layer == 1 ? m_overlay.Get() : nullptr;
    // False means that nothing changed: no prop, a layer other than 0 and 1, or a prop that is
    // already in that layer.
    if (!prop || !renderer || renderer->HasViewProp(prop)) return false;
    renderer->AddViewProp(prop);
    return true;
}

// Looks in both layers, so the caller needn't remember where the prop was put.
bool xViewWidgetBase::RemoveActor(vtkProp* prop) {
    bool removed = false;
    for (vtkRenderer* const renderer : {m_renderer.Get(), m_overlay.Get()}) {
        if (!prop || !renderer->HasViewProp(prop)) continue;
        renderer->RemoveViewProp(prop);
        removed = true;
    }
    return removed;
}

void xViewWidgetBase::SetBackgroundColor(const QColor& start, const QColor& end) {
    for (vtkRenderer* const renderer : {m_renderer.Get(), m_overlay.Get()}) {
        renderer->SetBackground(start.redF(), start.greenF(), start.blueF());
        renderer->SetBackground2(end.redF(), end.greenF(), end.blueF());
        renderer->SetGradientBackground(start != end);  // which takes a pass of its own
    }
    if (m_cube) m_cube->update();
}

void xViewWidgetBase::ResetBackgroundColor() {
    const auto color = [](const char* key, const char* fallback) {
        // A missing or unreadable part counts as 0, so a setting of "41" alone gives 41, 0, 0.
        const QStringList parts = ReadStringSetting(COLOR_SCHEME, key, fallback).split(',');
        return QColor(parts.value(0).toInt(), parts.value(1).toInt(), parts.value(2).toInt());
    };
    SetBackgroundColor(color("BackgroundStart", "41, 110, 179"), color("BackgroundEnd", "8, 18, 28"));
}

void xViewWidgetBase::Render(int full) {
    // A hidden view sends no Rendered event either; showEvent makes up for the frame.
    if (!isVisible()) return;
    if (full) NotifyViewEvent(TViewEvent::Rendered);
    Refresh();
}

// An item enters the view's list by being built and leaves it when destroyed, so it must not
// outlive its view. Items are painted in the order in which they were built.
ViewItem::ViewItem(xViewWidgetBase& view) : m_view(view) {
    view.m_items.push_back(this);
}

ViewItem::~ViewItem() {
    std::erase(m_view.m_items, this);
}

void xViewWidgetBase::PaintOver(QPainter& painter) {
    for (const ViewItem* const item : m_items) item->Paint(painter, FrameSize().height());
}

void xViewWidgetBase::RenderAsked() {
    Render(0);
}

void xViewWidgetBase::NotifyViewEvent(TViewEvent event) {
    if (event == TViewEvent::Rendered) UpdateCubeIndicator();  // another layout may want it
    if (event == TViewEvent::Rendered && !m_reportPage && PresenterWindow()) PresenterWindow()->UpdateToolbar();
    // The host hears of the event before the tools. Views on report pages stop there, as no tool
    // works on them.
    m_host.OnViewWidgetEvent(this, event);
    if (m_reportPage || m_implantReportPage) return;
    const xActiveToolManager& tools = m_host.Tools;
    // The pointers are collected before the first call, so a tool that handles the event must not
    // destroy another one in this list.
    for (xActiveTool* const tool :
         {tools.ActiveTool(), tools.CursorTool(), tools.MeasurementsTool(), tools.PickTool()}) {
        if (tool) tool->OnViewWidgetEvent(this, event);
    }
}

void xViewWidgetBase::CameraModified() {
    // A move of the camera is several changes, and each frame fits the clipping range, which nobody waits for.
    std::array<double, 10> pose;
    m_camera->GetPosition(&pose[0]);
    m_camera->GetFocalPoint(&pose[3]);
    m_camera->GetViewUp(&pose[6]);
    pose[9] = m_camera->GetParallelScale();
    // While the camera is held the pose isn't stored, so the call at the end of MoveCamera still
    // sees the difference. Only position, focal point, view-up and parallel scale count; a change
    // of the projection or view angle alone notifies nobody.
    if (m_cameraHeld || pose == m_pose) return;
    m_pose = pose;
    m_host.Events.NotifyCameraChanged(this, this);
    OnCameraChanged(this, this);
}

void xViewWidgetBase::MoveCamera(const std::function<void(vtkCamera&)>& move) {
    {
        // The inner block ends before CameraModified so that the flag is back by then. In nested
        // moves the inner one restores true and stays silent, and only the outermost notifies.
        const QScopedValueRollback<bool> held(m_cameraHeld, true);
        move(*m_camera);
    }
    CameraModified();
}

void xViewWidgetBase::OnCameraChanged(IxViewWidgetCameraEvent*, xViewWidgetBase*) {
    UpdateCubeIndicator();
    m_host.CalcTextPosition(this);
}

vtkRenderer* xViewWidgetBase::GetRenderer() const {
    return m_renderer;
}
vtkRenderer* xViewWidgetBase::GetOverlayRenderer() const {
    return m_overlay;
}
vtkCamera* xViewWidgetBase::GetCamera() const {
    return m_camera;
}
TCubeIndicator* xViewWidgetBase::CubeIndicator() const {
    return m_cube;
}
xCInteractorStyle* xViewWidgetBase::GetInternalInteractor() const {
    return m_style;
}

bool xViewWidgetBase::event(QEvent* event) {
    // Keys go to the view under the pointer without a click.
    if (event->type() == QEvent::Enter) setFocus(Qt::OtherFocusReason);
    return QVTKWidgetPlanner::event(event);
}

void xViewWidgetBase::wheelEvent(QWheelEvent* event) {
    const QPointF at = event->position() * devicePixelRatioF();
    // Qt counts logical pixels from the top, VTK device pixels from the bottom.
    interactor()->SetEventInformationFlipY(int(at.x()), int(at.y()), event->modifiers() & Qt::ControlModifier,
                                           event->modifiers() & Qt::ShiftModifier);
    interactor()->SetAltKey(bool(event->modifiers() & Qt::AltModifier));
    // Touch pads send a notch in small pieces.
    constexpr int notch = QWheelEvent::DefaultDeltasPerStep;
    // Turning back drops what was left over. Three pieces of 50 make 150, which is one notch of
    // 120 and a rest of 30; a following -20 then starts from 0, not from 30.
    if (m_wheel * event->angleDelta().y() < 0) m_wheel = 0;
    m_wheel += event->angleDelta().y();
    for (; m_wheel >= notch; m_wheel -= notch) m_style->OnMouseWheelForward();
    for (; m_wheel <= -notch; m_wheel += notch) m_style->OnMouseWheelBackward();
    event->accept();
}

void xViewWidgetBase::showEvent(QShowEvent* event) {
    QVTKWidgetPlanner::showEvent(event);
    // Render does nothing while the view is hidden, so its picture may be out of date.
    Refresh();
    NotifyViewEvent(TViewEvent::Shown);
}

void xViewWidgetBase::hideEvent(QHideEvent* event) {
    QVTKWidgetPlanner::hideEvent(event);
    NotifyViewEvent(TViewEvent::Hidden);
}

// The orientation cube.

bool xViewWidgetBase::GetCubeOrientationVectors(VolumeVector& direction, VolumeVector& up) const {
    // False means that no cube is wanted. The vectors may have been filled all the same.
    if (m_filterMode == TFilterMode::SCT || m_host.GetLayoutType() == _WIZARD_DRAW_CPR_LAYOUT) return false;
    const VolumeVector n = GetWidgetNormal(), u = GetWidgetViewUp(), ahead = -TowardsEye(GetWidgetPlane());
    switch (m_imageType) {
        case TImageType::Axial:
        case TImageType::Coronal:
        case TImageType::Sagittal: {
            direction = ahead, up = -u;
            const ViewPlane standard = ViewPlane::Standard(m_imageType, {});
            // A slice needs the cube only when it is turned from its standard plane. For unit
            // vectors the dot product falls below this limit at about 0.003 degrees, which leaves
            // room for rounding.
            return views::Dot(u, standard.ViewUp) < 1 - 1e-9 ||
                   views::Dot(GetWidgetTangent(), standard.Tangent) < 1 - 1e-9;
        }
        case TImageType::Tangent:
            direction = ahead, up = -u;
            // The same test against a fixed plane: view-up along -z and tangent along -y are the
            // upright position, and then no cube is shown.
            return u.v[2] > -1 + 1e-9 || GetWidgetTangent().v[1] > -1 + 1e-9;
        case TImageType::View3D:
        case TImageType::STLSurface:
            // Here view-up really points up in the picture, unlike in slices, so its sign stays.
            direction = -n, up = u;
            return true;
        default:
            return false;
    }
}

void xViewWidgetBase::UpdateCubeIndicator() {
    VolumeVector direction, up;
    // Runs again after camera moves and Rendered events, so the cube comes and goes with the plane
    // and the layout.
    if (m_destroyed || !CubeIndicatorEnabled || !parentWidget() || !GetCubeOrientationVectors(direction, up)) {
        delete m_cube;
        return;
    }
    if (!m_cube) {
        // The cube is a child of the view's parent, not of the view, so it has to be raised above
        // the view and placed in the parent's coordinates.
        m_cube = new TCubeIndicator(parentWidget());
        PresenterWindow() ? PresenterWindow()->SetCubeIndicatorPosition() : SetCubeIndicatorPosition();
        m_cube->raise();
        m_cube->show();
    }
    m_cube->SetCubeOrientation(direction, up);
}

void xViewWidgetBase::SetCubeIndicatorPosition() {
    if (!m_cube) return;
    // Back to Qt's logical pixels: where Qt scales by 2 the size is 55, while on an unscaled
    // screen with a ratio of 2 it is 110. The cube sits one pixel from the lower left corner; in a
    // parent 600 high, a size of 55 puts its top at 544.
    const int size = int(55 * xViewWidgetParams::sPixelRatio / devicePixelRatioF());
    m_cube->setGeometry(1, m_cube->parentWidget()->height() - size - 1, size, size);
}
