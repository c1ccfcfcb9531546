/*
 * Works the panorama with simulated clicks, drags and wheel turns, and compares the outcome with
 * the curve's own geometry. The fixture shows a desk with a phantom head and starts drawing; a
 * test then clicks the arch into the axial view, and most finish the curve before they use the
 * panorama. Places in the volume are projected into the view to get the pixel to click. The last
 * test flies the 3D view along a curve, on a desk of its own.
 */
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QDoubleSpinBox>

#include "VexelView/panorama/tests/PanoramaDesk.h"
#include "testing/kit/screen.h"

using namespace views;

namespace {

class Mouse : public testing::Test {
protected:
    Mouse() : Desk(Load(Head.Volume({200, 200, 120}, 0.6))) {
        kit::Show(Desk.Window, {1000, 700});
        Curve = AddCprCurve(Desk, "Mandible_CPR");
        // Drawing starts once there is a curve to receive the clicks, and the zoom is fitted after
        // the window has its size, because At() needs the final projection.
        StartCPRDrawing(Desk);
        for (TPresenterWindow* const window : Desk.Windows()) window->SetZoomToFitTarget();
        Desk.Draw();
        kit::Settle();
    }

    QPoint At(const xViewWidgetBase& view, const VolumePoint& point) const {
        // The projection counts y from the bottom, the widget from the top: in a view 300 pixels
        // high, a display y of 40 becomes 260.
        const DisplayPoint p = view.ProjectToPlane(point);
        return {int(std::lround(p.v[0])), int(std::lround(view.height() - p.v[1]))};
    }
    /// A click for each tooth of the lower arch.
    void Draw() {
        const auto arch = ArchPoints(*Desk.Volume(), Head.Truth().lowerArch, 10);
        for (const VolumePoint& p : arch) kit::Click(Axial(), At(Axial(), p));
        // A failed ASSERT leaves only this helper; the calling test goes on.
        ASSERT_EQ(Curve->GetPointCount(), int(arch.size()));
    }
    xViewWidgetBase& Axial() const { return *Desk.Axial->MainWidget(); }
    xViewWidgetBase& Section() const { return *Desk.Cross->MainWidget(); }

    // Must stay declared ahead of Desk, whose volume is made from it during construction.
    phantom::Head Head;
    PanoramaDesk Desk;
    TCPRCurve* Curve;
};

}  // namespace

TEST_F(Mouse, AddsDragsInsertsAndUndoesPoints) {
    Draw();
    const int count = Curve->GetPointCount(), columns = Curve->GetSplinePointCount();
    EXPECT_GT(columns, 100);
    const VolumePoint grabbed = Curve->GetPoint(2);
    const QPoint from = At(Axial(), grabbed);
    kit::Drag(Axial(), from, from + QPoint(0, -30));
    EXPECT_EQ(Curve->GetPointCount(), count);
    // The distance in the volume is turned into pixels to compare it with the drag; two pixels are
    // allowed for rounding to whole ones.
    const double moved = Length(Curve->GetPoint(2) - grabbed) * Axial().WorldToDisplayScalar(1);
    EXPECT_NEAR(moved, 30, 2);
    EXPECT_NE(Curve->GetSplinePointCount(), columns);

    ASSERT_TRUE(Desk.Undo.Undo());
    EXPECT_EQ(Curve->GetPoint(2), grabbed);
    EXPECT_EQ(Curve->GetSplinePointCount(), columns);

    // The sample half way along the curve between the first two points. A click on the line there
    // inserts a point with index 1, so the point that was number 2 becomes number 3.
    const int between = (Curve->GetSpline()->FindNearestPoint(Curve->GetPoint(0)) +
                         Curve->GetSpline()->FindNearestPoint(Curve->GetPoint(1))) /
                        2;
    kit::Click(Axial(), At(Axial(), Curve->GetSpline()->Points()[between]));
    ASSERT_EQ(Curve->GetPointCount(), count + 1);
    EXPECT_EQ(Curve->GetPoint(2 + 1), grabbed);
    // Index 1 is the point just inserted, so deleting it restores the old numbering.
    kit::Click(Axial(), At(Axial(), Curve->GetPoint(1)), Qt::RightButton);  // the menu's first entry deletes the point
    EXPECT_EQ(Curve->GetPointCount(), count);
    EXPECT_EQ(Curve->GetPoint(2), grabbed);
}

TEST_F(Mouse, CrossSectionsFollowThePanorama) {
    Draw();
    ASSERT_TRUE(FinishCPRCurve(Desk));
    kit::Settle();
    const TCurveSource& arch = *Curve->GetSpline();
    for (const double part : {0.2, 0.5, 0.85}) {
        const int column = int(part * arch.Count());
        kit::Click(Desk.View(), At(Desk.View(), arch.Points()[column]));
        kit::Settle();
        const CurveFrame frame = arch.GetCrossImageVectors(column);
        // The section stands across the curve, so its normal is parallel to the tangent; the sign
        // may be either.
        EXPECT_NEAR(std::abs(Dot(Section().GetWidgetNormal(), frame.Tangent)), 1, 0.01) << part;
        EXPECT_LT(Length(Section().GetWidgetOrigin() - frame.Point), 2) << part;
        EXPECT_LT(Length(Axial().GetWidgetOrigin() - frame.Point), 2) << part;
    }
    const VolumePoint before = Section().GetWidgetOrigin();
    kit::Wheel(Section(), Section().rect().center(), 1);
    // One notch of the wheel has to move the section by one panorama step.
    const double step = Desk.Volume()->ConvertScalar3D_mm({Length(Section().GetWidgetOrigin() - before)}).mm;
    EXPECT_NEAR(step, Desk.Dental->PanoStep, 0.1);
}

