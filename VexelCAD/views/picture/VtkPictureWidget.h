#pragma once

#include <vtkSmartPointer.h>

#include <QImage>
#include <QWidget>
#include <functional>
#include <memory>

#include "foundation/recorder/RepaintCounter.h"
#include "foundation/recorder/ReplayParticipant.h"

class QOffscreenSurface;
class QOpenGLContext;
class QVTKInteractor;
class QVTKInteractorAdapter;
class vtkGenericOpenGLRenderWindow;
class vtkRenderWindow;

/// A widget that shows a VTK render window. Frames are drawn off screen and painted as pictures: then a new frame
/// of one view costs that view alone, whereas OpenGL widgets make Qt compose the whole window anew, which takes
/// longer than the frame where graphics run on the processor. Toolbars may float over it like over any widget.
class VtkPictureWidget : public QWidget, public IxReplayView {
    Q_OBJECT

public:
    explicit VtkPictureWidget(QWidget* parent);
    ~VtkPictureWidget() override;

    vtkRenderWindow* renderWindow() const;
    QVTKInteractor* interactor() const;
    void makeCurrent();
    void doneCurrent();

    QSize FrameSize() const;  ///< device pixels
    /// The next repaint draws a new frame, once however often it is asked for.
    void Refresh();
    /// The current frame; drawn now if need be, also while the widget is hidden.
    const QImage& Frame();

    const void* ReplayRenderWindow() const override;
    void SetReplayCamera(const recording::RecorderCameraSetting& camera) override;

protected:
    /// The context is new, and current.
    virtual void initializeGL() {}
    /// Brings what is drawn up to date, right before a frame.
    virtual void BeforeFrame() {}
    virtual void AfterFrame() {}
    /// False while VTK has nothing to add to what PaintFrame shows. A view that never needs it takes no context.
    virtual bool HasScene() const { return true; }
    /// Fills the frame without VTK, where that is possible.
    virtual bool PaintFrame(QImage&) { return false; }
    /// Runs what draws for itself, such as a search for what lies under the mouse. The widget keeps its picture.
    void DrawUnseen(const std::function<void()>& draw);
    /// Adds what lies flat over the frame, in device pixels.
    virtual void PaintOver(QPainter&) {}

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void PrepareContext();
    void ReadFrame();
    void OnWindowEvent(vtkObject* window, unsigned long event, void* data);

    std::unique_ptr<QOffscreenSurface> m_surface;
    std::unique_ptr<QOpenGLContext> m_context;
    vtkSmartPointer<vtkGenericOpenGLRenderWindow> m_window;
    QVTKInteractorAdapter* m_adapter;
    QImage m_frame, m_read;
    bool m_stale = true;
    bool m_drawing = false;
    RepaintCounter m_repaints;
};

/// What the planner's views and those of the CAD document call it.
using QVTKWidgetPlanner = VtkPictureWidget;
using QVTKWidgetCAD = VtkPictureWidget;
