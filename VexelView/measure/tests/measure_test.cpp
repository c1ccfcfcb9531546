/*
 * Tests measuring from the mouse click to the saved project, mostly against a steel rod whose ends
 * are known. The helpers choose a grid around the rod and turn a slice so that the rod lies in it,
 * which makes 10 mm the expected length whatever the view. Later tests build on drawn items to
 * check undo, giving up, naming, saving and damaged records. Label placing is tested without a
 * window, and sculpting is judged by the voxels it changes.
 */
#include <gmock/gmock.h>
#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include <QApplication>
#include <QDialog>
#include <QPlainTextEdit>
#include <QTemporaryDir>
#include <random>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/measure/LabelPlace.h"
#include "VexelView/measure/TAnnotationsDialog.h"
#include "VexelView/measure/TPolygon.h"
#include "VexelView/measure/tests/MeasureWindow.h"
#include "VexelView/measure/xMeasurementTool.h"
#include "VexelView/measure/xMeasurementsTool.h"
#include "VexelView/views/TInfo.h"

using enum TItem2DCollection::Mode;

namespace {

// Null or another kind of item gives -1, which fails a comparison with a length instead of
// crashing.
double Millimetres(const TItem2D* item) {
    const auto* const distance = dynamic_cast<const TDistance*>(item);
    return distance ? distance->Length(distance->Points()).mm : -1;
}

/// Around the rod, in cubic or in flat voxels.
phantom::Grid RodGrid(phantom::Point spacing = {0.25, 0.25, 0.25}) {
    // The block is 30 mm wide each way whatever the spacing: 0.25 gives 120 voxels and 0.5 gives
    // 60. The rod thus stays inside it while the voxel shape varies.
    phantom::Grid grid{{}, spacing, {30, -14, -30}};
    for (int a = 0; a < 3; ++a) grid.size[a] = int(30 / spacing[a]);
    return grid;
}

/// Lays the slice through the rod, turned about it, and shows it large.
xViewWidgetBase& FaceRod(MeasureWindow& window, TPresenterWindow2D& presenter, double degrees = 0) {
    const VolumePoint a = window.At(PlanWindow::Truth().rod[0]), b = window.At(PlanWindow::Truth().rod[1]);
    xViewWidgetBase& view = *presenter.MainWidget();
    const VolumeVector along = views::Unit(b - a);
    // Picks the up direction nearest to the view's own, y for one that stands along y and -z
    // otherwise. Turning it about the rod tilts the slice while the rod stays in it, so the length
    // isn't foreshortened at any angle.
    const VolumeVector across =
        std::abs(view.GetWidgetViewUp().v[1]) > 0.9 ? VolumeVector{{0, 1, 0}} : VolumeVector{{0, 0, -1}};
    const VolumeVector up = views::Rotated(across, degrees * M_PI / 180, along);
    const VolumePoint middle = a + (b - a) * 0.5;
    view.SetWidgetPosition3D({middle, views::Cross(along, up), up, along});
    // The new position has to be drawn before panning and zooming, since the zoom factor is taken
    // from the scale on the display.
    window.Draw();
    kit::Settle();
    view.PanToPosition3D(&middle);
    // Brings the rod to 350 pixels: if it takes 70 now, the factor is 5. At that size a click
    // rounded to a whole pixel is off by less than 0.03 mm.
    view.StepZoom(350 / view.WorldToDisplayScalar(views::Length(b - a)));
    window.Draw();
    kit::Settle();
    return view;
}

}  // namespace

