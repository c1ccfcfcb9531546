/*
 * Keeps a widget's bitmap in step with its size and pixel ratio, copies it to the screen, and
 * draws arrows. Changes of size end in Renew, which makes a new bitmap only if size or ratio
 * differ. The new one is white and lacks the font, scale and hints of the old, so the owner sets
 * them again before drawing.
 */
#include "foundation/widgets/drawing/TImage.h"

#include <QResizeEvent>

TImage::TImage(QWidget* parent, Qt::WindowFlags flags, QColor) : QWidget(parent, flags) {
    setMouseTracking(true);
}

TBitmap& TImage::Canvas() {
    static TBitmap none;
    return drawBuffer ? *drawBuffer : none;
}

void TImage::Renew(QSize size) {
    // A widget is told its size again when it is first shown, after its owner may have drawn.
    if (drawBuffer && drawBuffer->DrawingSize() == size && drawBuffer->devicePixelRatioF() == devicePixelRatioF())
        return;
    drawBuffer = std::make_unique<TBitmap>(size.width(), size.height(), devicePixelRatioF());
}

void TImage::InitDrawArea(int x, int y, int w, int h) {
    const QSize whole = parentWidget() ? parentWidget()->size() : size();
    setGeometry(QRect(QPoint(x, y), w == 0 && h == 0 ? whole : QSize(w, h)));
    Renew({w, h});
}

void TImage::Resize(int w, int h) {
    resize(w, h);
    // A hidden widget gets its resize event only when it is shown; renewing here lets the owner
    // draw at once.
    Renew({w, h});
}

void TImage::resizeEvent(QResizeEvent* event) {
    Renew(event->size());
}

void TImage::paintEvent(QPaintEvent*) {
    if (drawBuffer) QPainter(this).drawPixmap(0, 0, *drawBuffer);
}

void TImage::DrawLineArrow(const double* tip, const double* tail, QColor color, double width) {
    const QPointF to(tip[0], tip[1]);
    const QPointF from(tail[0], tail[1]);
    const QPointF back = from - to;
    DrawLine(from, from - 0.99 * back, color, true, width, Qt::SolidLine);
    const double length = std::hypot(back.x(), back.y());
    // Without a length the head has no direction, and the next step would divide by 0.
    if (length < 1e-6) return;

    const QPointF along = back / length;
    const QPointF across(along.y(), -along.x());
    // With width 2, tip (0, 0) and tail (100, 0), the line ends at (1, 0) and the head is (0, 0),
    // (12, -9), (12, 9).
    const QPointF base = to + 6 * width * along;
    QPolygonF head;
    for (const QPointF& corner : {to, base + 4.5 * width * across, base - 4.5 * width * across})
        head << QPoint(static_cast<int>(corner.x()), static_cast<int>(corner.y()));
    // With the gradient on, the outline width and the filling flag have no effect.
    DrawPolygon(head, 1, true, color, true);
}
