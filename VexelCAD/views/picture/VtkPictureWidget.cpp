/*
 * Renders a VTK window in an off-screen OpenGL context and shows the result as a QImage. Refresh
 * only marks the frame stale; the next paintEvent, or a direct call of Frame, draws it, and a
 * frame that is neither stale nor of another size is handed out again. VTK reaches the context
 * through window events, which OnWindowEvent answers. While m_drawing is set, no second frame
 * starts and a render leaves the picture alone.
 */
#include "VexelCAD/views/picture/VtkPictureWidget.h"

#include <QVTKInteractor.h>
#include <QVTKInteractorAdapter.h>
#include <vtkCamera.h>
#include <vtkCommand.h>
#include <vtkGenericOpenGLRenderWindow.h>
#include <vtkOpenGLFramebufferObject.h>
#include <vtkRenderer.h>
#include <vtkRendererCollection.h>

#include <QEvent>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>
#include <QPainter>
#include <QScopedValueRollback>

VtkPictureWidget::VtkPictureWidget(QWidget* parent)
    : QWidget(parent),
      m_window(vtkSmartPointer<vtkGenericOpenGLRenderWindow>::New()),
      m_adapter(new QVTKInteractorAdapter(this)) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setFocusPolicy(Qt::WheelFocus);
    // glReadPixels can't read a multisampled framebuffer, and ReadFrame reads straight from the
    // one VTK renders into.
    m_window->SetMultiSamples(0);
    m_window->SetOwnContext(0);
    m_window->SwapBuffersOff();  // the copy for a display that isn't there
    m_window->SetReadyForRendering(false);
    for (const unsigned long event :
         {vtkCommand::WindowMakeCurrentEvent, vtkCommand::WindowIsCurrentEvent, vtkCommand::WindowSupportsOpenGLEvent,
          vtkCommand::WindowIsDirectEvent, vtkCommand::WindowFrameEvent}) {
        m_window->AddObserver(event, this, &VtkPictureWidget::OnWindowEvent);
    }
    vtkNew<QVTKInteractor> interactor;
    m_window->SetInteractor(interactor);
    interactor->Initialize();
}

VtkPictureWidget::~VtkPictureWidget() {
    // Finalize frees OpenGL resources, so the context has to be current. The observers go after
    // it, as VTK may still ask for the context meanwhile.
    makeCurrent();
    m_window->Finalize();
    m_window->SetInteractor(nullptr);
    m_window->RemoveAllObservers();
    m_window = nullptr;
    doneCurrent();
}

vtkRenderWindow* VtkPictureWidget::renderWindow() const {
    return m_window;
}
QVTKInteractor* VtkPictureWidget::interactor() const {
    return static_cast<QVTKInteractor*>(m_window->GetInteractor());
}

void VtkPictureWidget::makeCurrent() {
    if (m_context) m_context->makeCurrent(m_surface.get());
}

void VtkPictureWidget::doneCurrent() {
    if (m_context) m_context->doneCurrent();
}

void VtkPictureWidget::OnWindowEvent(vtkObject*, unsigned long event, void* data) {
    switch (event) {
        case vtkCommand::WindowMakeCurrentEvent:
            makeCurrent();
            break;
        case vtkCommand::WindowIsCurrentEvent:
            *static_cast<bool*>(data) = m_context && QOpenGLContext::currentContext() == m_context.get();
            break;
        case vtkCommand::WindowSupportsOpenGLEvent:
        case vtkCommand::WindowIsDirectEvent:
            *static_cast<int*>(data) = 1;
            break;
        default:  // somebody drew a frame directly
            // A render from outside Frame becomes the picture as it is, without a second one.
            // m_stale isn't touched, so a Refresh asked for earlier still draws anew.
            if (!m_drawing) {
                ReadFrame();
                QPainter painter(&m_frame);
                PaintOver(painter);
                update();
            }
    }
}

void VtkPictureWidget::PrepareContext() {
    // The context is made at the first need and kept. VTK initialises from whatever context is
    // current, so makeCurrent comes before it, and initializeGL runs last, when both are ready.
    if (m_context) return makeCurrent();
    const QSurfaceFormat format = QSurfaceFormat::defaultFormat();
    m_surface = std::make_unique<QOffscreenSurface>();
    m_surface->setFormat(format);
    m_surface->create();
    m_context = std::make_unique<QOpenGLContext>();
    m_context->setFormat(format);
    m_context->create();
    makeCurrent();
    m_window->SetReadyForRendering(true);
    m_window->InitializeFromCurrentContext();
    initializeGL();
}

void VtkPictureWidget::DrawUnseen(const std::function<void()>& draw) {
    // With the flag set, the frame event of a render in `draw` is ignored and m_frame stays.
    const QScopedValueRollback<bool> drawing(m_drawing, true);
    makeCurrent();
    draw();
    doneCurrent();
}

