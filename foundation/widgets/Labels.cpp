#include "foundation/widgets/Labels.h"

#include <QPainter>

void TClickLabel::mousePressEvent(QMouseEvent* event) {
    emit clicked();
    emit clickedMP(event);
}

void TClickLabel::FitPixmap() {
    const QPixmap picture = pixmap(Qt::ReturnByValue);
    if (picture.isNull() || size().isEmpty()) return;
    const qreal ratio = picture.devicePixelRatioF();
    const QSize room = size() * ratio;
    if (room.width() < picture.width() || room.height() < picture.height()) {
        QPixmap smaller = picture.scaled(room, Qt::KeepAspectRatio, Qt::SmoothTransformation);
        smaller.setDevicePixelRatio(ratio);
        setPixmap(smaller);
    }
    update();
}

void TNoGrayLabel::paintEvent(QPaintEvent* event) {
    const QPixmap picture = pixmap(Qt::ReturnByValue);
    if (isEnabled() || picture.isNull()) {
        QLabel::paintEvent(event);
        return;
    }
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawPixmap(rect(), picture);
}