TEST(Measure, TheRodIsTenMillimetresLongInEverySlice) {
    for (const phantom::Point& spacing : {phantom::Point{0.25, 0.25, 0.25}, {0.3, 0.2, 0.5}}) {
        // The grid is fixed when the window is built, so each spacing needs its own. Unequal
        // voxels would show a length that was counted in voxels instead of millimetres.
        MeasureWindow window(RodGrid(spacing));
        const VolumePoint a = window.At(PlanWindow::Truth().rod[0]), b = window.At(PlanWindow::Truth().rod[1]);
        for (const auto& [presenter, degrees] :
             {std::pair{window.Axial, 0}, {window.Coronal, 0}, {window.Sagittal, 35}}) {
            xViewWidgetBase& view = FaceRod(window, *presenter, degrees);
            const TItem2D* const item = window.Draw(DrawDistance, view, {a, b});
            EXPECT_NEAR(Millimetres(item), 10, 0.05);
            // The label is compared as well as the number, since it is rounded to one decimal on
            // its own.
            EXPECT_EQ(item->GetStdInfoString(), "10.0 mm");
            EXPECT_TRUE(item->IsVisible(&view));
        }
        kit::Save(window.Window, spacing[2] < 0.3 ? "measure-rod" : "measure-rod-flat");
    }
}

TEST(Measure, AnglesAndDensitiesAgreeWithTheTruth) {
    MeasureWindow window(RodGrid());
    const VolumePoint a = window.At(PlanWindow::Truth().rod[0]), b = window.At(PlanWindow::Truth().rod[1]);
    xViewWidgetBase& view = FaceRod(window, *window.Axial);
    const VolumeVector along = views::Unit(b - a), up = view.GetWidgetViewUp();
    const double mm = 4;  // units
    for (const double degrees : {25.0, 90.0, 155.0}) {
        const VolumeVector side = views::Rotated(along, degrees * M_PI / 180, view.GetWidgetNormal());
        // The first click is the corner of the angle: both arms start at a, one along the rod and
        // one turned from it by the wanted degrees. Their lengths of 10 and 9 mm don't affect the
        // result.
        const TItem2D* const angle = window.Draw(DrawAngle, view, {a, b, a + side * (9 * mm)});
        EXPECT_NEAR(TAngle::Degrees(angle->Points()), degrees, 0.3);
    }
    kit::Save(window.Window, "measure-angles");

    // A box of 8 x 2 mm within the steel.
    const auto corner = [&](double x, double y) { return a + along * (x * mm) + up * (y * mm); };
    // The region is clicked by hand because it has no fixed number of points. The corners span 8
    // by 2 mm, so the area is 16 mm² and the perimeter 2 * (8 + 2) = 20 mm.
    window.Measured.SetMode(DrawRegion);
    for (const VolumePoint& at : {corner(1, -1), corner(9, -1), corner(9, 1), corner(1, 1)})
        kit::Click(view, MeasureWindow::Pixel(view, at));
    // The right click closes the outline. It adds no point of its own, or the area below would be
    // far from 16.
    kit::Click(view, {40, 40}, Qt::RightButton);
    const RegionStatistic& steel = dynamic_cast<const TPolygon&>(*window.Last()).Statistic();
    const int value = *window.Volume()->GetRawIntensityValue(corner(5, 0));
    EXPECT_NEAR(steel.Area, 16, 0.5);
    EXPECT_NEAR(steel.Length, 20, 0.3);
    // The box lies wholly within even steel, so average and maximum equal the value at its middle
    // and the deviation is nearly 0. A pixel from outside the outline would spoil all three.
    EXPECT_NEAR(steel.Avg, value, 1);
    EXPECT_EQ(steel.Max, value);
    EXPECT_NEAR(steel.StdDev, 0, 1);
    kit::Save(window.Window, "measure-region");
}

