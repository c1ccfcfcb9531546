#include "VexelView/views/ViewSprite.h"

#include <QFontMetrics>
#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "VexelView/views/xViewWidgetBase.h"

void ViewSprite::SetText(const QString& text, const QFont& font, const QColor& color) {
    if (!m_image.isNull() && text == m_text && font == m_font && color == m_color) return;
    m_text = text, m_font = font, m_color = color;
    const QFontMetrics metrics(font);
    const QStringList lines = text.split('\n');
    const int rim = std::max(1, font.pixelSize() / 9);
    int width = 0;
    for (const QString& line : lines) width = std::max(width, metrics.horizontalAdvance(line));
    m_image =
        QImage(width + 2 * rim + 1, metrics.height() * lines.size() + 2 * rim, QImage::Format_ARGB32_Premultiplied);
    m_image.fill(Qt::transparent);
    QPainter painter(&m_image);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath path;
    for (int i = 0; i < lines.size(); ++i)
        path.addText(rim, rim + metrics.ascent() + i * metrics.height(), font, lines[i]);
    painter.strokePath(path, QPen(QColor(0, 0, 0, 170), 2 * rim, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.fillPath(path, color);
}

void ViewSprite::Paint(QPainter& painter, int height) const {
    if (m_visible) painter.drawImage(QPoint(int(std::lround(m_x)), height - int(std::lround(m_y)) - Height()), m_image);
}

QFont ViewFont(int pixels, bool bold) {
    QFont font(QStringLiteral("Roboto"));
    font.setPixelSize(std::max(1, int(std::lround(pixels * xViewWidgetParams::sPixelRatio))));
    font.setWeight(bold ? QFont::Medium : QFont::Normal);
    return font;
}
