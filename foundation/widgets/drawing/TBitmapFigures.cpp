/*
 * Draws lines, rectangles, polygons, arcs, circles and tinted icons. The pen, brush and
 * antialiasing that a figure sets inside Paint are put back afterwards, and the simpler forms pass
 * their arguments on to a fuller one. What a figure leaves unset comes from the painter as it
 * stands. Coordinates are drawing units, to which an earlier Scale still applies.
 */
#include <QLineF>
#include <QPolygonF>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/drawing/TBitmap.h"

namespace {

constexpr double cornerRadius = 25;

QPen WidePen(const QColor& color, double width, Qt::PenStyle style = Qt::SolidLine) {
    QPen pen(color);
    pen.setWidthF(width);
    pen.setStyle(style);
    return pen;
}

/// From the colour at the centre to a faint black, which makes a flat figure look round.
QRadialGradient Shading(QPointF centre, double radius, const QColor& color) {
    QRadialGradient gradient(centre, radius);
    gradient.setColorAt(0, color);
    gradient.setColorAt(1, QColor(0, 0, 0, 100));
    return gradient;
}

// drawPolyline neither joins the last point to the first nor fills, so an open polygon shows only
// its pen, whatever the brush.
void DrawThrough(QPainter& painter, const QPolygonF& polygon, bool closed) {
    if (closed)
        painter.drawPolygon(polygon);
    else
        painter.drawPolyline(polygon);
}

}  // namespace

void TBitmap::LineAS(double x1, double y1, double x2, double y2, QColor color) {
    DrawLineToPixmap(x1, y1, x2, y2, color, true, 1, Qt::SolidLine);
}

void TBitmap::DrawLineToPixmap(double x1, double y1, double x2, double y2, QColor color, bool antialias, double width,
                               Qt::PenStyle style) {
    DrawLineToPixmap({x1, y1}, {x2, y2}, color, antialias, width, style);
}

void TBitmap::DrawLineToPixmap(QPointF p1, QPointF p2, QColor color, bool antialias, double width, Qt::PenStyle style) {
    Paint([&](QPainter& painter) {
        painter.setPen(WidePen(color, width, style));
        painter.setRenderHint(QPainter::Antialiasing, antialias);
        painter.drawLine(p1, p2);
    });
}

void TBitmap::DrawLineToPixmapRotated(double x1, double y1, double x2, double y2, double angle, QColor color) {
    QLineF line(x1, y1, x2, y2);
    // QLineF counts angles counter-clockwise as seen on the screen, and setAngle keeps the first
    // point and the length: (0, 0) to (10, 0) turned by 90 ends at (0, -10).
    line.setAngle(line.angle() + angle);
    LineAS(line.x1(), line.y1(), line.x2(), line.y2(), color);
}

void TBitmap::DrawRectToPixmap(QRectF rect, QColor color) {
    Paint([&](QPainter& painter) {
        painter.setPen(color);
        painter.drawRect(rect);
    });
}

// No brush is set, so the current one fills the rectangle, such as the colour that DrawTextLabel
// leaves.
void TBitmap::DrawRectToPixmap(int x, int y, int w, int h, QPen pen) {
    Paint([&](QPainter& painter) {
        painter.setPen(pen);
        painter.drawRect(x, y, w, h);
    });
}

void TBitmap::DrawRectXYToPixmap(int x1, int y1, int x2, int y2, QColor color) {
    const QRect rect(QPoint(x1, y1), QPoint(x2, y2));
    DrawRectToPixmap(rect.x(), rect.y(), rect.width(), rect.height(), color);
}

void TBitmap::DrawRoundRectToPixmap(double x, double y, double w, double h, QPen pen) {
    Paint([&](QPainter& painter) {
        painter.setPen(pen);
        painter.drawRoundedRect(QRectF(x, y, w, h), cornerRadius, cornerRadius);
    });
}

void TBitmap::DrawFillRoundRectToPixmap(double x, double y, double w, double h, QPen pen, QBrush brush) {
    Paint([&](QPainter& painter) {
        // Has to come before the call: the inner Paint draws with the brush it finds and puts that
        // same brush back. The outer Paint then restores the one from before.
        painter.setBrush(brush);
        DrawRoundRectToPixmap(x, y, w, h, pen);
    });
}

void TBitmap::DrawFillRectToPixmap(int x, int y, int w, int h, QColor color) {
    DrawFillRectToPixmap(QRectF(x, y, w, h), color);
}
void TBitmap::DrawFillRectToPixmap(QRectF rect, QColor color) {
    Paint([&](QPainter& painter) { painter.fillRect(rect, color); });
}

void TBitmap::DrawPolygon(QPolygonF polygon, QPen pen, bool closed) {
    Paint([&](QPainter& painter) {
        painter.setPen(pen);
        DrawThrough(painter, polygon, closed);
    });
}

