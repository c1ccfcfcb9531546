/*
 * Checks what views, looks and tools keep and give up: bookmarks through a project, a volume
 * template through a file, the points behind window and level, and who is told or active. The
 * round trips save from one object and load into another, so that a value can reach the second one
 * through the stored form alone. The hub and tool tests use small stand-alone listeners and tools
 * and need no window.
 */
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/views/tests/fourviews.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xVolumeVTK.h"
#include "testing/phantom/head.h"

using namespace views;

TEST(Bookmarks, ComeBackFromTheProject) {
    xVarororAzerudiDocument project;
    // Normal, up and tangent have unit length and are perpendicular: 0.6 * 0.8 - 0.8 * 0.6 = 0.
    const ViewPlane plane{{{20, 30, 40}}, {{0, 0.6, 0.8}}, {{0, 0.8, -0.6}}, {{1, 0, 0}}};
    const auto volume = [] { return Load(phantom::Head().Volume({60, 60, 50}, 2)); };
    {
        // This window is gone at the end of the block, before the second one loads.
        FourViews views(volume(), false);
        views.Axial->SetWidgetPosition3D(plane.Origin, plane.Normal, plane.ViewUp, plane.Tangent);
        views.Axial->SetFilterMode(TFilterMode::MIP, 7.5);
        views.Axial->SetWindowWL({1500, 300});
        views.Axial->SaveBookmark(7);
        views.Axial->SaveFilterToXML(project, "FILTER::");
        views.Axial->SaveBookmarksToXML(project, "VIEWS::");
    }
    FourViews views(volume(), false);
    views.Axial->LoadBookmarksFromXML(project, "VIEWS::");
    views.Axial->LoadBookmark(3);  // there is none
    // A bookmark number without an entry leaves the view as it was, still in MPR.
    EXPECT_EQ(views.Axial->MainWidget()->GetFilterMode(), TFilterMode::MPR);
    views.Axial->LoadBookmark(7);
    const xViewWidgetBase& view = *views.Axial->MainWidget();
    EXPECT_LT(Length(view.GetWidgetOrigin() - plane.Origin), 1e-9);
    EXPECT_LT(Length(view.GetWidgetNormal() + -plane.Normal), 1e-9);
    EXPECT_EQ(view.GetFilterMode(), TFilterMode::MIP);
    EXPECT_EQ(view.GetFilterThickness(), 7.5);
    EXPECT_EQ(views.Axial->GetWindowWL().Width, 1500);
    // A filter saved from the axial view can be loaded into another one.
    views.Coronal->LoadFilterFromXML(project, "FILTER::");
    EXPECT_EQ(views.Coronal->GetWindowWL().Level, 300);
}

TEST(VolumeTemplate, KeepsEverything) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("mine.3dv");
    VolumeTemplate look = VolumeTemplate::Standard("Teeth");
    look.MIP = true;
    look.Opacity = 0.25;
    look.Light.LightColor = QColor(10, 20, 30, 40);
    look.Light.Glossiness = 0.75;
    look.Thumbnail = QImage(30, 20, QImage::Format_RGB32);
    look.Thumbnail.fill(Qt::red);
    ASSERT_TRUE(look.Save(path));
    VolumeTemplate back;
    ASSERT_TRUE(back.Load(path));
    // The sizes have to agree before points 2 and 3 are looked at below.
    ASSERT_EQ(back.Points.size(), look.Points.size());
    EXPECT_EQ(back.Points[2].Intensity, look.Points[2].Intensity);
    EXPECT_EQ(back.Points[3].Green, look.Points[3].Green);
    EXPECT_TRUE(back.MIP);
    EXPECT_EQ(back.Shading, look.Shading);
    // 0.25 and 0.75 are exact in binary, so they can be compared without a tolerance.
    EXPECT_EQ(back.Opacity, 0.25);
    EXPECT_EQ(back.Light.LightColor, look.Light.LightColor);
    EXPECT_EQ(back.Light.Glossiness, 0.75);
    EXPECT_EQ(back.Thumbnail.pixelColor(5, 5), QColor(Qt::red));
    // A file that is not there gives false instead of an exception.
    EXPECT_FALSE(back.Load(folder.filePath("missing.3dv")));
}