TEST(Measure, WorksInThePanoramaAndIn3D) {
    MeasureWindow window(RodGrid(), true);
    const VolumePoint a = window.At(PlanWindow::Truth().rod[0]), b = window.At(PlanWindow::Truth().rod[1]);
    window.ShowPanorama();
    TCPRCurve& curve = *FindCurrentCPR(window.Items);
    while (curve.GetPointCount() > 0) curve.DeletePoint(0);
    // Replaces the curve by a straight one through the rod, from 8 mm before a to 8 mm behind b.
    // Along a straight piece the panorama shows true lengths, so 10 mm is expected there too.
    for (const double t : {-0.8, 0.0, 1.0, 1.8}) curve.AppendPoint(a + (b - a) * t);
    kit::Settle();
    xViewWidgetCPR& flat = *window.Panorama->Panorama();
    flat.SetZoomToFitTarget();
    kit::Settle();
    // A measurement in the panorama keeps its points in the flat picture, not in the volume, so
    // the rod's ends are converted with the curve as it is at the time of the call.
    const auto inPicture = [&](const VolumePoint& p) {
        const PanoramaPoint place = flat.Convert3D_CPR(p);
        return VolumePoint::From(place);
    };
    const TItem2D* const drawn = window.Draw(DrawDistance, flat, {inPicture(a), inPicture(b)});
    EXPECT_NEAR(Millimetres(drawn), 10, 0.15);
    EXPECT_FALSE(drawn->IsVisible(window.Axial->MainWidget()));

    // Another height or another curve leaves it on the rod, and the way back where it was.
    const std::vector<VolumePoint> first = drawn->Points();
    const auto expectOnRod = [&](const char* after) {
        for (const int end : {0, 1})
            EXPECT_LT(views::Length(drawn->Points()[std::size_t(end)] - inPicture(end ? b : a)), 3) << after;
    };
    const double height = curve.GetCPRHeight();
    xVarororAzerudiDocument project;
    // Saved at the full height and read after it is halved, so loading must fit the points to the
    // present curve.
    ASSERT_TRUE(drawn->SaveToXML(project, "ITEM::"));
    curve.SetCPRHeight(height / 2);
    curve.CalculateCPR(true);
    TDistance read(window);
    ASSERT_TRUE(read.LoadFromXML(project, "ITEM::"));
    EXPECT_LT(views::Length(read.Points()[0] - drawn->Points()[0]), 1) << "from a project with another height";
    // Makes sure that the new height did shift the picture; otherwise the check that follows would
    // prove nothing.
    EXPECT_GT(views::Length(drawn->Points()[0] - first[0]), 10);
    expectOnRod("another height");
    curve.SetCPRHeight(height);
    curve.CalculateCPR(true);
    EXPECT_LT(views::Length(drawn->Points()[0] - first[0]), 0.5);
    // The curve now starts at a instead of 8 mm before it, so the same place on the rod has
    // another place in the picture.
    curve.DeletePoint(0);
    expectOnRod("a shorter curve");
    EXPECT_NEAR(Millimetres(drawn), 10, 0.15);

    // Turned images take the curve along, then its measurements.
    const std::vector<VolumePoint> before = drawn->Points();
    vtkNew<vtkTransform> turn;
    // VTK puts later steps before earlier ones by default, so points are turned by 30 degrees
    // first and then shifted by 20.
    turn->Translate(20, 0, 0);
    turn->RotateZ(30);
    std::array<double, 16> matrix;
    std::copy_n(turn->GetMatrix()->GetData(), 16, matrix.begin());
    curve.TransfromCPR(turn);
    const_cast<TItem2D*>(drawn)->ApplyTransform(matrix);
    // Curve and item turn together, so the places in the flat picture hardly change although the
    // volume places do.
    for (const std::size_t end : {0, 1}) EXPECT_LT(views::Length(drawn->Points()[end] - before[end]), 2) << "turned";
    turn->Inverse();
    // The array is a copy of the matrix and has to be filled again after the inversion. Turning
    // back puts the curve where it was before the 3-D view is used.
    std::copy_n(turn->GetMatrix()->GetData(), 16, matrix.begin());
    curve.TransfromCPR(turn);
    const_cast<TItem2D*>(drawn)->ApplyTransform(matrix);

    xViewWidgetBase& space = *window.Space->MainWidget();
    // Clicks 4 percent inside either end, so that both hit the rod's surface and not the
    // background at its edge. What is left is 92 percent of 10 mm, that is 9.2.
    const TItem2D* const solid = window.Draw(DrawDistance, space, {a + (b - a) * 0.04, b - (b - a) * 0.04});
    EXPECT_NEAR(Millimetres(solid), 9.2, 0.3);
    kit::Save(window.Window, "measure-panorama");
}

