/*
 * Checks how a picked spot on a surface with crests turns into a region, weights and finally a
 * moved patch. Region finding sorts vertices into moving and fixed ones, the biharmonic step turns
 * these roles into smooth weights, and the deformer takes both before it accepts translations. The
 * cases follow that order on one sheet with marked curvature, then damage the roles to see which
 * reason is reported.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

#include "VexelCAD/library/deform/RidgeDeformer.h"
#include "VexelCAD/library/deform/RidgeRegion.h"
#include "VexelCAD/library/deform/tests/sheet.h"

namespace {

// Points are 1/3 apart, so Center + 9 lies on the crest at x = 3 and Center - 6 on the dot at x =
// -2.
constexpr int Side = 61, Center = 30 * Side + 30;

/// A sheet with a crest along x = 3, and one dot of it at x = -2.
struct Crest {
    xPolyDataPtr sheet = MakeSheet(Side);
    // Curvature starts at 0, between -0.1 and 0.1; marked points get 1.5, above the largest of the
    // four numbers.
    xMeshLibrary::TRidgeSurface surface{std::vector<float>(Side * Side), {1, -1, -0.1f, 0.1f}, {}, nullptr};

    Crest() {
        for (int i = 0; i < Side * Side; ++i) {
            const vec3f p = sheet->Points()[i];
            // Marks three columns across the whole sheet, which leaves no way around the crest,
            // and nine points for the dot, which can be surrounded.
            if (std::abs(p.x - 3) < 0.4f || length(p - vec3f(-2, 0, 0)) < 0.5f) surface.curvature[i] = 1.5f;
        }
    }
};

TEST(RidgeWeights, EndAtCrestsAndTakeInWhatTheyEnclose) {
    Crest at;
    xMeshLibrary::TRidgeLocalTranslateWeights found;
    ASSERT_TRUE(xMeshLibrary::RidgeLocalTranslateWeights(at.sheet.get(), at.surface, Center, 5, found));
    std::vector<float> weights(Side * Side);
    // Spreads the sparse result over the sheet, so vertices that it doesn't list read as 0.
    for (std::size_t i = 0; i < found.vertices.size(); ++i) weights[found.vertices[i]] = found.weights[i];
    EXPECT_EQ(weights[Center], 1);
    EXPECT_GT(weights[Center - 6], 0.4f);  // the dot moves along
    EXPECT_EQ(weights[Center + 9], 0);     // the crest doesn't
    // At x = 4 this is still closer than 5 to the center, so it is the crest that stops it and not
    // the distance.
    EXPECT_EQ(weights[Center + 12], 0);    // nor what lies behind it
    EXPECT_TRUE(found.fixedMask[Center + 9]);
    EXPECT_TRUE(found.movingMask[Center]);
    EXPECT_GE(found.movingVertices.size(), 3u);
    EXPECT_GT(found.diagnostics.boundaryEdgeCount, 0);
    for (const int id : found.movingVertices) EXPECT_FALSE(found.fixedMask[id]);

    at.surface.protection.assign(Side * Side, 0);
    // Protecting the picked vertex itself makes the call fail, and the result filled above must
    // come back empty.
    at.surface.protection[Center] = 1;
    EXPECT_FALSE(xMeshLibrary::RidgeLocalTranslateWeights(at.sheet.get(), at.surface, Center, 5, found));
    EXPECT_TRUE(found.vertices.empty() && found.activeMask.empty());
    EXPECT_FALSE(xMeshLibrary::RidgeLocalTranslateWeights(at.sheet.get(), at.surface, 0, 0, found));
}

TEST(RidgeDeformer, MovesThePatchSmoothly) {
    const Crest at;
    xMeshLibrary::TRidgeLocalTranslateWeights found;
    ASSERT_TRUE(xMeshLibrary::RidgeLocalTranslateWeights(at.sheet.get(), at.surface, Center, 5, found));
    // The 0 doesn't act as a limit of zero unknowns, as the solve succeeds with it.
    const auto weights = xMeshLibrary::RidgeBiharmonicWeights(at.sheet.get(), found, 0);
    ASSERT_EQ(weights.status, xMeshLibrary::TRidgeFallback::None);
    EXPECT_EQ(weights.weights[Center], 1);
    EXPECT_EQ(weights.weights[0], 0);
    EXPECT_GT(weights.weights[Center - 3], weights.weights[Center - 8]);

    xMeshLibrary::xMeshLabelRidgeLaplacianDeformer deformer;
    ASSERT_TRUE(deformer.Begin(at.sheet.get(), found, {}, weights.weights));
    // A view of the mesh, so it shows each translation as it is applied; the copy below keeps the
    // starting positions.
    const auto points = at.sheet->Points();
    const std::vector<vec3f> before(points.begin(), points.end());
    ASSERT_TRUE(deformer.ApplyTranslation(at.sheet.get(), {0, 0, 0}));
    for (std::size_t i = 0; i < before.size(); ++i) ASSERT_LT(distance(points[i], before[i]), 1e-4f);
    ASSERT_TRUE(deformer.ApplyTranslation(at.sheet.get(), {0, 0, 1}));
    // The picked vertex moves by exactly the translation, and the crest at Center + 9 stays
    // exactly in place.
    EXPECT_EQ(points[Center].z, 1);
    EXPECT_GT(points[Center - 3].z, 0.5f);
    EXPECT_EQ(points[Center + 9].z, 0);
    // A translation that isn't a number is refused without ending the session.
    EXPECT_FALSE(deformer.ApplyTranslation(at.sheet.get(), {0, 0, std::numeric_limits<float>::quiet_NaN()}));
    EXPECT_TRUE(deformer.IsActive());
}

TEST(RidgeDeformer, TellsWhyItCannotBegin) {
    using enum xMeshLibrary::TRidgeFallback;
    const Crest at;
    xMeshLibrary::TRidgeLocalTranslateWeights found;
    ASSERT_TRUE(xMeshLibrary::RidgeLocalTranslateWeights(at.sheet.get(), at.surface, Center, 5, found));
    // Runs the deformer and the weight computation on the same roles and limit, and expects both
    // to give the same reason.
    const auto reason = [&](const xMeshLibrary::TRidgeRoles& roles, int most) {
        xMeshLibrary::xMeshLabelRidgeLaplacianDeformer deformer;
        EXPECT_FALSE(deformer.Begin(at.sheet.get(), roles, {.maxUnknowns = most}, {}));
        EXPECT_FALSE(deformer.IsActive());
        EXPECT_EQ(xMeshLibrary::RidgeBiharmonicWeights(at.sheet.get(), roles, most).status,
                  deformer.GetFallbackReason());
        return deformer.GetFallbackReason();
    };
    EXPECT_EQ(reason(found, 10), TooManyUnknowns);
    // Each case starts again from a copy of the good roles, so it fails for its own damage alone.
    auto roles = found;
    roles.fixedVertices.clear();
    EXPECT_EQ(reason(roles, 0), NothingToSolve);
    roles = found;
    // Vertex 0 is a corner of the sheet, far outside the patch around the center.
    roles.movingVertices.push_back(0);
    EXPECT_EQ(reason(roles, 0), InvalidInput);
    roles = found;
    // The mask is now one entry short, which must be noticed before it is read by vertex index.
    roles.activeMask.pop_back();
    EXPECT_EQ(reason(roles, 0), InvalidInput);
}

}  // namespace
