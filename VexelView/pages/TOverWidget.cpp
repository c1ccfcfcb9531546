/*
 * Draws a vertical and a horizontal line through the middle of its parent, and watches the
 * parent's events to keep its size.
 */
#include "VexelView/pages/TOverWidget.h"

#include <QEvent>
#include <QPainter>

#include "foundation/widgets/xColorScheme.h"

TOverWidget::TOverWidget(QWidget* charts) : QWidget(charts) {
    setAttribute(Qt::WA_TranslucentBackground);
    setAttribute(Qt::WA_TransparentForMouseEvents);
    charts->installEventFilter(this);
}

bool TOverWidget::eventFilter(QObject* charts, QEvent* event) {
    if (event->type() == QEvent::Resize || event->type() == QEvent::Show) {
        setGeometry(parentWidget()->rect());
        // Siblings made or raised later would otherwise cover the lines.
        raise();
    }
    // The base returns false, so the charts still get the event.
    return QWidget::eventFilter(charts, event);
}

void TOverWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    QColor line = SchemeColor(&TColorScheme::TextColor);
    constexpr int Faint = 90;
    line.setAlpha(Faint);
    painter.setPen(line);
    painter.drawLine(width() / 2, 0, width() / 2, height());
    painter.drawLine(0, height() / 2, width(), height() / 2);
}
