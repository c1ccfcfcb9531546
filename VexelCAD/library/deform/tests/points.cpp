/*
 * Checks tools that work on points and their neighbors: tracing paths, cotangent weights,
 * averaging, smoothing of point rows and normals. Meshes are small enough that expected values can
 * be worked out by hand. Both path tracers run through the same checks, with neighbors, positions
 * and point weights passed in on each call. The smoothing cases cover plain rows, open or closed,
 * and a loop held to a surface.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <vtkNew.h>
#include <vtkPoints.h>
#include <vtkTransform.h>

#include <numbers>

#include "VexelCAD/library/deform/CotangentConnectivity.h"
#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/deform/xGeodesicPath.h"
#include "VexelCAD/library/deform/xMeshNormals.h"
#include "VexelCAD/library/tests/shapes.h"

using testing::ElementsAre;

namespace {

TEST(GeodesicPath, PassesItsStopsAndTellsWhenThereIsNoWay) {
    // A strip of four squares, and a triangle apart.
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    // Column i gets points 2i at the bottom and 2i + 1 at the top, so the lower edge of the strip
    // is 0, 2, 4, 6, 8.
    for (int i = 0; i < 5; ++i) points.insert(points.end(), {{float(i), 0, 0}, {float(i), 1, 0}});
    for (long long i = 0; i < 8; i += 2) triangles.insert(triangles.end(), {{i, i + 2, i + 1}, {i + 1, i + 2, i + 3}});
    points.insert(points.end(), {{9, 0, 0}, {9, 1, 0}, {9, 0, 1}});
    triangles.push_back({10, 11, 12});
    const xPolyDataPtr mesh = MakeMesh(points, triangles);
    const auto direct = mesh->point_point_connectivity();
    std::vector<float> weights(points.size());

    const auto check = [&](auto& path) {
        const auto trace = [&](const std::vector<int>& stops) {
            return path.TracePath(*direct, mesh->Points(), stops.begin(), stops.end(), weights);
        };
        EXPECT_TRUE(trace({0, 4, 4, 8}));
        // The stop given twice appears once in the path.
        EXPECT_THAT(path.GetPath(), ElementsAre(0, 2, 4, 6, 8));
        weights[4] = 10;
        EXPECT_TRUE(trace({0, 8}));
        // Going around point 4 takes about 5.41 instead of 4. Several ways are equally long, so
        // the check asks just that 4 is avoided.
        EXPECT_THAT(path.GetPath(), testing::Not(testing::Contains(4)));
        // Has to be undone, since the weights are shared with the checks below and with the second
        // tracer.
        weights[4] = 0;
        EXPECT_TRUE(trace({3}));
        EXPECT_THAT(path.GetPath(), ElementsAre(3));
        // The first leg could be traced, but 11 lies on the separate triangle. A failure must
        // leave no partial or earlier path behind.
        EXPECT_FALSE(trace({0, 8, 11}));
        EXPECT_TRUE(path.GetPath().empty());
        EXPECT_FALSE(trace({0, 99}));
        EXPECT_FALSE(trace({}));
    };
    xGeodesicPath path(points.size());
    xGeodesicPathWithMap sparse;
    check(path);
    check(sparse);
}

TEST(CotangentConnectivity, WeighsEdgesOfASquare) {
    // Cut along its diagonal, with a copy of one triangle, one that repeats a point, and a point to spare.
    const xPolyDataPtr mesh =
        MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {5, 5, 5}}, {{0, 1, 2}, {0, 2, 3}, {2, 0, 1}, {3, 3, 1}});
    // Reads one row from the flat neighbor list, which runs from the point's offset to the next
    // one. Weights are rounded to nine digits so that rows can be compared exactly.
    const auto row = [](const xMeshLibrary::TWeightedPointConnectivity& all, int point) {
        std::vector<std::pair<int, double>> found;
        for (int k = all.Offsets[point]; k < all.Offsets[point + 1]; ++k)
            found.emplace_back(all.Neighbors[k].Id, std::round(1e9 * all.Neighbors[k].Weight) / 1e9);
        return found;
    };
    using Row = std::vector<std::pair<int, double>>;
    const auto whole = xMeshLibrary::BuildCotangentPointConnectivity(mesh.get());
    // An edge weighs half the sum of the cotangents opposite to it. Edge 0-1 faces 45 degrees and
    // gets 0.5; counting the copied triangle would make it 1. The diagonal faces two right angles
    // and stays listed with weight 0.
    EXPECT_EQ(row(whole, 0), (Row{{1, 0.5}, {2, 0}, {3, 0.5}}));
    EXPECT_EQ(row(whole, 1), (Row{{0, 0.5}, {2, 0.5}}));
    EXPECT_EQ(row(whole, 4), Row{});

    // With point 3 alone marked, the triangle 0, 2, 3 that touches it remains.
    const auto half = xMeshLibrary::BuildCotangentPointConnectivity(mesh.get(), {0, 0, 0, 1, 0});
    EXPECT_EQ(row(half, 0), (Row{{2, 0}, {3, 0.5}}));
    // Points 0, 1 and 2 carry the value 1, which is in the list, so the triangle made of them
    // remains. The one reaching point 3, with value 0, drops out.
    EXPECT_EQ(row(xMeshLibrary::BuildCotangentPointConnectivity(mesh.get(), {3, 1}, {1, 1, 1, 0, 0}), 0),
              (Row{{1, 0.5}, {2, 0}}));
    EXPECT_EQ(xMeshLibrary::BuildCotangentPointConnectivity(mesh.get(), {1, 1}).Size(), 0);
    EXPECT_EQ(xMeshLibrary::BuildCotangentPointConnectivity(mesh.get(), {5}, {1, 1, 1, 1, 1}).Size(), 0);

    const double stretch[16] = {2, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    // Doubling x makes the triangle 2 wide and 1 high. Edge 0-1 then faces an angle with cotangent
    // 0.5 and edge 1-2 one with cotangent 2, and half of each is the weight.
    EXPECT_EQ(row(xMeshLibrary::BuildCotangentPointConnectivity(mesh.get(), stretch), 1), (Row{{0, 0.25}, {2, 1}}));
}

TEST(AccumulateLaplacianInfo, LeavesLonelyPoints) {
    const xPolyDataPtr mesh = MakeMesh({{0, 0, 0}, {2, 0, 0}, {0, 2, 0}, {7, 8, 9}}, {{0, 1, 2}});
    vtkNew<vtkPoints> out;
    out->SetNumberOfPoints(4);
    xMeshLibrary::AccumulateLaplacianInfo(mesh.get(), out);
    const auto found = ml::vtk::range::points(out);
    // The mean of the two neighbors, (2, 0, 0) and (0, 2, 0). The lonely point has none to average
    // and keeps its place.
    EXPECT_EQ(found[0], vec3f(1, 1, 0));
    EXPECT_EQ(found[3], vec3f(7, 8, 9));
}

TEST(SmoothPoints, KeepsEndsOfOpenRowsAndWrapsClosedOnes) {
    const std::vector<vec3f> zigzag{{0, 0, 0}, {1, 3, 0}, {2, 0, 0}, {3, 3, 0}, {4, 0, 0}};
    const auto smooth = [&](int window, int iterations, bool open) {
        std::vector<vec3f> points = zigzag;
        xMeshLibrary::SmoothPoints(points[0].data(), 5, window, iterations, open, false);
        return points;
    };
    // A window of 1 averages a point with one neighbor on each side: the second gets y = (0 + 3 +
    // 0) / 3 = 1.
    EXPECT_EQ(smooth(1, 1, true), (std::vector<vec3f>{{0, 0, 0}, {1, 1, 0}, {2, 2, 0}, {3, 1, 0}, {4, 0, 0}}));
    // When closed, the first point also sees the last: x = (4 + 0 + 1) / 3.
    EXPECT_EQ(smooth(1, 1, false)[0], vec3f(5 / 3.f, 1, 0));
    EXPECT_EQ(smooth(2, 1, false)[3], vec3f(2, 1.2f, 0));
    // A window of 3 spans seven points, more than the row has, so it stays as it is. A negative
    // number of passes changes nothing either.
    EXPECT_EQ(smooth(3, 1, true), zigzag);
    EXPECT_EQ(smooth(1, -1, true), zigzag);
}

TEST(SmoothPoints, StaysOnAPlacedSurface) {
    const xPolyDataPtr ball = MakeBall(60);
    vtkNew<vtkTransform> place;
    place->Translate(100, 0, 0);
    vtkNew<vtkPoints> loop;
    for (int i = 0; i < 60; ++i) {
        // The loop zigzags by 0.5 around the equator of the ball, in the coordinates of the placed
        // surface.
        const double turn = 2 * std::numbers::pi * i / 60, height = i % 2 ? 0.5 : -0.5;
        loop->InsertNextPoint(100 + 10 * std::cos(turn), 10 * std::sin(turn), height);
    }
    xMeshLibrary::SmoothPoints(*ball->polygon_tree(), ball.get(), place, loop, 3, 10, false);
    for (const vec3f& p : ml::vtk::range::points(loop)) {
        // Plain averaging with this window would draw the circle in to a radius of about 8 after
        // ten passes, so a distance of 10 shows that the points are kept on the surface.
        ASSERT_NEAR(distance(p, vec3f(100, 0, 0)), 10, 0.03);
        ASSERT_NEAR(p.z, 0, 0.05);
    }
}

TEST(MeshNormals, AreUnitVectorsOrZero) {
    const xPolyDataPtr cube = MakeCube();
    xMeshNormals::ComputeMeshNormals(cube.get());
    for (int i = 0; i < 8; ++i) {
        const vec3f outward = normalized(cube->Points()[i] - vec3f(0.5f, 0.5f, 0.5f));
        EXPECT_GT(dot(vec3f(cube->GetPointNormalsPointer() + 3 * i), outward), 0.8f);
    }
    const xPolyDataPtr thin = MakeMesh({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {{0, 1, 2}});
    // Starts out nonzero to show that the zero normal of a triangle without area really gets
    // written.
    vec3f normal(7, 7, 7);
    xMeshNormals::ComputeFaceNormals(thin.get(), normal.data());
    EXPECT_EQ(normal, vec3f());
}

}  // namespace
