/*
 * Paints a button at a varying opacity, which its owner sets step by step, and drops an
 * application-wide cursor when the mouse enters, leaves or misses it.
 */
#include "foundation/widgets/TAnimButton.h"

#include <QGuiApplication>
#include <QPainter>

namespace {
void DropOverrideCursor() {
    if (QGuiApplication::overrideCursor()) QGuiApplication::restoreOverrideCursor();
}
}  // namespace

void TAnimButton::buttonFadeIn(int value) {
    fadingOut = false;
    opacity = value;
    update();
}

void TAnimButton::buttonFadeOut(int value) {
    fadingOut = true;
    // Takes a rising value like buttonFadeIn: 30 leaves an opacity of 70.
    opacity = 100 - value;
    update();
}

bool TAnimButton::isMouseOn(double* point) {
    if (TButton::isMouseOn(point)) return true;
    DropOverrideCursor();
    mouseOver = false;
    return false;
}

void TAnimButton::paintEvent(QPaintEvent* event) {
    if (!parent()) return;
    mouseOver = underMouse();
    // Only a fully shown button gets its normal look; during a fade the icon alone is painted.
    if (!fadingOut && opacity >= 99) {
        QToolButton::paintEvent(event);
        return;
    }
    QPainter painter(this);
    painter.setOpacity(opacity / 100);
    icon().paint(&painter, rect(), Qt::AlignCenter, QIcon::Normal, mouseOver ? QIcon::On : QIcon::Off);
}

// Goes directly to QToolButton, so TButton's enter signal isn't sent and its hovered flag stays as
// it was.
void TAnimButton::enterEvent(QEvent* event) {
    DropOverrideCursor();
    setCursor(Qt::ArrowCursor);
    mouseOver = true;
    QToolButton::enterEvent(event);
}

void TAnimButton::leaveEvent(QEvent* event) {
    DropOverrideCursor();
    mouseOver = false;
    QToolButton::leaveEvent(event);
}