TEST(VolumeLook, WindowAndLevelMoveTheInnerPoints) {
    FourViews views(Load(phantom::Head().Volume({60, 60, 50}, 2)));
    xVolumeVTK& volume = *views.Space->Widget3D()->GetViewVolume();
    // Five points: the outer two hold the ends of the range and the middle one marks the level,
    // here 300 at first.
    volume.SetVolumeOptions({{-1000, 0}, {100, 0}, {300, 0.5}, {500, 1}, {3000, 1}});
    volume.SetVolumeWindowLevel(800, 1000);
    int window, level;
    volume.GetVolumeWindowLevel(window, level);
    EXPECT_EQ(window, 800);
    EXPECT_EQ(level, 1000);
    EXPECT_EQ(volume.GetVolumeOptions().front().Intensity, -1000);
    // The middle point went from 300 to the new level of 1000, while the first stayed at -1000.
    EXPECT_EQ(volume.GetVolumeOptions()[2].Intensity, 1000);
    // A width of zero is refused as a whole: the level of 500 is not taken over either.
    volume.SetVolumeWindowLevel(0, 500);  // no window at all
    EXPECT_EQ(volume.GetVolumeOptions()[2].Intensity, 1000);
}

namespace {
// Counts its calls before it runs Then, which a test can swap for an action in the midst of a
// notification. The empty default keeps the call valid.
struct Listener : IxViewWidgetCameraEvent {
    int Calls = 0;
    std::function<void()> Then = [] {};
    void OnCameraChanged(IxViewWidgetCameraEvent*, xViewWidgetBase*) override { ++Calls, Then(); }
};
}  // namespace

TEST(EventHub, ListenersMayLeaveAndGoWhileTheyAreTold) {
    xEventManager hub;
    Listener first, sender;
    auto second = std::make_unique<Listener>();
    // The casts give the list one element type, which the compiler can't deduce from different
    // pointers.
    for (IxViewWidgetCameraEvent* const each :
         {static_cast<IxViewWidgetCameraEvent*>(&first), static_cast<IxViewWidgetCameraEvent*>(second.get()),
          static_cast<IxViewWidgetCameraEvent*>(&sender)}) {
        hub.Cameras.Register(each);
        hub.Cameras.Register(each);  // once is enough
    }
    // The first listener removes and destroys the second while the hub is still going through its
    // list. It unregisters before the reset, so the hub must not touch the pointer afterwards.
    first.Then = [&] {
        hub.Cameras.Unregister(second.get());
        second.reset();
    };
    hub.NotifyCameraChanged(&sender, nullptr);
    // One call despite two registrations. The sender, though registered, is not told of its own
    // change.
    EXPECT_EQ(first.Calls, 1);
    EXPECT_EQ(sender.Calls, 0);
}

TEST(ToolManager, SwitchesTools) {
    struct Tool : xActiveTool {};
    xActiveToolManager tools;
    // This maker gives nothing without a target, and the manager then refuses the tool.
    tools.Register(TActiveTool::Curve, [](QObject* target) { return target ? std::make_unique<Tool>() : nullptr; });
    tools.Register(TActiveTool::Thinslab, [](QObject*) { return nullptr; });
    QObject curve;
    EXPECT_TRUE(tools.SetTool(TActiveTool::Curve, &curve));
    EXPECT_FALSE(tools.SetTool(TActiveTool::Curve, &curve));  // in use already
    EXPECT_NE(tools.ActiveTool(), nullptr);
    EXPECT_TRUE(tools.SetTool(TActiveTool::None));
    EXPECT_FALSE(tools.SetTool(TActiveTool::Curve));  // nothing to work on
    // The failed attempt leaves no tool selected.
    EXPECT_EQ(tools.GetTool(), TActiveTool::None);
    // A maker that yields nothing does not stop this one: it counts as selected while ActiveTool
    // stays null, so callers have to check the pointer.
    EXPECT_TRUE(tools.SetTool(TActiveTool::Thinslab));  // waits for its slab
    EXPECT_EQ(tools.ActiveTool(), nullptr);
}