TEST_F(Mouse, TheSliceSliderRunsAlongTheCurve) {
    Draw();
    FinishCPRCurve(Desk);
    const double length = Desk.Cross->GetSourceDataSize(&Section());
    EXPECT_NEAR(length, Curve->GetCurveLength().mm, 2);
    for (const double mm : {20.0, length / 2, length - 5}) {
        // The slider takes volume units, while the length and the slice position are in
        // millimetres.
        Desk.Dental->SetSliderOrigin(Desk.Volume()->ConvertScalar_mm_3D({mm}).units, &Section());
        EXPECT_NEAR(Desk.Cross->GetSlicePosition(&Section()), mm, 1);
    }
}

TEST_F(Mouse, StepButtonsMoveAndTiltTheCrossSection) {
    Draw();
    ASSERT_TRUE(FinishCPRCurve(Desk));
    kit::Settle();
    const auto button = [this](const char* name) { return Desk.View().findChild<QAbstractButton*>(name); };
    // The first coordinate in the panorama's own system, which runs along the curve.
    const auto place = [this] { return Desk.View().Convert3D_CPR(Desk.View().GetWidgetOrigin()).v[0]; };
    const double before = place();
    // Three steps to the right and one back leave two.
    for (int i = 0; i < 3; ++i) kit::Click(*button("rightCPRButton"), {5, 5});
    kit::Click(*button("leftCPRButton"), {5, 5});
    EXPECT_NEAR(Desk.Volume()->ConvertScalar3D_mm({place() - before}).mm, 2 * Desk.Dental->PanoStep, 0.01);

    // The user answers 20 degrees.
    kit::WhenOpen("", [](QDialog& dialog) {
        dialog.findChild<QDoubleSpinBox*>()->setValue(20);
        dialog.findChild<QAbstractButton*>("angleOkButton")->click();
    });
    // The answer has to be arranged before this click, because the click opens the dialog.
    kit::Click(*button("upperMiddleCPRButton"), {5, 5});
    kit::Settle();
    EXPECT_EQ(button("upperMiddleCPRButton")->text(), "20.0\u00b0");
    const CurveFrame frame = Curve->GetSpline()->GetCrossImageVectors(Curve->GetCurveOrigin());
    // Upright, the two directions are parallel and the product is 1; a tilt of 20 degrees brings
    // it down to 0.94.
    EXPECT_NEAR(std::abs(Dot(Section().GetWidgetNormal(), frame.Tangent)), std::cos(20 * M_PI / 180), 0.01);
}

TEST(Flight, LooksAheadAlongTheCurve) {
    const phantom::Head head;
    PanoramaDesk desk(Load(head.Volume({100, 100, 60}, 1.2)), true);
    kit::Show(desk.Window, {800, 600});
    TCPRCurve* const curve = AddCprCurve(desk, "Mandible_CPR");
    curve->SetPoints(ArchPoints(*desk.Volume(), head.Truth().lowerArch, 10));
    ASSERT_TRUE(FinishCPRCurve(desk));
    const int before = curve->GetCurveOrigin();
    // -1 flies towards higher sample numbers, five samples a call, and 1 flies back.
    ASSERT_TRUE(desk.Dental->FlyAlongCurve(-1));
    EXPECT_NEAR(curve->GetCurveOrigin(), before + 5, 1);
    const auto& points = curve->GetSpline()->Points();
    // From the new place towards the samples further on. The widget's normal points back at the
    // viewer, hence the -1 below.
    const VolumeVector ahead = Unit(points[before + 10] - points[before + 5]);
    EXPECT_GT(Dot(desk.Space->MainWidget()->GetWidgetNormal(), ahead * -1), 0.9);
    // Far more calls than the way back needs; those made at the end must still succeed.
    for (int i = 0; i < 100; ++i) ASSERT_TRUE(desk.Dental->FlyAlongCurve(1));
    EXPECT_EQ(curve->GetCurveOrigin(), 0);  // it stops at the end

    // A thin slab goes along as the cross-section.
    auto& space = static_cast<xViewWidget3D&>(*desk.Space->MainWidget());
    space.SetPerspectiveProjection(false);
    space.SetThinSlab(true);
    desk.Dental->SetCPRCenter(before);
    const CurveFrame frame = curve->GetSpline()->GetCrossImageVectors(before);
    EXPECT_GT(std::abs(Dot(space.GetWidgetNormal(), frame.Tangent)), 0.99);
    EXPECT_LT(Length(space.GetWidgetOrigin() - frame.Point), 2);
}
