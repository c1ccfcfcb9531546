#pragma once

#include <memory>

#include "VexelCAD/document/drawing/xCameraInterface.h"

class vtkActor2DCollection;
class vtkActorCollection;
class vtkFXAAOptions;
class vtkPoints;
class vtkProp;
class vtkPropCollection;
class vtkRenderWindow;
class vtkRenderer;
class vtkTexture;
class vtkViewport;
class vtkVolume;
class vtkVolumeCollection;

/// One layer of a view: takes what is drawn, and maps between the world and the screen. Everything does what the
/// toolkit's renderer does under the same name; pointers show its state until the next call. For the GUI thread.
class xRendererInterface {
public:
    enum TCoordinates { Display = 0, Viewport = 2, World = 5 };

    /// A renderer of its own.
    xRendererInterface();
    /// Somebody else's renderer.
    explicit xRendererInterface(vtkRenderer* renderer);
    ~xRendererInterface();
    xRendererInterface(const xRendererInterface&) = delete;
    xRendererInterface& operator=(const xRendererInterface&) = delete;

    vtkRenderer* GetVtkRenderer() const { return m_renderer; }
    vtkViewport* GetVtkViewport() const;
    /// Null while the layer belongs to no window.
    vtkRenderWindow* GetVtkRenderWindow() const;
    xCameraInterface* GetActiveCamera() const { return m_camera; }
    /// Doesn't take the camera over.
    void SetActiveCamera(xCameraInterface* camera);
    bool IsActiveCameraCreated() const;

    void AddActor(vtkProp* prop);
    void RemoveActor(vtkProp* prop);
    void AddActor2D(vtkProp* prop);
    void RemoveActor2D(vtkProp* prop);
    void AddVolume(vtkProp* volume);
    void RemoveVolume(vtkProp* volume);
    void AddViewProp(vtkProp* prop);
    void RemoveViewProp(vtkProp* prop);
    void RemoveAllViewProps();
    bool HasViewProp(vtkProp* prop) const;
    vtkPropCollection* GetViewProps();
    vtkActorCollection* GetActors();
    vtkActor2DCollection* GetActors2D();
    vtkVolumeCollection* GetVolumes();

    /// A point is set in one system, converted, and read in the other.
    void SetWorldPoint(double x, double y, double z, double w);
    void SetDisplayPoint(double x, double y, double z);
    void SetViewPoint(double x, double y, double z);
    double* GetWorldPoint();
    double* GetDisplayPoint();
    double* GetViewPoint();
    void WorldToDisplay();
    void DisplayToWorld();
    void WorldToView();
    void ViewToWorld();
    void ViewToDisplay();
    void DisplayToView();

    /// These convert in place.
    void ViewToWorld(double& x, double& y, double& z);
    void WorldToView(double& x, double& y, double& z);
    void ViewToNormalizedViewport(double& x, double& y, double& z);
    void NormalizedViewportToView(double& x, double& y, double& z);
    void NormalizedViewportToViewport(double& x, double& y);
    void ViewportToNormalizedViewport(double& x, double& y);
    void ViewportToNormalizedDisplay(double& x, double& y);
    void NormalizedDisplayToViewport(double& x, double& y);
    void NormalizedDisplayToDisplay(double& x, double& y);
    void DisplayToNormalizedDisplay(double& x, double& y);
    void DisplayToLocalDisplay(double& x, double& y);
    /// From and to the world, or between display and viewport; throws for other pairs. `out` has room for all points.
    void TransformPoints(vtkPoints* in, vtkPoints* out, int from, int to);

    void SetBackground(double r, double g, double b);
    void SetBackground2(double r, double g, double b);
    void SetGradientBackground(bool gradient);
    double* GetBackground();
    double* GetBackground2();
    void SetEnvironmentTexture(vtkTexture* texture);
    vtkTexture* GetEnvironmentTexture();
    void SetUseFXAA(bool use);
    void SetFXAAOptions(vtkFXAAOptions* options);
    void SetUseDepthPeeling(bool use);
    void SetMaximumNumberOfPeels(int peels);
    void SetOcclusionRatio(double ratio);

    int* GetSize();
    int* GetOrigin();
    double* GetCenter();
    double* GetAspect();
    void ComputeAspect();
    double GetTiledAspectRatio();
    double* GetViewport();
    void SetViewport(double x0, double y0, double x1, double y1);
    /// Null without a window.
    int* GetRenderWindowSize();
    /// -1 without a window.
    int GetWindowDPI();

    void ResetCamera();
    void ResetCamera(const double* bounds);
    void ResetCameraClippingRange();
    void ResetCameraClippingRange(const double* bounds);
    void ComputeVisiblePropBounds(double* bounds);
    /// The depth of what is drawn at a pixel.
    double GetZ(int x, int y);

    void SetLayer(int layer);
    void InteractiveOff();
    void EraseOn();
    void RemoveAllObservers();
    void RemoveAllLights();
    void UpdateLightsGeometryToFollowCamera();
    void Modified();
    unsigned long GetMTime();
    void Render();

private:
    vtkRenderer* m_renderer;
    bool m_owned;
    std::unique_ptr<xCameraInterface> m_ownCamera;
    xCameraInterface* m_camera;
};
using xRendererInterfaceVtk = xRendererInterface;
