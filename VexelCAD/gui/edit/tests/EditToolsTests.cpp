/*
 * Runs the mesh editing tools on a scan the way a user does, then measures what became of the
 * mesh. A test opens a tool, sets its parameters, clicks or drags at places given in world
 * coordinates, and presses a button by name; settling afterwards lets the work finish before
 * anything is checked. Results are judged by area, volume, border lengths and manifoldness,
 * against figures worked out from simple shapes. Undo is part of nearly each check: a hash taken
 * when the fixture is built shows whether the scan is back exactly as it was, so tests that swap
 * the mesh take a hash of their own. Loops over tool variants rely on that undo to start each
 * round from the same mesh.
 */
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include <QFileDialog>

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/gui/edit/tests/ScanToEdit.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/tools/cutting/xMeshCutByAreaWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByBrushWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByLassoWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutBySplineWidget.h"
#include "VexelCAD/tools/repair/MeshCheck.h"
#include "VexelCAD/tools/repair/xBoundaryCleaningWidget.h"
#include "VexelCAD/tools/repair/xBoundaryEdgesExtensionWidget.h"
#include "VexelCAD/tools/repair/xBoundaryEdgesStraightenWidget.h"
#include "VexelCAD/tools/repair/xBoundaryRestorationWidget.h"
#include "VexelCAD/tools/repair/xFillHolesWidget.h"
#include "VexelCAD/tools/repair/xMeshBooleanWidget.h"
#include "VexelCAD/tools/repair/xMeshDocWidget.h"
#include "VexelCAD/tools/repair/xMeshLabelUtils.h"
#include "VexelCAD/tools/repair/xMirrorSelectionWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelCAD/tools/voxels/xVolumeEditWidget.h"

namespace {

/// A scan whose tools are used to the end.
struct EditedScan : ScanToEdit {
    /// Presses the button of the open tool and waits for the work.
    void Press(const char* button) {
        // A tool must be open here, since the current tool is dereferenced without a check. The
        // button is looked for in the last parameter group of that tool.
        QObject* const params =
            dynamic_cast<xWidget&>(*xDocument::GetInputMode()->GetToolWidget()).GetParams().back().mParams;
        // The method is found by its name at run time: Press("Fill") calls InvokeFill. A misspelt
        // name therefore compiles and fails only here, and as ASSERT_TRUE leaves just this helper,
        // the calling test still runs on.
        ASSERT_TRUE(QMetaObject::invokeMethod(params, (QByteArray("Invoke") + button).constData()));
        kit::Settle();
    }
    // Only the pixel of the place is passed on, so its depth along the line of sight plays no
    // part.
    void Click(const ml::vec3d& world, Qt::KeyboardModifiers keys = {}) {
        kit::Click(View(), Pixel(world), Qt::LeftButton, keys);
    }
    // Turns device pixels counted from the bottom into widget pixels counted from the top. With a
    // height of 600 and a pixel ratio of 2, a place at (400, 300) becomes (200, 600 - 1 - 150) =
    // (200, 449).
    QPoint Pixel(const ml::vec3d& world) const {
        const ml::vec3d at = At(world);
        return QPoint(at.x / View().GetPixelRatio(), View().height() - 1 - at.y / View().GetPixelRatio());
    }
    /// The mesh has changed in one step, and undo brings back exactly what was there.
    void ExpectOneStep() {
        // Needs a history that holds nothing but the step under test, because CanUndo must be
        // false after a single undo. It ends with the step redone, so a test that goes on with the
        // untouched scan has to undo once more.
        EXPECT_NE(Hash(scan), before);
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
        EXPECT_EQ(Hash(scan), before);
        EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
        EXPECT_TRUE(xDocument::GetUndoManager()->Redo());
        EXPECT_NE(Hash(scan), before);
    }
    // Brings a world position into the scan's own coordinates, in which its mesh points are
    // stored. The argument is a copy, so transforming it in place leaves the caller's value alone.
    ml::vec3f Own(ml::vec3f world) const {
        scan->GetInverseTransform()->TransformPoint(world.data(), world.data());
        return world;
    }
    double Area() const { return scan->GetMesh()->ComputeArea(); }
    /// Lengths of the borders, the longest first.
    std::vector<double> Borders() const {
        // Each rim is a closed loop, and the modulo adds the edge from its last point to its
        // first: a square rim with sides of 2 gives 2 + 2 + 2 + 2 = 8, not 6. A closed mesh gives
        // an empty list, on which front() must not be called.
        std::vector<double> lengths;
        const auto rims = FindRims(scan->GetMesh());
        for (int i = 0; i < rims.size(); ++i) {
            double& sum = lengths.emplace_back();
            for (std::size_t k = 0; k < rims[i].size(); ++k)
                sum += length(scan->GetMesh()->Points()[rims[i][k]] -
                              scan->GetMesh()->Points()[rims[i][(k + 1) % rims[i].size()]]);
        }
        // With the longest first, front() is the outer border of the scan and the holes come after
        // it.
        std::ranges::sort(lengths, std::greater());
        return lengths;
    }
    // Initialised after the constructor of ScanToEdit and before the test body, so the scan has to
    // exist by then. It no longer fits once a test has put another mesh into the scan.
    const unsigned long long before = Hash(scan);
};

}  // namespace

TEST_F(EditedScan, GetsItsHolesFilledInEachWay) {
    ASSERT_EQ(Borders().size(), 4u);
    for (const int type : {0, 1, 2}) {
        auto& tool = Open<xFillHolesWidget>();
        EXPECT_EQ(tool.GetNumberOfBorders(), 4);
        static_cast<xFillHolesParams*>(tool.GetParams().back().mParams)->SetFillTypeSelected(type);
        if (type == 0) {
            kit::Save(window, "edit-fill-holes");
            // One after the other, with a change of mind.
            for (const int left : {2, 3}) tool.GetSelection()->Select(left, false);
            // With borders 2 and 3 deselected, one hole is filled and 4 borders become 3. Undo and
            // redo inside the open tool must carry its count along, to 4 and back to 3.
            Press("Fill");
            EXPECT_EQ(tool.GetNumberOfBorders(), 3);
            EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
            kit::Settle();
            EXPECT_EQ(tool.GetNumberOfBorders(), 4);
            EXPECT_TRUE(xDocument::GetUndoManager()->Redo());
            kit::Settle();
        }
        Press("Fill");
        // For type 0 this fills the two holes that the first round left; for the others it fills
        // all three at once. The outer border is the one that stays.
        EXPECT_EQ(Borders().size(), 1u);
        EXPECT_TRUE(xMeshLibrary::IsMeshManifold(scan->GetMesh()));
        EXPECT_EQ(tool.GetNumberOfBorders(), 1) << "finds what is left";
        if (type == 1) kit::Save(window, "edit-filled");
        // The tool is closed before undoing, so that the undo below acts on the finished work. For
        // type 0 two fillings were made, and still a single undo has to lead back to the start.
        xDocument::GetInputMode()->ResetTools();
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
        EXPECT_EQ(Hash(scan), before);
        EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
    }
}

