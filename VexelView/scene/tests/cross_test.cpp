/*
 * Tests the cursor cross and the contrast control on three fake slice windows. The fixture builds
 * a small volume, hands it to the host, adds the standard controls and resets the cross to the
 * centre. Each test then calls a control as a mouse or slider would and reads the resulting
 * origins, normals and contrast from the windows.
 */
#include <gmock/gmock.h>

#include <numbers>

#include "VexelView/scene/TContrastControl.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/scene/tests/FakeHost.h"

using testing::DoubleNear;
using testing::ElementsAre;

namespace {

/// An MPR layout over a volume of 100 units, with the standard controls.
struct Cross : testing::Test {
    Cross() : Controls(Host) {
        VolumeSource source;
        // 100 x 100 x 50 voxels make the 500000 of Count. A slice is twice as thick as a pixel is
        // wide, 0.4 to 0.2, so it spans 2 units and the volume has 100 units along each axis.
        source.Dims = {100, 100, 50};
        source.Count = 500000;
        source.Voxels.reset(new short[source.Count]());
        source.Spacing = {0.2, 0.2, 0.4};
        source.Arrange = false;
        Host.Raw = std::move(*TRawData::Create(source));
        // The host gets the volume and the controls before these are set up, since they reach both
        // through it.
        Host.Cross = &Controls;
        Controls.AddStandardControls();
        Controls.LayoutChanged();
        Controls.EnableCursorCross();
        Control = Controls.GetActiveWheelControl(nullptr);
        Control->Reset(1);
    }
    FakeWindow& Window(TImageType type) { return Host.Window(type); }
    VolumePoint Centre() {
        VolumePoint origin;
        EXPECT_TRUE(Control->GetOrigin(origin));
        return origin;
    }

    // Must stay ahead of Controls: members are built in this order, and Controls is constructed
    // from Host.
    FakeHost Host;
    TControl3DCollection Controls;
    TCoordinateSystem* Control = nullptr;
};

}  // namespace

TEST_F(Cross, StartsInTheMiddleAndMovesOneVoxelAWheelStep) {
    EXPECT_THAT(Centre().v, ElementsAre(50, 50, 50));
    EXPECT_THAT(Window(TImageType::Coronal).Normal.v, ElementsAre(0, 1, 0));
    Control->MouseWheel(120, &Window(TImageType::Axial));
    // A delta of 120 is one step, and one voxel along z is 2 units: 50 becomes 52. Below, -1 is
    // also one full step, back along x, where a voxel is 1 unit.
    EXPECT_THAT(Centre().v, ElementsAre(50, 50, 52));
    EXPECT_EQ(Window(TImageType::Coronal).Origin, Centre()) << "all planes meet in one point";
    Control->MouseWheel(-1, &Window(TImageType::Sagittal));
    EXPECT_THAT(Centre().v, ElementsAre(49, 50, 52));
    EXPECT_FALSE(Window(TImageType::Axial).Interactive);

    // A slab is redrawn well only after the last step.
    Window(TImageType::Axial).Filter = TFilterMode::MIP;
    Control->MouseWheel(1, &Window(TImageType::Axial));
    EXPECT_TRUE(Window(TImageType::Axial).Interactive);
    Control->HighResTimeOut();
    EXPECT_FALSE(Window(TImageType::Axial).Interactive);
}

TEST_F(Cross, SlidesAlongALineAndFollowsTheSlider) {
    FakeWindow& axial = Window(TImageType::Axial);
    Control->SlideCoord({{70, 33, 0}}, &axial, 1);  // the coronal line moves up and down only
    // The mouse is at x = 70, y = 33, but the coronal plane can move along its normal y only, so x
    // stays at 50.
    EXPECT_THAT(Centre().v, ElementsAre(DoubleNear(50, 1e-9), DoubleNear(33, 1e-9), DoubleNear(50, 1e-9)));
    Control->SetSliderOrigin(12, &axial);
    EXPECT_NEAR(Centre().v[2], 12, 1e-9);
}

TEST_F(Cross, TurnsTheOtherViewsOnly) {
    Control->RotateCoord({{60, 50, 50}}, {{55, 55, 50}}, &Window(TImageType::Axial));
    EXPECT_EQ(Window(TImageType::Axial).Rotated, 0);
    // Seen from the centre, the mouse goes from (10, 0) to (5, 5), an eighth of a turn. The sign
    // is left open.
    EXPECT_NEAR(std::abs(Window(TImageType::Coronal).Rotated), std::numbers::pi / 4, 1e-9);
    Control->SetCoordinateOriginAndDirections({{1, 2, 3}}, {{0, 0, 1}}, {{1, 0, 0}}, {{0, 1, 0}});
    EXPECT_THAT(Window(TImageType::Axial).Normal.v, ElementsAre(0, 0, 1));
    // The sagittal normal points against the direction (1, 0, 0) that was passed in.
    EXPECT_THAT(Window(TImageType::Sagittal).Normal.v, ElementsAre(-1, 0, 0));
    EXPECT_THAT(Centre().v, ElementsAre(1, 2, 3));
}

TEST_F(Cross, IsShownOnSlicesUnlessHidden) {
    EXPECT_TRUE(Control->IsVisibleOnSender(&Window(TImageType::Axial)));
    FakeWindow view3D(TImageType::View3D);
    EXPECT_FALSE(Control->IsVisibleOnSender(&view3D));
    Control->DisplayMode = TCoordinateSystem::Display::Hidden;
    EXPECT_FALSE(Control->IsVisible());
}

TEST_F(Cross, SharesTheContrastOfTheAxialView) {
    Controls.SetContrastWL(300, 40);
    EXPECT_EQ(Window(TImageType::Sagittal).Shown.Width, 300);
    Window(TImageType::Axial).Shown = {1500, 700};
    Window(TImageType::Coronal).Filter = TFilterMode::MIP;
    // The axial contrast was set behind the controls' back; the layout change passes it to the
    // sagittal view, but not to the coronal slab, which still has level 40.
    Controls.LayoutChanged();
    EXPECT_EQ(Window(TImageType::Sagittal).Shown.Level, 700);
    EXPECT_EQ(Window(TImageType::Coronal).Shown.Level, 40) << "a slab keeps its own";
    EXPECT_EQ(Controls.GetActiveControl(nullptr), Control);
    Controls.ActivateContrastControl();
    EXPECT_EQ(Controls.GetActiveControl(nullptr)->GetType(), _CONTRAST_CONTROL_OBJECT);
    EXPECT_EQ(Controls.GetItem(1)->GetName(), "CursorCross2");
    // A kind that this collection can't create gives null.
    EXPECT_EQ(Controls.AddObject(_CLIP_PLANES_OBJECT), nullptr);
}
