#pragma once

#include <QColor>
#include <QImage>
#include <QList>
#include <QPointer>
#include <QRect>
#include <QString>
#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "VexelCAD/views/picture/VtkPictureWidget.h"
#include "VexelView/scene/PlannerViews.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xEventManager.h"

class TCubeIndicator;
class TObject3D;
class TPresenterWindow;
class TRawData;
class ViewHost;
class ViewDrawing;
class ViewItem;
class vtkCamera;
class vtkProp;
class vtkRenderer;
class xCInteractorStyle;
class xVarororAzerudiDocument;
class xVolumeVTK;

/// Sizes on the screen.
struct xViewWidgetParams {
    /// Device pixels for one pixel of the design: handles, lines and type are multiplied by it.
    static double sPixelRatio;
};

/// What a bookmark of a view brings back.
struct TViewWidgetState {
    int StateId = 0;
    ViewPlane Plane;
    TFilterMode FilterMode = TFilterMode::MPR;
    double Thickness = 0;
    double WindowWidth = 0;
    double WindowLevel = 0;

    void SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    void LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix);
};

/// Base of the planner's views: a main and an overlay renderer that share one parallel camera.
/// World positions are in volume units; display positions are device pixels from the lower left corner.
class xViewWidgetBase : public QVTKWidgetPlanner, public virtual IxPlannerView, public IxViewWidgetCameraEvent {
    Q_OBJECT

public:
    /// `volume` may be null for views of surfaces alone.
    xViewWidgetBase(QWidget* parent, TImageType type, TRawData* volume, ViewHost& host);
    ~xViewWidgetBase() override;

    ViewHost& Host() const { return m_host; }
    TRawData* Volume() const { return m_volume; }

    TImageType GetImageType() const override { return m_imageType; }
    void SetImageType(TImageType type) { m_imageType = type; }
    TFilterMode GetFilterMode() const override { return m_filterMode; }
    /// The colour by which other views mark where this one cuts.
    QColor GetViewColor() const override;
    void SetColor(const QColor& color);
    IxPresenterWindow* GetPresenterWindow() const override;
    TPresenterWindow* PresenterWindow() const;
    bool IsMainWidget() const;

    // Drawing.
    /// Draws the view at the next repaint, once however often it is asked for. `full` also tells tools and
    /// items that the plane or camera changed. Nothing happens while the view is hidden.
    void Render(int full) override;
    vtkRenderer* GetRenderer() const;
    vtkRenderer* GetOverlayRenderer() const;
    vtkCamera* GetCamera() const;
    /// Layer 0 is the main renderer, 1 the overlay. False when the layer holds the prop already or there is none.
    bool AddActor(vtkProp* prop, int layer);
    bool Add2DActor(vtkProp* prop, int layer) { return AddActor(prop, layer); }
    bool RemoveActor(vtkProp* prop);
    /// From the lower edge to the upper one.
    void SetBackgroundColor(const QColor& start, const QColor& end);
    void ResetBackgroundColor();  ///< to the theme's colours
    /// While it is set the view draws fast instead of well.
    virtual void SetRenderInteracive(bool on) { m_interactive = on; }
    bool IsRenderInteractive() const { return m_interactive; }
    /// Moves the camera in one go: listeners hear of the result only.
    void MoveCamera(const std::function<void(vtkCamera&)>& move);
    void NotifyViewEvent(TViewEvent event);
    void OnCameraChanged(IxViewWidgetCameraEvent* sender, xViewWidgetBase* view) override;

    // Where it looks. Here the camera answers; slice views answer with their plane.
    VolumePoint GetWidgetOrigin() const override;
    VolumeVector GetWidgetNormal() const override;
    VolumeVector GetWidgetViewUp() const override;
    VolumeVector GetWidgetTangent() const override;
    virtual void SetWidgetOrigin(const VolumePoint&) {}
    virtual void SetWidgetPosition3D(const ViewPlane&) {}
    ViewPlane GetWidgetPlane() const;
    virtual void RotateWidget(double, const VolumeVector&) {}
    virtual void ResetPlane() {}
    virtual void ResetSource() {}

    // Slab, window and level.
    virtual void SetFilterMode(TFilterMode, double) {}
    virtual void SetThickness(double) {}
    virtual void GetScalarRange(double& window, double& level) const;
    virtual void SetScalarRange(double, double) {}
    virtual xVolumeVTK* GetViewVolume() const { return nullptr; }

    // Screen and space.
    DisplayPoint ProjectToPlane(const VolumePoint& point) const override;
    DisplayPoint WorldToDisplay(const VolumePoint& point) const override;
    /// Slice views: on the plane. 3-D views: the visible surface there, or a point on the ray.
    VolumePoint DisplayToWorld(double x, double y) const override;
    QSize DisplaySize() const override;
    /// The same in the space that the renderers draw. It is the volume's own, but for the panorama.
    virtual VolumePoint DisplayToScene(double x, double y) const { return DisplayToWorld(x, y); }
    virtual DisplayPoint SceneToDisplay(const VolumePoint& point) const { return WorldToDisplay(point); }
    double WorldToDisplayScalar(double length) const;
    VolumeVector WorldToDisplayVector(const VolumeVector& v) const;
    /// The ray through a pixel; in perspective `reference` gives its depth.
    void GetWorldPointRay(int x, int y, const VolumePoint& reference, VolumePoint& origin,
                          VolumeVector& direction) const;
    /// Factor at which something of `size` units around `point` measures `pixels` across on the screen.
    double GetFixedSizeScale(const VolumePoint& point, double size, double pixels, double tolerance) const;
    /// The surface under a pixel. False when there is none.
    virtual bool GetPickPosition(int x, int y, VolumePoint& point, vtkProp*& prop, int mode);
    virtual TObject3D* Pick(int x, int y, VolumePoint& point, int mode);
    void UpdateCursor(const VolumePoint& point);
    void SetCursorPicture(const QString& name) override;
    /// What the window's toolbar covers when it is shown, in display positions. Empty where there is none.
    QRectF ToolbarArea() const;

