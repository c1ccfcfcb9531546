/*
 * Tests how a prosthesis is plugged into holes in the bone, and how a guide is joined to a
 * connector by bridges that keep out of the bone. Both use boxes on the world's axes and check
 * that the result is closed and in one part, before looking at volume or position.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "VexelCAD/library/bars/Revolve.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/stackedguides/BoneProsthesis.h"
#include "VexelCAD/library/stackedguides/Bridges.h"

using namespace stacked;
using ml::vec3d;

namespace {

const GuideLevels Upright{.Reduction = {{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, .Gap = 0.15};

xPolyDataPtr Block(const vec3d& min, const vec3d& max) {
    return MakeBoxes({{min, max}}, {vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}});
}

}  // namespace

TEST(BoneReduction, ProsthesisPlugsIntoTheHolesBeneathIt) {
    constexpr double Radius = 1.5, Loose = 0.05;
    const auto prosthesis = Block({-10, -4, -1}, {10, 4, 6});
    std::vector<xPolyDataPtr> holes;
    // The first hole lies beneath the prosthesis, which ends at x = 10. The second is outside and
    // must not get a peg.
    for (const double x : {-5., 20.})
        holes.push_back(bars::Revolve({{0, -15}, {Radius, -15}, {Radius, 5}, {0, 5}},
                                      {{x, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}));
    const auto whole = PlugIntoBone(prosthesis.get(), {holes[0].get(), holes[1].get()}, Upright);
    ASSERT_TRUE(whole) << whole.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(whole->get()));
    EXPECT_EQ((*whole)->GetNumberOfRegions(), 1) << "a peg stands alone";
    // One peg, 1.45 in radius and 2.95 long, has about 19.5 mm3. The block is counted as 6 high
    // although it reaches down to -1, so what is beneath 0 has to be gone: 960 + 19.5 in all.
    const double peg = std::numbers::pi * std::pow(Radius - Loose, 2) * (3 - Loose);
    EXPECT_NEAR((*whole)->ComputeVolume(), 20 * 8 * 6 + peg, 1);
}

TEST(BoneReduction, BridgesLeadToTheConnectorsAndOverTheBone) {
    // The guide starts 0.1 over this bone, and the connector stands 15 in front of it, so the
    // bridge has to get past its edge at y = -10.
    const auto bone = Block({-8, -10, -15}, {8, 40, 1.5});
    PlacedConnector connector{"Connector 1", TBRGPluginConnectorParams(TBRGPluginConnectorParams::Medium), {}};
    connector.Place = {{0, -25, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    const auto joined =
        JoinConnectors(Block({-5, 0, 1.6}, {5, 30, 6}), "Osteotomy Guide", {connector}, 4.2, bone.get(), Upright);
    ASSERT_TRUE(joined) << joined.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(joined->get()));
    EXPECT_EQ((*joined)->GetNumberOfRegions(), 1);
    // A slab that ends 0.05 beneath the top of the bone. Whatever the joined guide has in there
    // must lie in front of the bone.
    const auto inBone = KeepBetween(joined->get(), Upright.Reduction, -20, 1.45, "Low");
    ASSERT_TRUE(inBone) << inBone.error().text;
    for (const ml::vec3f& p : (*inBone)->Points()) EXPECT_LT(p.y, -9.9) << "in the bone";
}
