/*
 * Runs the voxel tools from start to finish on a ball-shaped label: a test starts a tool, sets its
 * parameters or sends mouse input, invokes the action and checks the result against geometry
 * worked out by hand. Most edits are then undone and compared with the state before. Other tests
 * call the code beneath the tools directly, such as the line and section building of bars, the
 * surface offset and the export of masks. The document, its input mode and its undo history are
 * shared through xDocument, so a parameter block belongs to the tool that is active when it is
 * fetched.
 */
#include <vtkTransform.h>

#include <QTemporaryDir>
#include <QTest>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/volumes/ImportVolumeLabel.h"
#include "VexelCAD/io/volumes/VolumeWriters.h"
#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/curves/shape/MakeCurves.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/tools/cutting/xMeshCutByBrushWidget.h"
#include "VexelCAD/tools/repair/xRemoveSmallComponentsWidget.h"
#include "VexelCAD/tools/voxels/ExportToVolume.h"
#include "VexelCAD/tools/voxels/OffsetArea.h"
#include "VexelCAD/tools/voxels/tests/BallInViews.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelCAD/tools/voxels/xVolumeAddHandleWidget.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelCAD/tools/voxels/xVolumeBarConstructionWidget.h"
#include "VexelCAD/tools/voxels/xVolumeCutByAreaWidget.h"
#include "VexelCAD/tools/voxels/xVolumeFillHoles2DWidget.h"
#include "VexelCAD/tools/voxels/xVolumeImpressionWidget.h"
#include "VexelCAD/tools/voxels/xVolumeLassoWidget.h"
#include "VexelCAD/tools/voxels/xVolumeMorphologyOperationsWidget.h"
#include "VexelCAD/tools/voxels/xVolumeSmoothWidget.h"
#include "VexelCAD/tools/voxels/xVolumeSplitToComponentsWidget.h"

using VoxelTools = BallInViews;

namespace {

// Takes the first parameter block of the active tool. The inner cast is unchecked, so Params has
// to match the tool that was started; without an active xWidget the dynamic_cast throws. Fetch the
// reference again after another tool starts, as it refers to the parameters of the one active now.
template <class Params>
Params& GetParams() {
    return static_cast<Params&>(
        *dynamic_cast<xWidget&>(*xDocument::GetInputMode()->GetToolWidget()).GetParams()[0].mParams);
}

}  // namespace

TEST_F(VoxelTools, SmoothVolumesOfAnyTypeInOneStep) {
    // Refills the volume with short integers, so that the smoothing has to cope with a type other
    // than float and write its result back in that type.
    MakeBall(label->GetVolume(), radius, 0.5, VTK_SHORT);
    const std::string before = Voxels(*label);
    Start(114);
    GetParams<xVolumeSmoothParams>().SetSmoothStrength(5);
    GetParams<xVolumeSmoothParams>().InvokeSmooth();
    EXPECT_EQ(label->GetVolume()->GetScalarType(), VTK_SHORT);
    EXPECT_FALSE(Voxels(*label) == before);
    // A single undo must give back the exact voxels, so the whole smoothing is one step.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_TRUE(Voxels(*label) == before);
}

TEST_F(VoxelTools, MakeVolumesThickerAndThinnerAllAround) {
    const auto ball = [](double r) { return 4 / 3. * M_PI * r * r * r; };
    // The radius is worked out from the measured volume and hides the fixture's own, so the small
    // error of the voxel grid does not count against the tools. A volume of 2144.7 gives 8.
    const double radius = std::cbrt(Volume() / ball(1));
    // Operation 0 grows, 1 shrinks, and 2 must leave the size alone. From radius 8 the expected
    // volumes are about 2572, 1767 and 2145, far enough apart for the tolerance of one percent.
    const std::tuple<int, double> operations[]{{0, ball(radius + 0.5)}, {1, ball(radius - 0.5)}, {2, ball(radius)}};
    Start(180);
    for (const auto& [operation, expected] : operations) {
        auto& params = GetParams<xVolumeMorphologyOperationsParams>();
        params.SetRadiusSwitch(false);
        params.SetDistance(0.5);
        params.SetOperationSelected(operation);
        params.InvokeApply();
        kit::Settle();
        EXPECT_NEAR(Volume(), expected, 0.01 * expected) << operation;
        // Each operation has to begin with the original ball, or the expected volumes would not
        // hold for the next one.
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    }
}

