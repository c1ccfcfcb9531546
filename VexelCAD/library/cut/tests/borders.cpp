/*
 * Checks work on borders, inserted points, line hits and curves on shapes whose results can be
 * counted or calculated. Flat sheets of unit squares give exact numbers of triangles and whole
 * areas; balls of radius 10 give areas and distances by formula. The border tests take a closed
 * loop of point ids from Border(), which can begin at different points and run either way.
 */
#include <gmock/gmock.h>
#include <vtkIdList.h>

#include "VexelCAD/library/cut/BoundaryFaces.h"
#include "VexelCAD/library/cut/CutStripe.h"
#include "VexelCAD/library/cut/MeshLineIntersections.h"
#include "VexelCAD/library/cut/SplitMesh.h"
#include "VexelCAD/library/cut/xProjectCurveToMesh.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

using testing::ElementsAre;

namespace {

/// A flat sheet of n x n squares, counter-clockwise seen from +z.
xPolyDataPtr MakeSheet(int n) {
    // Point (x, y) has the id y * (n + 1) + x, and squares are divided from their lower left to
    // their upper right corner. For n = 3 there are 16 points and 18 triangles with an area of 9.
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (int y = 0; y <= n; ++y)
        for (int x = 0; x <= n; ++x) points.emplace_back(float(x), float(y), 0.f);
    for (int y = 0; y < n; ++y)
        for (int x = 0; x < n; ++x) {
            // For n = 3 and x = y = 1 these are 5, 6, 9 and 10.
            const long long a = y * (n + 1) + x, b = a + 1, c = a + n + 1, d = c + 1;
            triangles.push_back({a, b, d});
            triangles.push_back({a, d, c});
        }
    return MakeMesh(points, triangles);
}

// The first border loop as a list of ids that begins at `start`, or ends there when reversed.
vtkSmartPointer<vtkIdList> Border(xPolyData* mesh, int start, bool reverse) {
    const auto around = mesh->point_poly_connectivity();
    const auto paths = ml::topology::compute_boundary_paths(mesh->Triangles(), *around);
    // A path repeats its first point at the end; the list must not.
    std::vector<int> loop(paths[0].begin(), paths[0].end() - 1);
    std::rotate(loop.begin(), std::find(loop.begin(), loop.end(), start), loop.end());
    if (reverse) std::reverse(loop.begin(), loop.end());
    const auto ids = vtkSmartPointer<vtkIdList>::New();
    for (const int id : loop) ids->InsertNextId(id);
    return ids;
}

}  // namespace

TEST(PruneBoundaryEars, CutsOffFlapsAndTrianglesOnTheRim) {
    // Opposite corners of the sheet have a triangle with two edges on the rim; a flap of two hangs on one edge.
    xPolyDataPtr sheet = MakeSheet(3);
    std::vector<vec3f> points(sheet->Points().begin(), sheet->Points().end());
    std::vector<ml::triangle_ids> triangles(sheet->Triangles().begin(), sheet->Triangles().end());
    points.emplace_back(5.f, 1.f, 0.f);
    points.emplace_back(5.f, 2.f, 0.f);
    // 7 is (3, 1) and 11 is (3, 2), the ends of a rim edge; 16 and 17 are the two points just
    // added.
    triangles.push_back({7, 16, 17});
    triangles.push_back({7, 17, 11});
    const xPolyDataPtr mesh = MakeMesh(points, triangles);
    // Corner, hinges and tip of the flap: neither the start nor the direction may change the
    // result.
    for (const int start : {0, 7, 16, 11})
        for (const bool reverse : {false, true}) {
            xPolyDataPtr pruned = MakePolyData();
            xMeshLibrary::PruneBoundaryEars(mesh.get(), Border(mesh.get(), start, reverse), pruned.get());
            // Of 20 triangles the flap loses 2 and the corners one each. The flap's second
            // triangle has two free edges only once the first is gone. The area of 8 is the
            // sheet's 9 less two halves.
            EXPECT_EQ(pruned->GetNumberOfPolys(), 16) << start << reverse;
            EXPECT_NEAR(pruned->ComputeArea(), 8, 1e-5);
        }
}

TEST(SplitTwoEdgesBoundaryFace, LeavesOneRimEdgeATriangle) {
    const xPolyDataPtr sheet = MakeSheet(3);
    xPolyDataPtr split = MakePolyData();
    xMeshLibrary::SplitTwoEdgesBoundaryFace(sheet.get(), Border(sheet.get(), 1, false), split.get(), false);
    // Each of the two corner triangles costs one more point and two more triangles: 18 + 4 = 22
    // and 16 + 2 = 18.
    EXPECT_EQ(split->GetNumberOfPolys(), 22);
    EXPECT_EQ(split->GetNumberOfPoints(), 18);
    EXPECT_NEAR(split->ComputeArea(), 9, 1e-5);
    xMeshLibrary::SplitTwoEdgesBoundaryFace(split.get(), Border(split.get(), 1, false), sheet.get(), false);
    EXPECT_EQ(sheet->GetNumberOfPolys(), 22);  // nothing left to do

    // Only the middle square, with an area of 1, has no corner on the rim. It stays in the first
    // mesh; the rest goes to the second.
    xMeshLibrary::RemoveBoundaryFaces(sheet.get(), split.get());
    EXPECT_EQ(sheet->GetNumberOfPolys() + split->GetNumberOfPolys(), 22);
    EXPECT_NEAR(sheet->ComputeArea(), 1, 1e-5);
}

