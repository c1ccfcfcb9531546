#pragma once

#include <vtkSmartPointer.h>

#include <QTimer>
#include <QVariantAnimation>
#include <array>
#include <memory>
#include <optional>

#include "VexelCAD/document/drawing/xCameraInterface.h"
#include "VexelCAD/document/drawing/xRendererInterface.h"
#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/views/picture/GridLines.h"
#include "VexelCAD/views/picture/VtkPictureWidget.h"
#include "VexelCAD/views/xToolInput.h"

class ViewInput;
class xInfoOverlayCAD;
class vtkCallbackCommand;

/// A view of the CAD document. Its layers lie over each other and share one camera. World positions are in mm, display
/// positions in device pixels from the lower left corner.
class xViewWidget : public QVTKWidgetCAD, public xView {
    Q_OBJECT
public:
    xViewWidget(TViewMode mode, QWidget* parent);
    ~xViewWidget() override;

    TViewMode GetViewMode() const override { return m_mode; }
    bool GetVisibility() const override { return isVisible(); }
    /// Lines, marks and the reach of the mouse grow with it, also on large screens that the system doesn't scale.
    double GetPixelRatio() const override;
    xRendererInterface* GetRenderer(TRenderingLayer layer) const override;
    xRendererInterface* FindRenderer(vtkProp* actor) const override;
    xCameraInterface* GetCamera() const override { return m_camera.get(); }
    const double* GetCompositeProjectionTransformMatrix() const override { return m_projection.data(); }
    bool AddActor(vtkProp* actor, TRenderingLayer layer, TActorProperties properties, double diffuse,
                  bool glossy) const override;
    bool AddActor2D(vtkProp* actor, TRenderingLayer layer) const override;
    bool RemoveActor(vtkProp* actor) const override;

    /// Draws the view at the next repaint, after all objects have added what it lacks. With a callback only that is
    /// told.
    void OnSceneRepaint(bool resetCamera, const std::function<void(xView*, TViewEvent)>& callback);
    void OnSceneRefresh();
    virtual void OnResetView(double zoom);
    void OnResetView(const double* bounds);
    void NotifyViewEvent(TViewEvent event, const std::function<void(xView*, TViewEvent)>& callback = {});
    /// False where places aren't those of the world: objects and tools stay out of such a view.
    virtual bool ShowsWorld() const { return true; }
    /// Where it shows a place in the world, among those that it draws.
    virtual ml::vec3d FromWorld(const ml::vec3d& place) const { return place; }
    virtual ml::vec3d ToWorld(const ml::vec3d& shown) const { return shown; }
    void SetRenderQuality(TRenderQuality quality) { m_quality = quality; }
    /// How far from the middle, in mm, things are seen that don't count when the view is fitted to its objects.
    void SetLeastReach(double reach) { m_leastReach = reach; }

    /// With `animate` the camera glides there, if somebody sees it and the way is worth it.
    void UpdateCamera(const TCameraParams& params, bool animate, bool refresh) override;
    TCameraParams GetCameraParams() const;
    /// Drags then move the view instead, such as one that shows a picture from its front.
    void SetDisableCameraRotation(bool disable) { m_rotates = !disable; }
    bool IsCameraRotationDisabled() const { return !m_rotates; }
    /// Keeps what is looked at and from how far.
    void SetViewOrientation(TViewOrientation orientation, bool animate = false);
    /// The camera is where it was going.
    void FinishGlide();
    /// Fits the box into the view; null or empty bounds leave the camera.
    void ResetCamera(const double* bounds);
    /// False when nothing is shown.
    bool ComputeVisiblePropBounds(double* bounds) const;
    /// Moves the camera in one go: observers hear of the result once.
    void MoveCamera(const std::function<void(xCameraInterface&)>& move);
    /// Grows what is shown by the factor, around a place on the screen.
    void ZoomAt(int x, int y, double factor);
    /// Whether the tool has something under the mouse, such as a handle.
    bool IsOverTool() const;
    /// Marks the place around which the user zooms, until the end.
    void StartZoom(int x, int y);
    void EndZoom();
    /// Marks for a moment the point about which the view turns from now on.
    void ShowFocal(const ml::vec3d& point);

    /// Set by whoever lays marks over the views. They are painted over the finished picture, which costs no new one.
    static std::function<void(QPainter& painter, const xViewWidget& view)> PaintMarks;
    /// Where a point lies on the widget.
    QPointF OnWidget(const ml::vec3d& point) const;

    ml::vec3d WorldToDisplay(const ml::vec3d& point) const;
    /// At the depth that a point in the world has, or else that of the focal point.
    ml::vec3d DisplayToWorld(double x, double y, const ml::vec3d* depth = nullptr) const;
    /// The nearest surface under a pixel, among the given actors or else all, of which those drawn over the others come
    /// first; null when there is none. Actors have to show the program's own meshes.
    vtkActor* Pick(int x, int y, const std::vector<vtkActor*>& among, ml::vec3d& point) const;

protected:
    void BeforeFrame() override;
    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void OnCameraModified();
    void SetCameraParams(const TCameraParams& params);

    const TViewMode m_mode;
    std::unique_ptr<xCameraInterface> m_camera;
    std::array<std::unique_ptr<xRendererInterface>, 5> m_renderers;
    vtkSmartPointer<vtkCallbackCommand> m_cameraCommand;
    std::array<double, 16> m_projection{};
    std::unique_ptr<ViewInput> m_input;
    TRenderQuality m_quality = TRenderQuality::High;
    bool m_moving = false, m_rotates = true;
    double m_leastReach = 0;
    QVariantAnimation m_glide;
    std::optional<ml::vec3d> m_zoomAnchor, m_focal;
    QTimer m_focalEnd;
};

/// Objects in space, from any side.
class x3DViewWidget : public xViewWidget {
    Q_OBJECT
public:
    explicit x3DViewWidget(QWidget* parent, TViewMode mode = TViewMode::View3D);
    ~x3DViewWidget() override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void PaintGrid(QPainter& painter) const;

    std::unique_ptr<xInfoOverlayCAD> m_info;  ///< null in views that don't show the document
    std::unique_ptr<GridLines> m_grid;        ///< as well
};