TEST_F(VoxelTools, CutWhatLiesBehindAPolygon) {
    const double whole = Volume();
    const std::string before = Voxels(*label);
    // VTK applies the call made last first: the ball turns about its own centre and is then moved,
    // so its centre ends at (0, 3, 0).
    vtkNew<vtkTransform> place;
    place->Translate(0, 3, 0);
    place->RotateZ(30);
    label->SetTransform(place);
    // A cap as high as half the radius.
    const double cap = 5 / 32. * whole;
    for (const bool invert : {false, true}) {
        auto parameters = std::make_unique<xObject>();
        parameters->SetProperty("SaveCutPart", invert);
        ASSERT_TRUE(xDocument::GetInputMode()->SetTool(xVolumeCutByAreaWidget::Kind, std::move(parameters)));
        auto& params = GetParams<xMeshCutByAreaParams>();
        const ml::vec3d middle(views->GetViewWidget(TViewMode::View3D)->GetCamera()->GetFocalPoint());
        // View up crossed with the normal towards the viewer gives the direction to the right on
        // the screen.
        const ml::vec3d right =
            cross(ml::vec3d(views->GetViewWidget(TViewMode::View3D)->GetCamera()->GetViewUp()),
                  ml::vec3d(views->GetViewWidget(TViewMode::View3D)->GetCamera()->GetViewPlaneNormal()));
        // The cut runs half a radius to the right of the ball's centre. The centre is first
        // measured from the focal point along the screen, as the strokes count from the middle of
        // the view.
        const double x = radius / 2 + dot(ml::vec3d(0, 3, 0) - middle, right);
        for (const QPointF& at : {QPointF(x, -13), {x + 9, -13}, {x + 9, 13}, {x, 13}})
            Stroke(TViewMode::View3D, at, at, "volume-cut");
        // Without inversion the part inside the polygon, the cap, is removed; with it the cap is
        // what stays. The inverted round also saves the removed part, which then has to show up as
        // a second object.
        params.SetInvert(invert);
        params.SetSaveCutPart(invert);
        params.InvokeCut();
        kit::Settle();
        EXPECT_NEAR(Volume(), invert ? cap : whole - cap, 0.01 * whole);
        const auto& objects = document.GetVisualObjects();
        ASSERT_EQ(objects.size(), invert ? 2u : 1u);
        if (invert) {
            EXPECT_NEAR(objects.back()->GetMesh()->ComputeVolume(), whole - cap, 0.01 * whole);
        }
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
        EXPECT_TRUE(Voxels(*label) == before);
        // The list is held by reference, so it shows the state after the undo: the saved part has
        // gone together with the cut.
        EXPECT_EQ(objects.size(), 1u);
    }
}

TEST_F(VoxelTools, StampAWindowWhereTheMouseIs) {
    const double whole = Volume();
    Start(38);
    auto& params = GetParams<xVolumeImpressionParams>();
    params.SetImpressionSize(8);
    params.SetImpressionDepth(6);
    params.SetImpressionAngle(30);
    Stroke(TViewMode::View3D, {-3, 0}, {0, 0}, "impression");
    kit::Save(window, "impression-done");
    // Half of an elliptic cylinder, a little narrower in the voxels.
    const double slot = M_PI * 4 * 2 * 3;
    EXPECT_LT(whole - Volume(), slot);
    EXPECT_GT(whole - Volume(), slot / 3);
    // The label also records the shape of the impression. Undo has to drop this record as well as
    // restore the voxels, or the two would disagree.
    EXPECT_EQ(label->GetImpressionShapes().size(), 1u);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_NEAR(Volume(), whole, 1e-6);
    EXPECT_TRUE(label->GetImpressionShapes().empty());
}

TEST_F(VoxelTools, MakeAPieceAnObjectOfItsOwn) {
    const double whole = Volume();
    // A cut through the ball, off its middle.
    for (double y = -radius; y <= radius; ++y)
        for (double z = -radius; z <= radius; ++z)
            label->LocalFilter({.filter = TVolumeBrushFilter::Erase, .centre = {3, y, z}, .radius = 1});
    // The erasing balls of radius 1 stand 1 apart on the plane x = 3 and overlap, leaving a gap
    // from about x = 2 to x = 4. The surface is rebuilt once, after all of them.
    label->Reconstruct();
    const double both = Volume();
    EXPECT_LT(both, whole);
    Start(115);
    auto& params = GetParams<xVolumeSplitToComponentsParams>();
    // Nothing is selected yet. Only the click on a piece below makes the split available.
    EXPECT_FALSE(params.Split.Enable);
    kit::Save(window, "split");
    // The view looks along y.
    Stroke(TViewMode::View3D, {5.5, 0}, {5.5, 0});
    ASSERT_TRUE(params.Split.Enable);
    kit::Save(window, "split-selected");
    params.InvokeSplit();
    kit::Settle();
    // The tool closes itself after the split, so params must not be used from here on.
    EXPECT_EQ(xDocument::GetInputMode()->GetToolWidget(), nullptr);
    const auto labels = GetVolumeLabels();
    ASSERT_EQ(labels.size(), 2u);
    EXPECT_EQ(labels[1]->GetName(), "Ball Split");
    EXPECT_NEAR(labels[0]->GetMesh()->ComputeVolume() + labels[1]->GetMesh()->ComputeVolume(), both, both / 100);
    // The clicked piece is the cap beyond x = 4. With a radius of 8 it is 5/32 of the full ball,
    // well below a third.
    EXPECT_LT(labels[1]->GetMesh()->ComputeVolume(), both / 3);
    kit::Save(window, "split-done");
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(GetVolumeLabels().size(), 1u);
    EXPECT_NEAR(Volume(), both, 1e-6);
}

TEST_F(VoxelTools, FillTheHolesThatASliceShows) {
    const double whole = Volume();
    for (const double x : {-3., 3.})
        label->LocalFilter({.filter = TVolumeBrushFilter::Erase, .centre = {x, 0, 0}, .radius = 2});
    // Both hollows lie wholly inside the ball, reaching out to x = 5 at most. Each takes 4/3 * pi
    // * 8, about 33.5, hence the loss of more than 50 in total.
    label->Reconstruct();
    EXPECT_LT(Volume(), whole - 50);
    ASSERT_TRUE(xDocument::GetInputMode()->SetTool(xVolumeFillHoles2DWidget::Kind));
    xDocument::GetDocumentState()->SceneRepaint();
    auto& params = GetParams<xVolumeFillHoles2DParams>();
    // Those of the axial slice are selected at first; a click in another view selects there.
    EXPECT_TRUE(params.Fill.Enable);
    kit::Save(window, "holes");
    Stroke(TViewMode::Coronal, {-3, 0}, {-3, 0}, "holes-hovered");
    const auto inside = [&](double x) { return *label->GetValue({x, 0, 0}) > 0; };
    params.InvokeFill();
    // Exactly one of the two holes is filled. Which one is left open, so the check does not depend
    // on how the coronal view is oriented.
    EXPECT_NE(inside(-3), inside(3));
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_FALSE(inside(-3) || inside(3));
    // After the undo both holes are open again, so this fill has to close the two by itself.
    params.InvokeSelectAllAxial();
    params.InvokeFill();
    EXPECT_TRUE(inside(-3) && inside(3));
    // Selecting all holes of one direction uses up that button but leaves the one for the other
    // direction available.
    EXPECT_FALSE(params.SelectAllAxial.Enable);
    EXPECT_TRUE(params.SelectAllCoronal.Enable);
}

