/*
 * Paints a bone density profile into a new image. Density runs along the horizontal axis from
 * -1000 to 3071, over four coloured bands marked D4 to D1. The profile from GetBoneDensityFunction
 * runs down the picture, first sample at the top, and its mean is a vertical line with the number
 * in red below.
 */
#include <QPainter>

#include "VexelView/measure/TDensitySectors.h"

QImage TDensitySectors::GetDensityGraph(int width, int height) {
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(Qt::white);
    constexpr double margin = 36, lowest = -1000, range = 4071;
    const double w = width - 2 * margin, h = height - 2 * margin;
    // Maps a density to a pixel column: with a width of 472, w is 400 and 350 lands at 1350 * 400
    // / 4071 + 36, about 168.6.
    const auto x = [&](double value) { return (value - lowest) * w / range + margin; };
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    QFont font("Roboto");
    font.setPixelSize(15);
    painter.setFont(font);

    // The classes of bone, from soft to hard.
    static constexpr double borders[] = {-1000, 350, 850, 1250, 3071};
    for (int i = 0; i < 4; ++i) {
        const QRectF band(QPointF(x(borders[i]), margin), QPointF(x(borders[i + 1]), margin + h));
        painter.fillRect(band, GetColorFromHU(RedHU + (GreenHU - RedHU) * i / 3, 255));
        painter.setPen(Qt::black);
        // The black copy, one pixel lower and to the right, keeps the white text legible on light
        // bands.
        painter.drawText(band.translated(1, 1), Qt::AlignCenter, QStringLiteral("D%1").arg(4 - i));
        painter.setPen(Qt::white);
        painter.drawText(band, Qt::AlignCenter, QStringLiteral("D%1").arg(4 - i));
    }
    painter.setPen(QPen(Qt::darkCyan, 3));
    const QPointF corner(margin, margin), right(width, margin), low(margin, height);
    painter.drawLine(corner, right);
    painter.drawLine(corner, low);
    for (const double side : {-9., 9.}) {
        painter.drawLine(right, right + QPointF(-18, side));
        painter.drawLine(low, low + QPointF(side, -18));
    }
    for (const double value : borders)
        painter.drawText(QPointF(value == 3071 ? w : x(value), margin - 9), QString::number(value));

    double mean = 0;
    const std::vector<double> profile = GetBoneDensityFunction(mean);
    QPolygonF curve;
    // The divisor is at least 1, so a single sample doesn't divide zero by zero.
    for (std::size_t i = 0; i < profile.size(); ++i)
        curve << QPointF(x(profile[i]), margin + double(i) * h / std::max(1, int(profile.size()) - 1));
    painter.drawPolyline(curve);
    painter.drawLine(QPointF(x(mean), margin), QPointF(x(mean), margin + h));
    painter.setPen(Qt::red);
    painter.drawText(QPointF(x(mean), margin + h + painter.fontMetrics().height() + 5),
                     QString::number(std::floor(mean)));
    return image;
}
