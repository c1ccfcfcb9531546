/*
 * Tests the scallop guide with its rim, the holder's line and the well on boxes and simple frames,
 * whose sizes make the right answer known beforehand. Block gives the bodies and Flat a level on
 * the world's axes with a gap of 0.15. The first test feeds the result of one step into the next:
 * the guide comes in two parts, and the rim has to make them one.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "VexelCAD/library/curves/shape/InsideTests.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/stackedguides/NaturalGuides.h"
#include "VexelCAD/library/stackedguides/Piece.h"
#include "VexelCAD/library/stackedguides/Wells.h"

using ml::vec3d;

namespace {

xPolyDataPtr Block(const vec3d& min, const vec3d& max) {
    return MakeBoxes({{min, max}}, {vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}});
}

stacked::GuideLevels Flat() {
    stacked::GuideLevels levels;
    levels.Reduction = {{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    levels.Gap = 0.15;
    return levels;
}

}  // namespace

/// Over a ridge along x. The prosthesis stands across it, and parts the guide.
TEST(NaturalGuides, RimJoinsWhatTheProsthesisParts) {
    // The shell stands 1.5 off the jaw on every side. The prosthesis is wider than the shell, 9
    // against 5.5, and higher, 12 against 6.5, so it takes out a stretch of its ridge from side to
    // side.
    const auto jaw = Block({-30, -4, -20}, {30, 4, 5}), shell = Block({-31.5, -5.5, -21.5}, {31.5, 5.5, 6.5}),
               prosthesis = Block({-6, -9, 0.5}, {6, 9, 12});
    const auto guide = stacked::MakeScallopGuide(shell.get(), jaw.get(), prosthesis.get(), Flat());
    ASSERT_TRUE(guide) << guide.error().text;
    EXPECT_EQ((*guide)->GetNumberOfRegions(), 2);
    const auto whole =
        stacked::AddRim(guide->get(), {{-36, -10, 0}, {36, -10, 0}, {36, 10, 0}, {-36, 10, 0}}, jaw.get(), Flat());
    ASSERT_TRUE(whole) << whole.error().text;
    EXPECT_EQ((*whole)->GetNumberOfRegions(), 1);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(whole->get()));
    EXPECT_LT(stacked::FindCaught(whole->get(), jaw.get(), {0, 0, 1}), 0.5) << "mm2 on the way off";
}

TEST(NaturalGuides, HolderEndsInTheProsthesis) {
    stacked::PlacedConnector connector{"Connector 1", TBRGPluginConnectorParams(), {}};
    connector.Place = {{0, -20, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    for (const double aside : {0., 15.}) {  // straight ahead, and beside it
        const auto prosthesis = Block({aside - 5, -4, 6}, {aside + 5, 4, 12});
        const auto line = stacked::ProposeHolder(connector, prosthesis.get(), 3, Flat());
        ASSERT_EQ(line.size(), 3u);
        EXPECT_GE(line.front().z, 1.5) << "over the base";
        // The inside test wants a mesh, so a box 0.2 wide stands in for the end of the line.
        const auto end = Block(line.back() - vec3d(0.1, 0.1, 0.1), line.back() + vec3d(0.1, 0.1, 0.1));
        EXPECT_GT(xMeshLibrary::AreMeshPointsInsideAnotherMesh(end.get(), prosthesis.get()).front(), 0) << aside;
    }
}

/// Also where it would have no straight part.
TEST(NaturalGuides, WellIsRoundAtBothEnds) {
    const ml::frame place{{1, 2, 3}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    // The straight part is the height less twice the radius: 20 - 3 = 17. For a height of 3
    // nothing would be left, and the least length of 1 is used.
    for (const auto& [height, straight] : {std::pair(20., 17.), {3., 1.}}) {
        const auto well = stacked::MakeWell(place, 1.5, height);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(well.get()));
        // A cylinder and the two half balls at its ends, with 2.25 and 3.375 as the square and the
        // cube of 1.5: about 134.3 for the long well and 21.2 for the short one.
        const double pi = std::numbers::pi, whole = pi * 2.25 * straight + 4 * pi * 3.375 / 3;
        // Flat facets don't fill a round body exactly, hence the 2 percent.
        EXPECT_NEAR(well->ComputeVolume(), whole, 0.02 * whole);
    }
}
