/*
 * Lays out the side letters, the position text and the scale or ruler of a slice view, in device
 * pixels counted up from the lower left corner. Update sets each text before its position, because
 * the position depends on the size of the sprite, and ends with DrawScale. ShowRuler draws into
 * the same sprite as the scale and lifts the lower letter that Update has placed, so it has to
 * come after Update.
 */
#include "VexelView/views/ViewAnnotations.h"

#include <QFont>
#include <QFontMetrics>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "VexelView/views/xViewWidgetBase.h"

ViewAnnotations::ViewAnnotations(xViewWidgetBase& view)
    : m_view(view),
      m_sides{ViewSprite(view), ViewSprite(view), ViewSprite(view), ViewSprite(view)},
      m_position(view),
      m_scale(view) {}

void ViewAnnotations::Hide() {
    for (ViewSprite& side : m_sides) side.SetVisible(false);
    m_position.SetVisible(false);
    m_scale.SetVisible(false);
}

void ViewAnnotations::Update(const QString& sides, const QString& position, double pixelsPerMm) {
    const double w = m_view.DisplaySize().width(), h = m_view.DisplaySize().height();
    const double edge = 5 * xViewWidgetParams::sPixelRatio;
    const QFont letters = m_view.IsReportPage() ? ViewFont(35) : ViewFont(w < 300 || h < 200 ? 16 : 22, true);
    for (int i = 0; i < 4; ++i) {
        const QString letter = sides.mid(i, 1).trimmed();
        // A missing letter is drawn as a space, which still gives the sprite a size for the layout
        // below, and is then hidden. A string shorter than four letters is therefore fine.
        m_sides[i].SetText(letter.isEmpty() ? QStringLiteral(" ") : letter, letters, Qt::white);
        m_sides[i].SetVisible(!letter.isEmpty());
    }
    // Beside the middle, where the crosshair and its handles usually are.
    const double aside = 24 * xViewWidgetParams::sPixelRatio;
    // Centres a sprite and shifts it aside: with a room of 600, a size of 20 and a pixel ratio of
    // 1 it starts at 290 + 24 = 314.
    const auto middle = [aside](double room, int size) { return (room - size) / 2 + aside; };
    // Below the toolbar that floats there, also while it is hidden: nothing jumps when the mouse comes.
    const QRectF toolbar = m_view.ToolbarArea();
    const double left = middle(w, m_sides[0].Width());
    // The upper letter moves below the toolbar only if the toolbar reaches far enough right to
    // touch it; otherwise it stays at the upper edge.
    const double top = toolbar.right() > left - edge ? toolbar.top() : h;
    m_sides[0].SetPosition(left, top - m_sides[0].Height() - edge / 2);
    m_sides[1].SetPosition(middle(w, m_sides[1].Width()), edge / 2);
    m_sides[2].SetPosition(edge, middle(h, m_sides[2].Height()));
    m_sides[3].SetPosition(w - m_sides[3].Width() - edge, middle(h, m_sides[3].Height()));

    m_position.SetText(position, ViewFont(13), QColor(225, 230, 235));
    m_position.SetPosition(edge, (toolbar.isEmpty() ? h : toolbar.top()) - m_position.Height() - edge);
    m_position.SetVisible(!position.isEmpty() && w > 160);
    DrawScale(pixelsPerMm);
}

