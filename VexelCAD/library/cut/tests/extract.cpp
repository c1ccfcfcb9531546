/*
 * These tests take parts out of a ball by labels, bounds, regions, selections, masks and scalar
 * values. Where whole triangles are taken, the counts of both parts must add up to the ball; where
 * triangles are cut, the areas must. Further tests look for the difference between two meshes and
 * split a mesh in place along a level, with the data arrays growing along with the points.
 */
#include <gmock/gmock.h>
#include <vtkDataArrayRange.h>
#include <vtkFloatArray.h>
#include <vtkSelectionNode.h>

#include "VexelCAD/library/cut/ActiveScalars.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/cut/ExtractProtectedMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

// The array has one value per point in point order and is not attached to the mesh; the caller
// decides where it goes.
vtkSmartPointer<vtkFloatArray> Heights(xPolyData* mesh, const char* name) {
    const auto heights = vtkSmartPointer<vtkFloatArray>::New();
    heights->SetName(name);
    for (const vec3f& p : mesh->Points()) heights->InsertNextValue(p.z);
    return heights;
}

}  // namespace

TEST(ExtractMesh, TakesWholeTriangles) {
    const xPolyDataPtr ball = MakeBall(20);
    std::vector<int> labels;
    std::vector<long long> regions(ball->GetNumberOfPolys()), kept;
    for (const vec3f& p : ball->Points()) labels.push_back(p.z > 0.01f ? 7 : 1);
    xPolyDataPtr part = MakePolyData(), rest = MakePolyData();
    // The last argument receives, for each point of the part, its index in the ball, which the
    // loop below uses to compare places.
    xMeshLibrary::ExtractMeshFromMask(ball.get(), part.get(), labels.data(), 7, kept);
    ASSERT_EQ(kept.size(), static_cast<std::size_t>(part->GetNumberOfPoints()));
    for (std::size_t i = 0; i < kept.size(); ++i) EXPECT_EQ(part->Points()[i], ball->Points()[kept[i]]);
    // A triangle with corners of both labels must stay out, as it would bring points without the
    // label 7 and raise the count.
    EXPECT_EQ(std::count(labels.begin(), labels.end(), 7), part->GetNumberOfPoints());

    const double bounds[] = {-20, 20, -20, 20, 9, 20};
    xMeshLibrary::ExtractMeshInsideBounds(ball.get(), bounds, part.get(), rest.get());
    EXPECT_EQ(part->GetNumberOfPolys() + rest->GetNumberOfPolys(), ball->GetNumberOfPolys());
    // The function wants a plain array of bool, which a std::vector<bool> can't give.
    auto flags = std::make_unique<bool[]>(ball->GetNumberOfPolys());
    int count = 0;
    // This form makes no mesh but marks the triangles and counts them; it must agree with the form
    // above that fills two meshes.
    xMeshLibrary::ExtractMeshInsideBounds(ball.get(), bounds, flags.get(), count);
    EXPECT_EQ(count, part->GetNumberOfPolys());

    for (std::size_t i = 0; i < regions.size(); ++i) regions[i] = flags[i] ? 5 : 6;
    // No triangle has region 9, and asking for it must do no harm: only those of region 5 come
    // out.
    xMeshLibrary::ExtractMeshRegion(ball.get(), regions.data(), {5, 9}, rest.get(), true);
    EXPECT_EQ(rest->GetNumberOfPolys(), count);

    vtkNew<vtkSelectionNode> node;
    vtkNew<vtkIdTypeArray> ids;
    ids->InsertNextValue(3);
    node->SetContentType(vtkSelectionNode::INDICES);
    node->SetFieldType(vtkSelectionNode::CELL);
    node->SetSelectionList(ids);
    xMeshLibrary::ExtractSelection(ball.get(), rest.get(), node);
    EXPECT_EQ(rest->GetNumberOfPolys(), 1);
}

TEST(ExtractMesh, FindsWhatChanged) {
    const xPolyDataPtr ball = MakeBall(20);
    xPolyDataPtr changed = MakeBall(20), difference = MakePolyData();
    // Only one point moves, by 1, which is far more than the 0.01 allowed below.
    changed->Points()[0].z += 1;
    changed->PointsModified();
    std::vector<int> covered, closest;
    xMeshLibrary::ExtractMeshDifference(ball.get(), changed.get(), difference.get(), covered, closest, 0.01f);
    // The moved point is a corner of 40 triangles, and a single moved corner is enough to make a
    // triangle count as changed.
    EXPECT_EQ(difference->GetNumberOfPolys(), 40);
    // -1 stands for a point without a counterpart, and the next check finds exactly one point that
    // is not covered.
    EXPECT_EQ(closest[0], -1);
    EXPECT_EQ(std::count(covered.begin(), covered.end(), 0), 1);
}

