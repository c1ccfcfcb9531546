#include "foundation/widgets/xSplitTextProgressBar.h"

#include <QBitmap>
#include <QPainter>
#include <QStyleOptionProgressBar>

namespace {

/// Where the style draws the filled part, whatever shape it gives it.
QRect FilledPart(const QStyle* style, const QStyleOptionProgressBar& option, const QWidget* widget) {
    QImage image(option.rect.size(), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    style->drawControl(QStyle::CE_ProgressBarContents, &option, &painter, widget);
    painter.end();
    return QRegion(QBitmap::fromImage(image.createAlphaMask())).boundingRect();
}

QRect Or(const QRect& rect, const QRect& otherwise) {
    return rect.isValid() ? rect : otherwise;
}

}  // namespace

xSplitTextProgressBar::xSplitTextProgressBar(QWidget* parent) : xSplitTextProgressBar(Qt::black, Qt::white, parent) {}

xSplitTextProgressBar::xSplitTextProgressBar(const QColor& filled, const QColor& empty, QWidget* parent)
    : QProgressBar(parent) {
    SetTextColors(filled, empty);
}

void xSplitTextProgressBar::SetTextColors(const QColor& filled, const QColor& empty) {
    filledTextColor = filled;
    emptyTextColor = empty;
    QPalette colours = palette();
    colours.setBrush(QPalette::Text, empty);
    colours.setBrush(QPalette::HighlightedText, filled);
    setPalette(colours);
    update();
}

void xSplitTextProgressBar::SetCustomText(const QString& text) {
    if (text.isEmpty())
        resetFormat();
    else
        setFormat(text);
    update();
}

void xSplitTextProgressBar::paintEvent(QPaintEvent*) {
    QStyleOptionProgressBar option;
    initStyleOption(&option);
    QStyleOptionProgressBar bare = option;
    bare.text.clear();
    bare.textVisible = false;
    QPainter painter(this);
    style()->drawControl(QStyle::CE_ProgressBarGroove, &bare, &painter, this);
    style()->drawControl(QStyle::CE_ProgressBarContents, &bare, &painter, this);
    if (!option.textVisible || option.text.isEmpty()) return;

    const QRect contents = Or(style()->subElementRect(QStyle::SE_ProgressBarContents, &option, this), option.rect);
    const QRect label = Or(style()->subElementRect(QStyle::SE_ProgressBarLabel, &option, this), option.rect);
    const QRect filled = FilledPart(style(), bare, this) & contents;
    const bool isHorizontal = orientation() == Qt::Horizontal;
    const bool startsLow = isHorizontal ? invertedAppearance() == (layoutDirection() == Qt::RightToLeft)
                                        : invertedAppearance();  // from the left, or from the top
    const QRect edge = filled.isValid() ? filled : QRect();
    int split = 0;
    if (isHorizontal)
        split = startsLow ? (edge.isValid() ? edge.right() + 1 : contents.left())
                          : (edge.isValid() ? edge.left() : contents.right() + 1);
    else
        split = startsLow ? (edge.isValid() ? edge.bottom() + 1 : contents.top())
                          : (edge.isValid() ? edge.top() : contents.bottom() + 1);
    QRect first = label, second = label;
    if (isHorizontal) {
        first.setRight(split - 1);
        second.setLeft(split);
    } else {
        first.setBottom(split - 1);
        second.setTop(split);
    }
    const std::pair<QRect, QColor> parts[] = {{first & label, startsLow ? filledTextColor : emptyTextColor},
                                              {second & label, startsLow ? emptyTextColor : filledTextColor}};
    for (const auto& [part, colour] : parts) {
        if (!part.isValid()) continue;
        painter.setClipRect(part);
        painter.setPen(colour);
        painter.drawText(label, Qt::AlignCenter | Qt::AlignAbsolute, option.text);
    }
}