TEST_F(VoxelTools, WriteOnASurface) {
    Start(43);
    auto& tool = dynamic_cast<xVolumeAddTextWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    tool.SetText("B8 Ag");
    GetParams<xVolumeAddTextParams>().SetSize(2.5);
    Stroke(TViewMode::View3D, {-5, 2}, {-4, 0});
    kit::Save(window, "text");
    // The letters are placed when the stroke ends, and the tool closes itself. What is left to
    // check is the new object at the end of the list.
    EXPECT_EQ(xDocument::GetInputMode()->GetToolWidget(), nullptr);
    ASSERT_EQ(document.GetVisualObjects().size(), 2u);
    xVisualObject& text = *document.GetVisualObjects().back();
    EXPECT_EQ(text.GetName(), "B8 Ag");
    // Closed letters, half in the ball: they can be cut out of it.
    const auto rest = MakePolyData();
    const auto [cut, why] = xMeshLibrary::Boolean(label->GetMesh(), text.GetMesh(), rest.get(), nullptr,
                                                  BooleanDifference, false, {}, false, false, nullptr, true, 1);
    ASSERT_TRUE(cut) << why.toStdString();
    // The ball's volume less what the difference leaves is the part of the letters that lay inside
    // the ball. For letters sunk in by half, this is about half of their own volume.
    const double solid = text.GetMesh()->ComputeVolume(), taken = Volume() - rest->ComputeVolume();
    EXPECT_GT(solid, 3);
    EXPECT_GT(taken, solid * 0.3);
    EXPECT_LT(taken, solid * 0.7);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(document.GetVisualObjects().size(), 1u);
}

TEST_F(VoxelTools, WriteNoTextThatIsLongerThanItsCurve) {
    PlacedText text;
    text.text = "B8 Ag";
    for (double angle = 0; angle < 1.5; angle += 0.05) {
        text.curve.emplace_back(ml::vec3d(std::cos(angle), std::sin(angle), 0) * radius);
        // Neighbouring points are 0.05 * 8 = 0.4 apart, so ten points span 3.6, too short for the
        // text. The finished curve is about 12 long and has room for it.
        if (text.curve.size() == 10) {
            // Text that does not fit yields a mesh without polygons rather than a null pointer or
            // squeezed letters.
            EXPECT_FALSE(xVolumeAddTextWidget::MakeLetters(text, *label)->HasPolys());
        }
    }
    EXPECT_TRUE(xVolumeAddTextWidget::MakeLetters(text, *label)->HasPolys());
}

TEST_F(VoxelTools, LayABarAndJoinItWithAVolume) {
    const double whole = Volume();
    Start(132);
    auto& params = GetParams<xVolumeBarConstructionParams>();
    params.SetContactTypeSelected(xVolumeBarConstructionWidget::Tangent);
    for (const double x : {-5., 0., 5.}) Stroke(TViewMode::View3D, {x, 0}, {x, 0});
    // Clearing the points is a step of its own in the history, so the undo below brings all of
    // them back and the bar can be created again.
    params.InvokeClearAllPoints();
    EXPECT_FALSE(params.CreateBar.Enable);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    ASSERT_TRUE(params.CreateBar.Enable);
    kit::Save(window, "bar-line");
    params.InvokeCreateBar();
    // Creating the bar uses up the path. The undo must therefore do two things at once: remove the
    // bar and restore the points it was made from.
    EXPECT_FALSE(params.CreateBar.Enable);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(document.GetVisualObjects().size(), 1u);
    EXPECT_TRUE(params.CreateBar.Enable) << "the path is back";
    EXPECT_TRUE(xDocument::GetUndoManager()->Redo());
    kit::Settle();
    kit::Save(window, "bar");
    ASSERT_EQ(document.GetVisualObjects().size(), 2u);
    xVisualObject& bar = *document.GetVisualObjects().back();
    EXPECT_EQ(bar.GetName(), "Bar 1");
    // An arc that lies on the ball, with flat ends.
    const double arc = 2 * std::asin(5 / radius) * (radius + 1.5), solid = bar.GetMesh()->ComputeVolume();
    EXPECT_NEAR(solid, M_PI * 1.5 * 1.5 * arc, solid * 0.07);
    // Joining moves the bar into the voxels and removes its object. As the bar only touches the
    // ball, nearly its whole volume is added.
    params.InvokeMergeBarWithVolume();
    EXPECT_EQ(document.GetVisualObjects().size(), 1u);
    EXPECT_NEAR(Volume(), whole + solid, solid * 0.07);
    kit::Save(window, "bar-joined");
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_NEAR(Volume(), whole, 1e-6);
    // One undo takes the bar out of the voxels and puts its object back.
    EXPECT_EQ(document.GetVisualObjects().size(), 2u);
}