TEST_F(EditedScan, GetsASmoothBorder) {
    const double ragged = Borders().front();
    Open<xBoundaryEdgesStraightenWidget>();
    kit::Save(window, "edit-straighten");
    Press("Apply");
    // The border must lose at least 15 % of its length, but not by shrinking: 2 * (38 + 26) = 128
    // is the way round a 38 by 26 rectangle, and 0.9 of it, 115.2, is the least allowed.
    EXPECT_LT(Borders().front(), 0.85 * ragged);
    EXPECT_GT(Borders().front(), 0.9 * 2 * (38 + 26));
    // Apply also closes the tool.
    EXPECT_EQ(xDocument::GetInputMode()->GetToolWidget(), nullptr);
    kit::Save(window, "edit-straightened");
    ExpectOneStep();
}

TEST_F(EditedScan, LosesItsRaggedRim) {
    Open<xBoundaryCleaningWidget>();
    kit::Save(window, "edit-refine");
    Press("Apply");
    // A rim that still zigzagged along the 38 by 26 outline would be longer than its 128.
    EXPECT_LT(Borders().front(), 2 * (38 + 26));
    kit::Save(window, "edit-refined");
    ExpectOneStep();
}

TEST_F(EditedScan, GrowsToACurveInSpace) {
    const double area = Area(), border = Borders().front();
    auto& tool = Open<xBoundaryEdgesExtensionWidget>();
    Press("AddBoundaryExtensionCurve");
    // A drag along z needs some length on the screen. From this slanting position, with z upwards,
    // it has one. Pixel has to be called after the move, since it depends on the camera.
    View().MoveCamera([](xCameraInterface& camera) {
        const ml::vec3d at(camera.GetFocalPoint());
        camera.SetPosition(at.x + 60, at.y - 120, at.z + 60);
        camera.SetViewUp(0, 0, 1);
    });
    // All of it goes down, and then one point, which takes the curve along as far as its neighbours.
    const SplineHandles& target = tool.GetTarget();
    const auto drag = [&](const ml::vec3d& from, double way, Qt::KeyboardModifiers keys) {
        kit::Drag(View(), Pixel(from), Pixel(from + ml::vec3d(0, 0, way)), Qt::LeftButton, keys);
    };
    constexpr int All = 400;
    const std::vector<ml::vec3f> rim = target.Sample(All);
    // Sample 50 of 400 is a place on the curve and not one of the handles, if these are spread
    // evenly at 0, 100, 200 and 300. Control makes the drag move the whole curve.
    drag(ml::vec3d(rim[All / 8]), -5, Qt::ControlModifier);
    const std::vector<ml::vec3f> lower = target.Sample(All);
    // Each sample must have gone down by 5; the margin of 0.5 leaves room for the rounding to
    // whole pixels.
    for (int i = 0; i < All; ++i) ASSERT_NEAR(rim[i].z - lower[i].z, 5, 0.5);
    const std::vector<ml::vec3d> points = target.GetPoints();
    ASSERT_EQ(points.size(), 4u);
    // Without the key only this handle is moved, by 4.
    drag(points[1], -4, {});
    kit::Save(window, "edit-extension-bent");
    const std::vector<ml::vec3f> bent = target.Sample(All);
    // Measures to the nearest sample and not to the one with the same index, because samples may
    // slide along a curve whose shape has changed.
    const auto away = [&](const ml::vec3d& place) {
        double nearest = 1e9;
        for (const ml::vec3f& p : bent) nearest = std::min(nearest, distance(ml::vec3d(p), place));
        return nearest;
    };
    EXPECT_LT(away(points[1] - ml::vec3d(0, 0, 4)), 0.6);
    // The neighbours of points[1] are points[0] and points[2], so the stretch from points[2] over
    // points[3] back to points[0] must not move. That is the second half of the samples, 200 to
    // 399.
    for (int i = All / 2; i < All; ++i) ASSERT_LT(away(ml::vec3d(lower[i])), 0.3);
    // Takes back only the drag of the single handle; the lowering of the whole curve has to
    // remain, sample for sample.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(target.Sample(All), lower);
    Press("SelectExtensionBoundary");
    kit::Save(window, "edit-extension");
    Press("AcceptExtensionBoundary");
    kit::Save(window, "edit-extended");
    // The curve was lowered by 5 along a border of about 128. A strip at least 3 wide all round
    // gives 3 * 128 = 384 of new surface.
    EXPECT_GT(Area(), area + 3 * 2 * (38 + 26));
    EXPECT_EQ(Borders().size(), 4u);
    // The new rim follows the curve and is shorter than the ragged one, although the surface has
    // grown.
    EXPECT_LT(Borders().front(), border);
    EXPECT_TRUE(xMeshLibrary::IsMeshManifold(scan->GetMesh()));
    EXPECT_TRUE(CheckMesh(scan->GetMesh(), 1).invertedPolys.empty());
    ExpectOneStep();
}

/// What is still on the border gets no new surface, which would lie in the old one.
TEST_F(EditedScan, GrowsOnlyWhereItsBorderWasDragged) {
    const auto crossings = [this] { return CheckMesh(scan->GetMesh(), 1).intersectingPolys.size(); };
    // The scan may cross itself somewhere already, so the count is compared with its own earlier
    // value and not with zero.
    const std::size_t own = crossings();
    const double area = Area();
    auto& tool = Open<xBoundaryEdgesExtensionWidget>();
    const auto& params = static_cast<const xBoundaryEdgesExtensionParams&>(*tool.GetParams().back().mParams);
    Press("AddBoundaryExtensionCurve");
    Press("SelectExtensionBoundary");
    // The curve hasn't been moved yet, so there is nothing to add and nothing to accept. Rejecting
    // leads back to the curve, which can then be dragged.
    EXPECT_FALSE(params.AcceptExtensionBoundary.Enable);
    Press("RejectExtensionBoundary");
    const ml::vec3d corner = tool.GetTarget().GetPoints()[1];
    // Pushes the handle 6 away from the z axis at the same height. For a corner at (9, 12, z) the
    // direction is (0.6, 0.8, 0) and the way (3.6, 4.8, 0).
    kit::Drag(View(), Pixel(corner), Pixel(corner + normalized(ml::vec3d(corner.x, corner.y, 0)) * 6));
    Press("SelectExtensionBoundary");
    kit::Save(window, "edit-extension-part");
    Press("AcceptExtensionBoundary");
    EXPECT_GT(Area(), area + 20);
    EXPECT_EQ(crossings(), own);
    EXPECT_TRUE(xMeshLibrary::IsMeshManifold(scan->GetMesh()));
}