TEST(Measure, EveryChangeCanBeUndone) {
    MeasureWindow window(RodGrid());
    const VolumePoint a = window.At(PlanWindow::Truth().rod[0]), b = window.At(PlanWindow::Truth().rod[1]);
    xViewWidgetBase& view = FaceRod(window, *window.Axial);
    TItem2D& item = *window.Draw(DrawDistance, view, {a, b});
    const auto drawn = item.Points();
    // With the rod 350 pixels long, the end moves to 280 along and 50 across, about 284 pixels or
    // 8.1 mm, hence less than 9. The other end must not move.
    kit::Drag(view, MeasureWindow::Pixel(view, b), MeasureWindow::Pixel(view, b) + QPoint(-70, 50));
    const auto moved = item.Points();
    EXPECT_EQ(moved[0], drawn[0]);
    EXPECT_LT(Millimetres(&item), 9);
    const auto& tool = *dynamic_cast<const xMeasurementsTool*>(window.Tools.MeasurementsTool());
    // The label's place is asked of the tool that draws it, because it is chosen at drawing time.
    // The drag then leaves it at 400, 60, where the right click below finds it.
    const QPoint label = tool.Tools()[0]->LabelRect(&view).center().toPoint();
    kit::Drag(view, label, {400, 60});
    EXPECT_TRUE(item.IsLabelMoved());
    kit::Save(window.Window, "measure-moved");
    // Has to be set before the click, which reads it in place of a menu.
    window.MenuChoice = "deleteobject";
    kit::Click(view, {400, 60}, Qt::RightButton);
    EXPECT_THAT(window.Questions, testing::ElementsAre("Do you want to delete Distance Distance 1?"));
    EXPECT_TRUE(item.IsDeleted());
    EXPECT_FALSE(item.IsVisible(&view));

    // Drawing, moving the end, moving the label and deleting make one step each; they are taken
    // back below in the opposite order.
    ASSERT_EQ(window.Undo.Count(), 4);
    window.Undo.Undo();
    EXPECT_TRUE(item.IsVisible(&view));
    window.Undo.Undo();
    EXPECT_FALSE(item.IsLabelMoved());
    window.Undo.Undo();
    EXPECT_EQ(item.Points(), drawn);
    EXPECT_EQ(item.GetStdInfoString(), "10.0 mm");
    // Taking back the drawing hides the item and doesn't destroy it, so the reference stays valid
    // for the redo.
    window.Undo.Undo();
    EXPECT_TRUE(item.IsDeleted());
    while (window.Undo.CanRedo()) window.Undo.Redo();
    EXPECT_TRUE(item.IsDeleted());
    // Redo restores the moved end as well, though the item ends up deleted again.
    EXPECT_EQ(item.Points(), moved);
    // Takes back the deletion, so that two visible items are there for the next part.
    window.Undo.Undo();

    window.Draw(DrawAngle, view, {a, b, a + (b - a) * 0.5 + view.GetWidgetViewUp() * 20});
    // Both items go in one step; a single undo has to bring both back.
    window.Measured.DeleteMeasurements(false);
    EXPECT_TRUE(item.IsDeleted() && window.Last()->IsDeleted());
    window.Undo.Undo();  // all of them at once
    EXPECT_FALSE(item.IsDeleted() || window.Last()->IsDeleted());
}