TEST(BarLine, RunsStraightBetweenHardCorners) {
    for (const bool hard : {false, true}) {
        const BarLine line =
            MakeFreeLine({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}, std::vector(3, BarSection{{}, hard}), false);
        double off = 0;
        // The smaller of the two distances tells how far a point lies from the nearer leg of the
        // right angle; off keeps the largest one along the line.
        for (const ml::vec3f& p : line.points) off = std::max<double>(off, std::min(std::abs(p.y), std::abs(p.x - 10)));
        // This checks both cases: hard corners must keep the line on the legs, and soft ones must
        // make it leave them by at least 0.05.
        EXPECT_EQ(off < 0.05, hard) << off;
    }
}

TEST(BarLine, SpansHollowsThatAreNarrowerThanTheBar) {
    constexpr int Count = 241;
    constexpr float Step = 0.1f, Height = 1.5f;
    std::vector<ml::vec3f> points, path;
    std::vector<ml::triangle_ids> triangles;
    for (int i = 0; i < Count; ++i) {
        // The waves have a curvature of up to 0.8 * 2 * 2 = 3.2, a radius of about 0.31. A line
        // kept 1.5 above them point by point would fold over itself in the hollows.
        const float x = Step * static_cast<float>(i), z = 0.8f * std::sin(2 * x);
        path.emplace_back(x, 0, z);
        for (const float y : {-6.f, 6.f}) points.emplace_back(x, y, z);
        // Each x adds two points, one on either edge of the strip, so column i begins at index 2i.
        const auto at = static_cast<ml::triangle_ids::value_type>(2 * i);
        if (i == 0) continue;
        // Two triangles join this column to the one before. For i = 1 they are (0, 2, 3) and (0,
        // 3, 1), wound so that the normals point up to the side of the line.
        triangles.push_back({at - 2, at, at + 1});
        triangles.push_back({at - 2, at + 1, at - 1});
    }
    const xPolyDataPtr ripples = MakeMesh(points, triangles);
    ripples->ComputeNormals(false);
    const xMeshLabel surface({}, TCADObjectType::Generic, -1, ripples.get());
    const BarLine line = MakeLineAbove(
        surface, path, {ml::vec3d(path.front()), ml::vec3d(path.back())}, [](auto&&) { return Height; }, false, 0);
    // The loop below proves something only if the line has points enough to show a fold.
    ASSERT_GT(line.points.size(), 40u);
    for (std::size_t i = 1; i < line.points.size(); ++i) {
        EXPECT_GT(line.points[i].x, line.points[i - 1].x) << "it folds at " << i;
        // The tree returns a squared distance. Hollows may be bridged at a greater height, but the
        // line may nowhere come closer than the bar needs, apart from 0.02.
        EXPECT_GT(std::sqrt(ripples->polygon_tree()->closest(line.points[i]).distance2), Height - 0.02f);
    }
}

TEST(BarLine, LetsTheBarRestAlsoWhereItsSectionChanges) {
    const std::vector<ml::vec3f> corners{{-5, -9, 0}, {25, -9, 0}, {25, 9, 0}, {-5, 9, 0}};
    const std::vector<ml::triangle_ids> halves{{0, 1, 2}, {0, 2, 3}};
    const xPolyDataPtr plate = MakeMesh(corners, halves);
    plate->ComputeNormals(false);
    const xMeshLabel surface({}, TCADObjectType::Generic, -1, plate.get());
    std::vector<BarSection> sections;
    // Two rectangular sections, 2 and 6 high in total. The axis has to rise from 1 to 3 along the
    // way if the underside is to stay on the plate.
    for (const double high : {1., 3.})
        sections.push_back({bars::MakeRing({{-2, -high}, {2, -high}, {2, high}, {-2, high}}, 0)});
    std::vector<ml::vec3f> path;
    for (int i = 0; i <= 20; ++i) path.emplace_back(i, 0, 0);
    // The depth at a place comes from the sections themselves, so the line follows the change in
    // height between its two ends.
    const BarLine line = MakeLineAbove(
        surface, path, {{0, 0, 0}, {20, 0, 0}}, [&](const auto& place) { return bars::DepthAt(place, sections); },
        false, 0);
    std::map<int, float> lowest;
    const xPolyDataPtr bar = bars::MakeBar(line, sections, false);
    for (const ml::vec3f& p : bar->Points()) {
        // Collects the lowest point for each whole x. try_emplace sets the first value and
        // otherwise returns the one already there, which the next line may lower.
        float& low = lowest.try_emplace(static_cast<int>(p.x), p.z).first->second;
        low = std::min(low, p.z);
    }
    // The plate lies at z = 0, so the underside must be there everywhere and not only at the two
    // ends.
    for (const auto& [x, low] : lowest) EXPECT_NEAR(low, 0, 0.05) << "at " << x;
}