/// Two places on the rim, joined by a curve that is then drawn outwards.
TEST_F(EditedScan, GetsAMissingPartOfItsBorderBack) {
    const double area = Area();
    for (const int type : {0, 1}) {
        auto& tool = Open<xBoundaryRestorationWidget>();
        static_cast<xBoundaryRestorationParams*>(tool.GetParams()[0].mParams)->SetBridgeTypeSelected(type);
        Click({-14, -14, 3});
        Click({-2, -14, 3});
        // Takes hold of the curve at x = -8, midway between the clicked ends at -14 and -2, and
        // pulls it outwards by 4.
        kit::Drag(View(), Pixel({-8, -14, 1}), Pixel({-8, -18, 1}));
        kit::Settle();
        if (type == 1) kit::Save(window, "edit-restoration");
        Press("Apply");
        // A parabola's segment fills two thirds of its box: 12 wide and 4 deep gives 12 * 4 * 2 /
        // 3 = 32. With the 5 added, 37 is expected, and anything from 29 to 45 passes.
        EXPECT_NEAR(Area() - area, 12 * 4 * 2 / 3. + 5, 8);
        EXPECT_EQ(Borders().size(), 4u);
        EXPECT_TRUE(xMeshLibrary::IsMeshManifold(scan->GetMesh()));
        EXPECT_TRUE(CheckMesh(scan->GetMesh(), 1).invertedPolys.empty());
        ExpectOneStep();
        // The check above leaves the filling redone. It has to go before the next type is tried,
        // or the area and the single step would no longer come out.
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    }
}

/// A filling stays while the next is made, and undo takes back place by place.
TEST_F(EditedScan, GetsOneGapFilledAfterTheOther) {
    const double area = Area();
    Open<xBoundaryRestorationWidget>();
    Click({-14, -14, 3});
    Click({-2, -14, 3});
    kit::Drag(View(), Pixel({-8, -14, 1}), Pixel({-8, -18, 1}));
    kit::Settle();
    Click({2, -14, 3});
    Click({14, -14, 3});
    kit::Drag(View(), Pixel({8, -14, 1}), Pixel({8, -18, 1}));
    kit::Settle();
    kit::Save(window, "edit-two-gaps");
    // Each gap takes three steps: two clicks and one drag. Three undos thus remove the second gap
    // and leave the first.
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    // A new step after undoing takes the place of what could be redone, so the second gap is gone
    // for good. Moving this end from x = -14 to -12 is a step of its own, which the next line
    // takes back.
    kit::Drag(View(), Pixel({-14, -14, 3}), Pixel({-12, -14, 3}));
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    // The three steps of the first gap were the last ones left.
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
    while (xDocument::GetUndoManager()->CanRedo()) EXPECT_TRUE(xDocument::GetUndoManager()->Redo());
    kit::Settle();
    Press("Apply");
    // What has been redone is the first gap with its moved end, now 10 wide: 10 * 4 * 2 / 3 + 5 is
    // about 31.7, within 29 to 45. A second filling would push the area well past that.
    EXPECT_NEAR(Area() - area, 12 * 4 * 2 / 3. + 5, 8);
    EXPECT_TRUE(xMeshLibrary::IsMeshManifold(scan->GetMesh()));
    // The many steps made inside the tool must count as one after Apply.
    ExpectOneStep();
}

TEST_F(EditedScan, GetsABridgeOverAHole) {
    for (const int type : {0, 1}) {
        auto& tool = Open<xBoundaryRestorationWidget>();
        auto* const params = static_cast<xBoundaryRestorationParams*>(tool.GetParams().back().mParams);
        params->SetBridgeMode(true);
        params->SetBridgeTypeSelected(type);
        // Two places on one side of the hole, then two on the other, for a bridge about 1 wide and
        // 4 long.
        for (const ml::vec3d& at : {ml::vec3d(-10.5, 2, 5), {-9.5, 2, 5}, {-10.5, -2, 5}, {-9.5, -2, 5}}) Click(at);
        kit::Settle();
        kit::Save(window, type ? "edit-bridge-curved" : "edit-bridge");
        Press("Apply");
        // The bridge divides one hole into two, so the 4 borders become 5.
        EXPECT_EQ(Borders().size(), 5u);
        EXPECT_TRUE(xMeshLibrary::IsMeshManifold(scan->GetMesh()));
        ExpectOneStep();
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    }
}

TEST_F(EditedScan, GetsItsFlawsRepaired) {
    const xPolyDataPtr flawed = MakePolyData();
    // The flaws are put into a copy, which UpdateMesh then hands to the scan.
    scan->GetMesh(flawed.get());
    // Some triangles turned over, and a point drawn through the surface.
    for (int t = 3000; t < 3006; ++t) std::swap(flawed->Triangles()[t][0], flawed->Triangles()[t][1]);
    // The tree is searched in the mesh's own coordinates, hence the conversion from world.
    const auto near = flawed->point_tree()->closest(Own({3, 1, 6}));
    flawed->Points()[near.id] += ml::vec3f(1.5f, 0.3f, -2);
    scan->UpdateMesh(flawed.get(), false);
    // Taken with the flaws in place, because undo must lead back to this mesh and not to the one
    // the fixture hashed.
    const unsigned long long hash = Hash(scan);
    const MeshCheck check = CheckMesh(scan->GetMesh(), 1);
    // One for each of the triangles 3000 to 3005, whose first two corners were swapped.
    EXPECT_EQ(check.invertedPolys.size(), 6u);
    EXPECT_GT(check.intersectingPolys.size() + check.curvaturePoints.size(), 0u);
    auto& tool = Open<xMeshDocWidget>();
    auto& params = static_cast<xMeshDocParams&>(*tool.GetParams()[0].mParams);
    // The tool's findings may arrive later than one settling, so this settles up to 100 times. The
    // condition is asked once more at the end, and its last answer is what counts.
    const auto wait = [](const auto& done) {
        for (int i = 0; i < 100 && !done(); ++i) kit::Settle();
        return done();
    };
    ASSERT_TRUE(wait([&] { return params.InvOrientation.Value; }));
    kit::Save(window, "edit-flaws");
    // With orientation deselected, the first repair must deal with the other flaws and leave all 6
    // turned triangles as they are.
    params.SetInvOrientation(false);
    Press("FixMesh");
    EXPECT_TRUE(wait([&] { return !params.SelfIntersecting.Enable && !params.HighCurvatureArea.Enable; }));
    EXPECT_EQ(CheckMesh(scan->GetMesh(), 1).invertedPolys.size(), 6u);
    EXPECT_FALSE(params.InvOrientation.Value) << "the choice stays";
    params.SetInvOrientation(true);
    Press("FixMesh");
    EXPECT_EQ(CountIssues(CheckMesh(scan->GetMesh(), 1), {}), 0u);
    EXPECT_EQ(Borders().size(), 4u);
    // The scan consists of two separate pieces, and repairing flaws must neither join them nor
    // drop one.
    EXPECT_EQ(scan->GetMesh()->GetNumberOfRegions(), 2);
    xDocument::GetInputMode()->ResetTools();
    // Both repairs remain steps of their own after the tool is closed, so it takes two undos.
    for (int repair = 0; repair < 2; ++repair) EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(Hash(scan), hash);
}