TEST(Measure, UndoAndRedoGiveThePlanAndItsMeasurementsBackExactly) {
    MeasureWindow window({{110, 100, 80}, {1, 1, 1}, {0, 42, 2}});
    xViewWidgetBase& view = *window.Coronal->MainWidget();
    const auto at = [&view](int x, int y) { return view.DisplayToWorld(x, y); };
    std::vector<TItem2D*> drawn{window.Draw(DrawDistance, view, {at(100, 100), at(220, 130)}),
                                window.Draw(DrawAngle, view, {at(300, 100), at(420, 130), at(330, 200)})};
    TImplant* const implant = window.PlaceInGap(36, 4, 10);
    // Drawing and placing left steps of their own; without them the stack holds just the 200 edits
    // below.
    window.Undo.ClearUndoStack();

    const QTemporaryDir folder;
    // Writes both collections to a file and returns its bytes, so a difference in anything the
    // project keeps shows up, not only in values the test thought of.
    const auto saved = [&] {
        xVarororAzerudiDocument document;
        EXPECT_TRUE(window.Items.SaveToXML(document, "COLLECTION_3D::"));
        EXPECT_TRUE(window.Measured.SaveToXML(document, "COLLECTION_2D::"));
        EXPECT_TRUE(document.SaveCXml(folder.filePath("plan")));
        QFile file(folder.filePath("plan"));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    };
    // The fixed seed repeats the same edits in each run of a build, so a failing step can be found
    // again.
    std::mt19937 random(7);
    std::uniform_real_distribution<double> unit(-1, 1);
    const auto vector = [&] { return VolumeVector{{unit(random), unit(random), unit(random)}}; };
    // Entry 0 is the plan before the first edit and entry n the plan after n edits, 201 in all.
    std::vector<QByteArray> states{saved()};
    for (int step = 0; step < 200; ++step) {
        TItem2D& item = *drawn[random() % 2];
        const int change = int(random() % 5);
        // The step opens on the object before it is changed, since its old state has to be kept.
        // Changes 0 to 2 concern a measurement, 3 and 4 the implant; the cast gives both branches
        // a common type.
        const int number =
            window.Undo.StartUndoOperation(change < 3 ? static_cast<TUndoObject*>(&item) : implant, "Edit");
        if (change == 0) item.Points()[random() % item.Points().size()] = at(int(random() % 500), int(random() % 300));
        if (change == 1) item.MoveLabel(at(int(random() % 500), int(random() % 300)));
        // Deletes or brings back by turns. A deleted item may still be edited: the saved bytes
        // then stay the same, but the step counts all the same.
        if (change == 2) item.IsDeleted() ? item.SetDeleted(false) : item.DeleteObject();
        if (change == 3) implant->Move(vector() * 5);
        if (change == 4) implant->RotateImplantFi(unit(random), vector(), TurnAbout::Bottom);
        window.Undo.EndUndoOperation(number);
        states.push_back(saved());
    }
    // Undoing the last edit, number 199 from zero, must give entry 199, and the last undo entry 0.
    // It stops at the first difference, as later ones would only follow from it.
    for (int step = 199; step >= 0; --step) {
        ASSERT_TRUE(window.Undo.Undo());
        ASSERT_EQ(saved(), states[step]) << "undo " << step;
    }
    // The first redo leads to entry 1, so this count starts and ends one higher than the undo.
    for (int step = 1; step <= 200; ++step) {
        ASSERT_TRUE(window.Undo.Redo());
        ASSERT_EQ(saved(), states[step]) << "redo " << step;
    }
}

TEST(Measure, ADrawingCanBeGivenUp) {
    MeasureWindow window(RodGrid());
    xViewWidgetBase& view = *window.Axial->MainWidget();
    const auto names = [&window] {
        QStringList found;
        for (const TObject3D* const item : window.Measured.AllItems()) found << item->GetName();
        return found;
    };
    window.Measured.SetMode(DrawDistance);
    window.Measured.SetMode(DrawAngle);  // nothing was drawn yet
    EXPECT_THAT(names(), testing::ElementsAre("Angle 1"));
    kit::Click(view, {100, 100});
    // One click has been made, so the change of mode is refused and the begun angle stays. An item
    // without clicks is replaced, as above.
    window.Measured.SetMode(DrawDistance);
    EXPECT_THAT(names(), testing::ElementsAre("Angle 1"));
    // A right click before the angle is complete takes it out of the list altogether, not just
    // hidden, and leaves nothing to undo.
    kit::Click(view, {150, 100}, Qt::RightButton);
    EXPECT_THAT(names(), testing::IsEmpty());
    EXPECT_EQ(window.Undo.Count(), 0);
}

