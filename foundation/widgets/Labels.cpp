/*
 * Holds the less simple parts of three labels: shrinking a pixmap to fit, painting without the
 * disabled look, and breaking text into lines. The last one arranges its text again whenever the
 * text or the width changes.
 */
#include "foundation/widgets/Labels.h"

#include <QPainter>
#include <QResizeEvent>
#include <QTextLayout>

void TClickLabel::mousePressEvent(QMouseEvent* event) {
    emit clicked();
    emit clickedMP(event);
}

void TClickLabel::FitPixmap() {
    const QPixmap picture = pixmap(Qt::ReturnByValue);
    if (picture.isNull() || size().isEmpty()) return;
    const qreal ratio = picture.devicePixelRatioF();
    // Compares in device pixels: a 50x50 label at ratio 2 has room for 100x100, so a 200x100
    // pixmap becomes 100x50. After that it fits, and further calls leave it alone.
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

TMultilineLabel::TMultilineLabel(QWidget* parent) : QLabel(parent) {
    // The text must not influence the width, since Arrange() derives the line breaks from the
    // width.
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    setTextFormat(Qt::PlainText);
}

void TMultilineLabel::UpdateText(const QString& text) {
    m_text = text;
    Arrange();
}

void TMultilineLabel::resizeEvent(QResizeEvent* event) {
    QLabel::resizeEvent(event);
    // Setting the text can change the height, so only a new width is a reason to arrange again.
    if (event->size().width() != event->oldSize().width()) Arrange();
}

void TMultilineLabel::Arrange() {
    constexpr int most = 3;
    const int width = contentsRect().width();
    QString rest = m_text;
    QStringList lines;
    QTextOption wrap;
    wrap.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    while (!rest.isEmpty() && lines.size() < most - 1) {
        QTextLayout layout(rest, font());
        layout.setTextOption(wrap);
        layout.beginLayout();
        QTextLine line = layout.createLine();
        line.setLineWidth(width);
        layout.endLayout();
        lines << rest.left(line.textLength()).trimmed();
        // Removing at least one character makes the loop end even if nothing fitted on the line.
        rest.remove(0, std::max(line.textLength(), 1));
    }
    const QString last = fontMetrics().elidedText(rest, Qt::ElideRight, width);
    if (!last.isEmpty()) lines << last;
    setText(lines.join('\n'));
    // Equal means that nothing was elided, so no tool tip is needed.
    setToolTip(last == rest ? QString() : m_text);
}
