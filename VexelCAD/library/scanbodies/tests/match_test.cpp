/*
 * Moves a phantom jaw away and asks for the move that brings it back onto scan bodies held in the
 * old frame, then expects a refusal once one of them is displaced.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/scanbodies/MatchImplants.h"
#include "VexelCAD/library/scanbodies/tests/ScannedImplants.h"

using teeth::ToothPose;

TEST(MatchImplants, BringsAJawToScanBodiesThatWereSeenElsewhere) {
    const auto body = GenericScanBody();
    const ToothPose moved = teeth::Rotation({1, 0.4, 0.2}, 70, {0, 0, 0}).Moved({12, -30, 5});
    const ScannedImplants jaw(0.01, moved, {33, 36, 46}, 120'000);
    std::vector<StandingScanBody> held;
    // Each is turned by a degree about its own axis, an error that the move has to tolerate.
    for (const auto& [tooth, pose] : jaw.truth)
        held.push_back({body.get(), moved.Inverse() * pose * teeth::Rotation({0, 0, 1}, 1, {0, 0, 0})});
    const auto move = FindMoveOnto(held, *jaw.mesh);
    ASSERT_TRUE(move);
    // Points far from the origin also show an error in the rotation.
    for (const ml::vec3d& p : {ml::vec3d(0, 0, 0), ml::vec3d(40, 20, 10)})
        EXPECT_LT(distance((*move)(moved(p)), p), 0.05);
    held.back().pose.origin.x += 6;
    EXPECT_FALSE(FindMoveOnto(held, *jaw.mesh)) << "one of them stands elsewhere";
}
