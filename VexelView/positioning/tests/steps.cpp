/*
 * Tests single steps of the positioning against answers that can be worked out by hand: distances
 * from the collider, questions to a contour, the grouping of landmarks, cost curves and the
 * division of a mesh at its waist. Each test builds its own small input and shares no state with
 * the others. Where cases stand in a table, their name is printed on failure.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/tests/shapes.h"
#include "VexelView/positioning/BoneContour.h"
#include "VexelView/positioning/BoneLandmarks.h"
#include "VexelView/positioning/CostShapes.h"
#include "VexelView/positioning/RandomWalker.h"
#include "VexelView/positioning/xImplantPositioningCollider.h"

using namespace positioning;
using testing::ElementsAre;

namespace {

TEST(Collider, MeasuresTheWayToTheSurfaceAndThroughIt) {
    const xPolyDataPtr ball = MakeBall(60, 10);
    const xImplantPositioningCollider collider(ball.get());
    using enum xImplantPositioningCollider::Side;
    struct Case {
        const char* name;
        double middle;  ///< of a cylinder of 4 x 6 mm along x, from the ball's middle
        bool touches;
        double inside, outside;
    };
    // The part of the cylinder farthest from the wanted side decides. In the first case it spans x
    // from -3 to 3 with radius 2, so its rims are hypot(3, 2) = 3.61 from the ball's middle and
    // 6.39 from the wall: 6.39 for Inside, -6.39 for Outside. In the third it spans 7 to 13 and
    // reaches about 3 to either side of the wall.
    const Case cases[] = {{"middle", 0, false, 10 - std::hypot(3, 2), std::hypot(3, 2) - 10},
                          {"near the wall", 5, false, 10 - std::hypot(8, 2), std::hypot(2, 2) - 10},
                          {"through the wall", 10, true, -3, -3},
                          {"outside", 15, false, -8, 2}};
    for (const Case& c : cases) {
        // The base is the end with the larger x, since a cylinder runs against its axis: with a
        // middle of 5 it goes from x = 8 down to 2.
        const Cylinder cylinder{2, 6, {c.middle + 3, 0, 0}, {1, 0, 0}};
        EXPECT_EQ(collider.IsCollidingWithCylinder(cylinder), c.touches) << c.name;
        EXPECT_NEAR(collider.DistanceToCylinder(cylinder, Inside), c.inside, 0.5) << c.name;
        EXPECT_NEAR(collider.DistanceToCylinder(cylinder, Outside), c.outside, 0.5) << c.name;
    }
    // A splinter that lies within the cylinder, between all lines on its surface.
    const xPolyDataPtr splinter = MakeBall(4, 0.1f, {0.5f, 0.5f, 0});
    EXPECT_TRUE(xImplantPositioningCollider(splinter.get()).IsCollidingWithCylinder({2, 6, {3, 0, 0}, {1, 0, 0}}));
    const xImplantPositioningCollider none(nullptr);
    EXPECT_TRUE(none.IsEmpty());
    EXPECT_FALSE(none.IsCollidingWithCylinder({2, 6, {}, {1, 0, 0}}));
}

TEST(BoneContour, AnswersInItsPlane) {
    // An L in the plane y = 5; questions from beside it count as their projections.
    const Contour corners{{0, 5, 0}, {4, 5, 0}, {4, 5, 1}, {1, 5, 1}, {1, 5, 3}, {0, 5, 3}};
    const BoneContour contour(corners, {{0, 1, 0}, {0, 5, 0}});
    // Counts as (0.5, 5, 2), which lies in the upright part of the L, while (2, 5, 2) below lies
    // in its open corner.
    EXPECT_TRUE(contour.IsInside({0.5, 9, 2}));
    EXPECT_FALSE(contour.IsInside({2, 5, 2}));
    // Going down from z = 4, the line meets the top of the foot at z = 1 after 3, and its
    // underside at z = 0 after 4. A start of 3.5 skips the first hit, so the second one answers.
    EXPECT_DOUBLE_EQ(*contour.Cast({3, 5, 4}, {0, 0, -1}, 0.01, 50), 3);
    EXPECT_DOUBLE_EQ(*contour.Cast({3, 5, 4}, {0, 0, -1}, 3.5, 50), 4);
    EXPECT_FALSE(contour.Cast({3, 5, 4}, {0, 0, 1}, 0.01, 50));
    const auto nearest = contour.NearestTo({3, 5, 2});
    // Segments are counted by their first corner: number 2 runs from (4, 5, 1) to (1, 5, 1) and
    // passes 1 below the point, nearer than the upright edge at x = 1, which is 2 away.
    EXPECT_EQ(nearest.segment, 2);
    EXPECT_EQ(nearest.point, Vec(3, 5, 1));
}

TEST(BoneLandmarks, UniteNeighboursAndBalanceTheirGroups) {
    const auto landmarks = [](const std::vector<float>& places) {
        std::vector<BoneLandmark> points, out;
        // The index of a place serves as its tooth number, so the result shows which places were
        // united. A group stands at the mean of its members: 18 and 24 give 21.
        for (const float x : places) points.push_back({{static_cast<int>(points.size())}, {x, 0, 0}});
        xImplantPositioningBoneLandmarkGenerator::GenerateLandmarks(points, out, 38.4, 20);
        std::vector<std::pair<std::vector<int>, float>> found;
        for (const BoneLandmark& landmark : out) found.emplace_back(landmark.teeth, landmark.point.x);
        return found;
    };
    using Group = std::pair<std::vector<int>, float>;
    EXPECT_THAT(landmarks({0, 6, 30}), ElementsAre(Group({0, 1}, 3), Group({2}, 30)));
    // The first group takes all it can reach; its last member is better off with the second one.
    EXPECT_THAT(landmarks({0, 6, 18, 24}), ElementsAre(Group({0, 1}, 3), Group({2, 3}, 21)));
    EXPECT_TRUE(landmarks({}).empty());
}

TEST(CostShapes, HaveTheirKnownValues) {
    struct Case {
        const char* name;
        double value, expected, tolerance;
    };
    const Case cases[] = {
        {"no bone beside", pScaleFunction(0, false), 26.8235, 1e-3},
        {"2 mm beside", pScaleFunction(2, true), 0, 1e-3},
        {"4 mm beside, median", pScaleFunction(4, true), 0.1, 1e-3},
        {"4 mm beside", pScaleFunction(4, false), 0.1333, 1e-3},
        {"molar, usual width", pGetToothNumberCost(6, 4.75), 0, 0.01},
        {"molar, thin", pGetToothNumberCost(6, 3.5), 0.75, 0.01},
        {"molar, wide", pGetToothNumberCost(6, 6), 1, 0.01},
        {"top at the rim", DepthCost(0), 0.45, 1e-3},
        {"top 2 mm deep", DepthCost(2), std::pow(2, 1.5), 1e-3},
        {"3 mm wide", WidthCost(3), 0, 1e-9},
        {"4 mm wide", WidthCost(4), -1, 1e-3},
    };
    for (const Case& c : cases) EXPECT_NEAR(c.value, c.expected, c.tolerance) << c.name;
    // Only relations are checked here: 14 must cost less than 8, and from 15.5 to 17 the cost may
    // change by no more than 0.05.
    EXPECT_LT(HeightCost(14, 15, 0.125), HeightCost(8, 15, 0.125));
    EXPECT_NEAR(HeightCost(17, 15, 0.125), HeightCost(15.5, 15, 0.125), 0.05);
}

TEST(RandomWalker, DividesAMeshWhereItIsHollow) {
    // Two balls that run into each other: a waist at x = 0.
    const xPolyDataPtr mesh = MakeBall(24, 5);
    // Squeezes x and y to 0.35 at the middle, where the radius becomes 1.75 instead of 5, and lets
    // them grow back to full size at half the way to each pole. Doubling z then stretches the body
    // to reach from -10 to 10.
    for (ml::vec3f& p : mesh->Points()) {
        const float along = p.z / 5;
        const float waist = 0.35f + 0.65f * std::min(1.f, std::abs(along) * 2);
        p = {p.x * waist, p.y * waist, p.z * 2};
    }
    // The points were changed in place, so the mesh must be told and its normals made anew before
    // it is labelled.
    mesh->PointsModified();
    mesh->ComputeNormals(false);
    const int last = static_cast<int>(mesh->GetNumberOfPoints()) - 1;
    // One seed at each end: the first point of the ball must be the pole at positive z and the
    // last one that at negative z, or the expected labels would be swapped.
    const std::vector<int> top{0}, bottom{last};
    const auto labels = ml::random_walker::label_points(mesh.get(), top, bottom);
    int wrong = 0;
    // Points up to 2 from the waist may fall to either side. Beyond that, the label must be 1 on
    // the side of `bottom`, where z is negative, and 0 on the other.
    for (int i = 0; i <= last; ++i)
        if (const float z = mesh->Points()[i].z; std::abs(z) > 2) wrong += labels[i] != (z < 0);
    EXPECT_EQ(wrong, 0);
}

}  // namespace
