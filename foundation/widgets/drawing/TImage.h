/*
 * Offers the drawing operations of TBitmap on a widget and passes its mouse events on as signals.
 * A drawing call goes through Canvas to the bitmap, which paintEvent later copies to the screen.
 * Before the widget has a bitmap, Canvas supplies one that stays empty, so calls have no effect
 * and text measures 0. Font, scale and hints belong to the bitmap and go with it when Renew
 * replaces it.
 */
#pragma once

#include <QWidget>
#include <memory>

#include "foundation/widgets/drawing/TBitmap.h"

/// A widget whose whole face is a bitmap. Its owner draws with the operations of TBitmap, draws anew after
/// each change of size, and calls update().
class TImage : public QWidget {
    Q_OBJECT
public:
    explicit TImage(QWidget* parent = nullptr, Qt::WindowFlags flags = {}, QColor unused = {});

    /// Width and height 0 mean the size of the parent.
    void InitDrawArea(int x, int y, int w, int h);
    void Resize(int w, int h);
    /// Null until the widget has a size.
    TBitmap* Bitmap() const { return drawBuffer.get(); }

    void Scale(double factor) { Canvas().Scale(factor); }
    void SetRenderHint(QPainter::RenderHint hint, bool on) { Canvas().SetRenderHint(hint, on); }
    void SetFont(const QString& family, int size, int weight, bool italic) {
        Canvas().SetFont(family, size, weight, italic);
    }
    void SetFont(QFont font) { Canvas().SetFont(font); }
    int GetTextWidth(QString text) { return Canvas().GetTextWidth(text); }
    int GetTextHeight() { return Canvas().GetTextHeight(); }

    // The arguments choose among the overloads of DrawLineToPixmap. Their types are deduced, so a
    // point has to be written QPointF(x, y), not {x, y}.
    template <class... Args>
    void DrawLine(Args... args) {
        Canvas().DrawLineToPixmap(args...);
    }
    template <class... Args>
    void DrawRect(Args... args) {
        Canvas().DrawRectToPixmap(args...);
    }
    void DrawRectXY(int x1, int y1, int x2, int y2, QColor color) {
        Canvas().DrawRectXYToPixmap(x1, y1, x2, y2, color);
    }
    void DrawRoundRect(double x, double y, double w, double h, QPen pen) {
        Canvas().DrawRoundRectToPixmap(x, y, w, h, pen);
    }
    void DrawFillRoundRect(double x, double y, double w, double h, QPen pen, QBrush brush) {
        Canvas().DrawFillRoundRectToPixmap(x, y, w, h, pen, brush);
    }
    template <class... Args>
    void DrawFillRect(Args... args) {
        Canvas().DrawFillRectToPixmap(args...);
    }
    template <class... Args>
    void DrawPixmap(Args... args) {
        Canvas().Draw(args...);
    }
    template <class... Args>
    void DrawImage(Args... args) {
        Canvas().DrawImage(args...);
    }
    // A third argument of type int is a grey level. A bare Qt::red would be taken for one too, so
    // pass QColor(Qt::red).
    template <class... Args>
    void DrawPoint(Args... args) {
        Canvas().DrawPoint(args...);
    }
    // A quarter circle is a span of 90 * 16 = 1440.
    void DrawArc(int x, int y, int w, int h, int startAngle, int spanAngle, QColor color, double width) {
        Canvas().DrawArc(x, y, w, h, startAngle, spanAngle, color, width);
    }
    void DrawCircle(int x, int y, int diameter, QColor fill, QColor outline, double width) {
        Canvas().DrawCircle(x, y, diameter, fill, outline, true, width);
    }
    void DrawPolygon(QPolygonF polygon, QPen pen, bool closed) { Canvas().DrawPolygon(polygon, pen, closed); }
    void DrawPolygon(QPolygonF polygon, int width, bool fill, QColor color, bool gradient) {
        Canvas().DrawPolygon(polygon, width, fill, color, gradient, true);
    }
    void DrawTxt(int x, int y, QString text, QColor color) { Canvas().DrawTxt(x, y, text, 1, color); }
    void DrawTxt(QRectF rect, QString text, QColor color, int flags) { Canvas().DrawTxt(rect, flags, text, color); }
    // `second` has no effect: the shadow in a rectangle is black.
    void DrawTextShade(QRectF rect, QString text, QColor color, QColor second, int flags) {
        Canvas().DrawTextShade(text, rect, flags, color, second);
    }
    void DrawRichText(QTextDocument* document, QRectF rect, double scale) {
        Canvas().DrawRichText(document, rect, scale);
    }
    /// Both ends are x and y. The head is 6 widths long and 9 wide.
    void DrawLineArrow(const double* tip, const double* tail, QColor color, double width);

signals:
    // The event lives only while its handler runs, so connect these signals directly, not queued.
    void mouseMove(QMouseEvent* event);
    void mousePress(QMouseEvent* event);
    void mouseDoubleClick(QMouseEvent* event);
    void mouseRelease(QMouseEvent* event);

protected:
    // QWidget's own handlers aren't called, so the event stays accepted and doesn't go on to the
    // parent unless a slot calls ignore().
    void mousePressEvent(QMouseEvent* event) override { emit mousePress(event); }
    void mouseReleaseEvent(QMouseEvent* event) override { emit mouseRelease(event); }
    // QWidget would treat the second press as an ordinary press as well; here it is reported only
    // as a double click.
    void mouseDoubleClickEvent(QMouseEvent* event) override { emit mouseDoubleClick(event); }
    void mouseMoveEvent(QMouseEvent* event) override { emit mouseMove(event); }
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    /// The bitmap, or one that takes no drawing.
    TBitmap& Canvas();
    void Renew(QSize size);

    // Null until the first Renew. A replacement destroys the old bitmap, so a pointer from
    // Bitmap() must not be kept across a change of size or ratio.
    std::unique_ptr<TBitmap> drawBuffer;
};