QSize VtkPictureWidget::FrameSize() const {
    const double ratio = devicePixelRatioF();
    // At least 1 x 1, so an empty widget still has a frame to draw into. Fractions are cut off:
    // 301 wide at a ratio of 1.5 gives 451.
    return {std::max(1, int(width() * ratio)), std::max(1, int(height() * ratio))};
}

void VtkPictureWidget::Refresh() {
    m_stale = true;
    // A hidden widget gets no paintEvent, so a request counted here would wait for a Shown that
    // doesn't come.
    if (isVisible()) m_repaints.Asked();
    update();
}

const QImage& VtkPictureWidget::Frame() {
    const QSize size = FrameSize();
    if (!m_stale && size == m_frame.size()) return m_frame;
    if (m_drawing) return m_frame;  // a handler of this very frame asks
    const QScopedValueRollback<bool> drawing(m_drawing, true);
    if (HasScene()) PrepareContext();
    // Cleared before the handlers run: a Refresh from within BeforeFrame or the render then holds
    // for the next repaint instead of being lost.
    m_stale = false;
    m_window->SetSize(size.width(), size.height());
    interactor()->UpdateSize(size.width(), size.height());
    BeforeFrame();
    if (m_frame.size() != size) m_frame = QImage(size, QImage::Format_RGB32);
    // HasScene is asked again because BeforeFrame may have changed the answer. PrepareContext is
    // repeated for the same reason, and for views whose PaintFrame declined.
    if (HasScene() || !PaintFrame(m_frame)) {
        PrepareContext();
        m_window->Render();
        ReadFrame();
    }
    AfterFrame();
    QPainter painter(&m_frame);
    PaintOver(painter);
    m_repaints.Rendered();
    return m_frame;
}

/// OpenGL's pixels as a picture: their rows go up, and red comes first.
[[gnu::optimize("O3")]] static void CopyPixels(const quint32* from, QImage& to) {
    const int width = to.width(), height = to.height();
    auto* target = reinterpret_cast<quint32*>(to.bits());
    for (int y = height - 1; y >= 0; --y, target += width) {
        const quint32* const source = from + std::size_t(y) * width;
        for (int x = 0; x < width; ++x) {
            // On a little-endian processor the bytes R, G, B, A read as 0xAABBGGRR. Red and blue
            // change places and alpha becomes full: 0x80332211 turns into 0xff112233.
            target[x] = 0xff000000u | (source[x] & 0xff00u) | (source[x] & 0xffu) << 16 | (source[x] >> 16 & 0xffu);
        }
    }
}

void VtkPictureWidget::ReadFrame() {
    makeCurrent();
    const int width = m_window->GetSize()[0], height = m_window->GetSize()[1];
    if (m_read.size() != QSize(width, height)) m_read = QImage(width, height, QImage::Format_RGBA8888);
    if (m_frame.size() != m_read.size()) m_frame = QImage(width, height, QImage::Format_RGB32);
    m_window->GetRenderFramebuffer()->Bind(GL_READ_FRAMEBUFFER);
    m_context->functions()->glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, m_read.bits());
    CopyPixels(reinterpret_cast<const quint32*>(m_read.constBits()), m_frame);
}

bool VtkPictureWidget::event(QEvent* event) {
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::Enter:
        case QEvent::Leave:
            // VTK hears of these events before Qt's own handlers do. The ratio is passed each
            // time, since it changes when the window moves to another screen.
            m_adapter->SetDevicePixelRatio(float(devicePixelRatioF()), interactor());
            m_adapter->ProcessEvent(event, interactor());
            break;
        default:
            break;
    }
    return QWidget::event(event);
}

void VtkPictureWidget::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    const QSize size = FrameSize();
    interactor()->UpdateSize(size.width(), size.height());
    Refresh();
}

void VtkPictureWidget::paintEvent(QPaintEvent*) {
    // The frame has device pixels; drawing it into rect() scales it back to the widget's logical
    // size.
    QPainter(this).drawImage(rect(), Frame());
    m_repaints.Shown();
}

void VtkPictureWidget::hideEvent(QHideEvent* event) {
    m_repaints.Forget();
    QWidget::hideEvent(event);
}

const void* VtkPictureWidget::ReplayRenderWindow() const {
    return m_window;
}

void VtkPictureWidget::SetReplayCamera(const recording::RecorderCameraSetting& recorded) {
    vtkRenderer* const renderer = m_window->GetRenderers()->GetFirstRenderer();
    if (!renderer) return;
    vtkCamera* const camera = renderer->GetActiveCamera();
    camera->SetPosition(recorded.position.data());
    camera->SetFocalPoint(recorded.focalPoint.data());
    camera->SetViewUp(recorded.viewUp.data());
    camera->SetParallelScale(recorded.parallelScale);
    if (recorded.hasClippingRange) camera->SetClippingRange(recorded.clippingRange.data());
    Refresh();
}
