#pragma once

#include <QImage>
#include <QPainter>
#include <QPixmap>
#include <memory>

class QTextDocument;

/// A pixmap with a painter of its own, open as long as it lives. Each operation draws one figure and puts
/// pen, brush and antialiasing back. On a null bitmap nothing is drawn. It starts white.
///
/// Sizes and places are in drawing units: pixels, unless the bitmap was made for a screen of a higher ratio.
class TBitmap : public QPixmap {
public:
    TBitmap() : TBitmap(0, 0) {}
    TBitmap(int width, int height, double pixelRatio = 1);
    TBitmap(const TBitmap&) = delete;
    TBitmap& operator=(const TBitmap&) = delete;

    QSize DrawingSize() const { return size() / devicePixelRatioF(); }

    /// These stay in force.
    void SetRenderHint(QPainter::RenderHint hint, bool on);
    void Scale(double factor);
    void SetFont(const QString& family, int pointSize, int weight, bool italic);
    void SetFont(QFont font);
    QFont GetFont() const;
    int GetTextWidth(QString text) const;
    int GetTextHeight() const;

    /// The whole bitmap as a BMP file, and back. What doesn't decode draws nothing.
    void SaveToBArray(QByteArray& out) const;
    void LoadFromBArray(QByteArray data);
    void SaveToTmpImage() { snapshotImage = toImage(); }
    void LoadFromTmpImage() { DrawImage(snapshotImage); }

    void LineAS(double x1, double y1, double x2, double y2, QColor color);
    void DrawLineToPixmap(QPointF p1, QPointF p2, QColor color, bool antialias, double width, Qt::PenStyle style);
    void DrawLineToPixmap(double x1, double y1, double x2, double y2, QColor color, bool antialias, double width,
                          Qt::PenStyle style);
    /// The line turned about its first point, counter-clockwise, by degrees.
    void DrawLineToPixmapRotated(double x1, double y1, double x2, double y2, double angle, QColor color);
    void DrawRectToPixmap(int x, int y, int w, int h, QColor color) { DrawRectToPixmap(x, y, w, h, QPen(color)); }
    void DrawRectToPixmap(QRectF rect, QColor color);
    void DrawRectToPixmap(int x, int y, int w, int h, QPen pen);
    /// Both corners belong to the rectangle.
    void DrawRectXYToPixmap(int x1, int y1, int x2, int y2, QColor color);
    void DrawRoundRectToPixmap(double x, double y, double w, double h, QPen pen);
    void DrawFillRoundRectToPixmap(double x, double y, double w, double h, QPen pen, QBrush brush);
    void DrawFillRectToPixmap(int x, int y, int w, int h, QColor color);
    void DrawFillRectToPixmap(QRectF rect, QColor color);
    void DrawPolygon(QPolygonF polygon, QPen pen, bool closed);
    /// `width` 0 draws no outline. `gradient` shades the polygon towards black and wins over `fill`.
    void DrawPolygon(QPolygonF polygon, int width, bool fill, QColor color, bool gradient, bool closed);
    /// Angles in sixteenths of a degree.
    void DrawArc(int x, int y, int w, int h, int startAngle, int spanAngle, QColor color, double width);
    /// Angles in whole degrees.
    void Draw3DArcArrow(double cx, double cy, int w, int h, int startDegrees, int spanDegrees, QColor color);
    /// Centred on the point. Invalid colours: no filling, the current pen.
    void DrawCircle(double x, double y, double diameter, QColor fill, QColor outline, bool antialias, double width);
    void Draw3DCircle(double x, double y, double diameter, QColor color, QColor unused, bool antialias);
    /// The icon, tinted, centred on the point; fainter when the colour isn't opaque.
    void Draw3DRotateSimbol(double x, double y, QString iconFile, QColor color, int unused);
    /// Null or an invalid colour: the current pen.
    void DrawPoint(int x, int y, QPen* pen);
    void DrawPoint(int x, int y, QColor color);
    /// For loops over pixels: the pen changes only with the grey level, and stays.
    void DrawPoint(int x, int y, int grey);

    void Draw(QRectF source, QRectF target, QPixmap pixmap);
    void Draw(int x, int y, QPixmap pixmap);
    void Draw(int x, int y, int w, int h, QPixmap pixmap);
    void DrawImage(QImage image);
    void DrawImage(QRectF source, QRectF target, QImage image);
    void DrawImageTransparent(QPixmap pixmap) { Draw(0, 0, pixmap); }

    /// The point is the start of the baseline. An invalid colour leaves the current pen.
    void DrawTxt(int x, int y, QString text, int unused, QColor color);
    void DrawTxt(QRectF rect, int flags, QString text, QColor color);
    /// Over a shadow: the colour's complement at a point, black in a rectangle.
    void DrawTextShade(QString text, int x, int y, QColor color, QColor unused = {});
    void DrawTextShade(QString text, QRectF rect, int flags, QColor color, QColor unused = {});
    /// Centred where one letter aligned by `flags` would stand. The filling colour stays as the brush.
    void DrawTextLabel(QString text, QRectF rect, int flags, QColor textColor, QColor fillColor);
    void DrawRichText(QTextDocument* document, QRectF rect, double scale);

private:
    /// Runs `draw` on the painter and puts pen, brush and antialiasing back.
    template <class Figure>
    void Paint(Figure draw);

    QImage snapshotImage;
    int lastGreyLevel = 0;
    std::unique_ptr<QPainter> bitmapPainter;
};

template <class Figure>
void TBitmap::Paint(Figure draw) {
    QPainter& painter = *bitmapPainter;
    if (!painter.isActive()) return;
    const QPen pen = painter.pen();
    const QBrush brush = painter.brush();
    const bool antialias = painter.testRenderHint(QPainter::Antialiasing);
    draw(painter);
    painter.setPen(pen);
    painter.setBrush(brush);
    painter.setRenderHint(QPainter::Antialiasing, antialias);
}
