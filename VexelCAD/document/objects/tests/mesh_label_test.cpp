#include "VexelCAD/document/objects/Curvature.h"
#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"

#include <gtest/gtest.h>
#include <vtkActor2DCollection.h>
#include <vtkFloatArray.h>
#include <vtkMatrix4x4.h>
#include <vtkPropCollection.h>
#include <vtkProperty.h>
#include <vtkUnsignedCharArray.h>

#include <QTemporaryDir>

#include <random>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/io/meshes/assemble.h"
#include "VexelCAD/library/mesh/poly_copy.h"

namespace {

/// Every bit of the mesh and its place.
std::string Bits(const xMeshLabel& label) {
    // Raw bytes are compared instead of numbers with a tolerance, so even a rounding error in the
    // last digit shows up.
    std::string bits;
    const auto add = [&](const auto& values) {
        bits.append(reinterpret_cast<const char*>(std::data(values)), std::size(values) * sizeof(*std::data(values)));
    };
    add(label.GetMesh()->Points());
    add(label.GetMesh()->Triangles());
    // The 16 numbers of the 4 x 4 matrix.
    add(std::span(label.GetTransform()->GetMatrix()->GetData(), 16));
    add(label.GetOrigin());
    return bits;
}

TEST(Curvature, OfABall) {
    const auto ball = Sphere(4, 60);
    ball->ComputeNormals(false);
    // On a ball of radius 4 both principal curvatures are 1/4 in size, and negative as it bends
    // outwards: -0.25.
    const std::vector<float> values = PrincipalCurvatures(*ball);
    // Around the poles the triangles are slivers.
    for (std::size_t i = 0; i < values.size(); ++i) {
        if (std::abs(ball->Points()[i].z) < 3.9f) {
            ASSERT_NEAR(values[i], -0.25f, 0.01f);
        }
    }
}

TEST(MeshLabel, RandomEditsUndoToTheLastBit) {
    xUndoManager history;
    // Far more than the 40 edits below, so that no step falls out of the history.
    history.SetMaxUndoSteps(1000);
    xMeshLabel label("Model", TCADObjectType::Model, 1, Sphere(10, 20).get());
    // A fixed seed gives the same edits on each run, so a failure can be repeated.
    std::mt19937 random(7);
    const auto number = [&] { return std::uniform_real_distribution<float>(-1, 1)(random); };
    // The state before any edit; the one after edit i follows at index i + 1.
    std::vector<std::string> states{Bits(label)};
    for (int i = 0; i < 40; ++i) {
        // Push and Pop enclose one step, which one call of Undo takes back.
        history.Push("edit");
        switch (random() % 6) {
            case 0:
                // This undo is made before the points move, as it has to see the old ones. The
                // same order holds for reshaping and for transforms.
                history.Add(&label, std::make_unique<xMeshLabelModifyUndo>(&label));
                for (auto& p : label.GetMesh()->Points()) p += ml::vec3f(number(), number(), number());
                label.PointsModified();
                break;
            case 1:
                history.Add(&label, std::make_unique<xMeshLabelReshapeUndo>(&label));
                label.GetMesh()->ReversePolys();
                // Triangles and a point change together here, so the step has to bring back both.
                label.GetMesh()->Points()[0].x = number();
                label.MeshModified();
                break;
            case 2:
                // Here the step gets the new mesh and brings about the change itself; no edit
                // follows. Flipping normals and changing the orientation work in the same way.
                history.Add(&label,
                            std::make_unique<xMeshLabelUpdateUndo>(&label, Sphere(5 + number(), 16).get(), true));
                break;
            case 3:
                history.Add(&label, std::make_unique<xMeshLabelFlipNormalsUndo>(&label));
                break;
            case 4: {
                vtkNew<vtkTransform> frame;
                // Turns by up to 90 degrees either way about a random axis.
                frame->RotateWXYZ(90 * number(), number(), number(), number());
                history.Add(&label, std::make_unique<xMeshLabelOrientationUndo>(&label, frame));
                break;
            }
            default: {
                history.Add(&label, std::make_unique<xVisualObjectTransformUndo>(&label));
                vtkNew<vtkTransform> move;
                move->Translate(number(), number(), number());
                label.AppendMatrix(move->GetMatrix(), TMatrixAppendMode::After);
            }
        }
        history.Pop();
        states.push_back(Bits(label));
    }
    // The second round starts from states that redo has made, so it also shows that redo leaves
    // steps that can be undone again.
    for (int round = 0; round < 2; ++round) {
        // Starts at the last state but one, since the label is in the last: with 41 states i runs
        // from 39 down to 0.
        for (size_t i = states.size() - 1; i-- > 0;) {
            ASSERT_TRUE(history.Undo());
            // Compared outside the macro, so a failure prints the index and not the bytes of two
            // meshes.
            ASSERT_TRUE(Bits(label) == states[i]) << i;
        }
        for (size_t i = 1; i < states.size(); ++i) {
            ASSERT_TRUE(history.Redo());
            ASSERT_TRUE(Bits(label) == states[i]) << i;
        }
    }
}

TEST(MeshLabel, AMaterialKeepsItsLightInViews) {
    xMeshLabel label("Model", TCADObjectType::Model, 1, Sphere(5).get());
    label.SetCurvatureRendering(TCurvatureRendering::Model, false);
    EXPECT_EQ(label.GetActorProperties(), TActorProperties::Unchanged);
    EXPECT_NEAR(label.GetActor()->GetProperty()->GetAmbient(), 0.69, 0.01);
    // Taking the material away has to bring back the low ambient light, 0.05 after 0.69.
    label.SetCurvatureRendering(TCurvatureRendering::None, false);
    EXPECT_NEAR(label.GetActor()->GetProperty()->GetAmbient(), 0.05, 0.01);
}

TEST(MeshLabel, ShowsWhatBecomesOfLargeSides) {
    const auto shape = Sphere(4, 60);
    // Pulls one point from 4 to 20 mm off the centre, which gives the triangles around it very
    // long sides.
    for (ml::vec3f& p : shape->Points().first(1)) p *= 5.f;
    xMeshLabel label("Model", TCADObjectType::Model, 1, shape.get());
    // The mapper shows either the label's own mesh or a copy; comparing the pointers tells which.
    const auto isOwn = [&] { return label.GetMapper()->GetInput() == label.GetMesh(); };
    ASSERT_FALSE(isOwn());  // but a copy with sharp edges
    // During fast changes the own mesh is shown, and a change of points must not bring the copy
    // back before the mode ends.
    label.SetFastMeshModify(true, nullptr);
    EXPECT_TRUE(isOwn());
    label.PointsModified();
    EXPECT_TRUE(isOwn());
    label.SetFastMeshModify(false, nullptr);
    EXPECT_FALSE(isOwn());
    // Without large sides no copy is needed any more.
    label.UpdateMesh(MakePolyData().get(), false);
    EXPECT_TRUE(isOwn());
}

TEST(MeshLabel, OutlinesFollowMeshAndPlace) {
    SliceView view, other;
    xMeshLabel label("Model", TCADObjectType::Model, 1, Sphere(5).get());
    // Repaint is what makes the label put its outline into a view.
    for (SliceView* v : {&view, &other}) label.OnViewWidgetEvent(v, TViewEvent::Repaint);
    const auto width = [&](SliceView& v) {
        double box[6];
        label.Get2DRepresentationContours(&v)->GetBounds(box);
        return box[1] - box[0];
    };
    // The slice goes through the centre of a ball of radius 5, so the circle is 10 wide.
    EXPECT_NEAR(width(view), 10, 0.05);
    vtkNew<vtkTransform> up;
    up->Translate(0, 0, 3);
    label.SetTransform(up);
    // Raised by 3, the ball is cut 3 below its centre: the radius there is the root of 25 - 9,
    // which is 4, and the width 8.
    EXPECT_NEAR(width(view), 8, 0.05);
    // A millimetre is 5 pixels and the middle lies at (100, 50), so a circle of radius 4 passes
    // through x = 100 + 4 * 5 = 120.
    EXPECT_EQ(label.FindClosestPoint(&view, 120, 50).distance < 1, true);

    label.UpdateMesh(Sphere(10).get(), false);
    // The new mesh keeps the place of the old one. A ball of radius 10 cut 3 off its centre has a
    // radius of the root of 100 - 9 = 91.
    EXPECT_NEAR(width(view), 2 * std::sqrt(91), 0.05);
    label.OnViewWidgetEvent(&other, TViewEvent::Closed);
    // A closed view has neither contours in the label nor actors left in its renderer.
    EXPECT_EQ(label.Get2DRepresentationContours(&other), nullptr);
    EXPECT_EQ(other.renderer.GetActors2D()->GetNumberOfItems(), 0);
}

TEST(MeshLabel, OutlivesAViewThatItWasTakenOutOf) {
    xMeshLabel label("Model", TCADObjectType::Model, 1, Sphere(5).get());
    {
        SliceView view;
        label.OnViewWidgetEvent(&view, TViewEvent::Repaint);
        // Takes the label out of the view without a Closed event, which is the case under test.
        label.UndoRender();
        EXPECT_EQ(view.renderer.GetActors2D()->GetNumberOfItems(), 0);
    }
    // The view is gone by now. Both calls would reach into a destroyed object if the label still
    // kept it.
    label.SetColor(xColor(1, 0, 0), false);
    label.MeshModified();
}

TEST(MeshLabel, AnswersQueriesInBothFrames) {
    xMeshLabel label("Model", TCADObjectType::Model, 1, Sphere(5).get());
    vtkNew<vtkTransform> place;
    // VTK applies the last call first: the ball is scaled to radius 10 and then moved to x = 100.
    place->Translate(100, 0, 0);
    place->Scale(2, 2, 2);
    label.SetTransform(place);
    const double outside[3] = {100, 0, 50};
    double vertex[3], onMesh[3], distance2;
    EXPECT_GE(label.ClosestVertex(outside, vertex), 0);
    // The nearest vertex comes back in the world, at the top of the scaled ball.
    EXPECT_NEAR(vertex[2], 10, 1e-5);
    EXPECT_GE(label.FindClosestPointOnMesh(outside, onMesh, true), 0);
    // With true the answer is in the mesh's own frame, where the radius is still 5.
    EXPECT_NEAR(onMesh[2], 5, 1e-5);
    // The point is 40 mm above the ball, so nothing lies within 3 mm. The result is -1, and the
    // distance is the squared radius, 3 * 3 = 9.
    EXPECT_EQ(label.FindClosestPointWithinRadius(3, outside, distance2), -1);
    EXPECT_EQ(distance2, 9);

    vtkNew<vtkPoints> marks;
    marks->InsertNextPoint(101, 3, 2);  // from inside, so that it meets a triangle and not a corner
    const auto ids = label.SplitMeshAndFindClosestPoints(marks, true);
    ASSERT_EQ(ids.size(), 1u);
    // The split adds one point for the one mark, and as it is appended its id is the last.
    EXPECT_EQ(label.GetMesh()->GetNumberOfPoints(), Sphere(5)->GetNumberOfPoints() + 1);
    EXPECT_EQ(ids[0], label.GetMesh()->GetNumberOfPoints() - 1);
}

TEST(MeshLabel, VolumeInTheWorldWithHolesClosed) {
    const auto mesh = Sphere(5);
    xMeshLabel closed("Model", TCADObjectType::Model, 1, mesh.get());
    const double whole = closed.ComputeVolume(false).second;
    // The first value tells whether there were holes. On a closed mesh the volume must be the same
    // to the last bit with and without closing.
    EXPECT_EQ(closed.ComputeVolume(true), std::pair(false, whole));
    // Without the triangles around one point the hole is flat enough to lose next to nothing.
    const auto around = mesh->point_poly_connectivity();
    vtkNew<vtkCellArray> polys;
    for (int t = 0; t < static_cast<int>(mesh->Triangles().size()); ++t) {
        // The triangles that use point 0. All others are kept, which leaves one hole around that
        // point.
        const auto& used = (*around)[0];
        if (std::find(used.begin(), used.end(), t) == used.end())
            polys->InsertNextCell(
                3, std::begin({mesh->Triangles()[t][0], mesh->Triangles()[t][1], mesh->Triangles()[t][2]}));
    }
    mesh->SetPolys(polys);
    xMeshLabel open("Model", TCADObjectType::Model, 1, mesh.get());
    vtkNew<vtkTransform> place;
    place->Translate(30, 20, 10);
    place->Scale(2, 2, 2);
    open.SetTransform(place);
    const auto [holes, volume] = open.ComputeVolume(true);
    EXPECT_TRUE(holes);
    // Moving doesn't change a volume, and a scale of 2 in each direction makes it 2 * 2 * 2 = 8
    // times as large.
    EXPECT_NEAR(volume, 8 * whole, 0.001 * whole);
}

TEST(MeshLabel, BoundsAndHandles) {
    xMeshLabel label("Model", TCADObjectType::Crown, 1, Sphere(1).get());
    double radius, scale;
    label.WidgetRadiusScale(radius, scale);
    EXPECT_NEAR(radius, 8.3224, 1e-3);
    EXPECT_NEAR(scale, 2.7883, 1e-3);
    label.SetMaxilla(true);
    // For an upper jaw the box reaches from 0 down to -5 in z.
    EXPECT_EQ(label.BoundsOffset(2, 5), (std::array<double, 6>{-2, 2, -2, 0, -5, 0}));
    label.SetDisplayText("11");
    // The display text goes first, with the label's name in brackets after it. The name is the one
    // given above, not that of the type.
    EXPECT_EQ(label.GetDisplayText(), "11 (Model)");
    EXPECT_TRUE(label.CanBeScaled());
}

// Goes through the cases of SetJaw: the default direction turns to -1 for the upper jaw and back
// to 1 for the lower one. A direction that is neither of both stays.
TEST(MeshLabel, UndercutsAreSeenFromOutOfItsJaw) {
    xMeshLabel label("Scan", TCADObjectType::Model, 1, Sphere(1).get());
    const auto up = [&] { return label.GetUndercutDirection()[2]; };
    SetJaw(label, true);
    EXPECT_EQ(up(), -1);
    SetJaw(label, false);
    EXPECT_EQ(up(), 1);
    const double chosen[]{0.6, 0, 0.8};
    label.SetUndercutDirection(chosen);
    SetJaw(label, true);
    EXPECT_EQ(up(), 0.8);
}

// A SliceView that passes for a view in space and takes actors into its own renderer, so that the
// tests can count them and read pixels.
struct SpaceView : SliceView {
    TViewMode GetViewMode() const override { return TViewMode::View3D; }
    bool IsViewMode3D() const override { return true; }
    bool AddActor(vtkProp* actor, TRenderingLayer, TActorProperties, double, bool) const override {
        // Says no to an actor that it has already, so a repeated Repaint doesn't add it twice.
        if (renderer.HasViewProp(actor)) return false;
        renderer.AddActor(actor);
        return true;
    }
};

TEST(MeshLabel, OutlinesInSpaceFollowTheCamera) {
    SpaceView view;
    xMeshLabel label("Crown", TCADObjectType::Crown, 1, Sphere(5).get());
    label.SetRepresentation(TRepresentation::Outline, false);
    label.OnViewWidgetEvent(&view, TViewEvent::Repaint);
    const auto pixel = [&](int x, int y) {
        // Renders before each reading, so that the pixel shows the label's latest representation.
        view.window->Render();
        vtkNew<vtkUnsignedCharArray> color;
        view.window->GetPixelData(x, y, x, y, 0, color);
        return color->GetValue(0);
    };
    // 5 mm are 25 pixels.
    EXPECT_GT(pixel(100, 25) + pixel(100, 24) + pixel(100, 26), 100) << "the silhouette";
    EXPECT_EQ(pixel(100, 50), 0) << "no surface inside";
    label.SetRepresentation(TRepresentation::Shading, false);
    // With shading the surface fills the middle, which was black with the outline alone.
    EXPECT_GT(pixel(100, 50), 100);
    label.OnViewWidgetEvent(&view, TViewEvent::Closed);
    EXPECT_EQ(view.renderer.GetViewProps()->GetNumberOfItems(), 0);
}

TEST(MeshLabel, EditsAndUndoKeepTextures) {
    const auto ball = Sphere(10, 40);
    xMeshLabel label("Scan", TCADObjectType::FaceScan, 1, ball.get());
    // Red below, blue above.
    vtkNew<vtkImageData> picture;
    picture->SetDimensions(1, 2, 1);
    picture->AllocateScalars(VTK_UNSIGNED_CHAR, 3);
    constexpr unsigned char pixels[]{255, 0, 0, 0, 0, 255};
    std::copy(std::begin(pixels), std::end(pixels), static_cast<unsigned char*>(picture->GetScalarPointer()));
    vtkNew<vtkFloatArray> places;
    places->SetNumberOfComponents(2);
    // Spreads the picture over the height of the ball: z = -10 gives 0, the red row, and z = 10
    // gives 1, the blue one.
    for (const auto& p : ball->Points()) places->InsertNextTuple2(0.5, (p.z + 10) / 20);
    label.InitializeTexture(places, picture);
    ASSERT_EQ(label.GetTextureImage(), picture);

    xUndoManager history;
    // Another radius and another division, so its points aren't those of the ball and can't take
    // over their texture coordinates.
    const auto smaller = Sphere(9.9, 23);
    history.PushPop(&label, std::make_unique<xMeshLabelUpdateUndo>(&label, smaller.get()), "Edit");
    EXPECT_FALSE(label.GetTextureImage()) << "the points have its colours now";
    auto* const colors =
        vtkUnsignedCharArray::SafeDownCast(label.GetMesh()->GetPointData()->GetArray(xArrayNames::Colors));
    ASSERT_TRUE(colors);
    for (vtkIdType i = 0; i < colors->GetNumberOfTuples(); ++i) {
        const float z = label.GetMesh()->Points()[i].z;
        // Around the middle red and blue may blend, so only points more than 1 mm from it are
        // checked.
        if (std::abs(z) > 1) {
            // Component 2 is blue, for the upper half, and 0 is red, for the lower.
            ASSERT_EQ(colors->GetComponent(i, z > 0 ? 2 : 0), 255) << z;
        }
    }
    history.Undo();
    EXPECT_EQ(label.GetTextureImage(), picture);

    const auto part = MakePolyData();
    ml::vtk::poly::copy(ball.get(), part.get(), false);
    // Keeps the second half of the triangles. Their corners are points of the ball, so unlike
    // before the texture can stay.
    part->SetPolys(ml::vtk::memory::make_polys(ball->Triangles().subspan(ball->Triangles().size() / 2)));
    // The points that are left get new numbers, so the coordinates have to move along with them.
    xFileUtils::DropUnusedPoints(part.get());
    ASSERT_LT(part->GetNumberOfPoints(), ball->GetNumberOfPoints());
    history.PushPop(&label, std::make_unique<xMeshLabelUpdateUndo>(&label, part.get()), "Cut");
    EXPECT_EQ(label.GetTextureImage(), picture) << "what is left keeps its texture";
    // Each point must still have the coordinate that follows from its own height, which fails if
    // the coordinates keep the old order.
    for (vtkIdType i = 0; i < part->GetNumberOfPoints(); ++i)
        ASSERT_NEAR(label.GetMesh()->GetPointData()->GetTCoords()->GetComponent(i, 1), (part->Points()[i].z + 10) / 20,
                    1e-5);
    history.Undo();
    EXPECT_EQ(label.GetMesh()->GetPointData()->GetTCoords()->GetNumberOfTuples(), ball->GetNumberOfPoints());
    // The colours came with the first edit, so after both undos the mesh must be without them.
    EXPECT_FALSE(label.GetMesh()->GetPointData()->GetArray(xArrayNames::Colors));
}

TEST(MeshLabel, ExportsWhereItStands) {
    const QTemporaryDir folder;
    xMeshLabel label("Crown", TCADObjectType::Crown, 1, Sphere(5).get());
    vtkNew<vtkTransform> place;
    place->Translate(100, 0, 0);
    label.SetTransform(place);
    using Place = xVisualObject::TExportToFileTransform;
    ASSERT_TRUE(label.ExportToSTLFile(folder.path(), "crown", Place::World));
    ASSERT_TRUE(label.ExportToPLYFile(folder.path(), "crown", Place::World));
    ASSERT_TRUE(label.ExportToOBJFile(folder.path(), "crown", Place::World));
    for (const char* file : {"crown.stl", "crown.ply", "crown.obj"}) {
        // Reads the file without the label, so the centre at x = 100 shows that the transform went
        // into the stored points.
        const auto read = xFileUtils::ReadMeshFile(folder.filePath(file));
        ASSERT_TRUE(read) << file;
        EXPECT_NEAR(read->mesh->GetCenter()[0], 100, 0.01) << file;
    }
    // A folder that doesn't exist makes the export return false.
    EXPECT_FALSE(label.ExportToSTLFile(folder.filePath("missing"), "crown", Place::World));
}

TEST(MeshLabel, PicturesShowTheObject) {
    xMeshLabel label("Crown", TCADObjectType::Crown, 1, Sphere(5).get());
    const QImage image = label.GetScreenshot(120, 120, QColor(20, 30, 40));
    // A corner lies beside the ball and has exactly the background colour that was asked for.
    EXPECT_EQ(image.pixelColor(2, 2), QColor(20, 30, 40));
    // The ball covers the middle; its red is far above the background's 20.
    EXPECT_GT(image.pixelColor(60, 60).red(), 150);
    const auto copy = label.Clone(true);
    // The same pointer: this kind of clone shares the mesh and doesn't copy it.
    EXPECT_EQ(copy->GetMesh(), label.GetMesh());
    // The clone doesn't take over the id 1; it has -1, as objects have that the document doesn't
    // hold yet.
    EXPECT_EQ(copy->GetId(), -1);
}

}  // namespace
