/*
 * Sends wheel, click and drag events to the four views and checks where planes, camera and grey
 * window end up. GoogleTest makes a new fixture for each test, so each starts from a freshly
 * fitted study and no change carries over. Several tests turn a point of the volume into a widget
 * position with At, act there and compare the views afterwards. Distances on the screen are
 * converted through the camera's scale, so the expected values follow the size the views really
 * have.
 */
#include <gtest/gtest.h>
#include <vtkActor.h>
#include <vtkCamera.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>
#include <vtkSphereSource.h>

#include <cmath>

#include "VexelView/views/tests/fourviews.h"
#include "VexelView/views/xVolumeVTK.h"
#include "testing/kit/screen.h"
#include "testing/phantom/head.h"

using namespace views;

/// A small study with its four views on the screen.
class Mouse : public testing::Test {
protected:
    Mouse() : Views(Load(phantom::Head().Volume({120, 120, 100}, 1))) {
        kit::Show(Views.Window, {1000, 700});
        Views.Fit();
        kit::Settle();
    }
    static QPoint Middle(const QWidget& widget) { return widget.rect().center(); }
    static QPoint At(const xViewWidgetBase& view, const VolumePoint& p) {
        const DisplayPoint d = view.WorldToDisplay(p);
        // Qt counts y from the top and the display from the bottom: in a view 500 high, display y
        // 200 becomes 300.
        return {int(std::lround(d.v[0])), int(std::lround(view.height() - d.v[1]))};
    }

    FourViews Views;
    // These three read Views, so they have to stay declared after it; members are initialised in
    // the order of declaration.
    xViewWidgetBase* Axial = Views.Axial->MainWidget();
    xViewWidgetBase* Coronal = Views.Coronal->MainWidget();
    xViewWidgetBase* Sagittal = Views.Sagittal->MainWidget();
};

TEST_F(Mouse, WheelMovesThroughSlices) {
    const double z = Axial->GetWidgetOrigin().v[2], y = Coronal->GetWidgetOrigin().v[1];
    kit::Wheel(*Axial, {50, 50}, 3);
    // Three notches are three slices. The sign is left open here; the turn back below shows that
    // the opposite direction undoes it.
    EXPECT_NEAR(std::abs(Axial->GetWidgetOrigin().v[2] - z), 3, 1e-9);
    // The coronal plane itself must stay where it is; only its origin slides along with the axial
    // slice.
    EXPECT_NEAR(Coronal->GetWidgetOrigin().v[1], y, 1e-9);
    EXPECT_NEAR(Coronal->GetWidgetOrigin().v[2], Axial->GetWidgetOrigin().v[2], 1e-9);  // its crosshair follows
    kit::Wheel(*Axial, {50, 50}, -3);
    EXPECT_NEAR(Axial->GetWidgetOrigin().v[2], z, 1e-9);
}

TEST_F(Mouse, ClickBringsAllViewsToThePoint) {
    const VolumePoint target = Axial->DisplayToWorld(Axial->width() / 2 + 60, Axial->height() / 2 + 40);
    kit::Click(*Axial, At(*Axial, target));
    for (xViewWidgetBase* const view : {Axial, Coronal, Sagittal}) {
        // A click lands on whole pixels, so the origins come within one voxel of the target, not
        // exactly on it.
        EXPECT_LT(Length(view->GetWidgetOrigin() - target), 1) << view->GetOrientationLabels().toStdString();
    }
}

TEST_F(Mouse, DragsOnASlice) {
    double window, level, window2, level2;
    Axial->GetScalarRange(window, level);
    const QPoint from(100, 100);
    kit::Drag(*Axial, from, from + QPoint(20, 10), Qt::LeftButton, Qt::ControlModifier);
    Axial->GetScalarRange(window2, level2);
    // A drag of 20 across and 10 down has to change the window by about 120 and the level by about
    // 30, in either direction.
    EXPECT_NEAR(std::abs(window2 - window), 2 * 60, 12);
    EXPECT_NEAR(std::abs(level2 - level), 30, 6);

    // Mouse positions count from the top, hence the subtraction before the conversion.
    const VolumePoint grabbed = Axial->DisplayToWorld(from.x(), Axial->height() - from.y());
    kit::Drag(*Axial, from, from + QPoint(40, 25), Qt::MiddleButton);
    // The point that was grabbed has to stay under the pointer, give or take a few pixels of
    // rounding.
    EXPECT_LT((At(*Axial, grabbed) - from - QPoint(40, 25)).manhattanLength(), 4);

    const double scale = Axial->GetCamera()->GetParallelScale();
    kit::Drag(*Axial, from, from - QPoint(0, 40), Qt::RightButton);
    // The parallel scale is half the height of what the camera sees, so a smaller value means a
    // closer view. The two bounds keep the zoom for 40 pixels between 0.5 and 0.8 of the old
    // scale.
    EXPECT_LT(Axial->GetCamera()->GetParallelScale(), scale * 0.8);
    EXPECT_GT(Axial->GetCamera()->GetParallelScale(), scale * 0.5);
}