TEST_F(VoxelTools, KeepTheWayOfABarForLater) {
    RegisterVolumeLabels();
    Start(132);
    GetParams<xVolumeBarConstructionParams>().SetContactTypeSelected(xVolumeBarConstructionWidget::Tangent);
    for (const double x : {-5., 0., 5.}) Stroke(TViewMode::View3D, {x, 0}, {x, 0});
    GetParams<xVolumeBarConstructionParams>().InvokeCreateBar();
    // Two points of a second bar that is never created. The project has to carry this unfinished
    // path as well as the finished bar.
    for (const double x : {-4., 4.}) Stroke(TViewMode::View3D, {x, -5}, {x, -5});
    QTemporaryDir folder;
    ASSERT_TRUE(document.SaveProject(folder.path(), "bars", false));
    ASSERT_TRUE(document.LoadProject(folder.path(), "bars", false));

    Start(132);
    EXPECT_TRUE(GetParams<xVolumeBarConstructionParams>().CreateBar.Enable) << "the one that was begun is gone";
    // Fetched only after loading, because the objects now in the document are those read from the
    // project.
    auto* const bar = dynamic_cast<xVolumeBar*>(document.GetVisualObjects().back().get());
    ASSERT_TRUE(bar);
    const auto volume = [&] { return bar->GetMesh()->ComputeVolume(); };
    const double flat = volume();
    xDocument::GetInputMode()->ResetTools();
    // Opens the tool on the finished bar rather than on the unfinished path, so creating it again
    // changes that bar.
    EXPECT_TRUE(xDocument::GetInputMode()->SetTool(TTool(132), ToolFor(bar)));
    auto& params = GetParams<xVolumeBarConstructionParams>();
    EXPECT_EQ(params.ContactType.Selected, xVolumeBarConstructionWidget::Tangent);
    params.SetRoundedEndEmit(true, true);
    kit::Settle();
    kit::Save(window, "bar-again");
    params.InvokeCreateBar();
    kit::Settle();
    // Still the ball and one bar: the edited bar has taken the place of the old one instead of
    // being added beside it.
    EXPECT_EQ(document.GetVisualObjects().size(), 2u);
    EXPECT_GT(volume(), flat + 2);
    EXPECT_TRUE(bar->Path.roundedEnd);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_NEAR(volume(), flat, 1e-3);
    // The settings kept with the bar must go back together with its mesh, or opening it again
    // would show ends that it does not have.
    EXPECT_FALSE(bar->Path.roundedEnd);
}

TEST_F(VoxelTools, TakePointsOfABarAwayWithWhatTheyLieOn) {
    const auto plate = MakePolyData();
    label->GetMesh(plate.get());
    vtkNew<vtkTransform> aside;
    aside->Translate(13, 0, 0);
    // The copy now spans x = 5 to x = 21. The clicks at -5 and 0 land on the ball and the one at
    // 10 on the copy, which the ball, ending at 8, does not reach.
    plate->TransformPoints(aside, false);
    const auto other = std::make_shared<xMeshLabel>("Other", TCADObjectType::Generic, 9, plate.get());
    document.AddVisualObject(other, false);
    Start(132);
    for (const double x : {-5., 0., 10.}) Stroke(TViewMode::View3D, {x, 0}, {x, 0});
    const auto points = [] {
        return dynamic_cast<xUnfinishedBar&>(*xDocument::GetInputMode()->GetToolData(TTool(132))).Path.points.size();
    };
    ASSERT_EQ(points(), 3u);
    const auto& history = xDocument::GetUndoManager();
    // Hides the other object by way of the history, as a step the tool has to notice without being
    // told directly.
    history->PushPop(other.get(), std::make_unique<xVisualObjectVisibleUndo>(other.get(), false, nullptr), "Visible",
                     TUndoEvent::Refresh);
    // The tool may react only after some events have run, so this gives it up to 100 rounds and
    // stops as soon as the number of points changes.
    for (int i = 0; i < 100 && points() == 3; ++i) kit::Settle();
    EXPECT_EQ(points(), 2u);
}

TEST_F(VoxelTools, RestABarOnThePinsNearIt) {
    using Bar = xVolumeBarConstructionWidget;
    const auto pin = MakePolyData();
    shapes::SetTube(pin.get(), {{0, 3, 2}, {0, 3, 14}}, false, 1);
    document.AddVisualObject(std::make_shared<xMeshLabel>("Pin", Bar::SupportType, 9, pin.get()), false);
    for (const int contact : {Bar::Free, Bar::Tangent}) {
        Start(132);
        auto& params = GetParams<xVolumeBarConstructionParams>();
        params.SetContactTypeSelected(contact);
        for (const double x : {-7., 7.}) Stroke(TViewMode::View3D, {x, 0}, {x, 0});
        params.InvokeCreateBar();
        kit::Settle();
        kit::Save(window, "bar-pin");
        // Through the pin either straight or where it touches the ball.
        constexpr double Half = 1.5, Aside = 3;
        // With radius 8, the free bar runs straight at sqrt(64 - 49), about 3.87. The touching one
        // has its axis 9.5 from the ball's centre and 3 aside at the pin, so it is at sqrt(90.25 -
        // 9), about 9.01.
        const double height = contact == Bar::Free ? std::sqrt(radius * radius - 49)
                                                   : std::sqrt((radius + Half) * (radius + Half) - Aside * Aside);
        const double* const bounds = document.GetVisualObjects().back()->GetMesh()->GetBounds();
        // VTK orders bounds as the lowest and highest x, then y, then z: [3] is the highest y and
        // [5] the highest z. Half the bar's thickness is added to the axis in both.
        EXPECT_NEAR(bounds[3], Aside + Half, 0.2) << contact;
        EXPECT_NEAR(bounds[5], height + Half, 0.3) << contact;
        document.DeleteVisualObject(document.GetVisualObjects().back().get(), false);
        xDocument::GetInputMode()->ResetTools();
    }
}

