/*
 * Paints the section with its own origin in the middle of the picture and a scale set by the
 * height alone, so a wider picture shows more instead of larger.
 */
#include "VexelCAD/tools/margins/SectionPicture.h"

#include <QPainter>

QImage DrawSection(const MarginSection& section, const std::array<float, 2>& line, int width, int height) {
    // An image without width or height is null and can't be painted on.
    QImage picture(std::max(width, 1), std::max(height, 1), QImage::Format_RGB32);
    picture.fill(QColor(24, 28, 36));
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(width / 2., height / 2.);
    // Pixels per mm: 300 pixels of height give 100.
    const double scale = height / SectionHeight;
    painter.setPen(QPen(QColor(150, 155, 165), 1, Qt::DashLine));
    painter.drawLine(QPointF(-width, 0), QPointF(width, 0));
    painter.drawLine(QPointF(0, -height), QPointF(0, height));
    painter.setPen(QPen(QColor(255, 220, 60), 2, Qt::SolidLine, Qt::RoundCap));
    // The y values are negated because the painter's y grows downwards.
    for (const auto& [from, to] : section.pieces)
        painter.drawLine(QPointF(from[0], -from[1]) * scale, QPointF(to[0], -to[1]) * scale);
    if (!section.pieces.empty()) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(255, 60, 50));
        painter.drawEllipse(QPointF(line[0], -line[1]) * scale, 5, 5);
    }
    return picture;
}
