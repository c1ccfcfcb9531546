/*
 * Builds the report's font in page units and draws text that stays legible on a picture.
 */
#include "VexelView/reporteditor/pages/PageLook.h"

#include <QPainter>

QFont PageFont(const PageLook& look, double share, bool bold) {
    QFont font("Roboto", -1, bold ? QFont::Medium : QFont::Normal);
    // Size 10 at a share of 0.5 gives 20 page units. The lower bound of 1 is there because Qt
    // doesn't accept a pixel size of zero.
    font.setPixelSize(std::max(1, qRound(look.FontSize * 4 * share)));
    font.setHintingPreference(QFont::PreferNoHinting);  // lines break alike on the screen and on paper
    return font;
}

void DrawTextShade(QPainter& painter, const QRectF& place, int flags, const QString& text, const QColor& colour) {
    painter.setPen(QColor(0, 0, 0, 200));
    for (const QPointF& edge : {QPointF(2, 2), QPointF(-1, 1), QPointF(1, -1)})
        painter.drawText(place.translated(edge), flags, text);
    painter.setPen(colour);
    painter.drawText(place, flags, text);
}
