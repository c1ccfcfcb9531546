#pragma once

#include <QColor>
#include <vector>

#include "VexelView/core/Coordinates.h"
#include "VexelView/views/ViewItem.h"

/// Flat lines and areas over a view, in device pixels, each in its own colour.
class ViewDrawing : public ViewItem {
public:
    using ViewItem::ViewItem;

    void Clear() { m_shapes.clear(); }
    bool IsEmpty() const { return m_shapes.empty(); }
    void Line(const DisplayPoint& from, const DisplayPoint& to, const QColor& color) {
        m_shapes.push_back({{from, to}, color});
    }
    void Area(std::vector<DisplayPoint> corners, const QColor& color) {
        m_shapes.push_back({std::move(corners), color});
    }

    /// From one direction, in radians, so far round to another.
    void Fan(const DisplayPoint& centre, double radius, double start, double sweep, const QColor& color);

    void Ring(const DisplayPoint& centre, double inner, double outer, const QColor& color);

    void Paint(QPainter& painter, int height) const override;

private:
    struct Shape {
        std::vector<DisplayPoint> Corners;
        QColor Color;
    };
    std::vector<Shape> m_shapes;
};
