/*
 * Checks on a ball which changes to a blockout surface survive when it is needed again. The
 * surface is pressed in on one side and raised on the other, and rays from the centre then measure
 * its radius for three modes of protection.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/reconstructions/steps/Blockout.h"

TEST(BlockoutStep, GivesBackOnlyWhatIsProtected) {
    struct Jaw : Design {
        ml::vec3d up{0, 0, 1};
        TBlockoutParams blockout{.Offset = 0.3f, .ApplyTool = false};
    } design;
    design.meshes[{Roles::Model, 0}] = MakeBall(40, 5);
    ASSERT_TRUE(Blockout::Need(design, Job::Silent()));
    const MeshPtr made = design.meshes.at({Roles::BlockoutSurface, 0});
    const MeshPtr pressed = MakePolyData();
    pressed->DeepCopy(made.get());
    for (ml::vec3f& p : pressed->Points())  // on one side into the jaw, on the other one a bump
        if (p.z > 0) p = p * (p.x > 2 ? 0.85f : p.x < -2 ? 1.1f : 1.f);
    pressed->PointsModified();
    using enum TBlockoutParams::Protection;
    // The ball of 5 with an offset of 0.3 gives 5.3. Pressed by 0.85 that is 4.5, which stays
    // without protection; Fillings brings back 5.3 and Jaw just the 5 of the ball.
    for (const auto& [protection, radius] : {std::pair(Nothing, 4.5), {Fillings, 5.3}, {Jaw, 5.}}) {
        design.blockout.BlockoutProtectionMode = protection;
        design.meshes[{Roles::BlockoutSurface, 0}] = pressed;
        ASSERT_TRUE(Blockout::Need(design, Job::Silent()));
        const auto tree = design.Mesh(Roles::BlockoutSurface)->polygon_tree();
        EXPECT_NEAR(tree->first_hit({{}, ml::normalized(ml::vec3d(4, 0, 2))}).t, radius, 0.1) << int(protection);
        // The bump, 5.3 * 1.1 = 5.83, stays in all three modes.
        EXPECT_NEAR(tree->first_hit({{}, ml::normalized(ml::vec3d(-4, 0, 2))}).t, 5.83, 0.1) << int(protection);
    }
}
