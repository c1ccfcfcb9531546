#pragma once

#include <QColor>
#include <QFont>
#include <QPointF>
#include <QRect>
#include <QSizeF>

class TBitmap;

/// Draws millimetre scales into a bitmap that it doesn't own: the scale bar of a 2-D view, or the scales
/// of a printed page, whose places and sizes are millimetres of paper.
class TRuler {
public:
    TRuler() = default;
    /// For a page of this size.
    TRuler(QSizeF sizeMM, bool horizontal, TBitmap* bitmap);
    /// For a view.
    explicit TRuler(TBitmap* bitmap);

    void setBitmap(TBitmap* bitmap) { pageBitmap = bitmap; }
    void setBitmapSizeMM(QSizeF size) { bitmapSizeMM = size; }
    void setHorizontal(bool on) { isHorizontal = on; }
    void setPositionMM(QPointF position) { positionMM = position; }
    void setMinLenMM(double mm) { minLenMM = mm; }
    void setMaxLenMM(double mm) { maxLenMM = mm; }
    /// 0 while the page has no bitmap or no size.
    double getPixelsFromMM(double mm, bool horizontal) const;
    double getMMFromPixels(double pixels, bool horizontal) const;

    /// A bar as long as the shortest length allows whose label is a multiple of 5, labelled with what it
    /// spans in the object; at 100 per cent a millimetre of paper is one of the object.
    void drawRuler(QColor barColor, double zoomPercent);
    /// A tick for each millimetre at the bottom of `rect`, only where it lies inside `clip`.
    void drawCPRRuler(double spacing, QRectF rect, QRect clip);

    void SetFont(QFont newFont) { font = newFont; }
    QFont GetFont() const { return font; }
    void SetFontSize(int size) { fontSize = size; }
    /// Anything but 0 leaves only the label.
    void SetLineThickness(double thickness) { lineThickness = thickness; }
    void UpdateSize(bool fullWidth);
    /// The view's scale bar, of a round length; with `dpi` above 0 the font's size follows it.
    void Draw(double pixelsPerMM, bool fullWidth, int dpi);
    /// Plain ticks along the bottom of `rect`.
    void Draw(double spacing, bool unused, QRect rect);

    /// Where the last scale bar of the view stands.
    QRect Area() const { return area; }

private:
    double PixelsPerMM(bool horizontal) const;
    /// A line through the middle of its pixels, which keeps it sharp.
    static void DrawTick(TBitmap& bitmap, double x1, double y1, double x2, double y2, QColor color);
    void DrawBar(int left, double length, int textHeight);

    TBitmap* pageBitmap = nullptr;
    TBitmap* viewBitmap = nullptr;
    double minLenMM = 0;
    double maxLenMM = 0;
    bool isHorizontal = true;
    QSizeF bitmapSizeMM{-1, -1};
    QPointF positionMM;
    QFont font;
    QColor viewColor;
    QRect area;
    int fontSize = 200;
    double lineThickness = 0;
};