// `left` may be negative, when the measured stretch begins outside the view; only the part on the
// display is drawn.
void ViewAnnotations::ShowRuler(double left, double mm, double pixelsPerMm) {
    const double w = m_view.DisplaySize().width(), ratio = xViewWidgetParams::sPixelRatio;
    m_scale.SetVisible(mm > 0);
    // Written this way round, the test also turns away a length that is not a number.
    if (!(mm > 0)) return;
    const QFont font = ViewFont(11);
    const QFontMetrics metrics(font);
    const double line = std::max(1.0, std::round(ratio)), tall = 9 * ratio;
    const std::array<double, 4> wanted{left, mm, pixelsPerMm, w};
    if (wanted != m_ruler) {
        m_ruler = wanted;
        // The shared sprite is about to hold the ruler, so DrawScale must not take its own picture
        // for current.
        m_scaleMm = 0;
        // First and last whole millimetre on the display. With left = -25, 10 pixels per mm, mm =
        // 100 and w = 600 they are ceil(2.5) = 3 and floor(62.5) = 62.
        const int first = std::max(0, int(std::ceil(-left / pixelsPerMm)));
        const int last = int(std::floor(std::min(mm, (w - left) / pixelsPerMm)));
        QImage image(std::max(1, int(w)), int(std::ceil(tall + metrics.height())), QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        const double low = image.height() - line;
        QVector<QRectF> bars{
            {std::max(0.0, left), low, std::min(w, left + mm * pixelsPerMm) - std::max(0.0, left), line}};
        QPainterPath numbers;
        for (int at = first; at <= last; ++at) {
            const bool ten = at % 10 == 0, five = at % 5 == 0;
            // Marks that would crowd are left out. At a ratio of 1, 3 pixels per mm keep the fives
            // and tens, and 1 pixel per mm keeps the tens alone.
            if ((!ten && 5 * pixelsPerMm < 6 * ratio) || (!five && pixelsPerMm < 4 * ratio)) continue;
            const double x = left + at * pixelsPerMm, height = ten ? tall : five ? tall * 0.7 : tall * 0.4;
            bars << QRectF(x - line / 2, low - height, line, height);
            const QString number = QString::number(at);
            const double half = metrics.horizontalAdvance(number) / 2.0;
            // A number that the edge of the view would cut is dropped, though its mark stays.
            if (ten && x - half >= 0 && x + half <= w)
                numbers.addText(x - half, low - tall - metrics.descent(), font, number);
        }
        // All dark rims come before the light bars, or the rim of one bar would cover its
        // neighbour.
        for (const QRectF& bar : qAsConst(bars)) painter.fillRect(bar.adjusted(-1, -1, 1, 0), QColor(0, 0, 0, 120));
        for (const QRectF& bar : qAsConst(bars)) painter.fillRect(bar, QColor(225, 230, 235));
        painter.strokePath(numbers, QPen(QColor(0, 0, 0, 170), 2 * ratio));
        painter.fillPath(numbers, QColor(225, 230, 235));
        painter.end();
        m_scale.SetImage(image);
    }
    m_scale.SetPosition(0, 0);
    // The letter there stands above it.
    m_sides[1].SetPosition((w - m_sides[1].Width()) / 2 + 24 * ratio, m_scale.Height());
}

void ViewAnnotations::DrawScale(double pixelsPerMm) {
    const double w = m_view.DisplaySize().width(), ratio = xViewWidgetParams::sPixelRatio;
    int mm = 0;
    if (pixelsPerMm > 0)
        for (const int length : {1, 2, 5, 10, 20, 50, 100}) {
            // The lengths ascend, so the last that fits wins. With w = 600, a ratio of 1 and 12
            // pixels per mm the limit is 150: 10 mm takes 120 and fits, 20 mm takes 240 and does
            // not.
            if (length * pixelsPerMm <= std::min(w / 4, 160 * ratio)) mm = length;
        }
    if (mm == 0) {
        m_scale.SetVisible(false);
        return;
    }
    const double length = mm * pixelsPerMm;
    // Rounding noise below a hundredth of a pixel does not cause a new picture.
    if (mm != m_scaleMm || std::abs(length - m_scalePixels) > 0.01) {
        m_scaleMm = mm, m_scalePixels = length;
        const QFont font = ViewFont(13);
        const QFontMetrics metrics(font);
        const QString text = QStringLiteral("%1 mm").arg(mm);
        const double line = std::max(1.0, std::round(1.5 * ratio)), tick = 5 * ratio;
        const double words = metrics.horizontalAdvance(text);
        // The words can be wider than a short bar, so the wider of the two decides, with room for
        // the rims.
        const int width = int(std::ceil(std::max(length, words) + 4 * ratio)) + 2;
        QImage image(width, int(metrics.height() + tick + 4 * ratio), QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        const double left = (width - length) / 2, low = image.height() - 2 * ratio;
        const QVector<QRectF> bars{{left, low - line, length, line},
                                   {left, low - tick, line, tick},
                                   {left + length - line, low - tick, line, tick}};
        for (const QRectF& bar : bars) painter.fillRect(bar.adjusted(-1, -1, 1, 1), QColor(0, 0, 0, 150));
        for (const QRectF& bar : bars) painter.fillRect(bar, QColor(225, 230, 235));
        QPainterPath path;
        path.addText(left + (length - metrics.horizontalAdvance(text)) / 2, low - tick - metrics.descent(), font, text);
        painter.strokePath(path, QPen(QColor(0, 0, 0, 170), 2 * ratio));
        painter.fillPath(path, QColor(225, 230, 235));
        painter.end();
        m_scale.SetImage(image);
    }
    // Set on each call, even when the picture is kept, since the width of the view may have
    // changed.
    m_scale.SetPosition(w - m_scale.Width() - 8 * ratio, 6 * ratio);
    m_scale.SetVisible(true);
}
