/*
 * Measures cutting bodies and a trimmed scan by their bounding boxes, areas and border edges, not
 * by single points. Bodies are made from circles of known size, so each expected bound can be
 * worked out by hand. The scan has no such numbers; there the area has to shrink within limits and
 * stay in one piece.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/cut/solids/ContourCuttingMesh.h"
#include "VexelCAD/library/cut/solids/MeshPointsCutter.h"
#include "VexelCAD/library/cut/solids/PrepareExtrudeBoundary.h"
#include "VexelCAD/library/cut/tests/scan.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

// Point 0 is at (radius, 0, z) and the others follow in steps of 6 degrees, counter-clockwise seen
// from +z. The last one doesn't repeat the first.
vtkSmartPointer<vtkPoints> Circle(float radius, float z) {
    const auto circle = vtkSmartPointer<vtkPoints>::New();
    for (int i = 0; i < 60; ++i)
        circle->InsertNextPoint(radius * std::cos(i * M_PI / 30), radius * std::sin(i * M_PI / 30), z);
    return circle;
}

// VTK orders them as lowest and highest x, then y, then z: [1] is the highest x, [4] the lowest z
// and [5] the highest.
std::array<double, 6> Bounds(xPolyData* mesh) {
    std::array<double, 6> bounds;
    mesh->GetBounds(bounds.data());
    return bounds;
}

}  // namespace

TEST(MeshPointsCutter, ReachesAsFarAsTheMeshIsHigh) {
    const xPolyDataPtr ball = MakeBall(20);  // 20 high
    const float up[] = {0, 0, 1};
    xPolyDataPtr body = MakePolyData();
    // The circle of radius 3 widened by 0.5 gives x = 3.5. From z = 1 the body goes up by 2 to 3
    // and down by 8 to -7, so it is 10 long, half the height of the ball.
    xMeshLibrary::MeshPointsCutter(ball.get(), Circle(3, 1), up, 0.5f, 2, body.get());
    EXPECT_NEAR(Bounds(body.get())[1], 3.5, 1e-4);
    EXPECT_NEAR(Bounds(body.get())[5], 3, 1e-4);
    EXPECT_NEAR(Bounds(body.get())[4], -7, 1e-4);
    // The extrusion goes the full height of 20 both ways from z = 1, to 21 and -19.
    xMeshLibrary::MeshPointsExtrusion(ball.get(), Circle(3, 1), up, body.get());
    EXPECT_NEAR(Bounds(body.get())[5], 21, 1e-4);
    EXPECT_NEAR(Bounds(body.get())[4], -19, 1e-4);
}

TEST(ContourCuttingMesh, FollowsTheCurveOnBothSides) {
    xPolyDataPtr contour = MakePolyData(), tool = MakePolyData();
    contour->SetPoints(Circle(5, 0));
    const float up[] = {0, 0, 1};
    std::vector<std::pair<int, int>> border;
    for (const bool open : {false, true}) {
        ASSERT_TRUE(
            xMeshLibrary::ContourCuttingMesh(contour.get(), tool.get(), 0.5f, 1, 2, true, 0, up, 100, open, 100));
        // 2 outside the circle of radius 5.
        EXPECT_NEAR(Bounds(tool.get())[1], 7, 0.05);
        EXPECT_NEAR(Bounds(tool.get())[5], 0.5, 1e-3);
        EXPECT_NEAR(Bounds(tool.get())[4], -1.5, 1e-3);
        // Emptied so that the count holds for this round alone.
        border.clear();
        xMeshLibrary::BoundaryEdges(tool.get(), border);
        EXPECT_EQ(border.size(), open ? 200 : 100);
    }
    // Now the body begins at the curve itself and goes down by 4.
    ASSERT_TRUE(xMeshLibrary::ContourCuttingMesh(contour.get(), tool.get(), 0, 1, 2, false, 4, up, 100, false, 100));
    EXPECT_NEAR(Bounds(tool.get())[4], -4, 1e-3);
    // Differs from the call before only in 6 for 1, which is more than the circle's radius of 5.
    EXPECT_FALSE(xMeshLibrary::ContourCuttingMesh(contour.get(), tool.get(), 0, 6, 2, false, 4, up, 100, false, 100));
    // The refused call leaves polygons in the output.
    EXPECT_TRUE(tool->HasPolys());
}

TEST(PrepareExtrudeBoundary, DrawsTheBorderBack) {
    const xPolyDataPtr scan = MakeScan(60000);
    xPolyDataPtr trimmed = MakePolyData(), curve = MakePolyData();
    xMeshLibrary::TPrepareExtrudeBoundaryResult result;
    ASSERT_TRUE(xMeshLibrary::PrepareExtrudeBoundary(scan.get(), trimmed.get(), {}, &result));
    EXPECT_TRUE(result.TunnelDetectionDone && result.BoundaryClipped && result.MeshCut);
    ASSERT_TRUE(xMeshLibrary::PrepareExtrudeBoundaryCurve(scan.get(), curve.get(), {}, nullptr));
    EXPECT_TRUE(xMeshLibrary::IsCurveClosed(curve.get()));
    // At least 50 has to go, but less than half of the scan.
    EXPECT_LT(trimmed->ComputeArea(), scan->ComputeArea() - 50);
    EXPECT_GT(trimmed->ComputeArea(), scan->ComputeArea() / 2);
    EXPECT_EQ(trimmed->GetNumberOfRegions(), 1);
    EXPECT_FALSE(xMeshLibrary::PrepareExtrudeBoundary(MakeCube().get(), trimmed.get()));  // has no border
    // Unlike some functions here, this one refuses to write over its input.
    EXPECT_FALSE(xMeshLibrary::PrepareExtrudeBoundary(scan.get(), scan.get()));
}
