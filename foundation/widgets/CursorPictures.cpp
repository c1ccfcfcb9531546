/*
 * Paints square pictures from shapes instead of loading them. DrawSquare prepares a transparent
 * image with a scaled painter and lends that painter to a callback; both pictures are such
 * callbacks on a grid of 32.
 */
#include "foundation/widgets/CursorPictures.h"

#include <QPainter>
#include <QPainterPath>

QImage DrawSquare(int pixels, double side, const std::function<void(QPainter&)>& draw) {
    QImage image(pixels, pixels, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // With 64 pixels and a side of 32 the scale is 2, so the point 16, 16 lands on pixel 32, 32.
    painter.scale(pixels / side, pixels / side);
    draw(painter);
    return image;
}

QImage RotationPicture(int pixels, const QColor& color) {
    return DrawSquare(pixels, 32, [&](QPainter& painter) {
        QPainterPath arrow;
        const QRectF ring(6, 6, 20, 20);
        arrow.arcMoveTo(ring, 20);
        arrow.arcTo(ring, 20, 290);
        QPainterPath head;  // at the end of the arc, pointing on along it
        head.moveTo(24, 29);
        head.lineTo(13, 26);
        head.lineTo(20, 18);
        head.closeSubpath();
        painter.setBrush(Qt::black);
        // Black goes first and wider: 6 under 3 leaves a rim of 1.5 on either side of the coloured
        // arc.
        painter.strokePath(arrow, QPen(Qt::black, 6, Qt::SolidLine, Qt::RoundCap));
        painter.strokePath(head, QPen(Qt::black, 3));
        painter.strokePath(arrow, QPen(color, 3, Qt::SolidLine, Qt::RoundCap));
        painter.fillPath(head, color);
    });
}

QImage WindowLevelPicture(int pixels) {
    return DrawSquare(pixels, 32, [&](QPainter& painter) {
        painter.setPen(QPen(Qt::black, 4));
        painter.drawEllipse(QRectF(8, 8, 16, 16));
        painter.setPen(QPen(Qt::white, 2));
        painter.setBrush(Qt::black);
        painter.drawEllipse(QRectF(8, 8, 16, 16));
        painter.setPen(Qt::NoPen);
        painter.setBrush(Qt::white);
        // Qt counts sixteenths of a degree anticlockwise from three o'clock, so this fills the
        // left half.
        painter.drawPie(QRectF(8, 8, 16, 16), 90 * 16, 180 * 16);
    });
}
