/*
 * Adds signals for mouse events to a line edit and paints its text a second time as an outlined
 * path. The setters store a value and repaint; paintEvent reads them after the normal painting.
 */
#include "foundation/widgets/TLineEdit.h"

#include <QPainter>
#include <QPainterPath>
#include <QStyleOptionFrame>

void TLineEdit::SetTextOutlineEnabled(bool on) {
    Change(outlined, on);
}
void TLineEdit::SetTextOutlineColor(const QColor& color) {
    Change(outlineColor, color);
}
void TLineEdit::SetTextOutlineFillColor(const QColor& color) {
    Change(fillColor, color);
}
void TLineEdit::SetTextOutlineWidth(double pixels) {
    // Negative widths become 0, which Qt's pen still draws one pixel wide.
    Change(outlineWidth, std::max(0.0, pixels));
}

void TLineEdit::mousePressEvent(QMouseEvent* event) {
    QLineEdit::mousePressEvent(event);
    // Sent after the base class, so listeners find the cursor already moved.
    emit lineEditPressed();
}

void TLineEdit::mouseDoubleClickEvent(QMouseEvent* event) {
    QLineEdit::mouseDoubleClickEvent(event);
    emit lineEditDoubleClicked();
}

void TLineEdit::leaveEvent(QEvent* event) {
    QLineEdit::leaveEvent(event);
    emit lineEditLeftSignal();
}

void TLineEdit::paintEvent(QPaintEvent* event) {
    QLineEdit::paintEvent(event);
    // displayText follows the echo mode, so a password stays masked here too.
    if (!outlined || displayText().isEmpty()) return;
    QStyleOptionFrame option;
    initStyleOption(&option);
    // Rounded up, so a width of 1.5 keeps 2 pixels free on each side for the outline.
    const int edge = static_cast<int>(std::ceil(outlineWidth));
    const QRect inner =
        style()->subElementRect(QStyle::SE_LineEditContents, &option, this).adjusted(edge, edge, -edge, -edge);
    if (!inner.isValid()) return;

    QPainterPath text;
    text.addText(0, 0, font(), displayText());
    const QRectF box = text.boundingRect();
    qreal x = inner.left();
    if (alignment() & Qt::AlignHCenter) x += (inner.width() - box.width()) / 2;
    // QRect::right() is the last pixel inside, hence the 1.
    if (alignment() & Qt::AlignRight) x = inner.right() + 1 - box.width();
    // The path was laid out from its baseline at 0, so the offset of its box is taken off.
    text.translate(x - box.x(), inner.top() + (inner.height() - box.height()) / 2 - box.y());

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // The stroke is centred on the contour and the fill then covers its inner half: of 1.5 pixels,
    // 0.75 stay visible.
    painter.strokePath(text, QPen(outlineColor, outlineWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.fillPath(text, fillColor);
}
