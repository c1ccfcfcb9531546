/*
 * Breaks sectors and rings into small polygons and paints the stored shapes in the order in which
 * they were added, so later ones cover earlier ones. The number of corners tells the kind: two
 * make a line, more make an area. Display positions go up while painter rows go down, so Paint
 * flips them with the height.
 */
#include "VexelView/views/ViewDrawing.h"

#include <QPainter>
#include <cmath>

#include "VexelView/views/xViewWidgetBase.h"

void ViewDrawing::Fan(const DisplayPoint& centre, double radius, double start, double sweep, const QColor& color) {
    // Steps of at most two degrees: a quarter circle gets 45. At least one step keeps at() from
    // dividing by zero.
    const int steps = std::max(1, int(std::ceil(std::abs(sweep) * 90 / M_PI)));
    const auto at = [&](int i) {
        const double angle = start + sweep * i / steps;
        return DisplayPoint{{centre.v[0] + radius * std::cos(angle), centre.v[1] + radius * std::sin(angle), 0}};
    };
    for (int i = 0; i < steps; ++i) Area({centre, at(i), at(i + 1)}, color);
}

void ViewDrawing::Ring(const DisplayPoint& centre, double inner, double outer, const QColor& color) {
    constexpr int parts = 72;
    const auto at = [&](double radius, int i) {
        const double angle = 2 * M_PI * i / parts;
        return DisplayPoint{{centre.v[0] + radius * std::cos(angle), centre.v[1] + radius * std::sin(angle), 0}};
    };
    // The corners go round each piece in turn, so its outline does not cross itself.
    for (int i = 0; i < parts; ++i) Area({at(inner, i), at(outer, i), at(outer, i + 1), at(inner, i + 1)}, color);
}

void ViewDrawing::Paint(QPainter& painter, int height) const {
    for (const Shape& shape : m_shapes) {
        QPolygonF corners;
        for (const DisplayPoint& p : shape.Corners) corners << QPointF(p.v[0], height - p.v[1]);
        const bool line = corners.size() == 2;
        // Upright lines are sharpest on whole pixels; only slanting ones need smoothing.
        const QPointF run = corners.back() - corners.front();
        painter.setRenderHint(QPainter::Antialiasing, line && std::abs(run.x()) > 0.5 && std::abs(run.y()) > 0.5);
        painter.setPen(line ? QPen(shape.Color, xViewWidgetParams::sPixelRatio) : QPen(Qt::NoPen));
        painter.setBrush(line ? QBrush(Qt::NoBrush) : QBrush(shape.Color));
        // Areas must be convex, or Qt leaves undefined what is filled.
        line ? painter.drawLine(corners[0], corners[1]) : painter.drawConvexPolygon(corners);
    }
}
