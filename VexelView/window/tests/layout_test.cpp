/*
 * Runs the real window on a phantom and checks that its views agree with each other and with the
 * chosen layout. The helpers list the visible windows, fetch a view by image type and place an
 * implant in a known gap, while the tests change views or send mouse input and then compare plane
 * origins and normals. Views that cut along the arch need a curve first, so such tests call
 * AddCurve before they choose the view. Bookmarks are followed through a document into another
 * window and back into the same one.
 */
#include "VexelView/core/TRawData.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget2D.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/tests/openwindow.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"

namespace {

// Keeps the order of the layout manager's windows, and the expected lists below depend on that
// order.
std::vector<TImageType> ShownTypes(const TMainForm& form) {
    std::vector<TImageType> types;
    for (const TPresenterWindow* const window : form.LayoutManager->Windows()) {
        if (window->isVisible()) types.push_back(window->GetImageType());
    }
    return types;
}

// Dereferences what it finds, so ask only for a type that the current view has.
xViewWidgetBase& View(const TMainForm& form, TImageType type) {
    return *form.LayoutManager->FindImageWidget(type);
}

// Places nothing if no gap bears this number. Crest positions are in millimetres and pass through
// Convertmm_3D to become volume points. The implant is completed by EndDraw before it is selected
// and the crosshair is centred on it, which brings the slices to it.
void PlaceImplant(TMainForm& form, int fdi) {
    auto& items = static_cast<TItem3DCollection&>(*form.Item3DCollection);
    for (const phantom::GapTruth& gap : phantom::Head().Truth().gaps) {
        if (gap.fdi != fdi) continue;
        TImplantInfo info;
        info.name = info.guid = "Implant";
        info.diameter = 4.1, info.length = 10, info.color = 0x6fc3df;
        TImplant* const implant = items.AddImplant(info);
        implant->CreateImplantAt3DPoint(form.Volume()->Convertmm_3D({{gap.crest[0], gap.crest[1], gap.crest[2]}}),
                                        VolumeVector::From(gap.axis.data()));
        implant->EndDraw();
        items.SelectItem(implant);
        form.Control3DCollection->GetActiveWheelControl(nullptr)->SetCenter(*implant, nullptr);
        form.Draw();
    }
}

using enum TImageType;

}  // namespace

TEST(Layout, ShowsWhatTheViewPromises) {
    const Program program;
    OpenWindow window;
    TLayoutManager& layout = *window->LayoutManager;
    EXPECT_EQ(layout.GetLayoutType(), _3D_LAYOUT);
    EXPECT_EQ(ShownTypes(*window), std::vector{View3D});

    layout.SetDesktopView(_3D_CROSS_AXIAL);  // there is no curve to cut along
    EXPECT_EQ(layout.GetDesktopView(), _MPR_3D_VIEW);
    EXPECT_EQ(ShownTypes(*window), (std::vector{Axial, Coronal, Sagittal, View3D}));

    // The same call switches full screen on and, for the window that already fills it, off again,
    // back to the view before.
    layout.SetFullScreen(layout.FindPresenterWindow(Coronal, true));
    EXPECT_EQ(ShownTypes(*window), std::vector{Coronal});
    layout.SetFullScreen(layout.FindPresenterWindow(Coronal, true));
    EXPECT_EQ(layout.GetDesktopView(), _MPR_3D_VIEW);

    AddCurve(*window);
    layout.SetDesktopView(_3D_CPR_CROSS_TANGENT_AXIAL);
    EXPECT_EQ(ShownTypes(*window), (std::vector{Axial, CrossSection, Tangent, View3D, CPR}));
    // A cross-section stands upright, so its normal is nearly horizontal. For a unit normal, 0.2
    // allows a lean of about 11.5 degrees.
    EXPECT_NEAR(View(*window, CrossSection).GetWidgetNormal().v[2], 0, 0.2);
    kit::Settle(3000);
    kit::Save(*window, "planner-panorama");
    layout.SetLayoutType(_IMPLANT_LAYOUT);
    PlaceImplant(*window, 36);
    kit::Settle(3000);
    kit::Save(*window, "planner-implant-layout");

    // Another arrangement still shows the implant.
    const TObject3D* const implant = window->Item3DCollection->GetSelectedObject3D(_IMPLANT_OBJECT);
    // Two changes in a row, so the implant's place has to survive a view in between as well.
    layout.SetDesktopView(_3D_CROSS_CPR);
    layout.SetDesktopView(_3D_CROSS_TANGENT_AXIAL);
    for (const TImageType type : {Axial, CrossSection}) {
        const xViewWidgetBase& view = View(*window, type);
        // The offset's part along the normal is the implant's distance from the plane; at most 0.5
        // means that the slice cuts through its origin.
        const VolumeVector off = implant->GetFrame()->Origin - view.GetWidgetOrigin();
        EXPECT_NEAR(views::Dot(off, view.GetWidgetNormal()), 0, 0.5) << int(type);
    }

    // Back on the slices they stand upright, where the user was.
    const VolumePoint place = View(*window, Axial).GetWidgetOrigin();
    // The place is read before this change, since the views are set anew by it. The comparisons
    // are exact: normals return to the axes and the origin is carried over unchanged.
    layout.SetDesktopView(_MPR_VIEW);
    EXPECT_EQ(View(*window, Sagittal).GetWidgetNormal(), (VolumeVector{{1, 0, 0}}));
    EXPECT_EQ(View(*window, Coronal).GetWidgetOrigin(), place);
}

