/*
 * These tests follow lines over a mesh: a loop that picks one side of a ball, a shortest path over
 * a small grid, and a curve that keeps a distance from a border. The meshes are simple enough for
 * the result to be known beforehand, as an area, a list of point indices or the bounds of a curve.
 * Two of the tests run the same object repeatedly with changed settings, so they also check that
 * it computes anew.
 */
#include <gmock/gmock.h>
#include <vtkFloatArray.h>
#include <vtkIdList.h>

#include "VexelCAD/library/cut/vtkSelectPolyData2.h"
#include "VexelCAD/library/cut/xBoundaryCurveGeodesicClipper.h"
#include "VexelCAD/library/cut/xDijkstraGraphGeodesicPath.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

TEST(SelectPolyData, GivesTheSideThatTheLoopEncloses) {
    const xPolyDataPtr ball = MakeBall(60);
    vtkNew<vtkPoints> ring;
    // The 16 points lie on the ball, as 8 * 8 + 6 * 6 = 100, but they are much sparser than the
    // mesh.
    for (int i = 0; i < 16; ++i) ring->InsertNextPoint(8 * std::cos(i * M_PI / 8), 8 * std::sin(i * M_PI / 8), 6);
    for (const bool weighted : {false, true})
        for (const int mode : {0, 1, 2}) {
            vtkNew<vtkSelectPolyData2> filter;
            filter->SetInputData(ball.get());
            filter->SetLoop(ring);
            filter->SetSelectionMode(mode);
            // This point is above the top of the ball, so choosing the side by the closest point
            // must give the cap, as mode 0 does.
            filter->SetClosestPoint(0, 0, 12);
            filter->SetWeightedDijkstraApproach(weighted);
            filter->SetGenerateUnselectedOutput(true);
            filter->Update();
            xPolyDataPtr part = MakePolyData();
            part->ShallowCopy(filter->GetOutput());
            // A cap of height 10 - 6 = 4 has the area 2 * pi * 10 * 4, about 251. The border
            // follows edges of the mesh rather than the circle, hence the tolerance of 25.
            const double cap = 2 * M_PI * 10 * 4, whole = ball->ComputeArea();
            EXPECT_NEAR(part->ComputeArea(), mode == 1 ? whole - cap : cap, 25) << weighted << mode;
            EXPECT_EQ(part->GetNumberOfPolys() + filter->GetUnselectedOutput()->GetNumberOfPolys(),
                      ball->GetNumberOfPolys());

            filter->GenerateSelectionScalarsOn();
            filter->Update();
            vtkDataArray* const scalars = filter->GetOutput()->GetPointData()->GetScalars();
            // With scalars the output keeps the ball's points, so the indices match. Points within
            // 0.6 of the ring's height are left out, as the border zigzags there; the selected
            // side is negative.
            for (int i = 0; i < ball->GetNumberOfPoints(); ++i)
                if (const float z = ball->Points()[i].z; std::abs(z - 6) > 0.6) {
                    ASSERT_EQ(scalars->GetTuple1(i) < 0, (z > 6) == (mode != 1)) << z;
                }
        }
}

TEST(DijkstraPath, KeepsOffRepelledPointsAndTellsWhenThereIsNone) {
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (int i = 0; i < 5; ++i)
        for (int k = 0; k < 3; ++k) points.emplace_back(float(i), float(k), 0.f);
    for (long long i = 0; i < 4; ++i)
        for (long long k = 0; k < 2; ++k) {
            triangles.push_back({3 * i + k, 3 * i + k + 3, 3 * i + k + 4});
            triangles.push_back({3 * i + k, 3 * i + k + 4, 3 * i + k + 1});
        }
    // Point 15 belongs to no triangle, so no path can lead to it.
    points.emplace_back(9.f, 9.f, 9.f);
    const xPolyDataPtr sheet = MakeMesh(points, triangles);
    vtkNew<xDijkstraGraphGeodesicPath> path;
    path->SetInputData(sheet.get());
    path->SetStartVertex(1);
    path->SetEndVertex(13);
    path->Update();
    const auto ids = [&] {
        std::vector<long long> all;
        for (int i = 0; i < path->GetIdList()->GetNumberOfIds(); ++i) all.push_back(path->GetIdList()->GetId(i));
        return all;
    };
    // The list runs from the end vertex back to the start.
    EXPECT_THAT(ids(), testing::ElementsAre(13, 10, 7, 4, 1));
    // The list also names the start vertex and an index that doesn't exist; the path must still
    // reach 1 and only go round 7.
    path->RepelPathFromVertices = [] { return std::vector<long long>{7, 1, -4}; };
    // Assigning the callback doesn't change the filter's modification time, so without this call
    // Update would keep the old path.
    path->Modified();
    path->Update();
    EXPECT_THAT(ids(), testing::Not(testing::Contains(7)));
    EXPECT_EQ(ids().back(), 1);
    path->SetEndVertex(15);
    path->Update();
    EXPECT_TRUE(ids().empty());
    EXPECT_EQ(path->GetOutput()->GetNumberOfLines(), 0);
}

TEST(BoundaryCurveClipper, CutsNarrowSpursOff) {
    // A disc with a spur, 1 wide and 6 long, on a grid of 0.25.
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    constexpr int Size = 120;
    const auto inside = [](float x, float y) { return x * x + y * y < 64 || (std::abs(y) <= 0.5f && x > 0 && x < 14); };
    for (int y = 0; y <= Size; ++y)
        for (int x = 0; x <= Size; ++x) points.emplace_back(x * 0.25f - 15, y * 0.25f - 15, 0.f);
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x) {
            const long long a = y * (Size + 1) + x, b = a + 1, c = a + Size + 1, d = c + 1;
            // The middle of the square decides, so a square is taken or left as a whole. Its
            // unused points stay in the mesh without triangles.
            if (!inside(points[a].x + 0.125f, points[a].y + 0.125f)) continue;
            triangles.push_back({a, b, d});
            triangles.push_back({a, d, c});
        }
    const xPolyDataPtr disc = MakeMesh(points, triangles);
    xMeshLibrary::xBoundaryCurveGeodesicClipper clipper;
    xPolyDataPtr curve = MakePolyData(), line = MakePolyData();
    // A closed cube has no border to start from, and after this failure Compute has to refuse as
    // well.
    EXPECT_FALSE(clipper.Initialize(MakeCube().get(), 3));
    EXPECT_FALSE(clipper.Compute(1, curve.get(), 3, 2, 2));
    ASSERT_TRUE(clipper.Initialize(disc.get(), 3));
    // The spur reaches only 0.5 to each side of its axis, so no place in it is 1.5 away from the
    // border and the line can't enter it.
    ASSERT_TRUE(clipper.Compute(1.5f, curve.get(), line.get(), 3, 2, 2));
    EXPECT_TRUE(xMeshLibrary::IsCurveClosed(curve.get()));
    double bounds[6];
    curve->GetBounds(bounds);
    // The spur ends at x = 14, so a curve that stays below 10 has left it out, while on the far
    // side it still reaches the disc's border at -8.
    EXPECT_LT(bounds[1], 10);
    EXPECT_NEAR(bounds[0], -8, 0.5);
    line->GetBounds(bounds);
    // The line lies 1.5 inside the border, at -8 + 1.5 = -6.5.
    EXPECT_NEAR(bounds[0], -6.5, 0.3);
    EXPECT_FALSE(clipper.Compute(5, curve.get(), 3, 2, 2));  // beyond the limit
}