TEST_F(EditedScan, SaysWhyItCantBeRepaired) {
    const xPolyDataPtr flawed = MakePolyData();
    scan->GetMesh(flawed.get());
    const auto triangles = flawed->Triangles();
    std::vector<ml::triangle_ids> more(triangles.begin(), triangles.end());
    // The new triangle shares the edge between the first two corners of triangle 3000. Where that
    // edge already has a triangle on each side, this is the third, which makes it non-manifold.
    more.push_back({more[3000][0], more[3000][1], more[3200][0]});
    flawed->SetPolys(ml::vtk::memory::make_polys(more));
    scan->UpdateMesh(flawed.get(), false);
    QStringList said;
    // Takes away the handlers the timer already had, so that only the one below answers the
    // dialog.
    watch.disconnect();
    // A modal dialog runs an event loop of its own while the test's code stands still. The timer
    // still fires in that loop and can read the labels and close the dialog.
    QObject::connect(&watch, &QTimer::timeout, [&] {
        QWidget* const dialog = QApplication::activeModalWidget();
        // Progress dialogs are left open, as closing one could break off the work. Without its
        // first letter the word matches in either case.
        if (!dialog || dialog->objectName().contains("rogress")) return;
        for (const QLabel* const label : dialog->findChildren<QLabel*>()) said << label->text();
        dialog->close();
    });
    watch.start(20);
    auto& tool = Open<xMeshDocWidget>();
    for (int i = 0; i < 100 && said.isEmpty(); ++i) kit::Settle();
    EXPECT_TRUE(said.join(' ').contains("Non-manifold edges found."));
    EXPECT_FALSE(static_cast<xMeshDocParams&>(*tool.GetParams()[0].mParams).FixMesh.Enable);
}

/// Where the surface was painted it rises, and colours stay where they are.
TEST_F(EditedScan, IsPushedOutUnderTheBrush) {
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetName(xArrayNames::Colors);
    colors->SetNumberOfComponents(3);
    const auto points = scan->GetMesh()->Points();
    // The colour tells how far a point lies from the top of the scan: 128 there, 128 + 60 = 188 at
    // a distance of 10, and 255 from about 21 on. A colour given to the wrong point would thus
    // show.
    const auto green = [&](const ml::vec3f& p) {
        return std::clamp(128 + 6 * distance(p, Own({0, 0, 6})), 0.f, 255.f);
    };
    for (const ml::vec3f& p : points) colors->InsertNextTuple3(10, green(p), 200);
    scan->GetMesh()->GetPointData()->AddArray(colors);
    const ml::vec3d top(0, 0, 6);
    ml::vec3d old, raised, aside;
    auto& tool = Open<xMeshCutByBrushWidget>(xMeshCutByBrushWidget::OffsetKind);
    static_cast<xMeshCutByBrushParams*>(tool.GetParams()[0].mParams)->SetOffset(1);
    Click(top);
    // Finds the nearest place on the surface. It comes back in the scan's own coordinates and is
    // turned into world ones, so that heights along z can be compared.
    const auto surface = [&](const ml::vec3d& at, ml::vec3d& out) {
        scan->FindClosestPointOnMesh(at.data(), out.data(), true);
        scan->GetTransform()->TransformPoint(out.data(), out.data());
    };
    surface(top, old);
    Press("Cut");
    // Searches from 1 higher than before, where the raised surface should be, so that the nearest
    // place is the one above the old spot.
    surface(top + ml::vec3d(0, 0, 1), raised);
    EXPECT_NEAR(raised.z - old.z, 1, 0.1);
    // A place away from the brush, whose colour has to be what it was.
    surface({15, 5, 2}, aside);
    vtkDataArray* const kept = scan->GetMesh()->GetPointData()->GetArray(xArrayNames::Colors);
    ASSERT_TRUE(kept);
    ASSERT_EQ(kept->GetNumberOfTuples(), scan->GetMesh()->GetNumberOfPoints());
    // The index is looked up in the changed mesh, since its points may be numbered differently
    // now.
    const long long far = scan->FindClosestPoint(aside.data(), true);
    EXPECT_NEAR(kept->GetComponent(far, 1), green(scan->GetMesh()->Points()[far]), 2);

    Open<xFillHolesWidget>();
    Press("Fill");
    // Points added by the filling need colours too, otherwise the array would no longer match the
    // points.
    EXPECT_EQ(scan->GetMesh()->GetPointData()->GetArray(xArrayNames::Colors)->GetNumberOfTuples(),
              scan->GetMesh()->GetNumberOfPoints());
}

/// Such as the inside of a crown, under the brush that pushes the rest out.
TEST_F(EditedScan, KeepsWhatIsProtected) {
    const auto points = scan->GetMesh()->Points();
    // A copy, because Points() looks into the mesh that the tool is about to change.
    const std::vector<ml::vec3f> old(points.begin(), points.end());
    auto& mask = scan->GetProtectionMask();
    // The mask has one entry for each point, in the same order. Entries are appended, so it has to
    // be empty before.
    for (const ml::vec3f& p : old) mask.push_back(p.x < 0);
    auto& tool = Open<xMeshCutByBrushWidget>(xMeshCutByBrushWidget::OffsetKind);
    static_cast<xMeshCutByBrushParams*>(tool.GetParams()[0].mParams)->SetOffset(1);
    Press("SelectAll");
    Press("Cut");
    const auto now = scan->GetMesh()->Points();
    // Comparing point by point makes sense only while none has been added or removed.
    ASSERT_EQ(now.size(), old.size());
    float furthest = 0;
    for (std::size_t i = 0; i < old.size(); ++i) {
        if (old[i].x < 0) {
            // Protected points must not move at all, so this compares exactly.
            ASSERT_EQ(now[i], old[i]);
        }
        furthest = std::max(furthest, distance(now[i], old[i]));
    }
    // The rest must have been pushed out by nearly the whole offset of 1.
    EXPECT_GT(furthest, 0.9);
}

