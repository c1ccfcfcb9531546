#pragma once

#include <vtkSmartPointer.h>

#include <QColor>
#include <vector>

#include "VexelView/core/Coordinates.h"

class vtkActor2D;
class vtkPolyData;

/// Flat lines and areas over a view, in device pixels, each in its own colour. They are drawn from scratch:
/// Clear, then Line and Area, then Show, which costs nothing when the result is what it was.
class ViewDrawing {
public:
    ViewDrawing();
    ~ViewDrawing();
    ViewDrawing(const ViewDrawing&) = delete;
    ViewDrawing& operator=(const ViewDrawing&) = delete;

    vtkActor2D* Actor() const;

    void Clear() { m_shapes.clear(); }
    void Line(const DisplayPoint& from, const DisplayPoint& to, const QColor& color) {
        m_shapes.push_back({{from, to}, color});
    }
    /// Convex, with its corners in order.
    void Area(std::vector<DisplayPoint> corners, const QColor& color) {
        m_shapes.push_back({std::move(corners), color});
    }
    void Show();

private:
    struct Shape {
        std::vector<DisplayPoint> Corners;
        QColor Color;
        bool operator==(const Shape&) const = default;
    };

    vtkSmartPointer<vtkActor2D> m_actor;
    vtkSmartPointer<vtkPolyData> m_mesh;
    std::vector<Shape> m_shapes, m_shown;
};
