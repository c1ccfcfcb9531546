/*
 * Runs the actions of the slot guide directly on a design and checks volumes, names and messages.
 * Sawn gives each test a cube of 20 mm as bone 0 and one slot as number 1, and sets the step that
 * Subtract reads to tell bones from guide.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/reconstructions/slotguides/SlotGuideWorkflow.h"

using namespace SlotGuideWorkflow;
using ml::vec3d;

namespace {

MeshPtr Block(double high) {
    xPolyDataPtr block = MakeCube();
    double box[6];
    block->GetBounds(box);
    for (vec3f& p : block->Points()) {
        // Stretches the cube to 0 to 20 on each axis, whatever its own size and place; then the
        // points above 0 go to the wanted height.
        for (int i = 0; i < 3; ++i) p[i] = float((p[i] - box[2 * i]) / (box[2 * i + 1] - box[2 * i]) * 20);
        if (p.z > 0) p.z = static_cast<float>(high);
    }
    block->PointsModified();
    return block;
}

Job job;

/// 10 x 4 mm, and 5 mm deep.
SlotGuideDesign Sawn() {
    SlotGuideDesign design;
    const std::vector<vec3d> outline{{5, 5, 0}, {15, 5, 0}, {15, 9, 0}, {5, 9, 0}};
    EXPECT_TRUE(AddBones({{"Jaw", Block(20)}})(design, job));
    EXPECT_TRUE(Add(*SlotPrism::Over(outline, {0, 0, 1}, 5))(design, job));
    design.step = SubtractBoneSlots;
    return design;
}

}  // namespace

TEST(SlotGuide, CutsBlocksThatAreSmallerThanTheirHoles) {
    SlotGuideDesign design = Sawn();
    constexpr double offset = 0.3;
    EXPECT_TRUE(SetOffset(offset)(design, job));
    const Status cut = Subtract({1}, {0})(design, job);
    ASSERT_TRUE(cut) << cut.error().text;
    // 8000 for the cube less 200 for the full slot leaves 7800; the offset must not show in the
    // hole.
    EXPECT_NEAR(design.Mesh(CutBone, 0)->ComputeVolume(), 20 * 20 * 20 - 10 * 4 * 5, 0.5);
    // 9.4 x 3.4 x 4.4 is about 140.6. The 3 percent allow for the distance map, which only
    // approximates the smaller body.
    const double block = (10 - 2 * offset) * (4 - 2 * offset) * (5 - 2 * offset);
    EXPECT_NEAR(design.Mesh(BonePart, NumberOf(1, 0))->ComputeVolume(), block, 0.03 * block);
    EXPECT_TRUE(RejectAll(design, job));
    EXPECT_FALSE(design.Mesh(CutBone, 0) || design.Mesh(BonePart, NumberOf(1, 0)));
}

TEST(SlotGuide, AsksWhenTheGuideLeadsElsewhere) {
    SlotGuideDesign design = Sawn();
    // Runs the first act on the first way out of a step: ConfirmPlaces for the guide slots,
    // NeedSlots for the bone cuts.
    const auto goOn = [&](int step) { return Table.steps.at(step).ways.front().acts.front()(design, job); };
    EXPECT_TRUE(Subtract({1}, {0})(design, job));
    auto slot = *SlotPrism::Of(*design.Mesh(Slot, 1));
    EXPECT_TRUE(slot.SetHeight(15));
    EXPECT_TRUE(Reshape(1, slot)(design, job));
    EXPECT_TRUE(goOn(SubtractGuideSlots));
    // Half of the slot's width of 4 now lies over uncut bone, whereas the greater height alone
    // raised no question.
    EXPECT_TRUE(Reshape(1, slot.PutInto({{0, 2, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}))(design, job));
    EXPECT_FALSE(goOn(SubtractGuideSlots));
    EXPECT_NE(design.question.find("Slot 1"), std::string::npos);
    EXPECT_TRUE(goOn(AddBoneCuts));
    EXPECT_TRUE(design.boneCuts.empty()) << "the bone is whole again";
}

TEST(SlotGuide, NamesASlotThatCutsNothing) {
    SlotGuideDesign design = Sawn();
    const Status hidden = Subtract({1}, {})(design, job);
    ASSERT_FALSE(hidden);
    EXPECT_NE(hidden.error().text.find("Slot 1"), std::string::npos) << hidden.error().text;
}

TEST(SlotGuide, TakesBonesThatThePlanHasChanged) {
    SlotGuideDesign design = Sawn();
    // The first block equals bone 0 and is skipped; the lower one differs and gets the longer
    // name.
    EXPECT_TRUE(AddBones({{"Jaw", Block(20)}, {"Jaw", Block(18)}, {"Skull", Block(10)}})(design, job));
    EXPECT_EQ(design.boneNames, "Jaw\nJaw (modified)\nSkull");
    EXPECT_EQ(BonesOf(design).size(), 3u);
}
