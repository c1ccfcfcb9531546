/*
 * Runs SegmentBone and EditBone on small CT images computed from formulas, so that the volumes
 * they should give are known beforehand. Two tests share a pair of merged balls, and the third
 * builds a porous block with two plates on it. Tolerances are fractions of those volumes, because
 * the surfaces are found on a grid of 0.5 mm voxels.
 */
#include <gtest/gtest.h>
#include <vtkImageData.h>

#include <numbers>

#include "VexelCAD/library/grafts/SegmentBone.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/grid.h"

using ml::vec3f;

namespace {

constexpr float Radius = 8;
const vec3f Left(12, 12, 12), Right(26, 12, 12);

/// Two balls that grow into each other, the left one hollow.
vtkNew<vtkImageData> MakeBones() {
    vtkNew<vtkImageData> ct;
    ct->SetDimensions(77, 49, 49);
    ct->SetSpacing(0.5, 0.5, 0.5);
    ct->AllocateScalars(VTK_SHORT, 1);
    const ml::voxel::grid g(ct);
    auto* const values = static_cast<short*>(ct->GetScalarPointer());
    for (long i = 0; i < g.count(); ++i) {
        const float left = length(g.at(i) - Left), right = length(g.at(i) - Right);
        const float inside = std::max({Radius - left, Radius - right}), hollow = left - 3;
        // The value is 400 on the surface, which is the default lower threshold, and changes by
        // 600 per mm until it is clamped. So 1 mm inside gives 1000, 1 mm outside gives -200, and
        // the middle of the hollow gives -1000.
        values[i] = static_cast<short>(std::clamp(400 + 600 * std::min(inside, hollow), -1000.f, 1200.f));
    }
    return ct;
}

}  // namespace

TEST(SegmentBone, PartsBonesBetweenTheirSeeds) {
    const auto ct = MakeBones();
    const double ball = 4. / 3 * std::numbers::pi * Radius * Radius * Radius,
                 hollow = 4. / 3 * std::numbers::pi * 3 * 3 * 3;
    // The cap has height 1, as the middles are 14 apart and the plane between them is 7 from each.
    // That is about 24 of the ball's 2145 cubic mm.
    const double cap = std::numbers::pi * (3 * Radius - 1) / 3;  // beyond the middle between them
    const auto whole = SegmentBone(ct, {}, {});
    ASSERT_TRUE(whole) << whole.error().text;
    ASSERT_EQ(whole->size(), 1u);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(whole->front().get()));
    EXPECT_NEAR(whole->front()->ComputeVolume(), 2 * (ball - cap), 0.02 * ball);
    const auto open = SegmentBone(ct, {.BoneFilling = false}, {});
    ASSERT_TRUE(open);
    // The two surfaces differ only by the hollow, a ball of radius 3 with about 113 cubic mm.
    EXPECT_NEAR(whole->front()->ComputeVolume() - open->front()->ComputeVolume(), hollow, 0.1 * hollow);

    // Both seeds sit 6 mm from the middles and so in solid bone, since the left ball is hollow up
    // to 3 mm.
    const std::vector<BoneSeed> seeds{{Left + vec3f(0, 6, 0), 1, 1}, {Right + vec3f(0, 6, 0), 1, 0}};
    const auto one = SegmentBone(ct, {}, seeds);
    ASSERT_TRUE(one) << one.error().text;
    ASSERT_EQ(one->size(), 1u);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(one->front().get()));
    EXPECT_NEAR(one->front()->ComputeVolume(), ball - cap, 0.05 * ball);
    // The parting plane is at x = 19, while the right ball would reach to 34.
    EXPECT_LT(one->front()->GetBounds()[1], 20);
    const auto both = SegmentBone(ct, {.MaximalNumberOfObjects = 2}, seeds);
    ASSERT_TRUE(both);
    ASSERT_EQ(both->size(), 2u);
    EXPECT_GT(both->back()->GetBounds()[0], 17);
    // No voxel exceeds 1200, so no bone is left to find.
    EXPECT_FALSE(SegmentBone(ct, {.BoneThresholdLower = 2000}, {}));
    // The only seed lies wholly in the hollow, where everything is below the threshold.
    EXPECT_FALSE(SegmentBone(ct, {}, {{Left, 1, 1}}));
}

