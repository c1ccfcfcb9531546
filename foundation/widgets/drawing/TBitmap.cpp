/*
 * Opens a painter on a fresh white pixmap and draws points, pixmaps and images with it. A pixmap
 * without a size is null and gets no open painter, which the drawing operations test for. Figures
 * run through Paint, which puts the pen back; the grey points go round it and keep theirs.
 */
#include "foundation/widgets/drawing/TBitmap.h"

#include <QBuffer>

namespace {

// The pixmap holds device pixels: 101 units at ratio 1.25 give 126.25, rounded to 126, and
// DrawingSize turns that back into 101.
QPixmap Surface(int width, int height, double pixelRatio) {
    QPixmap surface(QSize(width, height) * pixelRatio);
    surface.setDevicePixelRatio(pixelRatio);
    surface.fill(Qt::white);
    return surface;
}

}  // namespace

TBitmap::TBitmap(int width, int height, double pixelRatio)
    : QPixmap(Surface(width, height, pixelRatio)), bitmapPainter(std::make_unique<QPainter>()) {
    if (isNull()) return;
    bitmapPainter->begin(this);
    bitmapPainter->setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
}

void TBitmap::SetRenderHint(QPainter::RenderHint hint, bool on) {
    if (bitmapPainter->isActive()) bitmapPainter->setRenderHint(hint, on);
}

// Factors multiply: 2 and then 2 again draws at 4 times the size.
void TBitmap::Scale(double factor) {
    if (bitmapPainter->isActive()) bitmapPainter->scale(factor, factor);
}

void TBitmap::SaveToBArray(QByteArray& out) const {
    QBuffer buffer(&out);
    buffer.open(QIODevice::WriteOnly | QIODevice::Truncate);
    save(&buffer, "BMP");
}

void TBitmap::LoadFromBArray(QByteArray data) {
    QImage image = QImage::fromData(data, "BMP");
    // The data is in device pixels. Without the ratio, a bitmap 100 units wide at ratio 2, saved
    // as 200 pixels, would come back 200 units wide.
    image.setDevicePixelRatio(devicePixelRatioF());
    DrawImage(image);
}

void TBitmap::DrawPoint(int x, int y, QPen* pen) {
    Paint([&](QPainter& painter) {
        if (pen) painter.setPen(*pen);
        painter.drawPoint(x, y);
    });
}

void TBitmap::DrawPoint(int x, int y, QColor color) {
    QPen pen(color);
    DrawPoint(x, y, color.isValid() ? &pen : nullptr);
}

void TBitmap::DrawPoint(int x, int y, int grey) {
    if (!bitmapPainter->isActive()) return;
    // lastGreyLevel has to match the pen in force, so no other operation may change the pen for
    // good. Its initial 0 matches the black pen of a new painter.
    if (grey != lastGreyLevel) bitmapPainter->setPen(QColor(grey, grey, grey));
    lastGreyLevel = grey;
    bitmapPainter->drawPoint(x, y);
}

void TBitmap::Draw(QRectF source, QRectF target, QPixmap pixmap) {
    Paint([&](QPainter& painter) { painter.drawPixmap(target, pixmap, source); });
}
void TBitmap::Draw(int x, int y, QPixmap pixmap) {
    Paint([&](QPainter& painter) { painter.drawPixmap(x, y, pixmap); });
}
void TBitmap::Draw(int x, int y, int w, int h, QPixmap pixmap) {
    Paint([&](QPainter& painter) { painter.drawPixmap(x, y, w, h, pixmap); });
}
void TBitmap::DrawImage(QImage image) {
    Paint([&](QPainter& painter) { painter.drawImage(0, 0, image); });
}
void TBitmap::DrawImage(QRectF source, QRectF target, QImage image) {
    Paint([&](QPainter& painter) { painter.drawImage(target, image, source); });
}
