#pragma once

#include <vtkSmartPointer.h>

#include <initializer_list>

#include "VexelView/core/Coordinates.h"

class QColor;
class vtkActor2D;
class vtkPolyData;
class vtkUnsignedCharArray;

/// Flat lines and areas over a view, in device pixels, each in its own colour. They are drawn anew from scratch:
/// Clear, then Line and Area, then Show.
class ViewDrawing {
public:
    ViewDrawing();
    ~ViewDrawing();
    ViewDrawing(const ViewDrawing&) = delete;
    ViewDrawing& operator=(const ViewDrawing&) = delete;

    vtkActor2D* Actor() const;

    void Clear();
    void Line(const DisplayPoint& from, const DisplayPoint& to, const QColor& color);
    /// Convex, with its corners in order.
    void Area(std::initializer_list<DisplayPoint> corners, const QColor& color);
    void Show();

private:
    vtkSmartPointer<vtkActor2D> m_actor;
    vtkSmartPointer<vtkPolyData> m_shape;
    vtkSmartPointer<vtkPoints> m_points;
    vtkSmartPointer<vtkCellArray> m_lines, m_areas;
    vtkSmartPointer<vtkUnsignedCharArray> m_lineColors, m_areaColors;
};
