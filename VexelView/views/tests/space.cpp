/*
 * Tries out the 3-D view and its neighbours on a block of bone: what hides what, the thin slab,
 * camera movement by mouse and 3-D mouse, and the finish button. The Space fixture opens a shown
 * and fitted Desk for each test, and most checks read the colour at the middle of the view or the
 * camera's position. Camera and slab are shared through the 3-D view, so a change in one shows up
 * in the other. CustomViews is tested alone, without a window.
 */
#include <gtest/gtest.h>
#include <vtkActor.h>
#include <vtkCamera.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>
#include <vtkSphereSource.h>

#include <QTest>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/views/CustomViews.h"
#include "VexelView/views/tests/fourviews.h"
#include "VexelView/views/xTDxInteractorStyleCamera.h"
#include "VexelView/views/xVolumeVTK.h"
#include "testing/kit/screen.h"

using namespace views;

namespace {

/// A block of bone in air.
phantom::Volume Block() {
    phantom::Volume volume;
    volume.grid.size = {60, 60, 60};
    volume.grid.spacing = {1, 1, 1};
    volume.voxels.assign(60 * 60 * 60, -1000);
    for (int z = 10; z < 50; ++z) {
        // Fills x 10 to 49 of one row. With the loops around it this makes a cube of 40 voxels
        // with ten of air on each side, so the middle of the view meets bone.
        for (int y = 10; y < 50; ++y) std::fill_n(&volume.voxels[(z * 60 + y) * 60 + 10], 40, std::int16_t(1800));
    }
    return volume;
}

class Desk : public FourViews {
public:
    Desk() : FourViews(Load(Block())) {
        kit::Show(Window, {800, 600});
        Fit();
    }
    // Takes the place of the real handler and counts how often the finish button reached it.
    void FinishCPRCurve() override { ++Finished; }
    int Finished = 0;
};

class Space : public testing::Test {
protected:
    Desk Views;
    // Bound from Views, which must therefore be declared before it.
    xViewWidget3D& View = *Views.Space->Widget3D();
    // Renders in high quality first, so that the grab shows the state just set and not an earlier
    // picture.
    QColor Middle() {
        View.Render3DHigh();
        const QImage image = kit::Grab(View);
        return image.pixelColor(image.rect().center());
    }
};

}  // namespace

/// On the processor and on the graphics card.
class Solid : public Space, public testing::WithParamInterface<bool> {};

TEST_P(Solid, HidesAndIsHidden) {
    std::unique_ptr<xVolumeVTK> card;
    xVolumeVTK* look = View.GetViewVolume();
    // For the card, the view's own volume is hidden after a first grab, so that the bone in the
    // picture comes from the card's volume alone. From here on, look points to whichever volume is
    // on show.
    if (GetParam()) {
        kit::Grab(View);
        look->SetVolumeVisibility(false);
        View.makeCurrent();
        card = std::make_unique<xVolumeVTK>(View, *Views.Volume());
        card->CreateRenderWindow(false);
        look = card.get();
    }
    vtkNew<vtkSphereSource> ball;
    ball->SetRadius(6);
    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputConnection(ball->GetOutputPort());
    vtkNew<vtkActor> actor;
    actor->SetMapper(mapper);
    actor->GetProperty()->SetColor(0, 0, 1);
    // Full ambient light keeps the ball blue whatever its angle to the light.
    actor->GetProperty()->SetAmbient(1);
    // With radius 6 it reaches from 24 to 36, well inside the bone.
    actor->SetPosition(30, 30, 30);
    View.AddActor(actor, 0);
    // Blue less red measures how much of the ball is in the pixel, and a grey brightness cancels
    // out.
    const auto blue = [&] {
        const QColor c = Middle();
        return c.blue() - c.red();
    };
    look->SetVolumeOpacity(1);
    EXPECT_LT(blue(), 20) << "the bone lies before it";
    look->SetVolumeOpacity(0.3);
    const int through = blue();
    EXPECT_GT(through, 40) << "and lets it shine through";
    // The ball now spans y -6 to 6, in front of the bone's face at y 10, and must look bluer than
    // through the bone.
    actor->SetPosition(30, 0, 30);
    EXPECT_GT(blue(), through) << "before the bone";
    View.RemoveActor(actor);
}
// Bool() runs each Solid test with false, then true, and the lambda turns these into readable test
// names.
INSTANTIATE_TEST_SUITE_P(Views, Solid, testing::Bool(),
                         [](const auto& info) { return info.param ? "card" : "processor"; });

