/*
 * Sets and measures the font and draws plain, shadowed and rich text and centred labels. Plain
 * text goes through Paint, and the shadowed forms call DrawTxt twice. The font isn't among the
 * things Paint restores, so it holds until the next SetFont, and the measures follow it. Without
 * an open painter width and height are 0.
 */
#include <QTextDocument>

#include "foundation/widgets/drawing/TBitmap.h"

void TBitmap::SetFont(const QString& family, int pointSize, int weight, bool italic) {
    SetFont(QFont(family, pointSize, weight, italic));
}
void TBitmap::SetFont(QFont font) {
    if (bitmapPainter->isActive()) bitmapPainter->setFont(font);
}
QFont TBitmap::GetFont() const {
    return bitmapPainter->isActive() ? bitmapPainter->font() : QFont();
}
int TBitmap::GetTextWidth(QString text) const {
    return bitmapPainter->isActive() ? bitmapPainter->fontMetrics().horizontalAdvance(text) : 0;
}
int TBitmap::GetTextHeight() const {
    return bitmapPainter->isActive() ? bitmapPainter->fontMetrics().height() : 0;
}

void TBitmap::DrawTxt(int x, int y, QString text, int, QColor color) {
    Paint([&](QPainter& painter) {
        if (color.isValid()) painter.setPen(color);
        painter.drawText(x, y, text);
    });
}

void TBitmap::DrawTxt(QRectF rect, int flags, QString text, QColor color) {
    Paint([&](QPainter& painter) {
        if (color.isValid()) painter.setPen(color);
        painter.drawText(rect, flags, text);
    });
}

void TBitmap::DrawTextShade(QString text, int x, int y, QColor color, QColor) {
    // The shadow comes first, so that the text, one unit right and down, lies over it. For (200,
    // 30, 0) it is (55, 225, 255).
    DrawTxt(x, y, text, 1, QColor(255 - color.red(), 255 - color.green(), 255 - color.blue()));
    DrawTxt(x + 1, y + 1, text, 1, color);
}

void TBitmap::DrawTextShade(QString text, QRectF rect, int flags, QColor color, QColor) {
    DrawTxt(rect, flags, text, Qt::black);
    DrawTxt(rect.translated(1, 1), flags, text, color);
}

void TBitmap::DrawTextLabel(QString text, QRectF rect, int flags, QColor textColor, QColor fillColor) {
    if (text == " " || !bitmapPainter->isActive()) return;
    // A long text needs room beyond the letter's box, around the same centre.
    const QRectF letter = bitmapPainter->boundingRect(rect, flags, "M");
    DrawTxt(letter, int{Qt::AlignCenter} | Qt::TextDontClip, text, textColor);
    // Set outside Paint, which would put the old brush back.
    bitmapPainter->setBrush(fillColor);
}

void TBitmap::DrawRichText(QTextDocument* document, QRectF rect, double scale) {
    if (!bitmapPainter->isActive()) return;
    // Paint doesn't restore the transformation, so save and restore do, and an earlier Scale stays
    // in force. Moving before scaling keeps the document's corner at the corner of `rect`.
    bitmapPainter->save();
    bitmapPainter->translate(rect.topLeft());
    bitmapPainter->scale(scale, scale);
    document->drawContents(bitmapPainter.get(), QRectF(QPointF(), rect.size()));
    bitmapPainter->restore();
}
