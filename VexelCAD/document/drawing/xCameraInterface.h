#pragma once

class vtkCamera;
class vtkCommand;
class vtkMatrix4x4;

/// How a view is looked at: where the camera stands, from where and how far.
struct TCameraParams {
    double position[3]{}, direction[3]{}, viewUp[3]{};
    double distance = 1, parallelScale = 1;
};

/// The camera of a view. Everything does what the toolkit's camera does under the same name; pointers show its state
/// until the next call.
class xCameraInterface {
public:
    /// A camera of its own.
    xCameraInterface();
    /// Somebody else's camera.
    explicit xCameraInterface(vtkCamera* camera);
    ~xCameraInterface();
    xCameraInterface(const xCameraInterface&) = delete;
    xCameraInterface& operator=(const xCameraInterface&) = delete;

    vtkCamera* GetVtkCamera() const { return m_camera; }
    void AddObserver(unsigned long event, vtkCommand* command);
    void RemoveObserver(vtkCommand* command);
    void RemoveAllObservers();
    void Modified();

    double* GetViewUp();
    void GetViewUp(double* out);
    void SetViewUp(double x, double y, double z);
    double* GetFocalPoint();
    void GetFocalPoint(double* out);
    void SetFocalPoint(double x, double y, double z);
    double* GetPosition();
    void GetPosition(double* out);
    void SetPosition(double x, double y, double z);
    double* GetViewPlaneNormal();
    void GetViewPlaneNormal(double* out);
    double* GetDirectionOfProjection();
    void GetDirectionOfProjection(double* out);

    double GetDistance() const;
    void SetDistance(double distance);
    double GetViewAngle() const;
    void SetViewAngle(double degrees);
    double GetParallelScale() const;
    void SetParallelScale(double scale);
    bool GetParallelProjection() const;
    void SetParallelProjection(bool parallel);
    void ParallelProjectionOn() { SetParallelProjection(true); }
    double* GetClippingRange();
    void SetClippingRange(double nearest, double farthest);
    void SetWindowCenter(double x, double y);

    void Roll(double degrees);
    void Azimuth(double degrees);
    void Elevation(double degrees);
    void Zoom(double factor);
    void Dolly(double factor);
    void OrthogonalizeViewUp();
    void ViewingRaysModified();

    vtkMatrix4x4* GetViewTransformMatrix();
    vtkMatrix4x4* GetModelViewTransformMatrix();
    vtkMatrix4x4* GetCompositeProjectionTransformMatrix(double aspect, double nearZ, double farZ);

private:
    vtkCamera* m_camera;
    bool m_owned;
};
using xCameraInterfaceVtk = xCameraInterface;
