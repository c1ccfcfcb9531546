/*
 * Supplies pictures for mouse pointers and drag handles. HandlePicture paints a shaded ball of the
 * size asked for. LoadCursorFromResources has two pointers drawn at a size that follows the pixel
 * ratio and maps the other names it knows to standard Qt shapes.
 */
#include "VexelView/views/cursors.h"

#include <QMap>
#include <QPainter>
#include <QPixmap>
#include <cmath>

#include "VexelView/views/xViewWidgetBase.h"

QImage HandlePicture(int pixels, const QColor& color) {
    return DrawSquare(pixels, pixels, [&](QPainter& painter) {
        // At 100 pixels the gradient starts at (36, 32), above and left of the middle, so the ball
        // looks lit from there.
        QRadialGradient ball(QPointF(0.36, 0.32) * pixels, pixels * 0.6);
        ball.setColorAt(0, color.lighter(170));
        ball.setColorAt(1, color.darker(140));
        painter.setOpacity(0.8);
        painter.setBrush(ball);
        painter.setPen(QPen(QColor(0, 0, 0, 160), pixels / 16.0));
        // Half of the pen's width falls outside the ellipse: at 48 pixels the rim of 4 leaves room
        // for 1.5.
        const double rim = pixels / 12.0;
        painter.drawEllipse(QRectF(rim, rim, pixels - 2 * rim, pixels - 2 * rim));
    });
}

QCursor LoadCursorFromResources(const QString& name) {
    // A ratio of 1.5 gives 48 pixels.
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