/// What is cut off becomes an object of its own, and both together are what was there.
TEST_F(EditedScan, IsCutInTwoByEveryTool) {
    const double area = Area();
    const auto check = [&](const char* picture, double part) {
        auto* const params =
            dynamic_cast<xWidget&>(*xDocument::GetInputMode()->GetToolWidget()).GetParams().back().mParams;
        // Called by name, since the tools have parameter classes of their own. A failed call isn't
        // noticed here, but then no second object appears below.
        QMetaObject::invokeMethod(params, "SetSaveCutPart", Q_ARG(bool, true));
        kit::Save(window, picture);
        Press("Cut");
        ASSERT_EQ(document.GetVisualObjects().size(), 2u) << picture;
        // The part cut off is the object added last. Its area and what is left of the scan must
        // add up to the whole within 1 %, while its own size may differ by 15 %.
        const double taken = document.GetVisualObjects().back()->GetMesh()->ComputeArea();
        EXPECT_NEAR(taken + Area(), area, 0.01 * area) << picture;
        EXPECT_NEAR(taken, part, 0.15 * part) << picture;
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
        EXPECT_EQ(document.GetVisualObjects().size(), 1u);
        EXPECT_EQ(Hash(scan), before) << picture;
        // The cut and the new object must be taken back together, as one step.
        EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo()) << picture;
    };
    const ml::vec3d corners[] = {{-4, -4, 6}, {4, -4, 6}, {4, 4, 6}, {-4, 4, 6}};
    Open<xMeshCutByBrushWidget>();
    Click({0, 0, 6});
    // The area of a circle with a radius of 5, about 78.5.
    check("edit-brush", 25 * 3.14159);
    Open<xMeshCutBySplineWidget>();
    for (int i = 0; i < 4; ++i) Click(corners[i]);
    kit::Settle();
    // A closed curve through the four corners comes close to the circle round the square: its
    // squared radius is 4 * 4 + 4 * 4 = 32, its area about 100.5, and 2 % more is allowed for the
    // curved surface.
    check("edit-spline", 32 * 3.14159 * 1.02);
    auto& lasso = Open<xMeshCutByLassoWidget>();
    // Hands the handlers the coordinates from At as they are, without the scaling and the flip
    // that Pixel does for mouse events.
    const auto send = [&](auto handler, double angle) {
        const ml::vec3d at = At({5 * std::cos(angle), 5 * std::sin(angle), 6});
        (lasso.*handler)(static_cast<int>(at.x), static_cast<int>(at.y), TModifierKeys::None, &View());
    };
    send(&xWidget::OnMouseLeftBeginDrag, 0);
    for (double angle = 0.1; angle < 6.2; angle += 0.1) {
        const ml::vec3d at = At({5 * std::cos(angle), 5 * std::sin(angle), 6});
        lasso.OnMouseMove(static_cast<int>(at.x), static_cast<int>(at.y), 0, 0, TModifierKeys::None, &View());
    }
    // The stroke ends at an angle of 6.2, short of a full turn of 6.28. At a radius of 5 that
    // leaves a gap of about 0.4 between the two ends.
    send(&xWidget::OnMouseLeftEndDrag, 6.2);
    check("edit-lasso", 25 * 3.14159 * 1.04);
    Open<xMeshCutByAreaWidget>();
    for (int i = 0; i < 4; ++i) Click(corners[i]);
    // A square with sides of 8, and 4 % more for the curve of the surface.
    check("edit-area", 64 * 1.04);
}

TEST_F(EditedScan, StaysWithoutAStepWhenAnAreaMissesIt) {
    for (const bool body : {false, true}) {
        // First the open scan, then a closed ball, so that both kinds of mesh are tried. The hash
        // is taken after the exchange.
        if (body) scan->UpdateMesh(Sphere(10, 30).get(), true);
        const auto own = Hash(scan);
        Open<xMeshCutByAreaWidget>();
        // From x = -24 to -21 there is neither scan nor ball, whose radius is 10.
        for (const ml::vec3d& p : {ml::vec3d(-24, -4, 0), {-21, -4, 0}, {-21, 4, 0}, {-24, 4, 0}}) Click(p);
        Press("Cut");
        EXPECT_EQ(Hash(scan), own);
        EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
        // The tool closes even though nothing was cut.
        EXPECT_EQ(xDocument::GetInputMode()->GetToolWidget(), nullptr) << body;
    }
}

TEST_F(EditedScan, KeepsAreasOffTheFitOfBars) {
    mayRefuse = true;
    scan->SetType(TCADObjectType{83});
    for (const bool fits : {false, true}) {
        scan->UpdateMesh(Sphere(10, 30).get(), true);
        // The mask gets its size from the new mesh, so it is filled only after the update: all
        // points protected or none.
        scan->GetProtectionMask().assign(scan->GetMesh()->GetNumberOfPoints(), fits);
        const auto own = Hash(scan);
        Open<xMeshCutByAreaWidget>();
        for (const ml::vec3d& p : {ml::vec3d(-4, -4, 0), {4, -4, 0}, {4, 4, 0}, {-4, 4, 0}}) Click(p);
        Press("Cut");
        // The scan must stay the same exactly when its points are protected. The round without
        // protection shows that the same area does cut otherwise.
        EXPECT_EQ(Hash(scan) == own, fits);
    }
}

TEST_F(EditedScan, LeavesTheOffsetBetweenItsParts) {
    const double area = Area();
    for (const bool invert : {false, true}) {
        auto& tool = Open<xMeshCutByAreaWidget>();
        auto* const params = static_cast<xMeshCutByAreaParams*>(tool.GetParams()[0].mParams);
        params->SetSaveCutPart(true);
        params->SetInvert(invert);
        params->SetOffset(1);
        for (const ml::vec3d& p : {ml::vec3d(-4, -4, 6), {4, -4, 6}, {4, 4, 6}, {-4, 4, 6}}) Click(p);
        Press("Cut");
        ASSERT_EQ(document.GetVisualObjects().size(), 2u);
        const double part = document.GetVisualObjects().back()->GetMesh()->ComputeArea();
        // An offset of 1 takes half from each side of the line: the inner square shrinks from 8 to
        // 7, which gives 49, and the outer edge lies at 9. Inverted, the scan itself keeps the
        // inner square.
        EXPECT_NEAR(invert ? Area() : part, 49 * 1.04, 2);
        // The lost ring is 9 * 9 - 7 * 7 = 32, with 4 % for the curved surface.
        EXPECT_NEAR(area - part - Area(), 32 * 1.04, 3) << "1 mm all around";
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    }
}

