/*
 * Draws text into an image once and then paints that image wherever the sprite stands. ViewFont
 * makes the fonts for it from the user's settings, scaled to the display's pixel ratio.
 */
#include "VexelView/views/ViewSprite.h"

#include <QFontMetrics>
#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

void ViewSprite::SetText(const QString& text, const QFont& font, const QColor& color) {
    // The null test lets the first call draw even if its arguments equal the members' defaults.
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
    // The pen is centred on the outline, so half its width, one rim, lies outside; the fill then
    // covers the inner half.
    painter.strokePath(path, QPen(QColor(0, 0, 0, 170), 2 * rim, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.fillPath(path, color);
}

void ViewSprite::Paint(QPainter& painter, int height) const {
    // Turns the lower left corner into the upper left one: with a height of 500, y = 20 and an
    // image 30 tall, the top row is 450.
    if (m_visible) painter.drawImage(QPoint(int(std::lround(m_x)), height - int(std::lround(m_y)) - Height()), m_image);
}

namespace {

struct OwnType {
    explicit OwnType(const QString& kind)
        : Family(ReadStringSetting("Font", "name_" + kind, "helvetica")),
          Scale(std::clamp(ReadIntegerSetting("Font", "size_" + kind, 15), 6, 60) / 15.0),
          Bold(ReadIntegerSetting("Font", kind + "_bold", 0) != 0),
          Italic(ReadIntegerSetting("Font", kind + "_italic", 0) != 0) {
        if (Family == "helvetica") Family = "Roboto";
    }
    QString Family;
    double Scale;
    bool Bold, Italic;
};

}  // namespace

QFont ViewFont(int pixels, bool bold, ViewText text) {
    // Read once, at the first call, so later changes to the settings do not show until the program
    // restarts.
    static const OwnType any("medium"), measurement("measurement");
    const OwnType& own = text == ViewText::Measurement ? measurement : any;
    QFont font(own.Family);
    font.setPixelSize(std::max(1, int(std::lround(pixels * own.Scale * xViewWidgetParams::sPixelRatio))));
    // Bold in the settings outweighs the argument, which asks only for medium.
    font.setWeight(own.Bold ? QFont::Bold : bold ? QFont::Medium : QFont::Normal);
    font.setItalic(own.Italic);
    return font;
}
