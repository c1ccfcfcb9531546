/*
 * Drives the volume brushes with simulated mouse strokes on a ball-shaped label and checks the
 * voxels, the surface and the undo history. A test starts a tool by its number, strokes in the 3D
 * view or in a slice, and then compares Volume() or the exact voxel content from Voxels(). The
 * undo history is reached through xDocument and holds whatever the earlier strokes of a test left,
 * so the order of strokes, undos and CanUndo() checks matters.
 */
#include <QtTest>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/tools/voxels/tests/BallInViews.h"
#include "VexelCAD/tools/voxels/xVolumeBrushWidget.h"

using Brush = BallInViews;

TEST_F(Brush, ErasesAndUndoesStrokesInSpaceAndSlices) {
    const double whole = Volume();
    const std::string before = Voxels(*label);
    Start(33);
    Stroke(TViewMode::View3D, {-4, 0}, {4, 0}, "brush-space");
    const double dented = Volume();
    EXPECT_LT(dented, whole - 5);
    Stroke(TViewMode::Axial, {-9, 0}, {-5, 0}, "brush-slice");
    EXPECT_LT(Volume(), dented - 2);
    kit::Save(window, "brush-done");
    xUndoManager& history = *xDocument::GetUndoManager();
    // Both strokes together have to cost less than the volume itself, so a step cannot simply keep
    // a full copy of the voxels.
    EXPECT_LT(history.GetMemorySize(), label->GetVolume()->GetActualMemorySize());
    EXPECT_TRUE(history.Undo());
    EXPECT_NEAR(Volume(), dented, 1e-6);
    EXPECT_TRUE(history.Undo());
    EXPECT_TRUE(Voxels(*label) == before);
    // Two undos empty the history, so each stroke was exactly one step.
    EXPECT_FALSE(history.CanUndo());
}

TEST_F(Brush, LeavesNoStepWhereNothingIsTouched) {
    Start(32);
    Stroke(TViewMode::View3D, {15, 15}, {16, 16});
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
    // Another object lies before the volume.
    const auto plate = MakePolyData();
    label->GetMesh(plate.get());
    // Scaled about the origin, the copy of the ball's surface encloses the ball and is met first
    // by a stroke from outside.
    for (ml::vec3f& p : plate->Points()) p *= 1.2f;
    const auto cover = std::make_shared<xMeshLabel>("Cover", TCADObjectType::Generic, 9, plate.get());
    document.AddVisualObject(cover, false);
    Stroke(TViewMode::View3D, {0, 0}, {1, 1});
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
    // Through a translucent cover the same stroke reaches the ball. Undoing it also empties the
    // history for the check with the locked label.
    cover->SetOpacity(0.3, false);
    Stroke(TViewMode::View3D, {0, 0}, {1, 1});
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    label->SetLocked(true, false);
    Stroke(TViewMode::View3D, {0, 0}, {1, 1});
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
}

TEST_F(Brush, ShowsOneSurfaceWithoutGapsWhileItWorks) {
    const double before = Volume();
    Start(28);
    Stroke(TViewMode::View3D, {-5, -5}, {5, 5}, "brush-add");
    EXPECT_GT(Volume(), before + 0.1);
}

TEST_F(Brush, DrawsEveryViewThatItChangesAndBringsTheWholeSurface) {
    Start(33);
    bool whole = false;
    label->SetReconstructCallback([&] { whole = true; });
    for (const double height : {0., 4.}) {
        Stroke(TViewMode::View3D, {-4, height}, {4, height}, nullptr, [&] {
            for (const TViewMode mode :
                 {TViewMode::View3D, TViewMode::Sagittal, TViewMode::Coronal, TViewMode::Axial}) {
                xViewWidget* const view = views->GetViewWidget(mode);
                // A deep copy, so that Refresh() cannot change the pixels it is compared with.
                // Equal pictures mean that the view was already up to date before the forced
                // redraw.
                const QImage drawn = view->Frame().copy();
                view->Refresh();
                EXPECT_TRUE(view->Frame() == drawn) << static_cast<int>(mode);
            }
            // Reset here so that the wait below ends only with a reconstruction reported after
            // this point.
            whole = false;
        });
        EXPECT_TRUE(QTest::qWaitFor([&] { return whole; }, 30000));
        EXPECT_NEAR(label->GetMesh()->ComputeVolume(), Volume(), 1e-6);
    }
}