TEST_F(Space, GeometryLeavesNoTraceInTheVolumeWhereItMoved) {
    vtkNew<vtkSphereSource> ball;
    ball->SetRadius(6);
    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputConnection(ball->GetOutputPort());
    vtkNew<vtkActor> actor;
    actor->SetMapper(mapper);
    View.AddActor(actor, 0);
    View.GetViewVolume()->SetVolumeOpacity(1);
    const auto picture = [&] {
        View.Render3DHigh();
        return kit::Grab(View);
    };
    for (const double x : {20., 26., 33.}) {
        // At y 13 the ball spans 7 to 19, so 3 units of it stand out before the face at y 10.
        actor->SetPosition(x, 13, 30);  // a part of it looks out of the bone
        picture();
    }
    const QImage moved = picture();
    // Changing the opacity and setting it back makes the volume be drawn anew. The ball stays at x
    // 33, so the fresh picture must equal the one reached by moving, and a leftover from x 20 or
    // 26 would show.
    View.GetViewVolume()->SetVolumeOpacity(0.5);
    EXPECT_NE(picture(), moved);
    View.GetViewVolume()->SetVolumeOpacity(1);
    const QImage fresh = picture();
    int different = 0;
    for (int y = 0; y < fresh.height(); ++y)
        for (int x = 0; x < fresh.width(); ++x)
            different += std::abs(qGray(fresh.pixel(x, y)) - qGray(moved.pixel(x, y))) > 3;
    EXPECT_EQ(different, 0);
    View.RemoveActor(actor);
}

TEST_F(Space, AThinSlabFollowsTheCamera) {
    const auto seen = [&] { return Middle().red() > 120; };
    EXPECT_TRUE(seen());
    const VolumePoint outside{{30, 5, 30}};
    const VolumeVector across{{0, 1, 0}};
    // The slab lies across y, at y 5 and thus in the air before the bone.
    View.GetViewVolume()->SetThinSlab(true, &outside, &across, 3);
    // The slab goes with the focal point. At y 3 it holds air and the middle is dark, at y 30 it
    // cuts the bone and the middle is bright.
    View.MoveCamera([](vtkCamera& camera) { camera.SetFocalPoint(30, 3, 30); });
    EXPECT_FALSE(seen());
    View.MoveCamera([](vtkCamera& camera) { camera.SetFocalPoint(30, 30, 30); });
    EXPECT_TRUE(seen());
    View.GetViewVolume()->SetThinSlab(false);
    EXPECT_TRUE(seen());
}

TEST_F(Space, TheThreeDMouseHoldsThePicture) {
    vtkCamera* const camera = View.GetCamera();
    const VolumePoint eye = VolumePoint::From(camera->GetPosition()),
                      focal = VolumePoint::From(camera->GetFocalPoint());
    // Three shifts come first, then an angle and its axis. A reading of 10 about the y axis turns
    // the camera by 0.05 degrees. For so small an angle, the eye's path over its distance from the
    // focal point equals the angle in radians.
    xTDxInteractorStyleCamera::OnMotionEvent(View, {0, 0, 0, 10, 0, 1, 0});
    const VolumePoint turned = VolumePoint::From(camera->GetPosition());
    EXPECT_NEAR(Length(turned - eye) / Length(eye - focal), 0.05 * M_PI / 180, 1e-6);
    EXPECT_LT(Length(VolumePoint::From(camera->GetFocalPoint()) - focal), 1e-9);
    const double scale = camera->GetParallelScale();
    // The shift of 100 in x moves the focal point by 0.5, and the 100 in z zooms by 1.1 to the
    // power 0.025, about 1.0024.
    xTDxInteractorStyleCamera::OnMotionEvent(View, {100, 0, 100, 0, 0, 0, 0});
    EXPECT_NEAR(Length(VolumePoint::From(camera->GetFocalPoint()) - focal), 0.5, 1e-9);
    EXPECT_NEAR(scale / camera->GetParallelScale(), std::pow(1.1, 0.025), 1e-9);

    xViewWidgetBase& slice = *Views.Axial->MainWidget();
    const VolumeVector normal = slice.GetWidgetNormal(), up = VolumeVector::From(slice.GetCamera()->GetViewUp());
    // A slice ignores the turn: at the rate above, 500 would be 2.5 degrees and plainly visible in
    // the up vector.
    xTDxInteractorStyleCamera::OnMotionEvent(slice, {0, 0, 0, 500, 0, 0, 1});
    EXPECT_EQ(slice.GetWidgetNormal(), normal);
    EXPECT_LT(Length(VolumeVector::From(slice.GetCamera()->GetViewUp()) - up), 1e-9);
}

