#include <gtest/gtest.h>

#include "VexelCAD/library/grafts/BoneGraft.h"
#include "VexelCAD/library/grafts/tests/areas.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"

namespace {

vec3f Crest() {
    static const phantom::Head head;
    return vec3f(std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi)->crest.data());
}

/// How many ways lead through a closed body.
long CountHoles(xPolyData* body) {
    const long points = body->GetNumberOfPoints(), triangles = body->GetNumberOfPolys();
    return body->GetNumberOfRegions() - (points - triangles / 2) / 2;
}

}  // namespace

TEST(BoneGraft, LiesOnTheBoneAndHasEveryHoleOfItsPattern) {
    const auto bone = MakeArch({.triangles = 60'000, .closed = true});
    const auto area = AreaAround(bone.get(), Crest(), 4.5f);
    const auto plain = MakeBoneGraft(bone.get(), {area}, {}, {});
    ASSERT_TRUE(plain) << plain.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(plain->get()));
    EXPECT_EQ((*plain)->GetNumberOfRegions(), 1);
    EXPECT_EQ(CountHoles(plain->get()), 0);
    EXPECT_FALSE(Meet(plain->get(), bone.get()));

    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(area.get());
    const auto patch = FlatPatch::On(std::move(copy));
    ASSERT_TRUE(patch);
    for (const auto type : {xMeshPattern::PatternType::Circle, xMeshPattern::PatternType::Square}) {
        const auto holes = xMeshPattern(patch).GetHoles({.type = type, .shapeSize = 0.5f, .turn = 0.5f});
        ASSERT_GT(holes.size(), 4u);
        const auto graft = MakeBoneGraft(bone.get(), {area}, {}, holes);
        ASSERT_TRUE(graft) << graft.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(graft->get()));
        EXPECT_EQ(CountHoles(graft->get()), static_cast<long>(holes.size()));
        const double hole = (type == xMeshPattern::PatternType::Circle ? M_PI : 4) * 0.5 * 0.5 * 2.8;
        const double taken = (*plain)->ComputeVolume() - (*graft)->ComputeVolume();
        EXPECT_NEAR(taken, hole * static_cast<double>(holes.size()), 0.2 * taken);
    }
}

TEST(BoneGraft, CoversTheLargerPartOfASurfaceToo) {
    const auto bone = MakeArch({.triangles = 60'000});
    const auto piece = AreaAround(bone.get(), Crest(), 5), area = AreaAround(piece.get(), Crest(), 4);
    ASSERT_GT(area->ComputeArea(), piece->ComputeArea() / 2);
    const auto graft = MakeBoneGraft(piece.get(), {area}, {}, {});
    ASSERT_TRUE(graft) << graft.error().text;
    EXPECT_GT((*graft)->ComputeVolume(), area->ComputeArea() * 1.5);
    EXPECT_FALSE(MakeBoneGraft(piece.get(), {}, {}, {}));
}