TEST_F(Mouse, CrosshairHandlesMoveTheOtherPlanes) {
    // The upper end of the vertical line stands for the sagittal plane.
    const double x = Sagittal->GetWidgetOrigin().v[0];
    // In the column of the plane's origin, 12 pixels below the upper edge.
    const QPoint ball(At(*Axial, Axial->GetWidgetOrigin()).x(), 12);
    kit::Drag(*Axial, ball, ball + QPoint(30, 0));
    // Length in the volume of one pixel: a scale of 60 in a view 600 high gives 0.2.
    const double unit = 2 * Axial->GetCamera()->GetParallelScale() / Axial->height();
    EXPECT_NEAR(Sagittal->GetWidgetOrigin().v[0] - x, 30 * unit, 1.5 * unit);

    // The arrow beside it turns both other planes about the axial normal.
    const QPoint centre = At(*Axial, Axial->GetWidgetOrigin()), arrow(centre.x(), 45);
    const double radius = centre.y() - 45, angle = 20 * M_PI / 180;
    // Drops the arrow on the circle around the centre, 20 degrees from upright: with a radius of
    // 200 that is 68 to the right and 187 above the centre.
    kit::Drag(*Axial, arrow, centre + QPoint(int(radius * std::sin(angle)), -int(radius * std::cos(angle))));
    // The sagittal normal began along the first axis, so its first component is the cosine of the
    // turn. A normal may point either way, hence the absolute value.
    EXPECT_NEAR(std::acos(std::abs(Sagittal->GetWidgetNormal().v[0])), angle, 0.02);
    // Both planes have to turn together and stay at right angles, while the axial plane below
    // keeps its tilt.
    EXPECT_NEAR(std::abs(Dot(Sagittal->GetWidgetNormal(), Coronal->GetWidgetNormal())), 0, 1e-6);
    EXPECT_NEAR(std::abs(Axial->GetWidgetNormal().v[2]), 1, 1e-9);
    kit::Save(Views.Window, "planner-turned");
}

TEST_F(Mouse, SlabBordersChangeTheThickness) {
    Views.Sagittal->SetFilterMode(TFilterMode::MIP, 10);
    Views.Draw();
    kit::Settle();
    // A slab 10 thick reaches 5 to each side of its plane, so this point lies on its border.
    const VolumePoint border = Axial->GetWidgetOrigin() + Sagittal->GetWidgetNormal() * 5;
    const QPoint from(At(*Axial, border).x(), Axial->height() - 60);
    const double unit = 2 * Axial->GetCamera()->GetParallelScale() / Axial->height();
    kit::Drag(*Axial, from, from + QPoint(20, 0));
    // Dragging one border moves the other as well, so the shift counts twice: at 0.2 per pixel the
    // slab becomes 2 * (5 + 4) = 18.
    EXPECT_NEAR(Sagittal->GetFilterThickness(), 2 * (5 + 20 * unit), 3 * unit);
    kit::Save(Views.Window, "planner-slab");
    // Thinner than two slices is a plain slice again.
    Views.Sagittal->SetThickness(1.5);
    EXPECT_EQ(Sagittal->GetFilterMode(), TFilterMode::MPR);
    Views.Sagittal->SetThickness(6);
    // Thick again, the view is expected in RAY and not in the MIP it was given at first.
    EXPECT_EQ(Sagittal->GetFilterMode(), TFilterMode::RAY);
}

