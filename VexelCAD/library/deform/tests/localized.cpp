/*
 * Checks the pieces of local mesh editing: nearest rotations, pulling a patch with the rest
 * following, a preview driven by weights, and the computation of such weights. The cases share one
 * square sheet with a moving patch in the middle and a held border. Deformations are initialized
 * with these masks first and then given targets, one for each moving point in the order the
 * deformation lists them. Results are read along the row from the center towards the border.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <Eigen/Dense>
#include <limits>

#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/nearest_rotation.h"
#include "VexelCAD/library/deform/tests/sheet.h"
#include "VexelCAD/library/deform/xLocalizedMeshDeformation.h"
#include "VexelCAD/library/deform/xMeshHarmonicInfluenceWeights.h"

namespace {

using Points = xLocalizedMeshDeformation::Points;
using Mask = xLocalizedMeshDeformation::Mask;

// The sheet spans -10 to 10, so points are 2/3 apart and Center + k lies at x = 2k/3.
constexpr int Side = 31, Center = 15 * Side + 15;

/// A patch in the middle that moves, and the outermost rows that don't.
struct Regions {
    xPolyDataPtr sheet = MakeSheet(Side);
    Mask moving = Mask(Side * Side), fixed = Mask(Side * Side);

    Regions() {
        for (int i = 0; i < Side * Side; ++i) {
            const vec3f p = sheet->Points()[i];
            // Takes in 21 points around the center. The border test below catches just the
            // outermost row at 10, since the next one is at about 9.33.
            moving[i] = length(p) < 1.5f;
            fixed[i] = std::max(std::abs(p.x), std::abs(p.y)) > 9.5f;
        }
    }
};

// Measures heights from the rest positions, so repeated calls give absolute heights that don't add
// up.
Points Lifted(const xLocalizedMeshDeformation& deformation, double height) {
    Points targets;
    for (const int id : deformation.GetMovingIds())
        targets.push_back(deformation.GetRestPositions()[id] + ml::vec3d(0, 0, height));
    return targets;
}

TEST(NearestRotation, AgreesWithTheTurnThatMadeTheMatrix) {
    // Eigen draws its random values from std::rand, so the seed keeps the cases the same on each
    // run.
    std::srand(1);
    for (int i = 0; i < 200; ++i) {
        const Eigen::Matrix3d turn = Eigen::Quaterniond::UnitRandom().toRotationMatrix();
        Eigen::Matrix3d spread = Eigen::Matrix3d::Random();
        // A matrix times its transpose is symmetric without negative eigenvalues, so the rotation
        // nearest to turn * spread is turn itself. The factor runs from 0.001 to 1000 to cover
        // very small and very large matrices.
        spread = spread * spread.transpose() * std::pow(10, i % 7 - 3);
        // Clearing both row and column keeps the matrix symmetric but leaves it rank two. The
        // third axis then follows from the other two, because a rotation may not mirror.
        if (i % 10 == 0) spread.row(2).setZero(), spread.col(2).setZero();  // flat
        EXPECT_LT((ml::geom::nearest_rotation(turn * spread) - turn).norm(), 1e-5) << i;
    }
    // Never a reflection, even where that would fit better.
    const Eigen::Matrix3d mirrored = ml::geom::nearest_rotation(Eigen::Vector3d(3, 2, -1).asDiagonal());
    // Flipping z would fit best, with a score of 3 + 2 + 1 = 6, but mirrors. Among rotations the
    // identity wins with 3 + 2 - 1 = 4.
    EXPECT_LT((mirrored - Eigen::Matrix3d::Identity()).norm(), 1e-9);
}

TEST(LocalizedMeshDeformation, PullsASmoothHillAndKeepsTheRest) {
    const Regions at;
    xLocalizedMeshDeformation deformation;
    // A mask without moving points is refused, and so is one whose size doesn't match the mesh.
    EXPECT_FALSE(deformation.Initialize(at.sheet.get(), Mask(Side * Side), at.fixed, {}));
    EXPECT_FALSE(deformation.Initialize(at.sheet.get(), {1}, at.fixed, {}));
    ASSERT_TRUE(deformation.Initialize(at.sheet.get(), at.moving, at.fixed, {}));
    Points out;
    EXPECT_FALSE(deformation.Deform({}, out));
    for (int step = 1; step <= 10; ++step) ASSERT_TRUE(deformation.Deform(Lifted(deformation, 0.1 * step), out));
    // Exact on purpose: moving points are put on their targets, not merely drawn towards them.
    EXPECT_EQ(out[Center].z, 1);
    EXPECT_EQ(out[0], deformation.GetRestPositions()[0]);
    EXPECT_GT(out[Center + 3].z, out[Center + 5].z);
    EXPECT_GT(out[Center + 3].z, 0.2);
    EXPECT_NEAR(out[Center + 13].z, 0, 0.02);  // far points resist small moves

    // The points still stand on the hill here. After the reset, targets at height 0 must bring
    // back the rest shape.
    deformation.ResetCurrentToRest();
    ASSERT_TRUE(deformation.Deform(Lifted(deformation, 0), out));
    for (std::size_t i = 0; i < out.size(); ++i) ASSERT_LT(distance(out[i], deformation.GetRestPositions()[i]), 1e-6);
}

TEST(LocalizedMeshDeformation, ShrinksShortOffsetsOnly) {
    const auto shrink = [](double size) {
        return length(xLocalizedMeshDeformation::ShrinkOffset({size, 0, 0}, 0.002, 10000, 0.5, 42));
    };
    // A length of 0.1 vanishes, 0.49 gets shorter, and 0.5 and 0.6 come through, so shrinking ends
    // at the value of the fourth argument.
    EXPECT_EQ(shrink(0.1), 0);
    EXPECT_NEAR(shrink(0.5), 0.5, 1e-12);
    EXPECT_EQ(shrink(0.6), 0.6);
    EXPECT_LT(shrink(0.49), 0.49);
}

TEST(InfluencePreview, FollowsByWeightAndPutsBackWhatLeaves) {
    const Regions at;
    std::vector<double> weights(Side * Side);
    weights[Center + 5] = 0.5;
    weights[Center + 6] = 1.7;
    weights[0] = 1;  // held, whatever its weight
    xLocalizedMeshDeformation deformation;
    ASSERT_TRUE(deformation.InitializeInfluencePreview(at.sheet.get(), at.moving, at.fixed, weights));
    const Points& rest = deformation.GetRestPositions();
    Points out;
    ASSERT_TRUE(deformation.Deform(Lifted(deformation, 2), out));
    EXPECT_NEAR(out[Center].z, 2, 1e-12);
    // Half the weight gives half the lift of 2. The weight of 1.7 next to it acts as 1, giving 2
    // and not 3.4.
    EXPECT_NEAR(out[Center + 5].z, 1, 1e-9);
    EXPECT_NEAR(out[Center + 6].z, 2, 1e-9);
    EXPECT_EQ(out[0], rest[0]);

    deformation.SetCompressionBulge(2, 0.35);
    ASSERT_TRUE(deformation.Deform(Lifted(deformation, 0), out));
    // Without any lift the bulge alone is left: weight 0.5 times 0.35 gives 0.175.
    EXPECT_NEAR(out[Center + 5].z, 0.175, 1e-6);
    deformation.SetCompressionBulge(std::numeric_limits<double>::quiet_NaN(), -1);

    weights[Center + 5] = 0;
    ASSERT_TRUE(deformation.SetInfluenceWeights(weights));
    // Setting the same weights again must not lose track of the point that has just left. The
    // output still holds its bulged position, which the next Deform has to replace by the rest
    // position.
    ASSERT_TRUE(deformation.SetInfluenceWeights(weights));
    ASSERT_TRUE(deformation.Deform(Lifted(deformation, 2), out));
    EXPECT_EQ(out[Center + 5], rest[Center + 5]);
    EXPECT_FALSE(deformation.SetInfluenceWeights({1}));
}

TEST(HarmonicInfluenceWeights, FadeEvenly) {
    const Regions at;
    const auto connectivity = xMeshLibrary::BuildCotangentPointConnectivity(at.sheet.get());
    std::vector<float> distances;
    xMeshLibrary::ComputeDistanceFieldFromPoints(at.sheet.get(), std::vector<long long>{Center}, distances, 100);
    const Mask region(Side * Side, 1);
    // Holds distances by reference, so the change to them further down reaches the last call.
    const auto compute = [&](const xMeshHarmonicInfluenceWeights::TOptions& options) {
        return xMeshHarmonicInfluenceWeights::Compute(at.moving, at.fixed, region, distances, connectivity, options);
    };
    const auto result = compute({2, 8});
    ASSERT_EQ(result.Weights.size(), region.size());
    EXPECT_EQ(result.Weights[Center + 2], 1);
    EXPECT_EQ(result.Weights[0], 0);
    // Compares neighbors from x = 2, just outside the moving patch, out to x = 8; a plateau would
    // fail as well as a rise.
    for (int i = 3; i < 12; ++i) EXPECT_GT(result.Weights[Center + i], result.Weights[Center + i + 1]);
    // The limit on free vertices is inclusive: exactly FreeCount passes, and one less is reported
    // as too many.
    const auto tight = compute({2, 8, 0.02, result.FreeCount});
    EXPECT_FALSE(tight.Weights.empty());
    EXPECT_TRUE(compute({2, 8, 0.02, result.FreeCount - 1}).TooManyFreeVertices);
    const auto none = compute({2, 0});
    EXPECT_EQ(none.FreeCount, 0);
    EXPECT_EQ(none.Weights[Center + 5], 0);
    // With each distance at the largest float, no point counts as reached, and the result has no
    // weights at all.
    distances.assign(distances.size(), std::numeric_limits<float>::max());
    EXPECT_TRUE(compute({2, 8}).Weights.empty());
}

}  // namespace
