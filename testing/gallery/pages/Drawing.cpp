/*
 * Shows the drawing functions of TImage, its bitmap and TRuler. Each helper starts from Canvas,
 * paints on it at once and returns the image as a widget, so all drawing is done while the page is
 * being filled. Some calls go through the image and others to the bitmap behind it, which puts
 * both sets of functions into one picture.
 */
#include <QTextDocument>
#include <QVBoxLayout>

#include "foundation/widgets/drawing/TImage.h"
#include "foundation/widgets/drawing/TRuler.h"
#include "testing/gallery/Gallery.h"

using namespace gallery;

namespace {

// The widget and its drawing area get the same size, so a pixel coordinate means the same in both.
// The paper is filled last here, and what the callers draw lies on top of it.
TImage* Canvas(int width, int height, QColor paper) {
    auto* const image = new TImage;
    image->setFixedSize(width, height);
    image->Resize(width, height);
    image->DrawFillRect(0, 0, width, height, paper);
    return image;
}

TImage* Figures() {
    TImage* const image = Canvas(520, 120, Qt::black);
    // Both ends are x, y pairs with y growing downwards, so the line runs between the lower left
    // and the upper right.
    const double tip[] = {100, 20};
    const double tail[] = {20, 100};
    image->DrawLineArrow(tip, tail, {250, 190, 60}, 2);
    image->DrawRoundRect(120, 20, 90, 80, QPen(QColor(90, 170, 250), 1.5));
    // The sweep is written in sixteenths of a degree, as in QPainter: 16 * 270 is three quarters
    // of a circle.
    image->DrawArc(230, 20, 80, 80, 0, 16 * 270, {130, 220, 120}, 2);
    image->DrawPolygon(QPolygonF({{330, 100}, {370, 20}, {410, 100}}), 1, true, {220, 120, 120}, false);
    TBitmap& bitmap = *image->Bitmap();
    bitmap.Draw3DCircle(450, 40, 40, {120, 190, 250}, {}, true);
    bitmap.Draw3DArcArrow(450, 90, 40, 40, 45, 270, {250, 190, 60});
    bitmap.Draw3DRotateSimbol(495, 60, "ik_implant_128", Qt::white, 0);
    return image;
}

TImage* Texts() {
    TImage* const image = Canvas(520, 90, {70, 80, 90});
    image->SetFont("Roboto", 11, QFont::Normal, false);
    image->DrawTxt(16, 30, "12.4 mm", Qt::white);
    image->DrawTextShade(QRectF(100, 12, 120, 24), "Slice 118", {250, 220, 120}, {}, Qt::AlignCenter);
    image->Bitmap()->DrawTextShade("Nerve, right", 16, 66, {250, 160, 90});
    image->Bitmap()->DrawTextLabel("Buccal", QRectF(240, 0, 80, 90), Qt::AlignCenter, Qt::white, Qt::black);
    QTextDocument document;
    // The colour is part of the HTML, since DrawRichText is passed none.
    document.setHtml("<span style='color: white'><b>Implant 36</b><br>4.1 x 10 mm</span>");
    image->DrawRichText(&document, QRectF(360, 16, 150, 60), 1);
    return image;
}

// The scale decides how much the bar can cover: 250 px are 50 mm at 5 px a mm, but 625 mm at 0.4.
TImage* ViewBar(double pixelsPerMM) {
    TImage* const image = Canvas(250, 60, {60, 60, 60});
    // The ruler is needed only while it draws; the image that is returned keeps the result.
    TRuler ruler(image->Bitmap());
    ruler.SetFont(QFont("Roboto", 9));
    ruler.Draw(pixelsPerMM, false, 0);
    return image;
}

TImage* PageBar(bool horizontal) {
    TImage* const image = Canvas(250, 90, Qt::white);
    image->SetFont("Roboto", 9, QFont::Normal, false);
    // The size matches the canvas at 4 px a mm: 250 / 62.5 and 90 / 22.5 are both 4. Change the
    // two together, or the proportions differ.
    TRuler ruler({62.5, 22.5}, horizontal, image->Bitmap());
    ruler.setMinLenMM(horizontal ? 20 : 10);
    // The longest bar still fits from its position: 5 + 50 is within 62.5 mm across, 2 + 18 within
    // 22.5 mm down.
    ruler.setMaxLenMM(horizontal ? 50 : 18);
    ruler.setPositionMM(horizontal ? QPointF(5, 12) : QPointF(5, 2));
    ruler.drawRuler({40, 90, 160}, 100);
    return image;
}

TImage* PanoramaBar() {
    TImage* const image = Canvas(520, 60, {40, 40, 40});
    image->SetFont("Roboto", 9, QFont::Normal, false);
    // Again 4 px a mm, from 520 / 130 and 60 / 15. The inner rectangle below leaves 20 px free at
    // the left and right.
    TRuler ruler({130, 15}, true, image->Bitmap());
    ruler.drawCPRRuler(7, QRectF(20, 0, 480, 60), QRect(0, 0, 520, 60));
    return image;
}

}  // namespace

GALLERY_PAGE(Drawing) {
    AddRow(column, "Figures", {{"", Figures()}});
    AddRow(column, "Texts", {{"", Texts()}});
    AddRow(column, "Scale of a view", {{"5 px a mm", ViewBar(5)}, {"0.4 px a mm", ViewBar(0.4)}});
    AddRow(column, "Scale of a page", {{"horizontal", PageBar(true)}, {"vertical", PageBar(false)}});
    AddRow(column, "Panorama", {{"", PanoramaBar()}});
}