TEST_F(Space, AHeldButtonFliesTheCamera) {
    View.SetPerspectiveProjection(true);
    const auto eye = [&] { return VolumePoint::From(View.GetCamera()->GetPosition()); };
    const VolumePoint start = eye();
    const VolumeVector ahead = VolumeVector::From(View.GetCamera()->GetDirectionOfProjection());
    QTest::mouseMove(&View, View.rect().center());
    QTest::mousePress(&View, Qt::LeftButton, {}, View.rect().center());
    // The flight needs the event loop, so the test waits up to ten seconds for the eye to advance
    // by 0.5 along the direction it first looked.
    EXPECT_TRUE(QTest::qWaitFor([&] { return Dot(eye() - start, ahead) > 0.5; }, 10000));
    QTest::mouseRelease(&View, Qt::LeftButton, {}, View.rect().center());
    // Read after the release. A timer still running would move the eye during the wait that
    // follows.
    const VolumePoint there = eye();
    QTest::qWait(150);
    EXPECT_EQ(eye(), there) << "the flight ends with the button";
    View.SetPerspectiveProjection(false);
    EXPECT_TRUE(View.GetCamera()->GetParallelProjection());
}

TEST_F(Space, AnOutlineIsFinishedByTheButtonOverIt) {
    TPresenterWindow& window = *Views.Axial;
    // Looked up afresh on each call, because the toolbar makes the button and removes it again.
    const auto button = [&] { return window.findChild<QWidget*>("finishButton"); };
    window.SetObjectToolbar(_CPR_CURVE_OBJECT, true);
    // Asking twice must not add a second button.
    window.SetObjectToolbar(_CPR_CURVE_OBJECT, true);
    ASSERT_EQ(window.findChildren<QWidget*>("finishButton").size(), 1);
    kit::Click(*button(), button()->rect().center());
    EXPECT_EQ(Views.Finished, 1);
    window.SetObjectToolbar(_ROI_OBJECT, false);
    EXPECT_TRUE(button()->isVisible()) << "another outline's end";
    window.SetObjectToolbar(_CPR_CURVE_OBJECT, false);
    // Gives the event loop time to remove the button.
    kit::Settle();
    EXPECT_FALSE(button());
}

TEST(CustomViews, KeepTheirNamesInTheProject) {
    CustomViews views;
    const CustomViews::Orientation side{{{0, 0, 1}}, {{1, 0, 0}}}, top{{{0, 1, 0}}, {{0, 0, -1}}};
    EXPECT_EQ(views.Add(side), "Entry 0");
    EXPECT_EQ(views.Add(top), "Entry 1");
    views.Remove("Entry 0");
    // The number of a removed view is not handed out again, so this is 2 although 0 is free.
    EXPECT_EQ(views.Add(side), "Entry 2");
    EXPECT_FALSE(views.Rename("Entry 2", "Entry 1"));
    EXPECT_TRUE(views.Rename("Entry 2", "Side"));
    xVarororAzerudiDocument document;
    views.SaveToXML(document, "VIEW::");
    CustomViews loaded;
    // Loading must replace what was there. Were it merged, three views would remain instead of
    // two.
    loaded.Add(top);
    loaded.LoadFromXML(document, "VIEW::");
    ASSERT_EQ(loaded.All().size(), 2u);
    EXPECT_EQ(loaded.All().at("Side").DirectionOfProjection, side.DirectionOfProjection);
}

TEST_F(Space, HandlesInTheSlicesSteerTheThinSlab) {
    View.SetThinSlab(true);
    kit::Settle();
    xViewWidgetBase& slice = *Views.Axial->MainWidget();
    const auto focal = [&] { return VolumePoint::From(View.GetCamera()->GetFocalPoint()); };
    const auto half = [&] { return View.GetViewVolume()->GetThinSlabHalfThickness(); };
    // The handles lie beside the line through the slab's middle.
    const auto pixel = [&](double depth) {
        const DisplayPoint at = slice.WorldToDisplay(focal() + VolumeVector{{0, depth, 0}});
        return QPoint(int(std::lround(at.v[0])), int(slice.height() - 1 - std::lround(at.v[1])));
    };
    const QPoint aside(-55, 0);
    const double before = half();
    // The shift is the way on screen that 6 units take. It is worked out before the first drag and
    // serves both.
    const QPoint edge = pixel(before), shift = pixel(before - 6) - edge;
    // Dragging the edge inward takes 6 off the half thickness.
    kit::Drag(slice, edge + aside, edge + aside + shift);
    EXPECT_NEAR(half(), before - 6, 1);
    const VolumePoint start = focal();
    // Taken anew from the focal point, so that the drag starts on the middle handle, which moves
    // the whole slab.
    const QPoint middle = pixel(0) + aside;
    kit::Drag(slice, middle, middle + shift);
    kit::Save(Views.Window, "views-slab");
    EXPECT_NEAR(Length(focal() - start), 6, 1);
    View.SetThinSlab(false);
    // With the slab gone, no tool may remain to be picked.
    EXPECT_FALSE(Views.Tools.PickTool());
}
