/*
 * Checks joining two plates by connectors and splitting one plate by two cutters, on boxes whose
 * volumes can be worked out by hand. Plates, connectors and cutters share one coordinate system,
 * so their z ranges decide what touches what. Volumes tell how much was added or removed, and the
 * boundary checks that a result is closed.
 */
#include "VexelCAD/library/joints/Joints.h"

#include <gtest/gtest.h>

#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

std::shared_ptr<xPolyData> Block(const vec3f& from, const vec3f& to) {
    xPolyDataPtr block = MakeCube();
    double box[6];
    block->GetBounds(box);
    for (vec3f& p : block->Points())
        for (int i = 0; i < 3; ++i)
            p[i] = from[i] + (to[i] - from[i]) * float((p[i] - box[2 * i]) / (box[2 * i + 1] - box[2 * i]));
    return block;
}

/// Two plates with a gap of 2 mm.
const auto below = Block({0, 0, 0}, {20, 10, 4}), above = Block({0, 0, 6}, {20, 10, 10});

/// Its halves meet in the middle of the gap.
joints::Connector At(float x) {
    return {Block({x, 4, 3}, {x + 2, 6, 5}), Block({x, 4, 5}, {x + 2, 6, 7})};
}

}  // namespace

TEST(Joints, GiveEachBodyTheHalfThatStandsInIt) {
    for (const bool turned : {false, true}) {
        std::vector<joints::Connector> connectors{At(2), At(14)};
        if (turned) std::swap(connectors[1].lower, connectors[1].upper);  // upside down in its library
        const auto joined = joints::Connect(below.get(), above.get(), connectors);
        ASSERT_TRUE(joined) << joined.error().text;
        for (xPolyData* const body : {joined->first.get(), joined->second.get()}) {
            // Each half is 2 mm high with 1 mm of it inside its plate, so only 2 x 2 x 1 = 4 is
            // new, and two connectors bring 800 to 808.
            EXPECT_NEAR(body->ComputeVolume(), 20 * 10 * 4 + 2 * (2 * 2 * 1), 0.01);
            EXPECT_FALSE(xMeshLibrary::HasBoundaryEdges(body));
            EXPECT_EQ(body->GetNumberOfRegions(), 1);
        }
    }
}

TEST(Joints, RefuseWhatReachesOnlyOneBody) {
    joints::Connector low = At(2);
    // Ends at 5.5, short of the plate that begins at 6. It is second in the list, hence the 2 in
    // the message.
    low.upper = Block({2, 4, 5}, {4, 6, 5.5f});
    const auto joined = joints::Connect(below.get(), above.get(), std::vector{At(14), low});
    ASSERT_FALSE(joined);
    EXPECT_NE(joined.error().text.find("2"), std::string::npos) << joined.error().text;
    // One cutter misses the plate and the next encloses it, so the piece or the rest would be
    // empty.
    EXPECT_FALSE(joints::Split(below.get(), above.get(), above.get()));
    EXPECT_FALSE(
        joints::Split(below.get(), Block({-1, -1, -1}, {21, 11, 5}).get(), Block({-1, -1, -1}, {21, 11, 5}).get()));
}

TEST(Joints, SplitIntoPiecesThatFit) {
    constexpr float gap = 0.2f;
    const auto pieces = joints::Split(below.get(), Block({5, -1, 1}, {10, 11, 5}).get(),
                                      Block({5 + gap, -1, 1 + gap}, {10 - gap, 11, 5}).get());
    ASSERT_TRUE(pieces) << pieces.error().text;
    // The second cutter shapes the piece, 4.6 x 10 x 2.8 = 128.8, and the first one the hole in
    // the rest.
    EXPECT_NEAR(pieces->piece->ComputeVolume(), (5 - 2 * gap) * 10 * (3 - gap), 0.01);
    EXPECT_NEAR(pieces->rest->ComputeVolume(), 20 * 10 * 4 - 5 * 10 * 3, 0.01);
    EXPECT_FALSE(xMeshLibrary::HasBoundaryEdges(pieces->piece.get()));
}