/// Both parts and the whole, when the settings ask for files.
TEST_F(EditedScan, IsWrittenInPartsWhereItWasCut) {
    WriteIntegerSetting("Custom", "EXPORT_SPLIT_MESH", 1);
    watch.disconnect();
    // The file dialog is modal and holds up the cut until it is closed, so a timer has to choose
    // the name and accept.
    QObject::connect(&watch, &QTimer::timeout, [&] {
        auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        if (!dialog) return;
        dialog->selectFile(home.filePath("Split.stl"));
        QMetaObject::invokeMethod(dialog, "accept");
    });
    watch.start(50);
    Open<xMeshCutBySplineWidget>();
    for (const ml::vec3d& p : {ml::vec3d(-4, -4, 6), {4, -4, 6}, {4, 4, 6}, {-4, 4, 6}}) Click(p);
    kit::Settle();
    Press("Cut");
    // A binary STL file has 84 bytes before its triangles and 50 for each: 5084 bytes are 100
    // triangles. A file that doesn't exist has size 0 and gives -1, which fails the checks below.
    const auto triangles = [&](const char* name) { return (QFileInfo(home.filePath(name)).size() - 84) / 50; };
    EXPECT_GT(triangles("Split_dome.stl"), triangles("Split_vessels.stl"));
    EXPECT_GT(triangles("Split_vessels.stl"), 100);
    EXPECT_EQ(triangles("Split.stl"), triangles("Split_dome.stl") + triangles("Split_vessels.stl"));
}

TEST_F(EditedScan, HasNoNewHoleAfterACutWhenAsked) {
    const auto cut = [&] {
        QObject* const params =
            dynamic_cast<xWidget&>(*xDocument::GetInputMode()->GetToolWidget()).GetParams()[0].mParams;
        QMetaObject::invokeMethod(params, "SetCloseHole", Q_ARG(bool, true));
        Press("Cut");
        // Makes sure that something was cut, since four borders alone would also be found on an
        // untouched scan.
        EXPECT_NE(Hash(scan), before);
        EXPECT_EQ(Borders().size(), 4u);
        EXPECT_TRUE(xMeshLibrary::IsMeshManifold(scan->GetMesh()));
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    };
    // In the middle, a cut left open would raise the borders from 4 to 5. At the rim it only
    // notches the outer border.
    for (const ml::vec3d& at : {ml::vec3d(0, 0, 6), {0, -13, 3}}) {  // at the rim there is no hole to close
        Open<xMeshCutByBrushWidget>();
        Click(at);
        cut();
    }
    Open<xMeshCutBySplineWidget>();
    for (const ml::vec3d& p : {ml::vec3d(-4, -4, 6), {4, -4, 6}, {4, 4, 6}, {-4, 4, 6}}) Click(p);
    kit::Settle();
    cut();
}

/// Two balls that overlap, combined in every way.
TEST_F(EditedScan, IsCombinedWithAnotherObject) {
    scan->UpdateMesh(Sphere(5, 60).get(), true);
    const xPolyDataPtr second = Sphere(5, 60);
    for (ml::vec3f& p : second->Points()) p.x += 5;
    auto other = std::make_shared<xMeshLabel>("Other", TCADObjectType::Generic, document.GetFirstAvailableObjectId(),
                                              second.get());
    document.AddVisualObject(other, false);
    // Two balls of radius r at a distance of r share 5/16 of a ball. For r = 5 a ball holds about
    // 523.6, the common part 163.6, both together 883.6, and one without the other 360.
    const double ball = scan->GetMesh()->ComputeVolume(), common = ball * 5 / 16;  // of balls a radius apart
    const std::pair<int, double> operations[] = {
        {0, 2 * ball - common}, {1, ball - common}, {2, common}, {3, ball - common}, {4, common}};
    // The scan is coloured point by point and the other object as a whole, so the result has to
    // bring both kinds together.
    vtkNew<vtkUnsignedCharArray> red;
    red->SetName(xArrayNames::Colors);
    red->SetNumberOfComponents(3);
    for (vtkIdType i = 0; i < scan->GetMesh()->GetNumberOfPoints(); ++i) red->InsertNextTuple3(255, 0, 0);
    scan->GetMesh()->GetPointData()->AddArray(red);
    other->SetColor(xColor(0, 0, 1), false);
    auto* const tried = static_cast<xMeshBooleanParams*>(Open<xMeshBooleanWidget>().GetParams()[0].mParams);
    for (const auto& [operation, volume] : operations) {
        tried->SetOperationSelected(operation);
        if (operation == 0) kit::Save(window, "edit-boolean");
        EXPECT_TRUE(tried->Apply.Enable);
        Press("Apply");
        ASSERT_EQ(document.GetVisualObjects().size(), 3u);
        const xVisualObject& part = *document.GetVisualObjects().back();
        EXPECT_NEAR(part.GetMesh()->ComputeVolume(), volume, 0.01 * ball) << operation;
        vtkDataArray* const colors = part.GetMesh()->GetPointData()->GetArray(xArrayNames::Colors);
        ASSERT_TRUE(colors);
        int wrong = 0;
        for (vtkIdType i = 0; i < colors->GetNumberOfTuples(); ++i) {
            ml::vec3f p = part.GetMesh()->Points()[i];
            part.GetTransform()->TransformPoint(p.data(), p.data());
            // How far the point lies from the surface of each ball. At (-5, 0, 0) this gives 0 and
            // 5, so the point belongs to the scan and must be red.
            const float own = std::abs(length(p) - 5), theirs = std::abs(length(p - ml::vec3f(5, 0, 0)) - 5);
            // Near the seam, where the two distances differ by no more than 0.1, either colour
            // will do. Elsewhere a point must be red exactly when the scan is nearer.
            wrong += std::abs(own - theirs) > 0.1f && (colors->GetComponent(i, 0) == 255) != (own < theirs);
        }
        EXPECT_EQ(wrong, 0) << "each part has its own colour";
        // The scan is hidden once it has been combined, and Apply waits until undo shows it again.
        EXPECT_FALSE(scan->GetVisibility() || tried->Apply.Enable);
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
        EXPECT_EQ(document.GetVisualObjects().size(), 2u);
        EXPECT_TRUE(scan->GetVisibility() && other->GetVisibility());
        // Lets the tool notice the undo, since the next round expects Apply to be enabled at once.
        kit::Settle();
    }
    const xPolyDataPtr ours = MakePolyData();
    other->GetMesh(ours.get());
    const auto sheet = MakeMesh({{2, -9, -9}, {2, 9, -9}, {2, 9, 9}, {2, -9, 9}}, {{0, 1, 2}, {0, 2, 3}});
    other->UpdateMesh(sheet.get(), false);
    Press("Apply");
    // Operation 4 is still selected from the loop. The sheet at x = 2 takes off a cap 3 high: pi *
    // 9 * (15 - 3) / 3 = pi * 9 * 4, about 113.
    EXPECT_NEAR(document.GetVisualObjects().back()->GetMesh()->ComputeVolume(), ball - M_PI * 9 * 4, 0.01 * ball)
        << "what is behind an open surface stays";
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    other->UpdateMesh(ours.get(), false);
    // Closed and opened again, so that the tool starts with the other object hidden.
    xDocument::GetInputMode()->ResetTools();
    other->SetVisibility(false, false);
    Open<xMeshBooleanWidget>();
    auto* const params = static_cast<xMeshBooleanParams*>(
        dynamic_cast<xWidget&>(*xDocument::GetInputMode()->GetToolWidget()).GetParams()[0].mParams);
    params->SetOperationSelected(1);
    params->SetCreateNewObject(false);
    Press("Apply");
    EXPECT_EQ(document.GetVisualObjects().size(), 2u);
    // Without a new object, the result replaces the mesh of the other one, which is shown again.
    EXPECT_NEAR(other->GetMesh()->ComputeVolume(), ball - common, 0.01 * ball) << "it is subtracted from the other one";
    EXPECT_TRUE(other->GetVisibility());
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_NEAR(other->GetMesh()->ComputeVolume(), ball, 0.01 * ball);
}