TEST(ExtractProtectedMesh, BothPartsMakeTheWhole) {
    const xPolyDataPtr ball = MakeBall(20);
    std::vector<unsigned char> mask;
    for (const vec3f& p : ball->Points()) mask.push_back(p.x > 3);
    for (const bool invert : {false, true}) {
        xPolyDataPtr part = MakePolyData(), rest = MakePolyData();
        xMeshLibrary::ExtractProtectedMesh(ball.get(), part.get(), mask, invert, true, rest.get());
        EXPECT_NEAR(part->ComputeArea() + rest->ComputeArea(), ball->ComputeArea(), 1e-2);
        // The cap with x > 3 is less than half of the ball, so the part is the smaller one unless
        // the choice is inverted.
        EXPECT_EQ(part->ComputeArea() < rest->ComputeArea(), !invert);
        xMeshLibrary::ExtractProtectedMeshByFaces(ball.get(), part.get(), mask, invert, true, rest.get(), false);
        // This form leaves triangles whole, so their number can be compared instead of the area.
        EXPECT_EQ(part->GetNumberOfPolys() + rest->GetNumberOfPolys(), ball->GetNumberOfPolys());
        EXPECT_EQ(part->GetNumberOfPolys() < rest->GetNumberOfPolys(), !invert);
        mask.pop_back();  // doesn't fit any more: nothing is protected
        xMeshLibrary::ExtractProtectedMesh(ball.get(), part.get(), mask, invert, true, rest.get());
        EXPECT_EQ(part->GetNumberOfPolys(), invert ? ball->GetNumberOfPolys() : 0);
        // The mask gets its full length back, as the second round needs one value per point again.
        mask.push_back(0);
    }
}

TEST(ActiveScalars, CutInTheTypeOfTheValues) {
    const xPolyDataPtr ball = MakeBall(20);
    xPolyDataPtr above = MakePolyData(), rest = MakePolyData();
    // The ball has no active scalars yet, so there is nothing to cut by.
    EXPECT_FALSE(xMeshLibrary::ExtractMeshFromActiveScalars(ball.get(), above.get(), nullptr, 0, true, false));
    vtkNew<vtkUnsignedCharArray> flags;
    flags->SetName("flags");
    for (const vec3f& p : ball->Points()) flags->InsertNextValue(p.z > 5);
    ball->GetPointData()->SetScalars(flags);
    // Half of a whole number is none, so the border runs through the outermost points without the flag.
    ASSERT_TRUE(xMeshLibrary::ExtractMeshFromActiveScalars(ball.get(), above.get(), rest.get(), 0.5f, true, false));
    EXPECT_NEAR(above->ComputeArea() + rest->ComputeArea(), ball->ComputeArea(), 1e-2);
    // No new points are made; the 40 points of the border are simply in both parts, which gives 40
    // more in the sum.
    EXPECT_EQ(above->GetNumberOfPoints() + rest->GetNumberOfPoints(), ball->GetNumberOfPoints() + 40);
    EXPECT_TRUE(above->GetPointData()->GetScalars());
}

TEST(ActiveScalars, AnAreaGetsABorderOfEdges) {
    for (const bool labelled : {false, true}) {
        const xPolyDataPtr ball = MakeBall(20);
        const auto area = Heights(ball.get(), "area"), other = Heights(ball.get(), "other");
        // Without labels the height is shifted so that the level 0 lies at z = 4. With labels the
        // values jump from 0 to 3 there, and the level 2 lies between them.
        for (float& value : vtk::DataArrayValueRange<1>(area.Get()))
            value = !labelled ? value - 4.f : value > 4 ? 3 : 0;
        const double whole = ball->ComputeArea();
        const auto before = ball->GetNumberOfPoints();
        ASSERT_TRUE(xMeshLibrary::SplitMeshByAreaScalars(ball.get(), area, {other}, 3, labelled ? 2 : 0, labelled));
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(ball.get()));
        EXPECT_NEAR(ball->ComputeArea(), whole, 1e-2);
        // The border crosses a ring of 80 edges and puts one point on each, shared by the
        // triangles on both sides, so the mesh stays closed.
        EXPECT_EQ(ball->GetNumberOfPoints(), before + 80);
        EXPECT_EQ(area->GetNumberOfTuples(), before + 80);
        // The arrays are passed in by the caller, and the split must not leave them behind on the
        // mesh.
        EXPECT_EQ(ball->GetPointData()->GetNumberOfArrays(), 0);
        for (int i = 0; i < ball->GetNumberOfPoints(); ++i) {
            const float z = ball->Points()[i].z;
            if (labelled)
                EXPECT_EQ(area->GetValue(i), z > 3.2f ? 3 : 0) << z;
            else
                EXPECT_NEAR(other->GetValue(i), z, 1e-4);
        }
    }
}