TEST(Layout, CrosshairTiesTheViews) {
    const Program program;
    OpenWindow window;
    window->LayoutManager->SetDesktopView(_MPR_3D_VIEW);
    kit::Settle();
    xViewWidgetBase& axial = View(*window, Axial);
    const VolumePoint before = axial.GetWidgetOrigin();
    kit::Wheel(axial, {60, 60}, 3);
    // The sign is kept, because the coronal view must follow in the same direction; only the step
    // of 3 is checked without it.
    const double moved = axial.GetWidgetOrigin().v[2] - before.v[2];
    EXPECT_NEAR(std::abs(moved), 3, 1e-6);
    EXPECT_NEAR(View(*window, Coronal).GetWidgetOrigin().v[2], before.v[2] + moved, 1e-6);

    const QPoint at(axial.width() / 3, axial.height() / 3);
    // Widget rows count from the top, display rows from the bottom: in a view 300 high, row 100
    // becomes 299 - 100 = 199. The target is computed before the click, while the view is still as
    // the user sees it.
    const VolumePoint wanted = axial.DisplayToWorld(at.x(), axial.height() - 1 - at.y());
    kit::Click(axial, at);
    EXPECT_NEAR(View(*window, Sagittal).GetWidgetOrigin().v[0], wanted.v[0], 1);
    EXPECT_NEAR(View(*window, Coronal).GetWidgetOrigin().v[1], wanted.v[1], 1);
}

TEST(Layout, DraggingSetsWindowAndLevelOfAllSlices) {
    const Program program;
    OpenWindow window;
    window->LayoutManager->SetDesktopView(_MPR_VIEW);
    kit::Settle();
    double width = 0, level = 0, otherWidth = 0, otherLevel = 0;
    View(*window, Axial).GetScalarRange(width, level);
    // The drag goes 60 across and 30 down, so that both width and level have to change.
    kit::Drag(View(*window, Axial), {100, 100}, {160, 130}, Qt::LeftButton, Qt::ControlModifier);
    View(*window, Axial).GetScalarRange(otherWidth, otherLevel);
    EXPECT_NE(width, otherWidth);
    EXPECT_NE(level, otherLevel);
    // Reuses the first pair for another slice after the drag, so the comparison is now between two
    // views, not between before and after.
    View(*window, Sagittal).GetScalarRange(width, level);
    EXPECT_EQ(width, otherWidth);
    EXPECT_EQ(level, otherLevel);
}

