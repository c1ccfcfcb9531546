/*
 * Rebuilds surfaces from bare points with normals and from damaged meshes, then compares them with
 * the ball of radius 10 or the unit cube they came from. The point tests feed
 * PoissonReconstruction and look at closedness, volume and distance from the centre. The mesh
 * tests spoil a ball's triangles first and go through PoissonReconstruct, whose clipBoundary
 * option decides whether a wide opening stays open.
 */
#include <gtest/gtest.h>
#include <vtkFloatArray.h>
#include <vtkPointData.h>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/PoissonReconstruct.h"
#include "VexelCAD/library/volume/xPoissonReconstruction.h"

namespace {

/// A ball's points below a height, a little off their places, without triangles.
xPolyDataPtr Cloud(float top, float noise) {
    const xPolyDataPtr ball = MakeBall(80);
    xPolyDataPtr cloud = MakePolyData();
    const auto off = RandomPoints(static_cast<int>(ball->Points().size()), noise);
    vtkNew<vtkPoints> points;
    vtkNew<vtkFloatArray> normals;
    normals->SetName("Normals");
    normals->SetNumberOfComponents(3);
    for (std::size_t i = 0; i < off.size(); ++i) {
        const vec3f& p = ball->Points()[i];
        // A top of 11 keeps the whole ball, while 8 takes away a cap of height 2.
        if (p.z > top) continue;
        points->InsertNextPoint((p + off[i]).data());
        // The normal is taken from the undisturbed point, so it has length 1 and points straight
        // outwards even when the position is noisy.
        normals->InsertNextTuple((p / 10.f).data());
    }
    cloud->SetPoints(points);
    cloud->GetPointData()->SetNormals(normals);
    return cloud;
}

}  // namespace

TEST(SurfaceFromPoints, IsClosedNearThePointsAndGoesOnWhereTheyAreMissing) {
    for (const auto& [top, noise] : {std::pair(11.f, 0.f), {11.f, .1f}, {8.f, 0.f}}) {
        SCOPED_TRACE(testing::Message() << top << " " << noise);
        const xPolyDataPtr surface = Cloud(top, noise);
        // Input and output are the same object here, so the points and normals must have been used
        // before the result replaces them.
        ASSERT_TRUE(xPoissonReconstruction::PoissonReconstruction(surface.get(), surface.get(), {.depth = 6}));
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(surface.get()));
        EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(surface.get()));
        EXPECT_EQ(surface->GetNumberOfRegions(), 1);
        // A ball of radius 10 holds 4/3 * pi * 1000 = 4188.8. A cap of height 2 holds pi * 4 * (30
        // - 2) / 3 = 117.3, so with the cap's points missing the volume may fall short by 1.3 *
        // 117.3 = 152.5.
        const double ball = 4188.8, cap = M_PI * 4 * (30 - 2) / 3;
        EXPECT_GT(surface->ComputeVolume(), ball - (top < 10 ? 1.3 * cap : 10));
        EXPECT_LT(surface->ComputeVolume(), ball + 20);
        for (const vec3f& p : surface->Points()) {
            // Near the cut the surface closes in its own way and need not follow the ball, so
            // heights within 1 of it are left out.
            if (p.z > top - 1) continue;
            ASSERT_NEAR(length(p), 10, .03 + noise);
        }
    }
}

TEST(SurfaceFromPoints, TakesWhatLargeTrianglesSay) {
    const xPolyDataPtr cube = MakeCube(), surface = MakePolyData();
    ASSERT_TRUE(xPoissonReconstruction::PoissonReconstruction(cube.get(), surface.get(), {.depth = 6}));
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(surface.get()));
    EXPECT_NEAR(surface->ComputeVolume(), 1, 0.03);
}

TEST(SurfaceFromPoints, NeedsPointsThatKnowTheOutside) {
    const xPolyDataPtr cloud = Cloud(11, 0), output = MakeBall(5);
    // This drops the normals, and without triangles there is nothing to derive them from. The call
    // must then fail and leave the output's polygons alone.
    cloud->GetPointData()->Initialize();
    const auto before = output->GetNumberOfPolys();
    EXPECT_FALSE(xPoissonReconstruction::PoissonReconstruction(cloud.get(), output.get()));
    EXPECT_EQ(output->GetNumberOfPolys(), before);
}

/// A bowl with holes, some triangles twice and a second skin that passes through the first.
TEST(SurfaceFromPoints, ReplacesABrokenMesh) {
    const xPolyDataPtr ball = MakeBall(60), skin = MakeBall(60, 10, {0.01f, 0, 0});
    std::vector<vec3f> points(ball->Points().begin(), ball->Points().end());
    std::vector<ml::triangle_ids> triangles;
    for (const auto& t : ball->Triangles()) {
        const vec3f& p = points[t[0]];
        // Leaves a wide opening above z = 5 and a small hole of radius 1 around (10, 0, 0).
        if (p.z > 5 || distance(p, {10, 0, 0}) < 1) continue;
        triangles.push_back(t);
        if (p.y > 9) triangles.push_back(t);
    }
    // The second skin's points follow the first's in one list, so its triangle indices have to
    // move up by the size of the first.
    const long long shift = static_cast<long long>(points.size());
    points.insert(points.end(), skin->Points().begin(), skin->Points().end());
    for (const auto& [a, b, c] : skin->Triangles())
        if (skin->Points()[a].z < -5) triangles.push_back({a + shift, b + shift, c + shift});
    const xPolyDataPtr bowl = MakeMesh(points, triangles);
    for (const bool open : {true, false}) {
        const xPolyDataPtr made = MakePolyData();
        ASSERT_TRUE(xMeshLibrary::PoissonReconstruct(bowl.get(), made.get(), {.clipBoundary = open}));
        EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(made.get()));
        EXPECT_EQ(made->GetNumberOfRegions(), 1);
        std::vector<xPolyDataPtr> rims;
        xMeshLibrary::BoundaryEdges(made.get(), rims);
        // When clipped, the wide opening must be the single rim: the small hole at the side has to
        // be filled. Otherwise the result has no rim at all.
        EXPECT_EQ(rims.size(), open ? 1u : 0u);
        for (const xPolyDataPtr& rim : rims)
            for (const vec3f& p : rim->Points()) ASSERT_NEAR(p.z, 5, 0.5);
        for (const vec3f& p : made->Points()) {
            if (p.z > 4) continue;
            ASSERT_NEAR(length(p), 10, 0.05);
        }
    }
}

TEST(SurfaceFromPoints, NeverPassesThroughItself) {
    const xPolyDataPtr ball = MakeBall(84);
    std::vector<vec3f> points = RandomPoints(static_cast<int>(ball->Points().size()), .3f);
    // Each point moves by its own offset while the triangles keep their indices, which leaves a
    // rough and possibly folded input.
    for (std::size_t i = 0; i < points.size(); ++i) points[i] += ball->Points()[i];
    std::vector<ml::triangle_ids> triangles;
    for (const auto& t : ball->Triangles())
        if (ball->Points()[t[0]].z < 3) triangles.push_back(t);
    const xPolyDataPtr made = MakePolyData();
    ASSERT_TRUE(
        xMeshLibrary::PoissonReconstruct(MakeMesh(points, triangles).get(), made.get(), {.clipBoundary = true}));
    // An empty result would also be free of self-intersections, so the size is checked first.
    EXPECT_GT(made->GetNumberOfPolys(), 10000);
    EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(made.get()));
}