TEST_F(VoxelTools, DragABarThroughSpaceUnlessItSnaps) {
    for (const bool snaps : {true, false}) {
        Start(132);
        auto& params = GetParams<xVolumeBarConstructionParams>();
        params.SetContactTypeSelected(xVolumeBarConstructionWidget::Free);
        params.SetSplineSnap(snaps);
        // An unfinished path outlasts its tool, so the points of the first round have to go before
        // the second one begins.
        params.InvokeClearAllPoints();
        for (const double x : {-5., 0., 5.}) Stroke(TViewMode::View3D, {x, 0}, {x, 0});
        Stroke(TViewMode::View3D, {0, 0}, {0, 12});
        const auto middle = [] {
            const auto* const data = xDocument::GetInputMode()->GetToolData(TTool(132));
            return ml::vec3d(dynamic_cast<const xUnfinishedBar&>(*data).Path.points.at(1).data());
        };
        // A snapping point stays on the ball at distance 8. A free one moves 12 across the view
        // and keeps its depth, ending at sqrt(144 + 64), about 14.4.
        EXPECT_NEAR(length(middle()), snaps ? radius : std::hypot(12, radius), 0.3);
        params.SetContactTypeSelected(xVolumeBarConstructionWidget::Tangent);
        EXPECT_NEAR(length(middle()), radius, 0.3) << "what touches the surface lies on it";
        xDocument::GetInputMode()->ResetTools();
    }
}

TEST_F(VoxelTools, TakeBackADragOfABar) {
    Start(132);
    for (const double x : {-5., 0., 5.}) Stroke(TViewMode::View3D, {x, 0}, {x, 0});
    const auto points = [] {
        return dynamic_cast<xUnfinishedBar&>(*xDocument::GetInputMode()->GetToolData(TTool(132))).Path.points;
    };
    const auto before = points();
    ASSERT_EQ(before.size(), 3u);
    auto& tool = dynamic_cast<xWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    xViewWidget* const view = views->GetViewWidget(TViewMode::View3D);
    const ml::vec3d at = view->WorldToDisplay(ml::vec3d(before[1].data()));
    const int x = static_cast<int>(at.x), y = static_cast<int>(at.y);
    for (const bool draws : {false, true}) {
        if (draws) GetParams<xVolumeBarConstructionParams>().InvokeBrushMode();
        ASSERT_TRUE(tool.OnMouseLeftBeginDrag(x, y, TModifierKeys::None, view));
        tool.OnMouseMove(x, y + 40, x, y, TModifierKeys::None, view);
        // A dragged point moves at once, while a drawn stroke leaves the path alone for as long as
        // the button is down. The expected answer is therefore draws itself.
        EXPECT_EQ(points() == before, draws);
        // Pressing the right button during the drag cancels it. The left button is released
        // afterwards, and that release must not apply the move after all.
        EXPECT_TRUE(tool.OnMouseRightBeginDrag(x, y + 40, TModifierKeys::None, view));
        tool.OnMouseRightEndDrag(x, y + 40, TModifierKeys::None, view);
        tool.OnMouseLeftEndDrag(x, y + 40, TModifierKeys::None, view);
        EXPECT_EQ(points(), before);
    }
}

TEST_F(VoxelTools, PaintABarWithACrossSectionFromTheLibrary) {
    const xParametricCrossSection section{.shape = TCrossSectionShape::Square, .minorDiameter = 2, .majorDiameter = 4};
    // Replaces the section editor with a fixed answer. The lambda refers to the local section, so
    // the hook must be cleared before this test returns.
    xVolumeBarConstructionWidget::EditSection = [&](const xParametricCrossSection&) { return section; };
    Start(132);
    auto& params = GetParams<xVolumeBarConstructionParams>();
    params.SetContactTypeSelected(xVolumeBarConstructionWidget::Tangent);
    params.InvokeBrushMode();
    Stroke(TViewMode::View3D, {-5, 0}, {5, 0});
    params.InvokeEditSection();
    kit::Settle();
    kit::Save(window, "bar-painted");
    params.InvokeCreateBar();
    kit::Settle();
    kit::Save(window, "bar-square");
    ASSERT_EQ(document.GetVisualObjects().size(), 2u);
    // The section stands 4 high on the ball, so its axis runs 2 above the surface, at 10. The arc
    // is about 1.35 * 10 = 13.5 long, and the volume is the area of the outline times that length.
    const double arc = 2 * std::asin(5 / radius) * (radius + 2), solid = bars::SignedArea(section.GetOutline()) * arc;
    EXPECT_NEAR(document.GetVisualObjects().back()->GetMesh()->ComputeVolume(), solid, solid * 0.04);
    xVolumeBarConstructionWidget::EditSection = nullptr;
}

TEST_F(VoxelTools, RemoveLoosePieces) {
    const double whole = Volume();
    for (double y = -radius; y <= radius; ++y)
        for (double z = -radius; z <= radius; ++z)
            label->LocalFilter({.filter = TVolumeBrushFilter::Erase, .centre = {5, y, z}, .radius = 1});
    // The cuts at x = 5 clear a gap from about 4 to 6 and leave a small loose cap beyond it.
    label->Reconstruct();
    Start(317);
    kit::Settle();
    kit::Save(window, "loose-pieces");
    GetParams<xRemoveSmallComponentsParams>().InvokeApply();
    kit::Settle();
    // The cap beyond the cut is gone, and one cut off at x = 4 remains.
    const double cap = M_PI * 16 * (3 * radius - 4) / 3;
    EXPECT_NEAR(Volume(), whole - cap, whole / 100);
}

