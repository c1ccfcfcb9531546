#pragma once

#include <vtkSmartPointer.h>

class vtkActor2D;
class vtkPoints;

/// The green cross that marks where a zoom goes. It leaves the point itself free.
class ZoomMarker {
public:
    ZoomMarker();
    ~ZoomMarker();

    vtkActor2D* Actor() const;
    void SetPosition(double x, double y);
    void Show(bool visible);
    bool IsVisible() const;

private:
    vtkSmartPointer<vtkActor2D> m_actor;
    vtkSmartPointer<vtkPoints> m_points;
};
