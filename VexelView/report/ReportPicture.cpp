/*
 * Paints a ReportPicture into a bitmap: the image first, then its lines, labels, captions and a
 * ruler on top. The painter is scaled to work in millimetres of paper, while lines and labels come
 * in the picture's own millimetres and are multiplied by zoom. Letters and frames therefore keep
 * their size on paper however much the picture is enlarged.
 */
#include <QPainter>

#include "VexelView/report/PlanPictures.h"
#include "VexelView/report/TImplantReportPage.h"

QImage Drawn(const ReportPicture& picture, QSizeF pixels) {
    if (picture.Image.isNull()) return {};
    constexpr double finer = 1.5, scale = finer * TImplantReportPage::Dpi / 25.4;  // pixels for a millimetre of paper
    // The factor finer cancels out here, so it adds pixels but leaves the size on paper as it is.
    const QSizeF paper = picture.Size.scaled(pixels * (finer / scale), Qt::KeepAspectRatio);
    QImage image((paper * scale).toSize(), QImage::Format_RGB32);
    image.fill(Qt::black);
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    painter.scale(scale, scale);
    painter.drawImage(QRectF({}, paper), picture.Image);

    const double zoom = paper.width() / picture.Size.width();
    const auto text = [&](const QRectF& place, double height, int align, const QString& words) {
        painter.save();
        painter.translate(place.topLeft());
        // Font pixel sizes are integers, so text is laid out 20 times larger and scaled back: a
        // height of 2.9 mm becomes 58.
        painter.scale(0.05, 0.05);  // letters have whole sizes
        QFont font("Roboto", -1, QFont::Bold);
        font.setPixelSize(int(height * 20));
        painter.setFont(font);
        painter.setPen(Qt::white);
        painter.drawText(QRectF({}, place.size() * 20), align, words);
        painter.restore();
    };
    for (const ReportPicture::Line& line : picture.Lines) {
        painter.setPen(QPen(line.Color, line.Width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPath(QTransform::fromScale(zoom, zoom).map(line.Path));
    }
    for (const ReportPicture::Label& label : picture.Labels) {
        // The box grows with the text within limits: one character gives 3.8 and is raised to 5,
        // three give 7.4, eight give 16.4 and are cut to 16.
        QRectF box(0, 0, std::clamp(2. + 1.8 * label.Text.size(), 5., 16.), 4.4);
        box.moveCenter(label.At * zoom);
        painter.fillRect(box, QColor(0, 0, 0, 170));
        text(box, 2.9, Qt::AlignCenter, label.Text);
    }
    if (!picture.Left.isEmpty()) {
        painter.fillRect(QRectF(0, 0, paper.width(), 4.4), QColor(0, 0, 0, 120));
        const QRectF sides(1.2, 0.6, paper.width() - 2.4, 3.4);
        text(sides, 2.5, Qt::AlignLeft, picture.Left);
        text(sides, 2.5, Qt::AlignRight, picture.Right);
    }
    const QPointF end(paper.width() - 2, paper.height() - 2);
    painter.setPen(QPen(Qt::white, 0.25));
    // The ruler spans 10 mm of the picture: one 28 mm wide, drawn 56 mm wide, has zoom 2 and a
    // ruler of 20 mm.
    painter.drawLine(end, end - QPointF(10 * zoom, 0));
    for (int i = 0; i <= 10; ++i) {
        const QPointF tick = end - QPointF(i * zoom, 0);
        painter.drawLine(tick, tick - QPointF(0, i % 5 ? 0.7 : 1.4));
    }
    text({end.x() - 10 * zoom - 14, end.y() - 2.6, 13, 3}, 2.1, Qt::AlignRight, "10 mm");
    return image;
}