TEST_F(VoxelTools, DrawWithALassoInSlices) {
    const std::string before = Voxels(*label);
    const double whole = Volume();
    Start(183);
    EXPECT_FALSE(GetParams<xVolumeLassoParams>().Remove.State);
    // Draws a closed circle of radius 2 around (8, 0), half inside the ball and half outside: a
    // press, 39 moves and a release at the starting point.
    const auto draw = [&] {
        xViewWidget* const view = views->GetViewWidget(TViewMode::Axial);
        // Pixels per unit of length. VTK's parallel scale is half the height of the view in world
        // units, so half the height in pixels is divided by it.
        const double scale = view->height() / 2. / view->GetCamera()->GetParallelScale();
        for (int i = 0; i <= 40; ++i) {
            const QPoint at = view->rect().center() + QPoint(std::lround((8 + 2 * std::cos(i * M_PI / 20)) * scale),
                                                             std::lround(2 * std::sin(i * M_PI / 20) * scale));
            const auto type = i == 0   ? QEvent::MouseButtonPress
                              : i < 40 ? QEvent::MouseMove
                                       : QEvent::MouseButtonRelease;
            QMouseEvent event(type, at, view->mapToGlobal(at), Qt::LeftButton, i < 40 ? Qt::LeftButton : Qt::NoButton,
                              Qt::NoModifier);
            QCoreApplication::sendEvent(view, &event);
            if (i == 30) kit::Save(window, "lasso");
        }
        kit::Settle();
    };
    auto& lasso = dynamic_cast<xVolumeLassoWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    // Holding Control switches to removing. The mouse events in draw() carry no modifier, which is
    // how the tool can tell that the key is no longer down.
    lasso.OnKeyPress(Qt::Key_Control, false, TModifierKeys::Control, views->GetViewWidget(TViewMode::Axial));
    EXPECT_TRUE(GetParams<xVolumeLassoParams>().Remove.State);
    draw();  // without the key, though its release went elsewhere
    const double drawn = Volume();
    EXPECT_GT(drawn, whole + 2);
    GetParams<xVolumeLassoParams>().InvokeRemove();
    draw();
    // The same circle now takes away what was added outside and also the part within the ball, so
    // the volume falls below the original.
    EXPECT_LT(Volume(), whole);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_NEAR(Volume(), drawn, 1e-6);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_TRUE(Voxels(*label) == before);
    GetParams<xVolumeLassoParams>().InvokeAdd();
}

TEST_F(VoxelTools, PushPaintedAreasOutAndCarryHandles) {
    const double whole = Volume();
    Start(318);
    auto& params = GetParams<xMeshCutByBrushParams>();
    params.SetOffset(0.5f);
    params.InvokeSelectAll();
    params.InvokeCut();
    kit::Settle();
    // The shell between radius 8 and 8.5, about 428. Moving the whole surface outwards by the
    // offset must add just this.
    const double thicker = 4 / 3. * M_PI * (std::pow(radius + 0.5, 3) - std::pow(radius, 3));
    EXPECT_NEAR(Volume() - whole, thicker, thicker * 0.05);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    kit::Settle();
    params.SetToolSize(5);
    Stroke(TViewMode::View3D, {-1, 0}, {1, 0}, "offset-painted");
    params.InvokeCut();
    kit::Settle();
    kit::Save(window, "offset-done");
    EXPECT_GT(Volume(), whole + 8);
    // Only the painted spot is pushed out, so it must stay far below the full shell: at most a
    // quarter, about 107.
    EXPECT_LT(Volume(), whole + thicker / 4);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());

    Start(41);
    kit::Settle();
    Stroke(TViewMode::View3D, {0, 0}, {0, 0});
    kit::Save(window, "handle");
    ASSERT_TRUE(GetParams<xVolumeAddHandleParams>().AddHandle.Enable);
    GetParams<xVolumeAddHandleParams>().InvokeAddHandle();
    kit::Settle();
    kit::Save(window, "handle-done");
    EXPECT_EQ(xDocument::GetInputMode()->GetToolWidget(), nullptr);
    // 12 x 4 mm, 8 high over the highest point of the ball.
    EXPECT_GT(Volume(), whole + 12 * 4 * 8 - 5);
    // The ball curves away below the handle, by about 3.1 at the corners of its footprint, and
    // that space is filled too. This allows up to 2.5 more on average over the 8.
    EXPECT_LT(Volume(), whole + 12 * 4 * 10.5);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_NEAR(Volume(), whole, 1e-6);
}

/// With a sharp border too, and in bodies whose values fall inwards.
TEST(OffsetArea, MovesAllOfTheSurfaceAlike) {
    // Pairs of the change in value per unit of length, whose sign tells whether values rise or
    // fall inwards, and the width of the transition at the border.
    for (const auto& [valuesPerMm, transition] : {std::pair(1, 1.5), {1, 0.01}, {-1, 1.5}}) {
        vtkNew<vtkImageData> volume;
        MakeBall(volume, radius, 0.5);
        auto* const voxels = static_cast<float*>(volume->GetScalarPointer());
        for (long i = 0; i < volume->GetNumberOfPoints(); ++i) voxels[i] *= static_cast<float>(valuesPerMm);
        const auto surface = MakePolyData();
        const auto measure = [&] {
            // The flag tells which side is the body: with negated values the inside lies below
            // zero.
            xVolumeLabel::MakeSurface(volume, valuesPerMm < 0, surface.get());
            return surface->ComputeVolume();
        };
        // Scales the measured volume by ((r + 0.5) / r)^3 - 1, about 0.2 for a radius of 8. The
        // call to measure() also fills the surface, so it must come before the next line counts
        // the points.
        const double whole = measure(), thicker = whole * (std::pow(1 + 0.5 / radius, 3) - 1);
        const std::vector<float> all(surface->GetNumberOfPoints(), -1);
        ASSERT_TRUE(OffsetArea(*volume, valuesPerMm, *surface, all, 0.5, transition));
        EXPECT_NEAR(measure() - whole, thicker, thicker * 0.05) << valuesPerMm << ", " << transition;
    }
}

