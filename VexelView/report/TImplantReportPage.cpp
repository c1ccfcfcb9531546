/*
 * Draws the items of a report page with a QPainter, from places kept in percent of the page.
 * repaintAll scales the painter to the page's own units, then lets each item draw its body, its
 * text or picture, its circle and last its arrow. Pixels turns percentages into those units, and
 * ImagePlace and OnImage build on it to find where a picture, or one pixel of it, lies. An arrow
 * asks its target item the same question at drawing time.
 */
#include "VexelView/report/TImplantReportPage.h"

#include <QPaintDevice>
#include <QPainter>
#include <QTextLayout>
#include <cmath>

// Keeps the target's address and no copy, so a place or picture that the target gets later still
// counts.
TImplantReportItem& TImplantReportItem::setArrow(const QPointF& pixel, const TImplantReportItem& target) {
    m_target = &target;
    m_targetPixel = pixel;
    return *this;
}

QRectF TImplantReportItem::Pixels(const QSizeF& page) const {
    const double x = page.width() / 100, y = page.height() / 100;
    return {m_place.x() * x, m_place.y() * y, m_place.width() * x, m_place.height() * y};
}

// Fits the picture into the box undistorted and centred: 400 x 200 pixels in a box of 300 x 300
// become 300 x 150, with 75 free above and below.
QRectF TImplantReportItem::ImagePlace(const QSizeF& page) const {
    const QRectF box = Pixels(page);
    QRectF place({}, QSizeF(m_image.size()).scaled(box.size(), Qt::KeepAspectRatio));
    place.moveCenter(box.center());
    return place;
}

// Scales a picture pixel to the drawn size: in that 400 x 200 picture, pixel (100, 50) lies 75
// right of the drawn corner and 37.5 below it. Without a picture there is no size to divide by, so
// the middle of the box is taken.
QPointF TImplantReportItem::OnImage(const QPointF& pixel, const QSizeF& page) const {
    if (m_image.isNull()) return Pixels(page).center();
    const QRectF place = ImagePlace(page);
    return place.topLeft() +
           QPointF(pixel.x() * place.width() / m_image.width(), pixel.y() * place.height() / m_image.height());
}

void TImplantReportItem::DrawBody(QPainter& painter, const QRectF& box) const {
    constexpr double corner = 25, shadow = 10;
    const auto shape = [&](const QRectF& at, const QPen& pen, const QBrush& brush) {
        painter.setPen(pen);
        painter.setBrush(brush);
        m_rounded ? painter.drawRoundedRect(at, corner, corner) : painter.drawRect(at);
    };
    const QPen border(m_border, 2, Qt::SolidLine, Qt::SquareCap, Qt::BevelJoin);
    const bool framed = m_border.isValid();
    // The shadow comes first, so that an opaque background leaves just its offset edge in sight.
    // It needs a valid border colour; shading alone draws nothing.
    if (m_shaded && framed) shape(box.translated(shadow, shadow), Qt::NoPen, QColor(0, 0, 0, 150));
    if (m_background.alpha() > 0 && !box.isEmpty()) shape(box, Qt::NoPen, m_background);
    if (framed) shape(box, border, Qt::NoBrush);
}