TEST(SegmentBone, ChangesABoneOnlyWhereItIsPaintedOver) {
    const auto ct = MakeBones();
    const auto whole = SegmentBone(ct, {}, {});
    ASSERT_TRUE(whole);
    const double before = whole->front()->ComputeVolume();
    // A cap of the right ball goes, and comes back.
    const vec3f tip = Right + vec3f(Radius - 1, 0, 0);
    const auto cut = EditBone(ct, {}, *whole->front(), {{tip, 1, 0}}, 4);
    ASSERT_TRUE(cut) << cut.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(cut->get()));
    EXPECT_LT((*cut)->ComputeVolume(), before - 10);
    // No more may go than a ball of 4 mm around the tip, some 268 cubic mm.
    EXPECT_GT((*cut)->ComputeVolume(), before - 4. / 3 * std::numbers::pi * 4 * 4 * 4);
    EXPECT_NEAR((*cut)->GetBounds()[0], whole->front()->GetBounds()[0], 1e-4);
    // The reach is wider than that of the cut, so its edge is covered too.
    const auto restored = EditBone(ct, {}, **cut, {{tip, 1, 1}}, 6);
    ASSERT_TRUE(restored);
    EXPECT_NEAR((*restored)->ComputeVolume(), before, 0.005 * before);
    // Freed, it goes with what it hangs on.
    const auto freed = EditBone(ct, {}, **cut, {{tip, 6, BoneSeed::Free}}, 4);
    ASSERT_TRUE(freed);
    EXPECT_NEAR((*freed)->ComputeVolume(), before, 0.005 * before);
}

TEST(SegmentBone, MakesSpongyBoneSolidAndLeavesGapsOpen) {
    // A block with pores that lead outside, and a slit between two plates on it.
    vtkNew<vtkImageData> ct;
    ct->SetDimensions(61, 61, 61);
    ct->SetSpacing(0.5, 0.5, 0.5);
    ct->AllocateScalars(VTK_SHORT, 1);
    const ml::voxel::grid g(ct);
    auto* const values = static_cast<short*>(ct->GetScalarPointer());
    for (long i = 0; i < g.count(); ++i) {
        const vec3f p = g.at(i);
        const auto within = [&](const vec3f& low, const vec3f& high) {
            return p.x >= low.x && p.y >= low.y && p.z >= low.z && p.x <= high.x && p.y <= high.y && p.z <= high.z;
        };
        const bool block = within({5, 5, 5}, {25, 25, 15}), core = within({7, 7, 7}, {23, 23, 13});
        const bool plates = within({5, 5, 15}, {14, 25, 22}) || within({16, 5, 15}, {25, 25, 22});
        // Runs of three voxels alternate between pore and strut, shifted from row to row because i
        // runs on. The second term is a channel 2 mm wide that leads from the core through the
        // bottom wall.
        const bool pore = (i / 3 + i / 61 / 3 + i / 61 / 61 / 3) % 2 || within({14, 14, 5}, {16, 16, 13});
        values[i] = block ? (core || within({14, 14, 5}, {16, 16, 7})) && pore ? 60 : 900 : plates ? 900 : 50;
    }
    const auto bone = SegmentBone(ct, {}, {});
    ASSERT_TRUE(bone) << bone.error().text;
    // The surface runs about half a voxel beyond the outermost bone voxels, so 20 mm counts as
    // 20.5. Pores left open would take about half of the core's 1536 cubic mm, far more than the
    // 280 or so that the tolerance allows.
    const double block = 20.5 * 20.5 * 10.25, plates = 2 * 9.5 * 20.5 * 7;
    EXPECT_NEAR(bone->front()->ComputeVolume(), block + plates, 0.04 * (block + plates));
}