TEST(SplitMesh, PointsBecomeCorners) {
    const xPolyDataPtr sheet = MakeSheet(1);
    vtkNew<vtkPoints> points;
    points->InsertNextPoint(0.5, 0.5, 0);  // on the shared edge
    points->InsertNextPoint(0.8, 0.3, 0);  // inside the first triangle
    points->InsertNextPoint(1, 0.4, 0);    // on the rim
    xPolyDataPtr split = MakePolyData();
    // The point on the shared edge is listed for both triangles, so that both are divided there
    // and no gap opens.
    xMeshLibrary::SplitMesh(sheet.get(), split.get(), {{0, {0, 1, 2}}, {1, {0}}}, points);
    EXPECT_EQ(split->GetNumberOfPoints(), 7);
    // With 7 points, 5 of them on the rim, a triangulation has 2 * 7 - 2 - 5 = 7 triangles.
    EXPECT_EQ(split->GetNumberOfPolys(), 7);
    EXPECT_NEAR(split->ComputeArea(), 1, 1e-6);
    std::vector<std::pair<int, int>> rim;
    xMeshLibrary::BoundaryEdges(split.get(), rim);
    // The square's 4 edges, one of them divided by the third point.
    EXPECT_EQ(rim.size(), 5);
}

TEST(MeshLineIntersections, StandInTheirOrder) {
    const xPolyDataPtr ball = MakeBall(40);
    const double from[] = {-20, 0.3, 0.2}, to[] = {20, 0.3, 0.2}, inside[] = {0, 0.3, 0.2};
    vtkNew<vtkPoints> hits;
    xMeshLibrary::MeshLineIntersections(ball.get(), from, to, hits);
    ASSERT_EQ(hits->GetNumberOfPoints(), 2);
    EXPECT_NEAR(hits->GetPoint(0)[0], -10, 0.1);
    // This line ends inside the ball, so it only enters. The count of 1 also shows that earlier
    // hits are replaced.
    xMeshLibrary::MeshLineIntersections(ball.get(), from, inside, hits);
    EXPECT_EQ(hits->GetNumberOfPoints(), 1);
}

TEST(CurvesOnMeshes, GiveDistancesWithASide) {
    const xPolyDataPtr ball = MakeBall(60);
    vtkNew<vtkPoints> ring;  // counter-clockwise around the upper pole
    // 8² + 6² = 10², so the ring lies on the ball.
    for (int i = 0; i < 60; ++i) ring->InsertNextPoint(8 * std::cos(i * M_PI / 30), 8 * std::sin(i * M_PI / 30), 6);
    std::vector<float> scalars;
    ASSERT_TRUE(xMeshLibrary::CurveToScalars(ball.get(), ring, scalars));
    EXPECT_EQ(ring->GetNumberOfPoints(), 60);
    for (std::size_t i = 0; i < scalars.size(); ++i) {
        const float z = ball->Points()[i].z;
        // Positive on the left of the curve, which here is the cap above it.
        EXPECT_EQ(scalars[i] > 0, z > 6) << z;
    }
    // Point 0 is the pole, 4 above the ring's plane and 8 from its axis.
    EXPECT_NEAR(scalars[0], std::sqrt(80), 0.02);

    vtkNew<vtkPoints> laid;
    xMeshLibrary::xProjectCurveToMesh projector;
    projector.Project(ball.get(), ring, laid);
    // More than the 60 points given, as the curve also gets places where it crosses the mesh
    // between them.
    EXPECT_GT(laid->GetNumberOfPoints(), 100);
    for (int i = 0; i < laid->GetNumberOfPoints(); ++i) EXPECT_NEAR(laid->GetPoint(i)[2], 6, 0.05);

    xPolyDataPtr stripe = MakePolyData(), rest = MakePolyData();
    vtkNew<vtkPoints> pole;
    pole->InsertNextPoint(0, 0, 10);
    ASSERT_TRUE(xMeshLibrary::CutStripeAsDistanceFromCurve(ball.get(), pole, 3, stripe.get(), rest.get(), false));
    // A curve of one point gives a cap: 3 along a ball of radius 10 is an angle of 0.3, and the
    // area is about 28.
    EXPECT_NEAR(stripe->ComputeArea(), 2 * M_PI * 100 * (1 - std::cos(0.3)), 0.3);
    EXPECT_NEAR(stripe->ComputeArea() + rest->ComputeArea(), ball->ComputeArea(), 0.01);
}