TEST_F(Mouse, TurnsTheHeadAndFindsBoneInIt) {
    xViewWidget3D* const view = Views.Space->Widget3D();
    const VolumeVector before = view->GetWidgetNormal();
    kit::Drag(*view, {200, 150}, {260, 150});
    EXPECT_GT(std::acos(Dot(before, view->GetWidgetNormal())), 0.2);
    view->SetCoronalView(1, 1);
    kit::Settle();
    // A click on the teeth brings the slices there.
    kit::Click(*view, Middle(*view));
    const VolumePoint hit = Axial->GetWidgetOrigin();
    // A point outside the volume has no value; the -1000 then makes the check fail instead of
    // reading nothing.
    EXPECT_GT(Views.Volume()->GetRawIntensityValue(hit).value_or(-1000), 300);
    // The point found has to lie on the line of sight through the click, so it projects back to
    // within 3 pixels of it.
    EXPECT_LT(std::hypot(At(*view, hit).x() - Middle(*view).x(), At(*view, hit).y() - Middle(*view).y()), 3);

    // Only what is seen of it counts. The box stays for the next time.
    xVolumeVTK& volume = *view->GetViewVolume();
    // The ray starts on the face where y is 0 and runs along y. The box begins 5 behind the first
    // hit, which cuts that surface away.
    const VolumePoint start{{hit.v[0], 0, hit.v[2]}}, behind{{0, hit.v[1] + 5, 0}}, end{{120, 120, 100}};
    const auto pick = [&] { return volume.Pick(start, {{0, 1, 0}}).value_or(VolumePoint{}).v[1]; };
    const double first = pick();
    volume.SetClippingPlanes(true, &behind, &end);
    EXPECT_NE(pick(), first);
    volume.SetClippingPlanes(false);
    // Switching the box off has to bring back exactly the first hit.
    EXPECT_EQ(pick(), first);
}

TEST_F(Mouse, WhatLiesOnThePlaneIsSeen) {
    vtkNew<vtkSphereSource> ball;
    // The ball is centred on the slice, so half of it lies behind the plane and its colour must
    // still show.
    ball->SetCenter(Axial->GetWidgetOrigin().v);
    ball->SetRadius(10);
    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputConnection(ball->GetOutputPort());
    vtkNew<vtkActor> actor;
    actor->SetMapper(mapper);
    actor->GetProperty()->SetColor(0, 1, 0);
    EXPECT_TRUE(Axial->AddActor(actor, 0));
    // An actor that is already in the view is refused, also with another second argument.
    EXPECT_FALSE(Axial->AddActor(actor, 0));
    EXPECT_FALSE(Axial->AddActor(actor, 2));
    Axial->Render(0);
    // Four pixels beside the middle, because the lines of the crosshair meet in the middle itself.
    const QColor seen = kit::Grab(*Axial).pixelColor(Middle(*Axial) + QPoint(4, 4));
    // A grey slice has equal red and green, so a clear lead of green can only come from the ball.
    EXPECT_GT(seen.green(), seen.red() + 50);
    EXPECT_TRUE(Axial->RemoveActor(actor));
}

TEST_F(Mouse, CrossSectionsLieSideBySide) {
    ASSERT_TRUE(Views.Coronal->CreateCrossSection(5, 1));
    // The refused layout has to leave the one of 5 by 1 in place, as the string below confirms.
    EXPECT_FALSE(Views.Coronal->CreateCrossSection(16, 2));
    Views.Coronal->SetSpacing(10);
    EXPECT_EQ(Views.Coronal->GetCrosssectionString(), "5x1");
    const VolumePoint middle = Views.Coronal->MainWidget()->GetWidgetOrigin();
    for (int i = 0; i < 5; ++i) {
        // The sections lie evenly around the middle one: at a spacing of 10 they are at -20, -10,
        // 0, 10 and 20.
        EXPECT_NEAR(Views.Coronal->Views()[i]->GetWidgetOrigin().v[1] - middle.v[1], (i - 2) * 10, 1e-9);
    }
    Views.Draw();
    kit::Save(Views.Window, "planner-cross-sections");
    Views.Coronal->ClearCrossSections();
    EXPECT_EQ(Views.Coronal->Views().size(), 1u);
    // Back to one view, the plane has to stand where the middle section was.
    EXPECT_LT(Length(Views.Coronal->MainWidget()->GetWidgetOrigin() - middle), 1e-9);
}