TEST(Measure, NotesAreNamedAfterTheirText) {
    MeasureWindow window(RodGrid());
    window.Bookmarks << "Thin_bone";
    // Set up before drawing, because the dialog opens while the clicks are being handled and needs
    // someone to answer it.
    kit::WhenOpen("TAnnotationsDialog", [](QDialog& dialog) {
        dialog.findChild<QPlainTextEdit*>()->setPlainText("Thin bone here\nGraft first?");
        kit::Save(dialog, "measure-note-dialog");
        static_cast<TAnnotationsDialog&>(dialog).finished();
    });
    const auto* const note = dynamic_cast<const TAnnotations*>(window.Draw(
        DrawAnnotation, *window.Axial->MainWidget(),
        {window.Axial->MainWidget()->DisplayToWorld(200, 100), window.Axial->MainWidget()->DisplayToWorld(300, 200)}));
    EXPECT_EQ(note->GetStdInfoString(), "Thin bone here\nGraft first?");
    // The text leads to Thin_bone, which is already a bookmark, so an underscore is added to keep
    // the names apart.
    EXPECT_EQ(note->GetName(), "Thin_bone_");
    EXPECT_THAT(window.Bookmarks, testing::ElementsAre("Thin_bone", "Thin_bone_"));
    kit::Save(window.Window, "measure-note");
}