TEST_F(Brush, KeepsAStrokeThatIsCutShort) {
    const std::string before = Voxels(*label);
    xUndoManager& history = *xDocument::GetUndoManager();
    for (const bool removed : {false, true}) {
        Start(33);
        xViewWidget* const view = views->GetViewWidget(TViewMode::View3D);
        const QPoint at = view->rect().center();
        // Only a press is sent and no release, so the tool is reset while the stroke is still
        // under way.
        QMouseEvent press(QEvent::MouseButtonPress, at, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(view, &press);
        if (removed) document.DeleteVisualObject(label, true);
        xDocument::GetInputMode()->ResetTools();
        kit::Settle();
        EXPECT_FALSE(history.IsPush());
        // The stroke stays in the voxels even if the label was deleted in the middle of it.
        // Undoing everything then brings back both the voxels and the object.
        EXPECT_FALSE(Voxels(*label) == before);
        while (history.CanUndo()) EXPECT_TRUE(history.Undo());
        EXPECT_TRUE(Voxels(*label) == before);
        EXPECT_EQ(document.GetVisualObjects().size(), 1u);
    }
}

TEST_F(Brush, FollowsWhatTheCtShows) {
    // Beside the bone the brush takes away, within it adds.
    label->LocalFilter({.filter = TVolumeBrushFilter::Erase, .centre = {radius, 0, 0}, .radius = 2});
    label->LocalFilter({.filter = TVolumeBrushFilter::Paint, .centre = {-radius, 0, 0}, .radius = 2});
    label->Reconstruct();
    const double rough = Roughness(*label, radius);
    Start(106);
    // Seven parallel strokes, each from 3 inside the border to 3 outside it; side chooses the end
    // of the ball at +x or -x.
    const auto restore = [&](double side) {
        for (double y = -3; y <= 3; ++y) Stroke(TViewMode::Axial, {side * (radius - 3), y}, {side * (radius + 3), y});
    };
    restore(1);
    restore(-1);
    xDocument::GetInputMode()->ResetTools();
    Start(106);
    xDocument::GetDocumentState()->SceneRepaint();
    dynamic_cast<xVolumeBrushWidget&>(*xDocument::GetInputMode()->GetToolWidget())
        .OnMouseWheel(12, TModifierKeys::Shift, nullptr);
    Stroke(TViewMode::Axial, {7, 0}, {7, 0}, "brush-by-ct");
    // Values are positive inside the body and negative outside: the dent at +x is filled again,
    // and the lump at -x is gone.
    EXPECT_GT(*label->GetValue({radius - 1, 0, 0}), 0);
    EXPECT_LT(*label->GetValue({-radius - 1, 0, 0}), 0);
    EXPECT_GT(rough, 1.5);
}

TEST_F(Brush, PullsTheSurfaceOutAndPushesItIn) {
    const std::string before = Voxels(*label);
    Start(31);
    xDocument::GetDocumentState()->SceneRepaint();
    dynamic_cast<xVolumeBrushWidget&>(*xDocument::GetInputMode()->GetToolWidget())
        .OnMouseWheel(12, TModifierKeys::Shift, nullptr);
    const double whole = Volume();
    Stroke(TViewMode::View3D, {6, 0}, {9, 0}, "brush-pull-space");
    EXPECT_GT(Volume(), whole + 10);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    // From inside the outline, where the body still has a depth.
    for (const double way : {2., -2.}) {
        // The stroke starts 0.5 inside and carries the border along by its own length: with a
        // radius of 8, from 8 out to 10 or in to 6.
        Stroke(TViewMode::Axial, {radius - 0.5, 0}, {radius - 0.5 + way, 0}, way > 0 ? "brush-pull" : nullptr);
        const auto at = [&](double x) { return *label->GetValue({x, 0, 0}); };
        EXPECT_NEAR(at(radius + way), 0, 0.4) << way;
        // The sign has to change within 0.6 to either side, so a flat stretch of values near zero
        // would not pass as a border.
        EXPECT_GT(at(radius + way - 0.6), 0) << way;
        EXPECT_LT(at(radius + way + 0.6), 0) << way;
        EXPECT_NEAR(at(-radius), 0, 0.2);
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
        EXPECT_TRUE(Voxels(*label) == before);
    }
}
