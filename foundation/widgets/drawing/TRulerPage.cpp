/*
 * Draws the scales of a page: a labelled bar, and a row of millimetre ticks along the bottom of a
 * rectangle. PixelsPerMM relates the bitmap's drawing units to the page's millimetres, separately
 * for each direction, and places and sizes of the bar are converted with it. The ticks take their
 * spacing from the caller instead. The bitmap, and for the bar the page size too, have to be set
 * before drawing.
 */
#include <cmath>

#include "foundation/widgets/drawing/TBitmap.h"
#include "foundation/widgets/drawing/TRuler.h"

TRuler::TRuler(QSizeF sizeMM, bool horizontal, TBitmap* bitmap)
    : pageBitmap(bitmap), isHorizontal(horizontal), bitmapSizeMM(sizeMM) {}

double TRuler::PixelsPerMM(bool horizontal) const {
    // isEmpty holds when either side is 0 or less, as with the initial -1 by -1. Otherwise 2100
    // units over 210 mm give 10.
    if (!pageBitmap || bitmapSizeMM.isEmpty()) return 0;
    const QSize pixels = pageBitmap->DrawingSize();
    return horizontal ? pixels.width() / bitmapSizeMM.width() : pixels.height() / bitmapSizeMM.height();
}

double TRuler::getPixelsFromMM(double mm, bool horizontal) const {
    return mm * PixelsPerMM(horizontal);
}

double TRuler::getMMFromPixels(double pixels, bool horizontal) const {
    const double scale = PixelsPerMM(horizontal);
    return scale > 0 ? pixels / scale : 0;
}

void TRuler::drawRuler(QColor barColor, double zoomPercent) {
    if (!pageBitmap) return;
    const double scale = PixelsPerMM(isHorizontal);
    // At 10 units per millimetre of paper and 200 per cent, a millimetre of the object takes 20
    // units, so 200 units span 10 mm of it.
    const double objectScale = scale * zoomPercent / 100;
    const double shortest = getPixelsFromMM(minLenMM, isHorizontal);
    const double longest = getPixelsFromMM(maxLenMM, isHorizontal);
    int length = 10;
    int label = 1;
    // With 10 units to the millimetre, a shortest of 200 and a longest of 1000, length 200 yields
    // label 20 and grows to 201, where the loop ends. On reaching the longest length it ends with
    // whatever label it has.
    while (!(label % 5 == 0 && shortest <= length) && longest > length) {
        label = objectScale > 0 ? static_cast<int>(length / objectScale) : 0;
        ++length;
    }

    const double x = positionMM.x() * PixelsPerMM(true);
    const double y = positionMM.y() * PixelsPerMM(false);
    const double tick = 1.5 * scale;
    const QString text = QString::number(label) + "mm";
    const int textWidth = pageBitmap->GetTextWidth(text);
    const int textHeight = pageBitmap->GetTextHeight();
    const auto line = [&](double x1, double y1, double x2, double y2) {
        const double width = isHorizontal ? 0.3 * PixelsPerMM(false) : 1;
        pageBitmap->DrawLineToPixmap(x1, y1, x2, y2, barColor, false, width, Qt::SolidLine);
    };
    if (isHorizontal) {
        // Centred on the middle of the bar, the box ends 0.3 text heights above it.
        const QRectF box(x + length / 2.0 - textWidth / 2.0, y - 1.3 * textHeight, textWidth, textHeight);
        pageBitmap->DrawTextShade(text, box, Qt::AlignCenter, barColor);
        line(x, y, x + length, y);
        line(x, y - tick, x, y);
        line(x + length, y - tick, x + length, y);
        line(x + length / 2.0, y - tick / 2, x + length / 2.0, y);
    } else {
        pageBitmap->DrawTextShade(text, QRectF(x, y, 1.3 * textWidth, length), Qt::AlignCenter, barColor);
        line(x, y, x, y + length);
        line(x, y, x + tick, y);
        line(x, y + length, x + tick, y + length);
        line(x, y + length / 2.0, x + tick / 2, y + length / 2.0);
    }
}

void TRuler::drawCPRRuler(double spacing, QRectF rect, QRect clip) {
    if (!pageBitmap || !(spacing > 0)) return;
    const auto line = [this](double x1, double y1, double x2, double y2) {
        for (const QColor color : {Qt::black, Qt::white}) DrawTick(*pageBitmap, x1, y1, x2, y2, color);
    };
    const int textHeight = pageBitmap->GetTextHeight();
    const double bottom = rect.bottom() - 10;
    int millimetre = 0;
    for (double x = rect.left(); x < rect.right(); ++millimetre) {
        const bool isLong = millimetre % 10 == 0;
        // `millimetre` counts on outside `clip` too, so the labels are distances from the left of
        // `rect`, not of the visible part.
        if (clip.left() < x && x < clip.right()) {
            line(x, bottom, x, bottom - (isLong ? 20 : 11));
            if (isLong) {
                QRect box(0, 0, 2 * textHeight, 2 * textHeight);
                // The box is 2 text heights high, so its lower edge meets the upper end of the
                // long tick.
                box.moveCenter({static_cast<int>(x), static_cast<int>(bottom - 20 - textHeight)});
                pageBitmap->DrawTxt(box, int{Qt::TextSingleLine} | Qt::AlignCenter, QString::number(millimetre),
                                    Qt::white);
            }
        }
        // A spacing too small to change x in a double would keep the loop going for ever: 1000 +
        // 1e-14 is still 1000.
        if (x + spacing == x) break;
        x += spacing;
    }
    const double left = std::max<double>(rect.left(), clip.left());
    const double right = std::min<double>(rect.right(), clip.right());
    // Where `rect` and `clip` share no width, left isn't below right and no line is drawn.
    if (left < right) line(left, clip.bottom() - 10, right, clip.bottom() - 10);
}