TEST_F(VoxelTools, GoToOtherProgramsAndComeBack) {
    const QTemporaryDir folder;
    vtkNew<vtkTransform> place;
    // The shift differs in size and sign along the axes, so that a swapped or mirrored axis shows.
    // NIfTI and DICOM point x and y in opposite directions; a missed flip would put the centre
    // about 4.8 away.
    place->Translate(2.1, -1.2, 1.1);
    label->SetTransform(place);
    ASSERT_TRUE(xFileUtils::NIFTIWrite(folder.path(), "ball", MakeMask(*label, ct.GetImage())));
    const auto back = ImportVolumeLabelFromFile(folder.filePath("ball.nii.gz"), TCADObjectType::Generic);
    ASSERT_TRUE(back) << back.error().text;
    // A mask only tells inside from outside on the grid of the CT, so the surface comes back
    // slightly changed and the volume is allowed three percent.
    EXPECT_NEAR((*back)->GetMesh()->ComputeVolume(), Volume(), Volume() * 0.03);
    ml::vec3d center;
    (*back)->GetCenter(center.data(), false);
    EXPECT_LT(distance(center, {2.1, -1.2, 1.1}), 0.3);
}

TEST_F(VoxelTools, KeepTheValuesOfThresholdedBodies) {
    MakeBall(label->GetVolume(), radius, 0.5, VTK_SHORT);
    auto* const voxels = static_cast<short*>(label->GetVolume()->GetScalarPointer());
    const auto count = label->GetVolume()->GetNumberOfPoints();
    // Leaves just two values, as a threshold does, with no slope at the border from which a
    // distance could be read.
    for (vtkIdType i = 0; i < count; ++i) voxels[i] = voxels[i] > 0 ? 1234 : -700;
    // Reads through the pointer taken above, so it sees the result only because Grow changes the
    // volume in place.
    const auto inside = [&] { return std::count(voxels, voxels + count, 1234); };
    const auto before = inside();
    EXPECT_TRUE(xVolumeMorphologyOperationsWidget::Grow(*label->GetVolume(), 0.5, Job::Silent()));
    EXPECT_GT(inside(), before * 1.1);
    EXPECT_TRUE(xVolumeMorphologyOperationsWidget::Grow(*label->GetVolume(), -0.5, Job::Silent()));
    // Each voxel must still have one of the two original values. A blend at the border would be
    // missing from both counts.
    EXPECT_EQ(inside() + std::count(voxels, voxels + count, -700), count);
    EXPECT_NEAR(inside(), before, before / 100.);
}

TEST_F(VoxelTools, LeaveEverythingAsItWasWhenTheyOnlyLook) {
    const std::string before = Voxels(*label);
    const xColor color = label->GetColor();
    for (const int tool :
         {27, 28, 29, 30, 32, 33, 34, 37, 38, 43, 88, 89, 106, 114, 115, 132, 183, 185, 317, 318, 41}) {
        Start(tool);
        xDocument::GetDocumentState()->SceneRepaint();
        for (const TViewMode mode : {TViewMode::View3D, TViewMode::Axial}) {
            xViewWidget* const view = views->GetViewWidget(mode);
            // Moves without a button from the middle of the view to its edge, so that the tools
            // hover over the object and also beside it.
            for (const double share : {0.5, 0.52, 0.6, 0.99}) {
                const QPointF at(view->width() * share, view->height() / 2.);
                QMouseEvent event(QEvent::MouseMove, at, Qt::NoButton, Qt::NoButton, Qt::NoModifier);
                QCoreApplication::sendEvent(view, &event);
            }
            kit::Wheel(*view, view->rect().center(), 1, Qt::ShiftModifier);
        }
        // The object may go while a tool is on, and come back.
        if (tool % 2) {
            // Done with the odd tool numbers only, so the others are checked without the
            // interruption. The undo has to restore the same label, as the checks below still use
            // the pointer.
            document.DeleteVisualObject(label, true);
            kit::Settle();
            EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
        }
        xDocument::GetInputMode()->ResetTools();
        kit::Settle();
        EXPECT_TRUE(Voxels(*label) == before) << tool;
        EXPECT_EQ(label->GetRender(), 3) << tool;
        EXPECT_EQ(label->GetColor(), color) << tool;
        // Hovering and turning the wheel must leave no step. The deletion above has been undone
        // already and does not count here.
        EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo()) << tool;
    }
}

TEST_F(VoxelTools, ShowTheCtInThickerSlicesWhileTheyAreOn) {
    const double middle = ct.GetImage()->GetScalarComponentAsDouble(20, 20, 20, 0);
    Start(116);
    auto& tool = dynamic_cast<xDatasetResampleWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    auto& params = static_cast<xDatasetResampleParams&>(*tool.GetParams().first().mParams);
    params.SetNewSpacing(2);
    // The resampled image arrives later, so the test waits for the new spacing. Only the distance
    // between slices changes; the one within them stays at 0.5.
    EXPECT_TRUE(QTest::qWaitFor([&] { return ct.GetImage()->GetSpacing()[2] == 2; }));
    EXPECT_EQ(ct.GetImage()->GetSpacing()[0], 0.5);
    EXPECT_EQ(xDatasetResampleWidget::GetCt()->GetSpacing()[2], 0.5) << "exports keep the patient's grid";
    kit::Settle();
    kit::Save(window, "voxels-resampled");
    xDocument::GetInputMode()->ResetTools();
    EXPECT_EQ(ct.GetImage()->GetSpacing()[2], 0.5);
    // The same index must give the same value as at the start, so the original voxels are back and
    // not a copy resampled to the finer spacing.
    EXPECT_EQ(ct.GetImage()->GetScalarComponentAsDouble(20, 20, 20, 0), middle);
}