    // Zoom and pan.
    /// Dragging up zooms in; the picture moves until the point under the press is at its centre.
    virtual void StartZoom(int x, int y);
    virtual void ZoomWidget(int dx, int dy);
    virtual void EndZoom();
    virtual void PanWidget(int dx, int dy);
    /// Enlarges the picture around its centre, for a notch of the wheel.
    virtual void StepZoom(double factor);
    virtual void PanToPosition3D(const VolumePoint* point);
    virtual void SetZoomToFitTarget() {}

    // The current slice as 16-bit values, one pixel a volume unit, for tools and reports.
    struct SliceData {
        std::vector<short> Values;
        int Width = 0, Height = 0;
        double OriginX = 0, OriginY = 0;  ///< of pixel (0, 0), along tangent and view-up from the widget's origin
    };
    virtual const SliceData* UpdateSliceData() { return nullptr; }
    virtual void Convert3D_2D(const VolumePoint& world, double& x, double& y);
    /// The slice's value at a pixel; outside it the volume's largest value + 1.
    virtual double GetIntensityValue(double x, double y);

    // Pictures and projects.
    /// What the view shows, also while it is hidden.
    virtual QImage CaptureImage();
    /// A slice in the view's window and level, its first row on top.
    QImage GetMPRImage(const SliceData& slice) const;
    /// Top, bottom, left and right; blanks where the view is oblique.
    virtual QString GetOrientationLabels() const { return QStringLiteral("XXXX"); }
    void SetAsReportPage() { m_reportPage = true; }
    void SetAsImplantReportPage() { m_implantReportPage = true; }
    void SetAsStackImage() { m_stackImage = true; }
    bool IsReportPage() const override { return m_reportPage; }
    bool IsImplantReportPage() const { return m_implantReportPage; }
    bool IsStackImage() const { return m_stackImage; }
    void SetReportDims(QSize size) { m_reportRect = QRect(QPoint(0, 0), size); }
    double DistanceFromOrigin = 0;  ///< mm along a curve; saved with the picture
    void SaveProviderToXML(xVarororAzerudiDocument& document, const QString& prefix);
    /// Adds the view's picture to a report and returns the prefix of its entry.
    QString SaveToXML(xVarororAzerudiDocument& document, const QString& prefix);

    void SaveBookmark(int id);
    void LoadBookmark(int id);
    void DeleteBookmark(int id);
    void DeleteAllBookmarks() { m_bookmarks.clear(); }
    int GetBookmarkIndex(int id) const;
    void SaveBookmarksToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    void LoadBookmarksFromXML(const xVarororAzerudiDocument& document, const QString& prefix);
    virtual void SaveFilterToXML(xVarororAzerudiDocument&, const QString&) const {}
    virtual void LoadFilterFromXML(const xVarororAzerudiDocument&, const QString&) {}

    // The orientation cube in the lower left corner.
    bool CubeIndicatorEnabled = true;
    void UpdateCubeIndicator();
    void SetCubeIndicatorPosition();
    TCubeIndicator* CubeIndicator() const;
    /// False while the view is in its standard pose, or never shows a cube.
    bool GetCubeOrientationVectors(VolumeVector& direction, VolumeVector& up) const;

    xCInteractorStyle* GetInternalInteractor() const;

protected:
    /// Subclasses call it first thing in their destructor, while they can still answer.
    void OnDestroy();

    void PaintOver(QPainter& painter) override;
    bool event(QEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

    TFilterMode m_filterMode = TFilterMode::MPR;

    /// Gives mouse and keys to another style.
    void InitializeInteractor(vtkSmartPointer<xCInteractorStyle> style);

private:
    friend class ViewItem;

    double ZoomStep(double percent);
    void CameraModified();
    void RenderAsked();

    ViewHost& m_host;
    TRawData* m_volume;
    TImageType m_imageType;
    QColor m_color = Qt::red;
    vtkSmartPointer<vtkCamera> m_camera;
    vtkSmartPointer<vtkRenderer> m_renderer, m_overlay;
    vtkSmartPointer<xCInteractorStyle> m_style;
    std::vector<ViewItem*> m_items;         // painted in this order
    std::unique_ptr<ViewDrawing> m_marker;  // the cross that shows where a zoom goes
    QPointer<TCubeIndicator> m_cube;
    unsigned long m_cameraObserver = 0;
    std::array<double, 10> m_pose{};  // of the camera when listeners last heard of it
    bool m_cameraHeld = false;
    int m_wheel = 0;  // what is left of a notch

    VolumePoint m_zoomAnchor, m_zoomFocal;
    VolumeVector m_zoomShift;
    double m_zoomLimit = 1, m_zoomDone = 0;

    QList<TViewWidgetState> m_bookmarks;
    QRect m_reportRect;
    bool m_reportPage = false, m_implantReportPage = false, m_stackImage = false;
    bool m_interactive = false, m_destroyed = false;
};
