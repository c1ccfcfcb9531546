/*
 * Checks the filling and fairing of holes on a ball with two of them, by what remains open, by
 * volume and by height. The fairing runs in all four pairings of smoothing or bending with joining
 * or collecting, each on a new mesh because the call changes it.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/remesh/patches/FillHolesByCenter.h"
#include "VexelCAD/library/remesh/patches/PatchFairing.h"
#include "VexelCAD/library/remesh/tests/measures.h"

using namespace xMeshLibrary;

namespace {

/// A ball with a large hole on top and a small one below.
xPolyDataPtr MakePierced() {
    const xPolyDataPtr ball = MakeBall(30, 10);
    std::vector<ml::triangle_ids> rest;
    for (const auto& t : ball->Triangles()) {
        const float z = (ball->Points()[t[0]].z + ball->Points()[t[1]].z + ball->Points()[t[2]].z) / 3;
        // The mean height of a triangle decides, so the rims follow whole triangles and need not
        // lie exactly at these heights.
        if (z < 8.5f && z > -9.8f) rest.push_back(t);
    }
    return MakeMesh({ball->Points().begin(), ball->Points().end()}, rest);
}

/// A cone of triangles over the rim of the large hole.
xPolyDataPtr MakeLid(xPolyData& rim) {
    std::vector<vec3f> points(rim.Points().begin(), rim.Points().end());
    const auto apex = static_cast<long long>(points.size());
    // The apex is as high as the rim, so the lid starts flat and a dome can only come from the
    // fairing.
    points.emplace_back(0.f, 0.f, points[0].z);
    std::vector<ml::triangle_ids> triangles;
    // The remainder closes the fan: with 60 rim points the last triangle is 0, 59, 60.
    for (long long i = 0; i < apex; ++i) triangles.push_back({(i + 1) % apex, i, apex});
    return MakeMesh(points, triangles);
}

}  // namespace

TEST(FillHoles, ByCenterOrOnlySmallOnes) {
    const xPolyDataPtr mesh = MakePierced(), out = MakePolyData();
    FillHolesByCenterPointTriangulation(mesh.get(), out.get());
    EXPECT_TRUE(IsClosed(*out));
    EXPECT_GT(out->ComputeVolume(), 0.95 * mesh->ComputeVolume());
    const std::size_t all = RimPlaces(*mesh).size();
    // Both rims have 60 edges, so a limit of 59 must leave both open and one of 60 must close
    // both.
    xOpenMeshLibrary::FillSmallHoles(mesh.get(), out.get(), 59);
    EXPECT_EQ(RimPlaces(*out).size(), all);
    xOpenMeshLibrary::FillSmallHoles(mesh.get(), out.get(), 60);
    EXPECT_TRUE(IsClosed(*out));
}

TEST(PatchFairing, GoesOnAsTheSurfaceBends) {
    for (const bool taubin : {false, true})
        for (const bool collect : {false, true}) {
            const xPolyDataPtr mesh = MakePierced(), patches = MakePolyData();
            std::vector<xPolyDataPtr> rims;
            BoundaryEdges(mesh.get(), rims);
            ASSERT_EQ(rims.size(), 2);
            // The upper rim is told by its sign of z, as the order of the rims isn't relied on.
            const xPolyDataPtr& rim = rims[rims[0]->Points()[0].z > 0 ? 0 : 1];
            const xPolyDataPtr lid = MakeLid(*rim);
            const std::size_t open = RimPlaces(*mesh).size();
            PatchFairing(mesh.get(), rim->GetPoints(), lid.get(), 0.8f, taubin, collect ? patches.get() : nullptr);
            float top = 0;
            for (const vec3f& p : (collect ? patches : mesh)->Points()) top = std::max(top, p.z);
            // Smoothing with the rim held leaves the lid about as low as the rim, while bending
            // carries the curve of the ball on to almost its full height of 10.
            EXPECT_NEAR(top, taubin ? 8.7f : 9.95f, 0.1f);
            if (collect) {
                EXPECT_EQ(RimPlaces(*patches).size(), rim->GetNumberOfPoints());
            } else {
                // Only the small hole may stay open: with 60 points on each rim, 120 go down to
                // 60.
                EXPECT_EQ(RimPlaces(*mesh).size(), open - rim->GetNumberOfPoints());
            }
        }
}