TEST_F(EditedScan, IsNeverCombinedIntoANerveOrAnImplant) {
    constexpr TCADObjectType implant{22}, nerve{98};
    for (const TCADObjectType type : {implant, nerve})
        document.AddVisualObject(
            std::make_shared<xMeshLabel>("", type, document.GetFirstAvailableObjectId(), Sphere(5, 20).get()), false);
    const int nerveId = document.GetVisualObjects().back()->GetId();
    auto& params = *static_cast<xMeshBooleanParams*>(Open<xMeshBooleanWidget>().GetParams()[0].mParams);
    // The nerve was added last, and it alone is offered as the second object; the implant isn't.
    EXPECT_EQ(params.ObjectB.Items, std::vector{nerveId});
    for (const int operation : {0, 1, 2, 3, 4}) {
        params.SetOperationSelected(operation);
        // With a nerve as the partner, only operations 3 and 4 may be applied.
        EXPECT_EQ(params.Apply.Enable, operation >= 3) << operation;
    }
}

TEST_F(EditedScan, HoldsNoSlitsWhereItIsMergedWithWhatLiesOnIt) {
    const xPolyDataPtr dented = Sphere(5, 60);
    const auto points = dented->Points();
    // Pushes the outermost point in from about x = 5 to 4.5, which makes a small dent.
    std::ranges::max_element(points, {}, &ml::vec3f::x)->x -= 0.5f;
    scan->UpdateMesh(dented.get(), true);
    // The lid begins at x = 4.9, just inside the ball, and covers the dent. Between 4.5 and 4.9 a
    // hollow is shut in.
    const ml::vec3f low(4.9f, -2, -2), high(7, 2, 2);
    const xPolyDataPtr lid = MakeBlock({low, ml::vec3f(high.x, low.y, low.z), ml::vec3f(high.x, high.y, low.z),
                                        ml::vec3f(low.x, high.y, low.z), ml::vec3f(low.x, low.y, high.z),
                                        ml::vec3f(high.x, low.y, high.z), high, ml::vec3f(low.x, high.y, high.z)});
    document.AddVisualObject(
        std::make_shared<xMeshLabel>("Lid", TCADObjectType::Generic, document.GetFirstAvailableObjectId(), lid.get()),
        false);
    Open<xMeshBooleanWidget>();
    Press("Apply");
    ASSERT_EQ(document.GetVisualObjects().size(), 3u);
    // The wall of a hollow left inside would count as a second component.
    EXPECT_EQ(xMeshLibrary::GetNumberOfConnectedComponents(document.GetVisualObjects().back()->GetMesh()), 1);
}

/// A body stays closed, and a depth limits the cut, on slopes too.
TEST_F(EditedScan, IsCutAsABodyWhenItIsOne) {
    scan->UpdateMesh(Sphere(10, 60).get(), true);
    const double volume = scan->GetMesh()->ComputeVolume();
    // Whether the depth is limited, where the square begins, and the volume that goes. Right
    // through, a 4 by 4 square takes 16 times a mean length of about 19.7 in a ball 20 thick. With
    // a depth of 3 it takes little more than 16 * 3 = 48.
    const std::tuple<bool, double, double> cuts[]{{false, -2, 16 * 19.7}, {true, -2, 49}, {true, 4, 26}};
    for (const auto& [limited, x, taken] : cuts) {
        auto& tool = Open<xMeshCutByAreaWidget>();
        auto* const params = static_cast<xMeshCutByAreaParams*>(tool.GetParams()[0].mParams);
        params->SetMaterialCutOut(limited);
        params->SetDepth(3);
        for (const ml::vec3d& p : {ml::vec3d(x, -2, 0), {x + 4, -2, 0}, {x + 4, 2, 0}, {x, 2, 0}}) Click(p);
        Press("Cut");
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(scan->GetMesh()));
        EXPECT_NEAR(volume - scan->GetMesh()->ComputeVolume(), taken, limited ? 2 : 6) << x;
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    }
}

TEST_F(EditedScan, KeepsItsShapeUnderCommands) {
    const double area = Area();
    const long long triangles = scan->GetMesh()->GetNumberOfPolys();
    xMeshLabelUtils::Simplify(scan, 0.5f);
    // Half of the triangles, give or take an eighth of them all: from 10000, between 3750 and 6250
    // may be left.
    EXPECT_NEAR(scan->GetMesh()->GetNumberOfPolys(), triangles / 2, triangles / 8);
    EXPECT_NEAR(Area(), area, 0.02 * area);
    ExpectOneStep();
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    xMeshLabelUtils::IsotropicRemesh(scan);
    EXPECT_NEAR(Area(), area, 0.02 * area);
    ExpectOneStep();
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    xMeshLabelUtils::Repair(scan, true);
    EXPECT_EQ(Borders().size(), 1u);
    // Unlike the repair of flaws in the tool, this one leaves a single piece.
    EXPECT_EQ(scan->GetMesh()->GetNumberOfRegions(), 1);
    ExpectOneStep();
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    xMeshLabelUtils::SplitIsolatedComponents(scan);
    // The scan stays unchanged beside an object for each of its two pieces.
    EXPECT_EQ(document.GetVisualObjects().size(), 3u);
    EXPECT_EQ(Hash(scan), before);
}