void TImplantReportItem::DrawText(QPainter& painter, const QRectF& box) const {
    constexpr double margin = 5, smallest = 0.6;
    const QRectF area = box.adjusted(margin, 0, -margin, 0);
    QString content = m_text;
    // QTextLayout breaks a line at this character, not at a newline.
    content.replace('\n', QChar::LineSeparator);
    QTextOption option(Qt::Alignment(m_alignment) & Qt::AlignHorizontal_Mask);
    const bool wraps = m_alignment & Qt::TextWordWrap;
    // Tries the type at 1, 0.9, 0.8, 0.7 and 0.6 of its size, and leaves by the return after
    // drawing.
    for (double factor = 1;; factor -= 0.1) {
        // Words are only broken when nothing else helps.
        option.setWrapMode(!wraps                     ? QTextOption::ManualWrap
                           : factor - 0.1 >= smallest ? QTextOption::WordWrap
                                                      : QTextOption::WrapAtWordBoundaryOrAnywhere);
        QFont font("Roboto");
        font.setHintingPreference(QFont::PreferNoHinting);
        font.setPixelSize(std::max(1, int(std::lround(m_fontSize * factor * 96 / 72))));
        font.setBold(m_bold);
        QTextLayout layout(content, font);
        layout.setTextOption(option);
        layout.beginLayout();
        double height = 0, width = 0;
        int fitting = 0;  // characters on lines that lie whole in the place
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(area.width());
            line.setPosition({0, height});
            height += line.height();
            width = std::max(width, line.naturalTextWidth());
            if (height <= area.height() + 2) fitting = line.textStart() + line.textLength();
        }
        layout.endLayout();
        const bool fits = fitting >= content.size() && width <= area.width() + 2;
        if (!fits && factor - 0.1 >= smallest) continue;
        // At the smallest size, lines still remain below the place. Each cut leaves a shorter text
        // than before, so this comes to an end: if 40 characters fit, at most 38 and the ellipsis
        // stay.
        if (fitting < content.size() && fitting > 1) {
            content = content.left(fitting - 1).trimmed();
            content.chop(1);
            content += QChar(0x2026);
            factor += 0.1;  // once more at this size
            continue;
        }
        const int vertical = m_alignment & Qt::AlignVertical_Mask;
        // Text that is still too high starts at the top edge, not above it.
        const double rest = std::max(0., area.height() - height);
        const double top = vertical == Qt::AlignVCenter ? rest / 2 : vertical == Qt::AlignBottom ? rest : 0;
        painter.setPen(m_textColor);
        layout.draw(&painter, area.topLeft() + QPointF(0, top));
        return;
    }
}

void TImplantReportItem::DrawArrow(QPainter& painter, const QSizeF& page) const {
    const QColor color(76, 196, 241);
    const QRectF box = Pixels(page);
    const bool left = box.x() < page.width() / 2;
    // Starts beside the box, on its right when the box begins in the left half of the page,
    // otherwise on its left.
    const QPointF start(left ? box.right() + 10 : box.left() - 10, box.top() - 25);
    const QPointF end = m_target->OnImage(m_targetPixel, page), way = end - start;
    const double length = std::hypot(way.x(), way.y()), width = 5;
    // With both ends in one point there is no direction, and the next line would divide by zero.
    if (length < 1e-6) return;
    // The head is 30 long and 45 wide. The line stops at its base, or its blunt end would show
    // around the tip.
    const QPointF unit = way / length, side(-unit.y(), unit.x()), neck = end - unit * (6 * width);
    painter.setPen(QPen(color, width, Qt::SolidLine, Qt::FlatCap));
    painter.drawLine(start, neck);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    const QPointF head[] = {end, neck + side * (4.5 * width), neck - side * (4.5 * width)};
    painter.drawPolygon(head, 3);
    painter.drawEllipse(start, 7.5, 7.5);
}

void TImplantReportItem::drawSender(QPainter& painter, const QSizeF& page) const {
    const QRectF box = Pixels(page);
    DrawBody(painter, box);
    if (!m_text.isEmpty()) {
        DrawText(painter, box);
    } else if (!m_image.isNull()) {
        painter.drawImage(ImagePlace(page), m_image);
    }
    if (m_circle) {
        const QColor blue(Qt::darkBlue);
        painter.setPen(QPen(blue, 3));
        painter.setBrush(QColor(blue.red(), blue.green(), blue.blue(), 50));
        painter.drawEllipse(OnImage(*m_circle, page), 10, 10);
    }
    if (m_target) DrawArrow(painter, page);
}

// Each item has its own allocation, so this reference and the arrows that point to the item stay
// valid while more items are added.
TImplantReportItem& TImplantReportPage::addItem(TImplantReportItemType kind) {
    return *m_items.emplace_back(std::make_unique<TImplantReportItem>(kind));
}

TImplantReportItem* TImplantReportPage::getFirstItem(TImplantReportItemType kind) const {
    for (const auto& item : m_items)
        if (item->Kind() == kind) return item.get();
    return nullptr;
}

void TImplantReportPage::repaintAll(QPainter& painter) const {
    const QPaintDevice& device = *painter.device();
    // The smaller ratio keeps the whole page on the device. Nothing is shifted, so spare room is
    // left at the right or at the bottom.
    const double fit = std::min(device.width() / Size().width(), device.height() / Size().height());
    painter.save();
    painter.scale(fit, fit);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    for (const auto& item : m_items) item->drawSender(painter, Size());
    painter.restore();
}
