/*
 * Draws two kinds of ruler onto a bitmap. The first Draw makes a scale bar: it asks UpdateSize how
 * much room there is, picks a length with RoundLength, words it with Label and leaves the marks to
 * DrawBar. The second Draw lays a row of ticks along the bottom of a rectangle. The lines of both
 * go through DrawTick. In the first Draw, area holds the room to fill and then the bar itself, so
 * its steps can't be reordered.
 */
#include <cmath>

#include "foundation/widgets/drawing/TBitmap.h"
#include "foundation/widgets/drawing/TRuler.h"

namespace {

/// The longest round length that fits into `available` millimetres.
double RoundLength(double available) {
    // The pairs must stay in rising order, as the first bound that isn't exceeded wins: 1.5 passes
    // 1, stops at 2 and gives 1.
    const std::pair<double, double> steps[] = {{0.1, 0.05}, {0.2, 0.1}, {0.5, 0.2}, {1, 0.5}, {2, 1}, {5, 2}, {10, 5}};
    for (const auto& [most, step] : steps)
        if (available <= most) return step;
    if (available > 990) return available;
    // An exact multiple of ten steps down too: 37 and 40 both give 30.
    return std::min(980.0, 10 * (std::ceil(available / 10) - 1));
}

QString Label(double mm) {
    const auto text = [](double value, const char* unit) {
        // With one decimal 0.05 would lose its value, so numbers below 0.1 get two.
        return QString("%1 %2").arg(value, 6, 'f', value < 0.1 ? 2 : 1).arg(unit);
    };
    if (mm < 100) return text(mm, "mm");
    return mm < 1000 ? text(mm / 10, "cm") : text(mm / 100, "dm");
}

}  // namespace

// The bitmap's size is read at once, so it must not be null here.
TRuler::TRuler(TBitmap* bitmap) : viewBitmap(bitmap), viewColor(Qt::white), area({0, 0}, bitmap->DrawingSize()) {}

void TRuler::UpdateSize(bool fullWidth) {
    if (!viewBitmap) return;
    const int width = viewBitmap->DrawingSize().width();
    const int height = viewBitmap->DrawingSize().height();
    if (fullWidth) {
        area.setCoords(0, height * 9 / 11, width, height * 2 / 11);
        return;
    }
    int length = static_cast<int>(0.2 * width);
    int left = static_cast<int>(0.02 * width);
    const int text = viewBitmap->GetTextWidth("10mm");
    if (text > length) {
        // On a narrow bitmap a fifth of the width may not hold the text, whose own width then sets
        // the room.
        length = text;
        left = text / 10;
    }
    area.setCoords(left, 0, left + length, height);
}

void TRuler::Draw(double pixelsPerMM, bool fullWidth, int dpi) {
    // Written as a negation, the test turns away NaN as well as zero and negative scales.
    if (!viewBitmap || !(pixelsPerMM > 0)) return;
    if (dpi > 0)
        viewBitmap->SetFont(font.family(), dpi / 12, -1, false);
    else
        viewBitmap->SetFont(font);
    // The font has to be set before this, because UpdateSize measures text.
    UpdateSize(fullWidth);
    // A bitmap 1000 pixels wide leaves 200 of room; at 5 pixels per millimetre that is 40 mm, so
    // the bar becomes 30 mm or 150 pixels long.
    const double step = RoundLength((area.right() - area.left()) / pixelsPerMM);
    const QString label = Label(step);

    const double length = step * pixelsPerMM;
    const int bottom = viewBitmap->DrawingSize().height() - 10;
    area.setCoords(10, bottom - 2 * fontSize, 10 + static_cast<int>(length), bottom);

    const int textWidth = viewBitmap->GetTextWidth(label);
    const int textHeight = viewBitmap->GetTextHeight();
    // With a text height of 20 the box ends 9 pixels above the bar, clear of the middle mark,
    // which rises 5.
    const QRect box((area.left() + area.right()) / 2 - (textWidth - 1) / 2, bottom - textHeight - (textHeight - 1) / 2,
                    textWidth, textHeight);
    const int flags = int{Qt::AlignBottom} | Qt::TextSingleLine;
    viewBitmap->DrawTxt(box, flags, label, Qt::black);
    viewBitmap->DrawTxt(box.translated(-1, -1), flags, label, Qt::white);
    if (lineThickness == 0) DrawBar(area.left(), length, textHeight);
}

void TRuler::DrawTick(TBitmap& bitmap, double x1, double y1, double x2, double y2, QColor color) {
    // 12.2 and 12.9 both become 12.5, the middle of the pixel, so that an upright or level line
    // one pixel wide doesn't straddle two.
    const auto middle = [](double at) { return std::floor(at) + 0.5; };
    bitmap.LineAS(middle(x1), middle(y1), middle(x2), middle(y2), color);
}

void TRuler::DrawBar(int left, double length, int textHeight) {
    // Has to match the bottom used in Draw, or bar and label come apart.
    const int y = viewBitmap->DrawingSize().height() - 10;
    const int right = left + static_cast<int>(length);
    const double middle = left + length / 2;
    const int high = textHeight / 2;
    const int low = textHeight / 4;
    // The black shadow goes first, one pixel lower or further right, so that the coloured lines
    // lie over it.
    DrawTick(*viewBitmap, left, y + 1, right, y + 1, Qt::black);
    DrawTick(*viewBitmap, left + 1, y, left + 1, y - high - 1, Qt::black);
    DrawTick(*viewBitmap, right + 1, y + 1, right + 1, y - high, Qt::black);
    DrawTick(*viewBitmap, middle + 1, y + 1, middle + 1, y - low, Qt::black);
    DrawTick(*viewBitmap, left, y, right, y, viewColor);
    DrawTick(*viewBitmap, left, y, left, y - high, viewColor);
    DrawTick(*viewBitmap, middle, y, middle, y - low, viewColor);
    DrawTick(*viewBitmap, right, y, right, y - high, viewColor);
}

void TRuler::Draw(double spacing, bool, QRect rect) {
    if (!viewBitmap) return;
    const auto line = [this](int x1, int y1, int x2, int y2) {
        DrawTick(*viewBitmap, x1, y1, x2, y2, Qt::black);
        DrawTick(*viewBitmap, x1, y1, x2, y2, viewColor);
    };
    const double step = std::floor(spacing * 20) / 20;
    const int bottom = rect.bottom();
    int x = rect.left();
    for (int tick = 0; x < rect.right(); ++tick) {
        line(x, bottom, x, bottom - (tick % 20 == 0 ? 21 : 11));
        const int next = static_cast<int>(x + step);
        // A step below one pixel can leave x where it was, as 40 + 0.5 is cut to 40, and the loop
        // would never end.
        if (next <= x) break;
        x = next;
    }
    line(rect.left(), bottom, rect.right(), bottom);
}