TEST(Layout, BookmarksBringViewsBackAlsoFromAProject) {
    const Program program;
    OpenWindow window;
    TLayoutManager& layout = *window->LayoutManager;
    layout.SetDesktopView(_MPR_VIEW);
    // Only x varies, so the sagittal origin tells which bookmark was loaded.
    const auto place = [&window](double x) {
        auto* const cross = window->Control3DCollection->GetActiveWheelControl(nullptr);
        cross->SetCenter(VolumePoint{{x, 80, 70}}, nullptr);
    };
    for (const double x : {10, 20, 30}) {
        place(x);
        ASSERT_TRUE(layout.SaveBookmark(QString::number(x), nullptr));
    }
    // Deleted before saving, so two bookmarks reach the document and 10 must be unknown in the
    // later window.
    layout.DeleteBookmark("10");
    xVarororAzerudiDocument document;
    layout.SaveBookmarksToXML(document, "BOOKMARKS::");

    OpenWindow later;
    TLayoutManager& again = *later->LayoutManager;
    again.LoadBookmarksFromXML(document, "BOOKMARKS::");
    EXPECT_EQ(again.GetBookmarkCount(), 2);
    ASSERT_TRUE(again.SaveBookmark("new", nullptr));
    EXPECT_EQ(again.GetBookmarkIndexID("new"), 3);  // its windows' states are its own
    ASSERT_TRUE(again.LoadBookmark("20"));
    // This window was never put into this view by the test, so the bookmark must have brought it.
    EXPECT_EQ(again.GetDesktopView(), _MPR_VIEW);
    EXPECT_NEAR(View(*later, Sagittal).GetWidgetOrigin().v[0], 20, 1e-6);
    EXPECT_FALSE(again.LoadBookmark("10"));

    document.SetData("BOOKMARKS::LAYOUT::BOOKMARKS_COUNT", 2'000'000'000);  // a damaged count
    again.LoadBookmarksFromXML(document, "BOOKMARKS::");
    // Loading adds to what is there: 20, 30 and new, plus 20 and 30 once more, make 5. The entries
    // really present decide, not the count of two billion.
    EXPECT_EQ(again.GetBookmarkCount(), 5);
}

TEST(Layout, BookmarksBringTheCrossSectionBackAsItWasTurned) {
    const Program program;
    OpenWindow window;
    AddCurve(*window);
    TLayoutManager& layout = *window->LayoutManager;
    layout.SetDesktopView(_3D_CPR_CROSS_TANGENT_AXIAL);
    auto* const control =
        qobject_cast<TDentalCoordinate*>(window->Control3DCollection->GetObject3D(_DENTAL_COORDINATE_OBJECT));
    ASSERT_TRUE(control && control->IsEnabled());
    // Returns the section's normal after the turn, in radians for both angles.
    const auto turn = [&](double tilt, double aboutVertical) {
        control->RotateAroundCross(tilt);
        control->RotateAroundViewUp(aboutVertical);
        return View(*window, CrossSection).GetWidgetNormal();
    };
    const VolumeVector measured = turn(0.35, 0.2);
    ASSERT_TRUE(layout.SaveBookmark("Distance 1", nullptr));
    xVarororAzerudiDocument document;
    layout.SaveBookmarksToXML(document, "BOOKMARKS::");
    layout.LoadBookmarksFromXML(document, "BOOKMARKS::");
    // Zero angles must first take the section away from the measured direction. Without this the
    // last check would pass even if loading the bookmark did nothing.
    EXPECT_GT(views::Length(turn(0, 0) - measured), 0.2);
    ASSERT_TRUE(layout.LoadBookmark("Distance 1"));
    EXPECT_LT(views::Length(View(*window, CrossSection).GetWidgetNormal() - measured), 1e-3);
}

TEST(Layout, TheImplantStepBeginsWithAllImplantsInSight) {
    const Program program;
    OpenWindow window;
    PlaceImplant(*window, 36);
    TObject3D* const implant = window->Item3DCollection->GetSelectedObject3D(_IMPLANT_OBJECT);
    ASSERT_TRUE(implant);
    TLayoutManager& layout = *window->LayoutManager;
    // Leaves for another layout first, so that the implant step is really entered below.
    layout.SetLayoutType(_MPR_LAYOUT);
    implant->SetVisible(false);
    layout.SetLayoutType(_IMPLANT_LAYOUT);
    EXPECT_TRUE(implant->IsVisible());
    implant->SetVisible(false);
    // Setting the layout that is already active is not a new entry, so what the user has hidden
    // stays hidden.
    layout.SetLayoutType(_IMPLANT_LAYOUT);
    EXPECT_FALSE(implant->IsVisible()) << "hidden in this step";
}
