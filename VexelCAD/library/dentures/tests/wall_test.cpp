/*
 * Builds a wall along a parabola on a flat block and checks its surface, its slanted end, its
 * volume and its union with the block. The same plan is then tried with curves taken from it, with
 * raised curves, with a plane that lies too low and with a ridge near the plate's edge. The steps
 * share one plan and one ridge, so their order counts.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/dentures/ReferenceWall.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

using ml::vec3d;
using ml::vec3f;

TEST(ReferenceWall, StandsOnTheBaseAndEndsInThePlane) {
    const auto plate = MakeBlock({vec3f{-40, -40, 0},
                                  {40, -40, 0},
                                  {40, 40, 0},
                                  {-40, 40, 0},
                                  {-40, -40, 3},
                                  {40, -40, 3},
                                  {40, 40, 3},
                                  {-40, 40, 3}});
    std::vector<vec3d> ridge;
    for (int x = -25; x <= 25; x += 5) ridge.emplace_back(x, 0.05 * x * x - 20, 3);
    // The plane is z = 13 - 0.1y, so the wall ends at 15 where y is -20 and at 11.875 where y is
    // 11.25.
    const vec3d normal = normalized(vec3d(0, 0.1, 1)), top(0, 0, 13);
    dentures::WallPlan plan{plate.get(), ridge, {0, 0, 1}, top, normal, 2.5};
    const auto wall = dentures::MakeReferenceWall(plan);
    ASSERT_TRUE(wall) << wall.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(wall->get()));
    double highest = -100;
    for (const vec3f& p : (*wall)->Points()) highest = std::max(highest, dot(vec3d(p) - top, normal));
    EXPECT_NEAR(highest, 0, 1e-3);
    // A single region shows that the wall has joined the plate. Without the plate's volume about
    // 3695 remains, which is what the wall adds.
    const auto whole = UniteAll({plate.get(), wall->get()}, Job::Silent());
    ASSERT_TRUE(whole) << whole.error().text;
    EXPECT_EQ((*whole)->GetNumberOfRegions(), 1);
    EXPECT_NEAR((*whole)->ComputeVolume() - plate->ComputeVolume(), 83 * 4.2 * 10.6, 400);  // length, width, height

    auto curves = dentures::StartWallCurves(plan);
    ASSERT_TRUE(curves) << curves.error().text;
    const auto same = dentures::MakeReferenceWall(plan, *curves);
    ASSERT_TRUE(same) << same.error().text;
    EXPECT_NEAR((*same)->ComputeVolume(), (*wall)->ComputeVolume(), 1);
    for (vec3f& p : (*curves)[2]) p.z += 2;
    for (vec3f& p : (*curves)[1]) p.z += 3;
    dentures::KeepOnPlate(*curves, {0, 0, 1});
    const auto higher = dentures::MakeReferenceWall(plan, *curves);
    ASSERT_TRUE(higher) << higher.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(higher->get()));
    EXPECT_NEAR((*higher)->GetBounds()[5] - (*wall)->GetBounds()[5], 2, 0.05);
    EXPECT_NEAR((*higher)->GetBounds()[4], (*wall)->GetBounds()[4], 0.05) << "it would lose its plate";

    // The plane now crosses the plate's top at y = 0 and passes below the ridge's ends, at 1.875
    // against 3.
    plan.top = {0, 0, 3};
    EXPECT_FALSE(dentures::MakeReferenceWall(plan));
    plan.top = top;

    // Near the edge of the plate it keeps its way.
    for (vec3d& p : ridge) p.y -= 19.5;
    const auto edge = dentures::MakeReferenceWall(plan);
    ASSERT_TRUE(edge) << edge.error().text;
    // The ridge now comes to -39.5, and the wall's side reaches past the plate's rim at -40.
    EXPECT_NEAR(std::ranges::min((*edge)->Points(), {}, &vec3f::y).y, -39.5 - 2.5, 0.3);
}
