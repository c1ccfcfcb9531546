/*
 * Measures with real clicks in the real window and checks where the results are visible and how
 * long they can be undone. Each test opens a tool from the toolbar, clicks two points in a view
 * and finds the result by the name Distance 1. The same item is then followed through layout
 * changes, undo and bookmarks, or across neighbouring cross-sections.
 */
#include <QDialog>
#include <QMenu>

#include "VexelView/measure/TItem2D.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/tests/openwindow.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/widgets/TButton.h"

/// From the ruler's menu to the undo button, with another layout between.
TEST(Measuring, UndoOutlivesAChangeOfLayout) {
    const Program program;
    OpenWindow window;
    TLayoutManager& layout = *window->LayoutManager;
    layout.SetDesktopView(_MPR_3D_VIEW);
    kit::Settle();
    window->UpperToolbar->openRuler();
    xViewWidgetBase& view = *layout.FindImageWidget(TImageType::Axial);
    kit::Click(view, {120, 120});
    kit::Click(view, {220, 170});
    kit::Settle();
    kit::Save(*window, "planner-measured");
    // This pointer is used until the end of the test: undo and clearing only mark the item as
    // deleted, and redo takes the mark away again.
    auto* const item = dynamic_cast<TItem2D*>(window->Item2DCollection->GetItem("Distance 1"));
    ASSERT_TRUE(item);
    EXPECT_TRUE(item->IsVisible(&view));
    // A measurement comes with a bookmark of the same name, which later leads back to the slice
    // where it was made.
    EXPECT_TRUE(window->HasBookmark("Distance 1"));

    layout.SetLayoutType(_MPR_LAYOUT);
    layout.SetDesktopView(_3D_FULLSCREEN_VIEW);
    ASSERT_TRUE(window->UndoList().CanUndo());
    window->Undo();
    EXPECT_TRUE(item->IsDeleted());
    window->Redo();
    EXPECT_FALSE(item->IsDeleted());
    ASSERT_TRUE(layout.LoadBookmark("Distance 1"));
    EXPECT_TRUE(item->IsVisible(layout.FindImageWidget(TImageType::Axial)));

    window->UpperToolbar->clearAllMeasurements();
    EXPECT_TRUE(item->IsDeleted());
    // Clearing is itself an entry in the undo list, so one step brings the measurement back.
    window->Undo();
    EXPECT_FALSE(item->IsDeleted());
}

/// Neighbouring cross-sections show other bone.
TEST(Measuring, ACrossSectionKeepsItsMeasurements) {
    const Program program;
    OpenWindow window;
    AddCurve(*window);
    window->LayoutManager->SetDesktopView(_3D_CPR_CROSS_TANGENT_AXIAL);
    auto* const sections =
        dynamic_cast<TPresenterWindow2D*>(window->FindPresenterWindow(TImageType::CrossSection, false));
    // Three sections side by side give the middle one, index 1, a neighbour on either side. The
    // spacing of 3 sets them apart, so a measurement on one must not appear on the others.
    ASSERT_TRUE(sections && sections->CreateCrossSection(3, 1));
    sections->SetSpacing(3);
    window->Draw();
    kit::Settle();
    window->UpperToolbar->openRuler();
    xViewWidgetBase& middle = *sections->Views()[1];
    kit::Click(middle, {middle.width() / 3, middle.height() / 2});
    kit::Click(middle, {middle.width() * 2 / 3, middle.height() / 2});
    // Set up before the clicks, because the note's dialog opens in the course of them and would
    // otherwise wait for an answer.
    kit::WhenOpen("", [&window](QDialog& dialog) {
        kit::Save(*window, "planner-note-dialog");
        dialog.close();
    });
    window->UpperToolbar->openAnnotation();
    kit::Click(middle, {middle.width() / 3, middle.height() / 3});
    kit::Click(middle, {middle.width() * 2 / 3, middle.height() / 3});
    kit::Settle();
    const TObject3D* const item = window->Item2DCollection->GetItem("Distance 1");
    EXPECT_FALSE(item->IsVisible(sections->Views()[0]));
    EXPECT_TRUE(item->IsVisible(&middle));
    EXPECT_FALSE(item->IsVisible(sections->Views()[2]));
    QMenu* const menu = window->UpperToolbar->findChild<QMenu*>();
    // popup() returns at once, unlike exec(), so the picture can be taken while the menu is open.
    menu->popup(window->mapToGlobal({500, 60}));
    kit::Save(*window, "planner-measured-sections");
    menu->close();
}
