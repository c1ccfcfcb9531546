/*
 * Tests the slot prism by itself and then as the tool that cuts a bone. The first test pushes one
 * tilted slot step by step, so each expected volume builds on the changes before it. The others
 * settle an upright slot on blocks that stand for bones, cut it out and ask what is left inside,
 * above or near it. Most expectations are box volumes or distances that follow from the 10 x 4 x 5
 * slot.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/joints/Joints.h"
#include "VexelCAD/library/joints/SlotPrism.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/tests/shapes.h"

using ml::vec3d;

namespace {

std::shared_ptr<xPolyData> Block(const vec3d& from, const vec3d& to) {
    xPolyDataPtr block = MakeCube();
    double box[6];
    block->GetBounds(box);
    for (vec3f& p : block->Points())
        for (int i = 0; i < 3; ++i)
            p[i] = float(from[i] + (to[i] - from[i]) * (p[i] - box[2 * i]) / (box[2 * i + 1] - box[2 * i]));
    block->PointsModified();
    return block;
}

/// 10 x 4 x 5 mm.
SlotPrism Slot(const ml::frame& place = {{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) {
    const std::vector<vec3d> outline{{0, 0, 0}, {0, 4, 0}, {10, 4, 0}, {10, 0, 0}};  // turns right: any way will do
    return SlotPrism::Over(outline, {0, 0, 1}, 5)->PutInto(place);
}

double VolumeOf(const SlotPrism& slot) {
    const xPolyDataPtr body = slot.MakeBody();
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body.get()));
    return body->ComputeVolume();
}

}  // namespace

TEST(SlotPrism, KeepsItsShapeWhateverIsPushed) {
    const ml::frame tilted = ml::frame::upright({30, -20, 10}, normalized(vec3d(1, 2, 3)));
    SlotPrism slot = Slot(tilted);
    EXPECT_NEAR(VolumeOf(slot), 10 * 4 * 5, 0.01);
    // Looks the side up in the slot as it is now, since a push can tilt the sides. The index also
    // names the side's first corner, which is why it serves for PushUpright below.
    const auto side = [&](const vec3d& out) {  // the one that looks there
        std::size_t found = 0;
        for (std::size_t i = 0; i < slot.GetBottom().size(); ++i)
            if (dot(slot.GetOut(i), out) > dot(slot.GetOut(found), out)) found = i;
        return found;
    };
    // With the top held, the bottom moves down, so the top still matches that of a fresh slot. The
    // next call holds the bottom instead.
    EXPECT_TRUE(slot.SetHeight(6, true));
    EXPECT_NEAR(distance(slot.GetTop()[0], Slot(tilted).GetTop()[0]), 0, 1e-9);
    EXPECT_TRUE(slot.SetHeight(7));
    EXPECT_TRUE(slot.PushSide(side(tilted.x), tilted.x * 2. + tilted.y));  // only what leads across it counts
    EXPECT_NEAR(VolumeOf(slot), 12 * 4 * 7, 0.01);
    EXPECT_TRUE(slot.PushTopEdge(side(tilted.x), tilted.x * 1.));
    // Only the top grows, from 12 to 13, while the bottom stays at 12, so the mean length is 12.5.
    EXPECT_NEAR(VolumeOf(slot), 12.5 * 4 * 7, 0.01);
    EXPECT_TRUE(slot.PushUpright(side(tilted.x), tilted.x * 0.5));
    const auto same = SlotPrism::Of(*slot.MakeBody());
    ASSERT_TRUE(same);
    // Looser than the checks on the slot itself, because the mesh keeps its points as floats.
    EXPECT_NEAR(same->GetHeight(), 7, 1e-3);
    EXPECT_NEAR(VolumeOf(*same), VolumeOf(slot), 0.01);

    const double before = VolumeOf(slot);
    EXPECT_FALSE(slot.PushSide(side(tilted.x), tilted.x * -20.)) << "through the other side";
    EXPECT_FALSE(slot.SetHeight(0));
    // Compared exactly: a refused change must leave the corners untouched, not merely close.
    EXPECT_EQ(VolumeOf(slot), before);
    // The first and third edges cross at (5, 2).
    const std::vector<vec3d> crossed{{0, 0, 0}, {10, 4, 0}, {10, 0, 0}, {0, 4, 0}};
    EXPECT_FALSE(SlotPrism::Over(crossed, {0, 0, 1}, 5));
}

TEST(SlotPrism, ReachesTheBoneBelowItsOutlineAndFindsNerves) {
    const auto low = Block({-20, -20, -30}, {20, 20, -8}), high = Block({40, -20, -30}, {60, 20, 12});
    SlotPrism slot = Slot();
    xPolyData* const bones[]{low.get(), high.get()};
    slot.SettleOn(bones);
    // The top drops from 5 to -8, and the bottom goes with it to -13. The bone that reaches 12
    // starts at x = 40, far from the outline's 0 to 10.
    EXPECT_NEAR(slot.GetTop()[0].z, -8, 1e-4) << "the other bone is beside it";
    EXPECT_TRUE(slot.IsOpenAbove(low.get()));
    // Rises 1 mm over the slot's top at -8, within the outline.
    EXPECT_FALSE(slot.IsOpenAbove(Block({2, 1, -9}, {3, 2, -7}).get()));
    EXPECT_TRUE(slot.Holds(low.get()));
    const auto cut = joints::CutOut(low.get(), slot.MakeBody().get(), slot.MakeBody().get());
    ASSERT_TRUE(cut) << cut.error().text;
    EXPECT_FALSE(slot.Holds(cut->rest.get()));
    // Moved by 2 mm, the slot reaches past the hole into bone from x = 10 to 12.
    EXPECT_TRUE(slot.PutInto({{2, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}).Holds(cut->rest.get()));
    // The second place is 1.5 mm from the side at y = 4, so 2 mm finds it and 1 mm doesn't.
    const std::vector<vec3f> inside{{5, 2, -10}}, beside{{5, 5.5f, -10}};
    EXPECT_TRUE(slot.ComesNear(inside, 0));
    EXPECT_TRUE(slot.ComesNear(beside, 2));
    EXPECT_FALSE(slot.ComesNear(beside, 1));
}

TEST(Joints, CutBonesWithHollowsAndKeepTheirPieces) {
    const auto bone = Block({-5, -5, -20}, {25, 15, 4}), hollow = Block({18, 8, -15}, {20, 10, -10}),
               other = Block({40, 0, 0}, {45, 5, 5});
    // Turned inside out, the box bounds a cavity and its volume counts as negative.
    hollow->ReversePolys();
    const xPolyDataPtr all = MakePolyData();
    ml::vtk::poly::concat(std::vector<vtkPolyData*>{bone.get(), hollow.get(), other.get()}, all.get(), false);
    const double whole = 30 * 20 * 24 - 2 * 2 * 5 + 125;
    const xPolyDataPtr slot = Slot().MakeBody();
    const auto cut = joints::CutOut(all.get(), slot.get(), slot.get());
    ASSERT_TRUE(cut) << cut.error().text;
    // The slot is 5 high but the bone ends at z = 4, so only 4 mm of it holds bone.
    EXPECT_NEAR(cut->piece->ComputeVolume(), 10 * 4 * 4, 0.01);
    EXPECT_NEAR(cut->rest->ComputeVolume(), whole - 10 * 4 * 4, 0.1);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(cut->rest.get()));
    const auto missed = joints::CutOut(other.get(), slot.get(), slot.get());
    ASSERT_FALSE(missed);
    EXPECT_EQ(missed.error().kind, Failure::Kind::NotFound);
    // Here the bone goes up to 40, so the slot lies wholly inside and has no way out.
    const auto buried = joints::CutOut(Block({-5, -5, -20}, {25, 15, 40}).get(), slot.get(), slot.get());
    ASSERT_FALSE(buried);
    EXPECT_EQ(buried.error().kind, Failure::Kind::BadInput);
}
