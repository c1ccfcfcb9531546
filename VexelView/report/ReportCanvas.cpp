/*
 * Draws a report page in millimetres on any QPainter. The drawing methods turn millimetres into
 * device units with m_scale at the last moment, so positions, line widths and the rectangles that
 * Image and Picture return are all millimetres of paper. Picture builds on the others: it fits the
 * grey values into the place, then lays plan lines, labels, side words and a ruler over them with
 * Path, Fill, Text and Line.
 */
#include "VexelView/report/ReportCanvas.h"

#include <QPainter>
#include <QTextLayout>

// The painter must already be active on its device, as the scale is read here once: 300 dpi gives
// about 11.8 units for a millimetre. The horizontal resolution serves both directions.
ReportCanvas::ReportCanvas(QPainter& painter) : m_painter(painter), m_scale(painter.device()->logicalDpiX() / 25.4) {
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
}

QRectF ReportCanvas::Scaled(const QRectF& mm) const {
    return {mm.x() * m_scale, mm.y() * m_scale, mm.width() * m_scale, mm.height() * m_scale};
}

void ReportCanvas::Text(const QRectF& place, const QString& text, const TextStyle& style) {
    if (text.isEmpty()) return;
    const QRectF area = Scaled(place);
    QString content = text;
    // QTextLayout breaks lines at a line separator but not at a newline.
    content.replace('\n', QChar::LineSeparator);
    QTextOption option(style.Align & Qt::AlignHorizontal_Mask);
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);

    // Sizes are tried in steps of a tenth: 8.5 points become 7.65, 6.8 and at last 5.95. Only then
    // is text cut.
    constexpr double smallest = 0.7;
    for (double factor = 1;; factor -= 0.1) {
        QFont font("Roboto");
        font.setPointSizeF(style.Size * factor);
        font.setBold(style.Bold);
        QTextLayout layout(content, font, m_painter.device());
        layout.setTextOption(option);
        layout.beginLayout();
        double height = 0;
        int fitting = 0;  // characters on lines that lie whole in the place
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(area.width());
            line.setPosition({0, height});
            height += line.height();
            // One device unit of tolerance, so that rounding doesn't push out a line that just
            // fits.
            if (height <= area.height() + 1) fitting = line.textStart() + line.textLength();
        }
        layout.endLayout();
        const bool fits = fitting >= content.size();
        if (!fits && factor - 0.1 >= smallest) continue;
        // Each round leaves the text shorter than before, even with the ellipsis, so the loop
        // ends. With one fitting character or none there is nothing left to cut, and the text is
        // drawn as it is.
        if (!fits && fitting > 1) {
            content = content.left(fitting - 1).trimmed();
            content.chop(1);
            content += QChar(0x2026);
            factor += 0.1;  // once more at this size
            continue;
        }
        const Qt::Alignment vertical = style.Align & Qt::AlignVertical_Mask;
        const double rest = area.height() - height;
        const double top = vertical == Qt::AlignVCenter ? rest / 2 : vertical == Qt::AlignBottom ? rest : 0;
        m_painter.setPen(style.Color);
        // Text taller than its place starts at the upper edge instead of above it.
        layout.draw(&m_painter, area.topLeft() + QPointF(0, std::max(0., top)));
        return;
    }
}

void ReportCanvas::Fill(const QRectF& place, const QColor& color) {
    m_painter.fillRect(Scaled(place), color);
}

void ReportCanvas::Line(const QPointF& from, const QPointF& to, const QColor& color, double width) {
    m_painter.setPen(QPen(color, width * m_scale, Qt::SolidLine, Qt::FlatCap));
    m_painter.drawLine(from * m_scale, to * m_scale);
}

void ReportCanvas::Path(const QPainterPath& path, const QColor& color, double width) {
    m_painter.setBrush(Qt::NoBrush);
    m_painter.setPen(QPen(color, width * m_scale, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    m_painter.drawPath(QTransform::fromScale(m_scale, m_scale).map(path));
}

static QRectF Fitted(const QRectF& place, QSizeF size) {
    QRectF fitted({}, size.scaled(place.size(), Qt::KeepAspectRatio));
    fitted.moveCenter(place.center());
    return fitted;
}

QRectF ReportCanvas::Image(const QRectF& place, const QImage& image) {
    if (image.isNull()) return {};
    const QRectF fitted = Fitted(place, image.size());
    m_painter.drawImage(Scaled(fitted), image);
    return fitted;
}

QRectF ReportCanvas::Picture(const QRectF& place, const ReportPicture& picture) {
    if (picture.Image.isNull()) return {};
    // Fitted by the size in millimetres, not by the pixel count, so the image's pixels needn't be
    // square.
    const QRectF fitted = Fitted(place, picture.Size);
    m_painter.drawImage(Scaled(fitted), picture.Image);
    // Paper millimetres for one of the patient: a picture 28 mm wide that fills 56 mm has zoom 2,
    // and its ruler is 20 mm long on paper.
    const double zoom = fitted.width() / picture.Size.width();
    const auto at = [&](const QPointF& mm) { return fitted.topLeft() + mm * zoom; };
    m_painter.save();
    m_painter.setClipRect(Scaled(fitted));
    // The transform moves and scales the path only. The width stays in millimetres of paper,
    // whatever the zoom.
    for (const ReportPicture::Line& line : picture.Lines)
        Path(QTransform(zoom, 0, 0, zoom, fitted.x(), fitted.y()).map(line.Path), line.Color, line.Width);
    for (const ReportPicture::Label& label : picture.Labels) {
        // Grows with the text between 5 and 16 mm: two characters take 5.6 mm, a single one the
        // minimum of 5.
        QRectF box(0, 0, std::clamp(2. + 1.8 * label.Text.size(), 5., 16.), 4.4);
        box.moveCenter(at(label.At));
        Fill(box, QColor(0, 0, 0, 170));
        Text(box, label.Text, {8, true, Qt::white, Qt::AlignCenter});
    }
    const QRectF sides = fitted.adjusted(1.2, 1, -1.2, -1);
    if (!picture.Left.isEmpty()) Fill({fitted.topLeft(), QSizeF(fitted.width(), 4.8)}, QColor(0, 0, 0, 120));
    Text(sides, picture.Left, {7, true, Qt::white, Qt::AlignLeft | Qt::AlignTop});
    Text(sides, picture.Right, {7, true, Qt::white, Qt::AlignRight | Qt::AlignTop});
    // The ruler.
    const QPointF end = fitted.bottomRight() - QPointF(2, 2), start = end - QPointF(10 * zoom, 0);
    Line(start, end, Qt::white, 0.3);
    // Eleven ticks bound ten millimetres of the patient; those at 0, 5 and 10 are twice as long.
    for (int i = 0; i <= 10; ++i) {
        const QPointF tick = start + QPointF(i * zoom, 0);
        Line(tick, tick - QPointF(0, i % 5 ? 0.7 : 1.4), Qt::white, 0.2);
    }
    Text(QRectF(start.x() - 14, end.y() - 3, 13, 3.4), "10 mm",
         {6, false, Qt::white, Qt::AlignRight | Qt::AlignBottom});
    m_painter.restore();
    return fitted;
}