void TBitmap::DrawPolygon(QPolygonF polygon, int width, bool fill, QColor color, bool gradient, bool closed) {
    Paint([&](QPainter& painter) {
        if (gradient) {
            const QRectF box = polygon.boundingRect();
            painter.setPen(QColor(0, 0, 0, 100));
            // The radius is the full width of the box, so in a polygon 40 wide the left and right
            // edges lie at 20 of 40, halfway to the outer colour.
            painter.setBrush(Shading(box.center(), box.width(), color));
        } else {
            // Qt draws a pen of width 0 as a line one pixel thin, hence NoPen for no outline. An
            // invalid colour gives a black outline and no filling.
            painter.setPen(width == 0 ? QPen(Qt::NoPen) : WidePen(color.isValid() ? color : QColor(Qt::black), width));
            painter.setBrush(fill && color.isValid() ? QBrush(color) : QBrush(Qt::NoBrush));
        }
        DrawThrough(painter, polygon, closed);
    });
}

void TBitmap::DrawArc(int x, int y, int w, int h, int startAngle, int spanAngle, QColor color, double width) {
    Paint([&](QPainter& painter) {
        painter.setPen(WidePen(color, width));
        painter.drawArc(x, y, w, h, startAngle, spanAngle);
    });
}

void TBitmap::Draw3DArcArrow(double cx, double cy, int w, int h, int startDegrees, int spanDegrees, QColor color) {
    Paint([&](QPainter& painter) {
        const QRectF box(cx - w / 2.0, cy - h / 2.0, w, h);
        QLinearGradient gradient(box.topLeft(), box.bottomRight());
        gradient.setColorAt(0, color);
        gradient.setColorAt(1, QColor(0, 0, 0, 50));
        painter.setPen(QPen(gradient, 3));
        painter.drawArc(box, startDegrees * 16, spanDegrees * 16);

        // The head's place comes from the centre and w alone, not from the angles. With centre
        // (100, 100) and w 40 the tip is (112, 90), with strokes to (112, 86) and (108, 91). w / 4
        // drops the remainder.
        const double x = cx + w / 4 + 2;
        const double y = cy - w / 4;
        const QPoint tip(static_cast<int>(x), static_cast<int>(y));
        painter.drawLine(tip, QPoint(tip.x(), static_cast<int>(y - 4)));
        painter.drawLine(tip, QPoint(static_cast<int>(x - 4), static_cast<int>(y + 1)));
    });
}

void TBitmap::DrawCircle(double x, double y, double diameter, QColor fill, QColor outline, bool antialias,
                         double width) {
    Paint([&](QPainter& painter) {
        painter.setRenderHint(QPainter::Antialiasing, antialias);
        painter.setBrush(fill.isValid() ? QBrush(fill) : QBrush(Qt::NoBrush));
        if (outline.isValid()) painter.setPen(WidePen(outline, width));
        painter.drawEllipse(QPointF(x, y), diameter / 2, diameter / 2);
    });
}

void TBitmap::Draw3DCircle(double x, double y, double diameter, QColor color, QColor, bool antialias) {
    Paint([&](QPainter& painter) {
        painter.setRenderHint(QPainter::Antialiasing, antialias);
        painter.setBrush(Shading({x, y}, diameter, color));
        painter.setPen(QColor(0, 0, 0, 100));
        painter.drawEllipse(QPointF(x, y), diameter / 2, diameter / 2);
    });
}

void TBitmap::Draw3DRotateSimbol(double x, double y, QString iconFile, QColor color, int) {
    const QSize size = IconSize(iconFile);
    if (!size.isValid()) return;
    const QPixmap icon = IconPixmap(iconFile, size);
    QPixmap tint(icon.size());
    tint.setDevicePixelRatio(icon.devicePixelRatioF());
    tint.fill(QColor(color.red(), color.green(), color.blue(), 60));
    QPainter mixing(&tint);
    // DestinationAtop keeps the colour only where the icon has pixels and lays it over them: an
    // opaque pixel becomes 60 / 255 colour, about 24 per cent, and the rest icon.
    mixing.setCompositionMode(QPainter::CompositionMode_DestinationAtop);
    mixing.drawPixmap(0, 0, icon);
    // The painter has to let go of tint before tint itself is drawn.
    mixing.end();

    Paint([&](QPainter& painter) {
        // Paint doesn't put the opacity back, so that is done here. Any alpha below 255 gives the
        // same 0.5.
        const double opacity = painter.opacity();
        if (color.alpha() != 255) painter.setOpacity(0.5);
        painter.drawPixmap(QPointF(x - size.width() / 2.0, y - size.height() / 2.0), tint);
        painter.setOpacity(opacity);
    });
}
