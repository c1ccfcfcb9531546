#include "VexelView/views/cursors.h"

#include <QMap>
#include <QPainter>
#include <QPainterPath>
#include <QPixmap>
#include <cmath>

#include "VexelView/views/xViewWidgetBase.h"

QImage RotationPicture(int pixels, const QColor& color) {
    QImage image(pixels, pixels, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(pixels / 32.0, pixels / 32.0);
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
    painter.strokePath(arrow, QPen(Qt::black, 6, Qt::SolidLine, Qt::RoundCap));
    painter.strokePath(head, QPen(Qt::black, 3));
    painter.strokePath(arrow, QPen(color, 3, Qt::SolidLine, Qt::RoundCap));
    painter.fillPath(head, color);
    return image;
}

QImage HandlePicture(int pixels, const QColor& color) {
    QImage image(pixels, pixels, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    QRadialGradient ball(QPointF(0.36, 0.32) * pixels, pixels * 0.6);
    ball.setColorAt(0, color.lighter(170));
    ball.setColorAt(1, color.darker(140));
    painter.setOpacity(0.8);
    painter.setBrush(ball);
    painter.setPen(QPen(QColor(0, 0, 0, 160), pixels / 16.0));
    const double rim = pixels / 12.0;
    painter.drawEllipse(QRectF(rim, rim, pixels - 2 * rim, pixels - 2 * rim));
    return image;
}

static QImage WindowLevelPicture(int pixels) {
    QImage image(pixels, pixels, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(pixels / 32.0, pixels / 32.0);
    painter.setPen(QPen(Qt::black, 4));
    painter.drawEllipse(QRectF(8, 8, 16, 16));
    painter.setPen(QPen(Qt::white, 2));
    painter.setBrush(Qt::black);
    painter.drawEllipse(QRectF(8, 8, 16, 16));
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::white);
    painter.drawPie(QRectF(8, 8, 16, 16), 90 * 16, 180 * 16);
    return image;
}

QCursor LoadCursorFromResources(const QString& name) {
    const int pixels = int(std::lround(32 * xViewWidgetParams::sPixelRatio));
    if (name == "ik_rotate") return QCursor(QPixmap::fromImage(RotationPicture(pixels, Qt::white)));
    if (name == "ik_windowLevel") return QCursor(QPixmap::fromImage(WindowLevelPicture(pixels)));
    static const QMap<QString, Qt::CursorShape> shapes{
        {"ik_move", Qt::SizeAllCursor},         {"ik_resizeEW", Qt::SizeHorCursor},
        {"ik_resizeNS", Qt::SizeVerCursor},     {"ik_resizeNESW", Qt::SizeBDiagCursor},
        {"ik_resizeNWSE", Qt::SizeFDiagCursor}, {"ik_crosshair", Qt::CrossCursor},
        {"ik_select", Qt::PointingHandCursor}};
    return shapes.value(name, Qt::ArrowCursor);
}
