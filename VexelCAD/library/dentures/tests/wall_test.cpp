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
    const vec3d normal = normalized(vec3d(0, 0.1, 1)), top(0, 0, 13);
    const auto wall = dentures::MakeReferenceWall(plate.get(), ridge, {0, 0, 1}, top, normal, 2.5);
    ASSERT_TRUE(wall) << wall.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(wall->get()));
    double highest = -100;
    for (const vec3f& p : (*wall)->Points()) highest = std::max(highest, dot(vec3d(p) - top, normal));
    EXPECT_NEAR(highest, 0, 1e-3);
    const auto whole = UniteAll({plate.get(), wall->get()}, Job::Silent());
    ASSERT_TRUE(whole) << whole.error().text;
    EXPECT_EQ((*whole)->GetNumberOfRegions(), 1);
    EXPECT_NEAR((*whole)->ComputeVolume() - plate->ComputeVolume(), 83 * 4.2 * 10.6, 400);  // length, width, height

    EXPECT_FALSE(dentures::MakeReferenceWall(plate.get(), ridge, {0, 0, 1}, {0, 0, 3}, normal, 2.5));

    // Near the edge of the plate it keeps its way.
    for (vec3d& p : ridge) p.y -= 19.5;
    const auto edge = dentures::MakeReferenceWall(plate.get(), ridge, {0, 0, 1}, top, normal, 2.5);
    ASSERT_TRUE(edge) << edge.error().text;
    EXPECT_NEAR(std::ranges::min((*edge)->Points(), {}, &vec3f::y).y, -39.5 - 2.5, 0.3);
}
