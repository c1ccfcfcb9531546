/*
 * Draws on bitmaps and checks single pixels, sizes and lengths instead of comparing whole
 * pictures. The tests cover what one figure may leave behind for the next, a drawing area that
 * takes its size from its parent, and rulers with and without a scale.
 */
#include "foundation/widgets/drawing/TImage.h"
#include "foundation/widgets/drawing/TRuler.h"
#include "foundation/widgets/tests/WidgetsTest.h"

using DrawingTest = WidgetsTest;

namespace {

QColor At(const TBitmap& bitmap, int x, int y) {
    return bitmap.toImage().pixelColor(x, y);
}

}  // namespace

TEST_F(DrawingTest, FiguresLeaveNothingBehind) {
    TBitmap bitmap(60, 60);
    bitmap.DrawPolygon(QPolygonF(QRectF(10, 10, 20, 20)), 0, true, Qt::red, false, true);
    // The centre has to stay white: neither the red fill before it nor, further down, the green
    // ground of the label may carry over into the outline.
    bitmap.DrawRectToPixmap(QRectF(35, 35, 20, 20), Qt::blue);
    EXPECT_EQ(At(bitmap, 20, 20), QColor(Qt::red));
    EXPECT_EQ(At(bitmap, 45, 45), QColor(Qt::white));
    bitmap.DrawTextLabel(" ", QRectF(0, 0, 9, 9), 0, Qt::black, Qt::green);
    bitmap.DrawRectToPixmap(QRectF(35, 35, 20, 20), Qt::blue);
    EXPECT_EQ(At(bitmap, 45, 45), QColor(Qt::white));

    QByteArray saved;
    bitmap.SaveToBArray(saved);
    bitmap.fill(Qt::black);
    // Bytes that hold no picture must leave the bitmap as it was, here black.
    bitmap.LoadFromBArray("no picture");
    EXPECT_EQ(At(bitmap, 20, 20), QColor(Qt::black));
    bitmap.LoadFromBArray(saved);
    EXPECT_EQ(At(bitmap, 20, 20), QColor(Qt::red));

    TBitmap none;
    none.DrawCircle(1, 1, 5, Qt::red, Qt::red, true, 1);
    none.SetFont(QFont());
    EXPECT_EQ(none.GetTextWidth("12"), 0);
}

TEST_F(DrawingTest, ImageFollowsItsSizeAndPointsArrows) {
    QWidget parent;
    parent.resize(300, 200);
    auto* const image = new TImage(&parent);
    const double tip[] = {100, 50};
    const double tail[] = {0, 50};
    image->DrawLineArrow(tip, tail, Qt::red, 2);
    // A width and height of 0 stand for the size of the parent, so 300 by 200 is expected.
    image->InitDrawArea(10, 20, 0, 0);
    kit::Show(parent, {300, 200});
    EXPECT_EQ(image->geometry(), QRect(10, 20, 300, 200));
    EXPECT_EQ(image->Bitmap()->DrawingSize(), QSize(300, 200));
    image->DrawLineArrow(tip, tail, Qt::red, 2);
    // The head widens backwards from the tip at x = 100: 11 pixels behind it there is colour 6
    // below the line, 14 pixels behind it there is none.
    EXPECT_NE(At(*image->Bitmap(), 89, 56), QColor(Qt::white));
    EXPECT_EQ(At(*image->Bitmap(), 86, 56), QColor(Qt::white));
}

TEST_F(DrawingTest, ViewBarTakesARoundLength) {
    // Available are 30 mm and so on: a fifth of the width.
    const std::pair<double, int> cases[] = {{10, 5}, {10.5, 10}, {30, 20}, {100, 90}, {985, 980}, {2000, 2000}};
    for (const auto& [available, length] : cases) {
        TBitmap bitmap(1050, 100);
        TRuler ruler(&bitmap);
        // A fifth of 1050 pixels is 210. For 30 mm the scale is 210 / 30 = 7 pixels per mm, so a
        // bar of 20 mm has to be 140 pixels long.
        ruler.Draw(210 / available, false, 0);
        EXPECT_EQ(ruler.Area().right() - ruler.Area().left(), static_cast<int>(length * (210 / available)))
            << available;
    }
}

TEST_F(DrawingTest, PageWithoutSizeHasNoScale) {
    TBitmap bitmap(200, 100);
    TRuler ruler;
    ruler.setBitmap(&bitmap);
    EXPECT_EQ(ruler.getPixelsFromMM(5, true), 0);
    ruler.setMinLenMM(20);
    ruler.setMaxLenMM(50);
    ruler.drawRuler(Qt::black, 100);
    ruler.drawCPRRuler(0, QRectF(0, 0, 100, 50), {0, 0, 100, 50});
    // Now 200 pixels stand for 100 mm across and 100 pixels for 20 mm down: 5 mm across are 10
    // pixels, and 10 pixels down are 2 mm.
    ruler.setBitmapSizeMM({100, 20});
    EXPECT_EQ(ruler.getPixelsFromMM(5, true), 10);
    EXPECT_EQ(ruler.getMMFromPixels(10, false), 2);
}
