#pragma once

#include <QColor>
#include <QSize>
#include <array>

#include "VexelView/core/Coordinates.h"
#include "VexelView/scene/GuardedPtr.h"
#include "VexelView/scene/ViewTypes.h"

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"  // the names say what is handed over

class IxPresenterWindow;
class IxPlannerView3D;

/// What plan objects and controls ask of a view. A slice view's origin, normal and axes are its plane;
/// a 3-D view gives its camera's focal point and directions.
class IxPlannerView : public Guardable {
public:
    virtual TImageType GetImageType() const = 0;
    /// The window that holds the view. Views of a report may have none.
    virtual IxPresenterWindow* GetPresenterWindow() const = 0;
    virtual IxPlannerView3D* As3D() { return nullptr; }

    virtual VolumePoint GetWidgetOrigin() const = 0;
    virtual VolumeVector GetWidgetNormal() const = 0;
    virtual VolumeVector GetWidgetViewUp() const = 0;
    virtual VolumeVector GetWidgetTangent() const = 0;  ///< the horizontal axis

    /// Display position of a point's foot on the view's plane.
    virtual DisplayPoint ProjectToPlane(const VolumePoint& point) const = 0;
    virtual DisplayPoint WorldToDisplay(const VolumePoint& point) const = 0;
    virtual VolumePoint DisplayToWorld(double x, double y) const = 0;
    virtual QSize DisplaySize() const = 0;  ///< device pixels

    virtual TFilterMode GetFilterMode() const { return TFilterMode::MPR; }
    virtual double GetFilterThickness() const { return 0; }
    virtual QColor GetViewColor() const { return Qt::white; }
    virtual bool IsReportPage() const { return false; }

    virtual void Render(int full) = 0;
    /// Turns the shown data within the view, not the other views.
    virtual void RotateWidgetData(double angle, const VolumeVector& axis) {}
    virtual void ShiftWindowLW(double window, double level) {}
    /// A cursor picture of the program, such as "ik_windowLevel".
    virtual void SetCursorPicture(const QString& name) {}
};

/// A view that renders the whole volume.
class IxPlannerView3D : public virtual IxPlannerView {
public:
    IxPlannerView3D* As3D() override { return this; }

    virtual void SetAxialView(int side) = 0;
    virtual void SetCoronalView(int side, int render) = 0;
    virtual void ResetCamera(double factor) = 0;
    virtual void SetCameraDirections(const VolumeVector& viewUp, const VolumeVector& normal,
                                     const VolumeVector& tangent) = 0;
    virtual int GetScoutMode() const = 0;  ///< 0: no slice planes are shown
    virtual void ShowScoutPlanes(int mode) = 0;
    /// Only what lies in the box from 0 to `extent` is rendered; null lifts the box or puts it back.
    virtual void SetClippingPlanes(bool on, const std::array<double, 3>* extent) = 0;
    virtual void SetIsSceneChanged(bool changed) = 0;
    virtual void Render3DLow() = 0;
    virtual void Render3DHigh() = 0;
};

/// A cell of the window's view area, with one view or a grid of cross-sections.
class IxPresenterWindow : public Guardable {
public:
    virtual TImageType GetImageType() const = 0;
    virtual bool IsShown() const = 0;
    virtual IxPlannerView* GetMainWidgetVTK() const = 0;
    virtual IxPlannerView3D* GetMainWidget3D() const { return nullptr; }
    virtual IxPlannerView* GetWidgetVTK(int index) const = 0;
    virtual int GetWidgetIndexVTK(const IxPlannerView* view) const = 0;  ///< -1: of another window
    virtual int GetCrossSectionCount() const { return 1; }
    virtual void SetSpacing(double spacing) {}

    // The plane of the window's views.
    virtual void SetWidgetOrigin(const VolumePoint& origin) = 0;
    virtual void SetWidgetPosition3D(const VolumePoint& origin, const VolumeVector& normal, const VolumeVector& viewUp,
                                     const VolumeVector& tangent) = 0;
    virtual void RotateWidget(double angle, const VolumeVector& axis) = 0;
    virtual void UpdateWidgetSource() {}
    virtual void UpdateScout() {}
    virtual void PanToCenterPosition3D() {}
    virtual void SetZoomToFitTarget() {}
    virtual void FitOrigin3D() {}
    /// Degrees shown by the rotation slider of a cross-section window; tells nobody.
    virtual void ShowRotation(int degrees) {}

    virtual void DrawWidget(int mode) = 0;
    virtual void UpdateWidgetFilterImage() {}
    /// While it is set the window renders fast instead of well.
    virtual void SetInteractive(bool interactive) {}

    struct Contrast {
        double Width, Level;
    };
    virtual Contrast GetWindowWL() const { return {4000, 2000}; }
    virtual void SetWindowWL(Contrast contrast) {}
    virtual void ShiftWindowLW(double window, double level) {}
};

#pragma GCC diagnostic pop
