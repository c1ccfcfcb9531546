/*
 * Joins a crown and a root into one tooth and checks the result by its shape: closed, in one
 * piece, with top and tip in place and no tear or pinch at the seam. Further tests cover the
 * refusals, which have to leave the output alone, and the measure for overlapping boxes.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/crowns/tests/bodies.h"
#include "VexelCAD/library/crowns/xCrownRootDeformation.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

namespace {

/// A tooth that stands upright, and a wider crown for it, open below.
struct Tooth {
    // A height of -20 lies below the egg's tip at -10, so the root stays whole and closed. The
    // crown is cut 1 above its own middle and lifted by 4, which puts its opening near 5 and its
    // top at 11.
    xPolyDataPtr root = MakeCap(60, {4, 4, 10}, -20), crown = MakeCap(60, {5, 4.6f, 7}, 1, {0.3f, 0, 4});
};

TEST(CrownRootMerge, GivesOneClosedTooth) {
    const float up[3] = {0, 0, 1};
    // Null makes the merge find the crown's side without a direction; the other run gives it one.
    for (const float* direction : {static_cast<const float*>(nullptr), up}) {
        SCOPED_TRACE(direction ? "along a direction" : "by the middle");
        const Tooth tooth;
        // Taken beforehand to show that the merge works on copies and leaves both inputs as they
        // were.
        const std::string before = tooth.crown->GetHashString(1) + tooth.root->GetHashString(1);
        const xPolyDataPtr merged = MakePolyData();
        const QString error =
            xCrownRootDeformation(tooth.crown.get(), tooth.root.get(), direction).Deformation(merged.get());
        ASSERT_EQ(error.toStdString(), "");
        EXPECT_EQ(tooth.crown->GetHashString(1) + tooth.root->GetHashString(1), before);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(merged.get()));
        EXPECT_TRUE(FacesAgree(merged.get()));
        EXPECT_EQ(merged->GetNumberOfRegions(), 1);
        EXPECT_NEAR(merged->GetBounds()[5], 11, 0.02) << "the crown's top";
        EXPECT_NEAR(merged->GetBounds()[4], -10, 0.1) << "the tip of the root";
        float farthest = 0;
        // Just the crown's points well above its opening near 5 are compared, as those close to
        // the seam may move.
        for (const vec3f& p : tooth.crown->Points())
            if (p.z > 8.5f) farthest = std::max(farthest, merged->polygon_tree()->closest(p).distance2);
        EXPECT_LT(std::sqrt(farthest), 1e-4f) << "the crown moved away from the seam";
        EXPECT_LT(xMeshLibrary::MaxMeshEdgeLength(merged.get()), 0.6) << "torn at the seam";
        // The root egg alone has 4/3 pi times 4 * 4 * 10, about 670; the wider crown has to bring
        // at least a tenth more.
        EXPECT_GT(merged->ComputeVolume(), 1.1 * 4. / 3 * M_PI * 160) << "pinched at the seam";
    }
}

TEST(CrownRootMerge, TellsWhyItCannot) {
    const Tooth tooth;
    // Stands 30 to the side, so the boxes of crown and root don't meet.
    const xPolyDataPtr far = MakeCap(20, {4, 4, 10}, -20, {30, 0, 0}), output = MakeCube();
    const std::string before = output->GetHashString(1);
    EXPECT_TRUE(xCrownRootDeformation(tooth.crown.get(), far.get()).Deformation(output.get()).contains("intersecting"));
    // A whole egg in the crown's place has no border to join at.
    EXPECT_TRUE(xCrownRootDeformation(tooth.root.get(), tooth.root.get()).Deformation(output.get()).contains("open"));
    EXPECT_EQ(output->GetHashString(1), before);
}

TEST(CrownRootMerge, MeasuresHowFarBoxesOverlap) {
    const xPolyDataPtr crown = MakeCube(), root = MakeCube();
    EXPECT_NEAR(BoundingBoxIntersectionRatio(crown.get(), root.get()), 1, 1e-6);
    for (vec3f& p : root->Points()) p.x += 0.95f;
    // The points were moved in place, so the mesh has to be told before its bounds are used again.
    root->PointsModified();
    EXPECT_NEAR(BoundingBoxIntersectionRatio(crown.get(), root.get()), 1 / 1.9, 1e-3) << "they just touch";
    for (vec3f& p : root->Points()) p.x += 0.01f;
    root->PointsModified();
    // The ratio doesn't fade out: it is still about 0.53 at a shift of 0.95 and drops to exactly 0
    // at 0.96.
    EXPECT_EQ(BoundingBoxIntersectionRatio(crown.get(), root.get()), 0);
}

}  // namespace