/// As a lump of wax: what the brush didn't touch stays where it was, to the micrometre.
TEST_F(EditedScan, IsWorkedAsAVolume) {
    constexpr double Radius = 8;
    scan->UpdateMesh(Sphere(Radius, 60).get(), true);
    const xPolyDataPtr ball = MakePolyData();
    scan->GetTransformedMesh(ball.get());
    const unsigned long long untouched = Hash(scan);
    const double volume = scan->GetMesh()->ComputeVolume();
    auto& tool = Open<xVolumeEditWidget>();
    // The volume is there only after settling, and painting needs it.
    kit::Settle();
    ASSERT_TRUE(tool.GetVolume());
    static_cast<xVolumeEditParams*>(tool.GetParams()[0].mParams)->InvokePaint();
    kit::Settle();
    kit::Drag(View(), Pixel({-2, 0, Radius}), Pixel({2, 0, Radius}), Qt::LeftButton, {}, 20);
    kit::Settle();
    kit::Save(window, "edit-volume");
    Press("Apply");
    EXPECT_EQ(document.GetVisualObjects().size(), 1u);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(scan->GetMesh()));
    EXPECT_GT(scan->GetMesh()->ComputeVolume(), volume + 1);
    // A search tree over the old surface, which hides the fixture's hash of the same name in this
    // test.
    const auto before = ball->polygon_tree();
    scan->GetTransformedMesh(ball.get());
    // The brush worked at z = 8, so only the lower half is compared. Distances go to the old
    // surface and not to old points, as the mesh made from the volume may have other ones.
    double farthest = 0;
    for (const ml::vec3f& p : ball->Points())
        if (p.z < 0) farthest = std::max<double>(farthest, distance(before->closest(p).point, p));
    EXPECT_LT(farthest, 1e-3);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(Hash(scan), untouched);
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
}

TEST_F(EditedScan, GetsATextEngraved) {
    scan->UpdateMesh(Sphere(10, 60).get(), true);
    const unsigned long long blank = Hash(scan);
    const double volume = scan->GetMesh()->ComputeVolume();
    auto& tool = Open<xVolumeAddTextWidget>();
    auto* const params = static_cast<xVolumeAddTextParams*>(tool.GetParams()[0].mParams);
    params->SetTextText("36");
    params->SetSize(3);
    Click({-2, 0, 10});
    // No button is pressed: the click places the text, and settling is enough for it to be
    // engraved.
    kit::Settle();
    kit::Save(window, "edit-text");
    EXPECT_EQ(document.GetVisualObjects().size(), 1u);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(scan->GetMesh()));
    EXPECT_LT(scan->GetMesh()->ComputeVolume(), volume - 0.5);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(Hash(scan), blank);
}

TEST_F(EditedScan, IsMirrored) {
    auto& tool = Open<xMirrorSelectionWidget>();
    vtkNew<vtkTransform> place;
    // The rotation is applied first and the shift after it, as vtkTransform does by default. The z
    // axis turns to x, and the plane stands at x = 2.
    place->Translate(2, 0, 0);
    place->RotateY(90);
    tool.GetPlane().SetTransform(place);
    // Pushed along its normal by the arrow.
    double radius, size;
    tool.GetPlane().WidgetRadiusScale(radius, size);
    // Takes hold of the arrow outside the plane's radius and pulls it 3 further along x, which
    // should bring the plane from 2 to 5.
    const ml::vec3d from = At({2 + radius + 0.2 * size, 0, 0}), to = At({5 + radius + 0.2 * size, 0, 0});
    const auto x = [](const ml::vec3d& p) { return static_cast<int>(std::lround(p.x)); };
    const int y = static_cast<int>(from.y);
    EXPECT_TRUE(tool.OnMouseLeftBeginDrag(x(from), y, TModifierKeys::None, &View()));
    tool.OnMouseMove(x(to), y, x(from), y, TModifierKeys::None, &View());
    kit::Save(window, "edit-mirror");
    tool.OnMouseLeftEndDrag(x(to), y, TModifierKeys::None, &View());
    // Read back and not taken as 5, because the drag is rounded to whole pixels and the check of
    // the points below is far finer than that.
    const double middle = tool.GetPlane().GetTransform()->GetPosition()[0];
    EXPECT_NEAR(middle, 5, 0.1);
    const auto world = [&] {
        xPolyDataPtr mesh = MakePolyData();
        scan->GetTransformedMesh(mesh.get());
        return mesh;
    };
    const xPolyDataPtr original = world();
    Press("Apply");
    const xPolyDataPtr image = world();
    ASSERT_EQ(image->Points().size(), original->Points().size());
    for (std::size_t i = 0; i < image->Points().size(); ++i) {
        const ml::vec3f p = original->Points()[i];
        // Mirroring at x = m turns x into 2m - x: with the plane at 5, a point at 1 goes to 9.
        // Points must keep their order for this comparison.
        ASSERT_LT(distance(image->Points()[i], ml::vec3f(2 * static_cast<float>(middle) - p.x, p.y, p.z)), 1e-4);
    }
    // Mirrored points alone would turn the triangles inside out and change the sign of the volume.
    EXPECT_NEAR(image->ComputeVolume(), original->ComputeVolume(), 1) << "not inside out";
    ExpectOneStep();
}

/// The module can be unloaded while a tool is open and its panel on the screen.
TEST_F(EditedScan, MayGoBeforeItsPanel) {
    Open<xBoundaryRestorationWidget>();
    Click({-10, 2, 5});
    // Input and document go while the tool is still open, and the panel is there to the end. The
    // tool's controls must have left it by then.
    input.reset();
    document.Destroy();
    EXPECT_EQ(panel->findChild<QWidget*>("BridgeMode"), nullptr);
}

TEST_F(EditedScan, HasItsToolsAndAVolumeItsOwn) {
    const TFreeformToolsPalette palette;
    Open<xMeshCutByAreaWidget>();
    EXPECT_EQ(palette.GetCurrent(), TFreeformToolsPalette::None) << "its controls would be there twice";
    auto volume = std::make_shared<xVolumeLabel>("Bone", TCADObjectType::Generic, document.GetFirstAvailableObjectId());
    document.AddVisualObject(volume, false);
    TModelEditPanel other(volume.get(), {}, nullptr);
    kit::Show(other, {330, 300});
    for (const char* const section : {"FillHolesCollapsible", "VolumeGlobalSmoothCollapsible"}) {
        // Only the name of the volume's section begins with V. Each of the two panels must show
        // its own section and hide the other one.
        const bool forVolumes = section[0] == 'V';
        EXPECT_EQ(panel->findChild<QWidget*>(section)->isVisible(), !forVolumes);
        EXPECT_EQ(other.findChild<QWidget*>(section)->isVisible(), forVolumes);
    }
}
