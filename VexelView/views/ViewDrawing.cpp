#include "VexelView/views/ViewDrawing.h"

#include <QPainter>

#include "VexelView/views/xViewWidgetBase.h"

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
        line ? painter.drawLine(corners[0], corners[1]) : painter.drawConvexPolygon(corners);
    }
}
