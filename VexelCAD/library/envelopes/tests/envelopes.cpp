/*
 * Checks both envelope functions on balls and a bar, whose results can be worked out by hand,
 * within tolerances that leave room for the voxels.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/envelopes/MeshOffsetViaDistanceMap.h"
#include "VexelCAD/library/envelopes/SplitClosedMeshesByReference.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

using namespace xMeshLibrary;

TEST(MeshOffsetViaDistanceMap, JoinsWhatGrowsTogether) {
    // The balls have a radius of 5 and centres 11 apart, so 1 is free between them. Grown by 1,
    // their radii add up to 12 and they join; shrunk by 1, they stay two.
    const auto balls = MakeBall(40, 5), other = MakeBall(40, 5, {11, 0, 0});
    std::vector<vec3f> points(balls->Points().begin(), balls->Points().end());
    std::vector<ml::triangle_ids> triangles(balls->Triangles().begin(), balls->Triangles().end());
    const auto start = static_cast<long long>(points.size());
    points.insert(points.end(), other->Points().begin(), other->Points().end());
    // The second ball's points follow those of the first, so its ids move up by their number.
    for (const auto& [a, b, c] : other->Triangles()) triangles.push_back({a + start, b + start, c + start});
    const auto both = MakeMesh(points, triangles), surface = MakePolyData();
    for (const float offset : {1.f, -1.f}) {
        ASSERT_TRUE(MeshOffsetViaDistanceMap(both.get(), offset, surface.get(), false, 100));
        EXPECT_TRUE(IsMeshClosed(surface.get()));
        EXPECT_EQ(surface->GetNumberOfRegions(), offset > 0 ? 1 : 2);
        EXPECT_NEAR(surface->GetBounds()[1], 16 + offset, 0.05);
        EXPECT_GT(surface->ComputeVolume(), 0);
    }
    // `surface` still holds the last offset here, so this also shows that an empty input clears
    // it.
    ASSERT_TRUE(MeshOffsetViaDistanceMap(MakePolyData().get(), 1, surface.get(), false, 100));
    EXPECT_FALSE(surface->HasPolys());
}

/// A bar through a ball, from above to below it. What lies under the ball is in its shadow.
TEST(SplitClosedMeshesByReference, CutsAtTheEnvelope) {
    const auto ball = MakeBall(40, 5), bar = MakeCube();
    // The bar is now 1 by 1 wide and runs from z = -4 to 16. The grown ball ends at z = 6, which
    // leaves a length of about 10, and so a volume of 10, on either side.
    for (vec3f& p : bar->Points()) p = {p.x - .5f, p.y - .5f, 20 * p.z - 4};
    bar->PointsModified();
    const float up[3]{0, 0, 1};
    const auto parts = SplitClosedMeshesByReference({bar.get()}, ball.get(), up, 1, .3f);
    ASSERT_TRUE(parts) << parts.error().text;
    ASSERT_EQ(parts->size(), 1u);
    const auto& [inside, outside] = parts->front();
    EXPECT_TRUE(IsMeshClosed(inside.get()));
    EXPECT_TRUE(IsMeshClosed(outside.get()));
    EXPECT_NEAR(inside->GetBounds()[5], 6, 0.1);
    // This end is the bar's own and no cut, hence the narrow tolerance.
    EXPECT_NEAR(inside->GetBounds()[4], -4, 1e-4);
    EXPECT_NEAR(inside->ComputeVolume(), 10, 0.2);
    EXPECT_NEAR(outside->ComputeVolume(), 10, 0.2);
    const auto none = SplitClosedMeshesByReference({bar.get()}, ball.get(), up, 0, .3f);
    EXPECT_TRUE(none && none->empty());
}