TEST(Measure, ProjectsKeepMeasurements) {
    MeasureWindow window(RodGrid());
    xViewWidgetBase& view = *window.Coronal->MainWidget();
    const auto at = [&view](int x, int y) { return view.DisplayToWorld(x, y); };
    window.Draw(DrawDistance, view, {at(100, 100), at(220, 130)});
    window.Draw(DrawAngle, view, {at(300, 100), at(420, 130), at(330, 200)});
    window.Last()->MoveLabel(at(400, 250));
    // The deleted item stays in the list but isn't written, so two of three are expected after
    // loading.
    window.Measured.DeleteItem("Distance 1");
    window.Draw(DrawDistance, view, {at(120, 200), at(220, 230)});
    xVarororAzerudiDocument document;
    ASSERT_TRUE(window.Measured.SaveToXML(document, "COLLECTION_2D::"));

    TItem2DCollection loaded(window);
    ASSERT_TRUE(loaded.LoadFromXML(document, "COLLECTION_2D::"));
    ASSERT_EQ(loaded.GetItemCount(), 2);
    for (const TObject3D* const item : loaded.AllItems()) {
        const auto& copy = dynamic_cast<const TItem2D&>(*item);
        // Looked up by name, since the hidden item shifts the indexes of the original list.
        const auto& saved = dynamic_cast<const TItem2D&>(*window.Measured.GetItem(item->GetName()));
        EXPECT_EQ(copy.Points(), saved.Points());
        EXPECT_EQ(copy.GetStdInfoString(), saved.GetStdInfoString());
        EXPECT_EQ(copy.ViewType(), saved.ViewType());
        EXPECT_EQ(copy.IsLabelMoved(), saved.IsLabelMoved());
        EXPECT_TRUE(copy.IsVisible(&view));
    }
    // Numbering goes on from the highest number read, 2, and not from the count of distances,
    // which is 1 and would give a number twice.
    EXPECT_EQ(loaded.AddObject(_DISTANCE_OBJECT)->GetName(), "Distance 3");

    // Nobody believes a damaged count; the record stays as it is.
    document.SetData("COLLECTION_2D::OBJECT_0::SHAPE_POINTS", 2'000'000'000);
    TItem2DCollection damaged(window);
    // Loading reports the failure but goes on to the next record, so one item is read and one is
    // counted as unread.
    EXPECT_FALSE(damaged.LoadFromXML(document, "COLLECTION_2D::"));
    EXPECT_EQ(damaged.GetItemCount(), 1);
    EXPECT_EQ(damaged.UnreadRecords(), 1);
    // The two local collections are destroyed before the window's destructor runs, so the tool is
    // taken off here already.
    window.Tools.SetMeasurementsWidget(nullptr);
}

TEST(LabelPlace, KeepsOffWhatIsMeasured) {
    const QRectF view(0, 0, 600, 400);
    const QSizeF size(70, 22);
    // A level line, one across the whole view, one close to the left edge and one shorter than the
    // label: each leaves the label different room.
    const QPolygonF lines[] = {QVector<QPointF>{{100, 100}, {300, 100}}, QVector<QPointF>{{10, 390}, {590, 10}},
                               QVector<QPointF>{{2, 2}, {2, 300}}, QVector<QPointF>{{200, 200}, {210, 200}}};
    for (const QPolygonF& line : lines) {
        QList<QPolygonF> taken;
        // Each label placed is taken for the next, so three in a row must find three separate
        // places near the same line.
        for (int i = 0; i < 3; ++i) {
            const QRectF label = PlaceLabel(size, line, false, line.boundingRect().center(), view, taken, 9);
            EXPECT_TRUE(view.contains(label));
            // Tries the line in steps of a hundredth, as a label may cover its middle without
            // touching either end.
            for (double t = 0; t <= 1; t += 0.01) EXPECT_FALSE(label.contains(line[0] + (line[1] - line[0]) * t));
            for (const QPolygonF& other : taken) EXPECT_FALSE(label.intersects(other.boundingRect()));
            taken << QPolygonF(label);
        }
    }
    // The wanted place is the middle of the region, 275, 175, yet a closed outline has to stay
    // free as a whole, inside as well as on its edge.
    const QPolygonF region(QRectF(200, 100, 150, 150));
    EXPECT_FALSE(PlaceLabel(size, region, true, {275, 175}, view, {}, 9).intersects(region.boundingRect()));
}

TEST(Sculpting, CutsWhatLiesBehindTheOutline) {
    for (const bool inverted : {false, true}) {
        MeasureWindow window(RodGrid({0.5, 0.5, 0.5}), true, {800, 600});
        const VolumePoint a = window.At(PlanWindow::Truth().rod[0]), b = window.At(PlanWindow::Truth().rod[1]);
        const VolumePoint cut = a + (b - a) * 0.2, kept = a + (b - a) * 0.8;
        xViewWidgetBase& view = *window.Space->MainWidget();
        const QPoint middle = MeasureWindow::Pixel(view, a + (b - a) * 0.5), end = MeasureWindow::Pixel(view, a);
        // Mirrors the middle about the end at a: with the end at 300 and the middle at 400 the
        // outline runs from 200 to 400. The rod's first half is inside it and the second half
        // outside.
        const int left = 2 * end.x() - middle.x();
        window.Measured.SetMode(Sculpt);
        for (const QPoint& at : {QPoint(left, middle.y() - 30),
                                 {middle.x(), middle.y() - 30},
                                 {middle.x(), middle.y() + 30},
                                 {left, middle.y() + 30}})
            kit::Click(view, at);
        kit::Click(view, middle, Qt::RightButton);
        auto& outline = dynamic_cast<TPolygon&>(*window.Last());
        // The right click only ends the drawing; the volume stays whole until the cut is asked
        // for.
        EXPECT_EQ(outline.GetMode(), _SCULPT_MODE);
        outline.SetInverted(inverted);
        TRawData& volume = *window.Volume();
        // Read before the cut, which overwrites one of the two places. Cut voxels take the lowest
        // value of the volume.
        const int steel = *volume.GetRawIntensityValue(cut), air = volume.ScalarRange()[0];
        ASSERT_TRUE(outline.CutSculptingPolygon(view));
        EXPECT_EQ(volume.GetRawIntensityValue(cut), inverted ? steel : air);
        EXPECT_EQ(volume.GetRawIntensityValue(kept), inverted ? air : steel);
        // The outline adds no step of its own, so the one undo below gives back the voxels.
        ASSERT_EQ(window.Undo.Count(), 1);
        window.Undo.Undo();
        EXPECT_EQ(volume.GetRawIntensityValue(cut), steel);
        EXPECT_EQ(volume.GetRawIntensityValue(kept), steel);
    }
}
