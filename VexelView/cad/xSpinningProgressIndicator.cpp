/*
 * Draws a ring of fading dots in the lower right corner of its parent, driven by two timers. The
 * first fires once, after a delay, then places and shows the widget and starts the second, which
 * turns the ring until stopAnimation.
 */
#include "VexelView/cad/xSpinningProgressIndicator.h"

#include <QPainter>

#include "foundation/widgets/ScreenScale.h"

namespace {
constexpr int Dots = 10, StartsAfter = 300, Delay = 100;  // ms
}

xSpinningProgressIndicator::xSpinningProgressIndicator(QWidget* parent) : QWidget(parent) {
    setObjectName("busySign");
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setFixedSize(adjustSz({40, 40}));
    hide();
    m_start.setSingleShot(true);
    m_start.setInterval(StartsAfter);
    m_start.callOnTimeout([this] {
        constexpr int FromEdge = 4;
        // The corner is worked out at each start, so a parent resized in between is allowed for.
        move(parentWidget()->width() - width() - FromEdge, parentWidget()->height() - height() - FromEdge);
        show();
        raise();
        m_turn.start();
    });
    m_turn.setInterval(Delay);
    m_turn.callOnTimeout([this] {
        m_step = (m_step + 1) % Dots;
        update();
    });
}

void xSpinningProgressIndicator::startAnimation() {
    m_start.start();
}

void xSpinningProgressIndicator::stopAnimation() {
    // Work that ends within 300 ms stops this timer before it fires, so nothing flashes up.
    m_start.stop();
    m_turn.stop();
    hide();
}

void xSpinningProgressIndicator::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.translate(QRectF(rect()).center());
    const double size = width(), radius = 0.08 * size;
    for (int dot = 0; dot < Dots; ++dot) {
        painter.save();
        // 36 degrees is a full turn shared by 10 dots, so it has to change along with Dots.
        painter.rotate(36. * (m_step - dot));
        // The leading dot has alpha 255, the last 255 - 230 * 9 / 9 = 25.
        painter.setBrush(QColor(255, 255, 255, 255 - 230 * dot / (Dots - 1)));
        painter.drawEllipse(QPointF(0.38 * size, 0), radius, radius);
        painter.restore();
    }
}
