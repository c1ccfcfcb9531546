/*
 * Paints a cross-section of a crown's edge from three lengths and an angle. The points are chained
 * in mm, each from the one before, and one mapping to pixels then serves the fills, the outline
 * and the letters alike. The angle has to come in radians, as TCrownBottomWidgetParams::Get
 * delivers it.
 */
#include "VexelView/cad/crowns/BorderPicture.h"

#include <QPainter>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "foundation/widgets/xColorScheme.h"

QImage DrawBorder(const TMilledBottomParams& params, int width, int height) {
    // From the margin outwards, in mm; y points up, out of the gum.
    const QPointF margin(0, 0), flat(params.HorizontalOffset, 0);
    const QPointF angled = flat + QPointF(std::cos(params.Angle), std::sin(params.Angle)) * params.AngledLength;
    const QPointF top = angled + QPointF(0, params.VerticalOffset);

    // A side of 0 would give a null image, which QPainter can't paint on.
    QImage picture(std::max(width, 1), std::max(height, 1), QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    // The floor of 0.3 mm keeps a tiny profile from being blown up. For a top at (0.3, 0.27) in
    // 200 by 200 pixels the width allows 300 pixels per mm and the height 400, so 300 is taken.
    const double scale = std::min(width * 0.45 / std::max(top.x(), 0.3), height * 0.6 / std::max(top.y(), 0.3));
    const auto at = [&](const QPointF& p) {
        return QPointF(width * 0.35 + p.x() * scale, height * 0.8 - p.y() * scale);
    };

    // The crown's inside rises from the margin along the tooth.
    const QPointF inside(at(margin).x() - 0.12 * width, 0), above(at(top).x(), 0);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(41, 110, 179, 110));
    painter.drawPolygon(QPolygonF({at(margin), at(flat), at(angled), at(top), above, inside}));
    painter.setBrush(QColor(200, 190, 160, 130));
    painter.drawPolygon(QPolygonF(
        {at(margin), inside, QPointF(0, 0), QPointF(0, height), QPointF(at(margin).x() + 0.05 * width, height)}));

    const QColor text = SchemeColor(&TColorScheme::TextColor);
    painter.setPen(QPen(text, 2, Qt::SolidLine, Qt::RoundCap));
    painter.drawPolyline(QPolygonF({at(margin), at(flat), at(angled), at(top)}));
    painter.setPen(QPen(text, 1, Qt::DashLine));
    painter.drawLine(at(flat), at(flat) + QPointF(0.2 * width, 0));
    QFont font("Roboto");
    font.setPixelSize(std::max(height / 11, 10));
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(text);
    const double line = font.pixelSize();
    const auto write = [&](const QPointF& place, const QString& letter) {
        painter.drawText(QRectF(place - QPointF(line, line), QSizeF(2 * line, 2 * line)), Qt::AlignCenter, letter);
    };
    write((at(margin) + at(flat)) / 2 + QPointF(0, line), "A");
    // B sits on the bisector, so an angle of 60 degrees puts it 30 above the dashed line. The sine
    // is negative because pixels count downwards.
    const double half = params.Angle / 2, away = 0.2 * width;
    write(at(flat) + QPointF(std::cos(half), -std::sin(half)) * away, "B");
    // One letter's height away from the slope, at right angles to it.
    write((at(flat) + at(angled)) / 2 + QPointF(-std::sin(params.Angle), -std::cos(params.Angle)) * line, "C");
    write((at(angled) + at(top)) / 2 + QPointF(line, 0), "D");
    return picture;
}
