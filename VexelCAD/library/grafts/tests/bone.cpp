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
        values[i] = static_cast<short>(std::clamp(400 + 600 * std::min(inside, hollow), -1000.f, 1200.f));
    }
    return ct;
}

}  // namespace

TEST(SegmentBone, PartsBonesBetweenTheirSeeds) {
    const auto ct = MakeBones();
    const double ball = 4. / 3 * std::numbers::pi * Radius * Radius * Radius,
                 hollow = 4. / 3 * std::numbers::pi * 3 * 3 * 3;
    const double cap = std::numbers::pi * (3 * Radius - 1) / 3;  // beyond the middle between them
    const auto whole = SegmentBone(ct, {}, {});
    ASSERT_TRUE(whole) << whole.error().text;
    ASSERT_EQ(whole->size(), 1u);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(whole->front().get()));
    EXPECT_NEAR(whole->front()->ComputeVolume(), 2 * (ball - cap), 0.02 * ball);
    const auto open = SegmentBone(ct, {.BoneFilling = false}, {});
    ASSERT_TRUE(open);
    EXPECT_NEAR(whole->front()->ComputeVolume() - open->front()->ComputeVolume(), hollow, 0.1 * hollow);

    const std::vector<BoneSeed> seeds{{Left + vec3f(0, 6, 0), 1, 1}, {Right + vec3f(0, 6, 0), 1, 0}};
    const auto one = SegmentBone(ct, {}, seeds);
    ASSERT_TRUE(one) << one.error().text;
    ASSERT_EQ(one->size(), 1u);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(one->front().get()));
    EXPECT_NEAR(one->front()->ComputeVolume(), ball - cap, 0.05 * ball);
    EXPECT_LT(one->front()->GetBounds()[1], 20);
    const auto both = SegmentBone(ct, {.MaximalNumberOfObjects = 2}, seeds);
    ASSERT_TRUE(both);
    ASSERT_EQ(both->size(), 2u);
    EXPECT_GT(both->back()->GetBounds()[0], 17);
    EXPECT_FALSE(SegmentBone(ct, {.BoneThresholdLower = 2000}, {}));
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
    EXPECT_GT((*cut)->ComputeVolume(), before - 4. / 3 * std::numbers::pi * 4 * 4 * 4);
    EXPECT_NEAR((*cut)->GetBounds()[0], whole->front()->GetBounds()[0], 1e-4);
    const auto restored = EditBone(ct, {}, **cut, {{tip, 1, 1}}, 6);
    ASSERT_TRUE(restored);
    EXPECT_NEAR((*restored)->ComputeVolume(), before, 0.005 * before);
}
