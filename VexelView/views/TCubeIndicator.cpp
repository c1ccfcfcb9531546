/*
 * Paints a head turned like the view and keeps the picture until the direction, the up vector or
 * the width in device pixels changes. Hovering only repaints with a lighter ground.
 */
#include "VexelView/views/TCubeIndicator.h"

#include <QMenu>
#include <QMouseEvent>
#include <QPainter>

#include "VexelView/views/HeadPicture.h"

TCubeIndicator::TCubeIndicator(QWidget* parent) : QWidget(parent) {
    setObjectName("cubeIndicator");
}

void TCubeIndicator::EnableOrientationMenu(QMenu* menu) {
    m_menu = menu;
    setCursor(Qt::PointingHandCursor);
    setToolTip(tr("Change the Orientation"));
}

void TCubeIndicator::SetCubeOrientation(const VolumeVector& directionOfProjection, const VolumeVector& viewUp) {
    if (m_direction == directionOfProjection && m_up == viewUp) return;
    m_direction = directionOfProjection;
    m_up = viewUp;
    // An empty image has width 0, so the next paintEvent renders a new one; several turns before
    // that cost one rendering.
    m_head = {};
    update();
}

void TCubeIndicator::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), underMouse() ? QColor(70, 80, 92) : QColor(38, 44, 52));
    const int size = int(width() * devicePixelRatioF());
    if (m_head.width() != size) m_head = HeadPicture(size, m_direction, m_up);
    painter.drawImage(rect(), m_head);
}

void TCubeIndicator::mouseReleaseEvent(QMouseEvent*) {
    // The menu's height is taken off so that it opens upwards, its lower edge at the widget's top.
    if (m_menu) m_menu->popup(mapToGlobal(QPoint(0, -m_menu->sizeHint().height())));
}

void TCubeIndicator::enterEvent(QEvent*) {
    update();
}
void TCubeIndicator::leaveEvent(QEvent*) {
    update();
}
