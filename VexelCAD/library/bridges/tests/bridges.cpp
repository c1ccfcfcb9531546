/*
 * Tests how connectors are found, built and united with crowns, and how a pontic is fitted to the
 * gum. Balls stand in for teeth, so that gaps, sections and depths are known from plain geometry.
 * Most tests follow the path of a real bridge: FindConnector proposes, MakeConnector builds the
 * body, and Unite joins it with the crowns.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

using ml::vec3d;

TEST(Bridges, AreAsThickAsTheyHaveToBe) {
    constexpr float Area = 5;
    struct Case {
        const char* name;
        vec3f way, up;
        float gap;
    };
    // Each `way` has length 1 and stands at right angles to its `up`, also in the turned case: 1 *
    // 2 + 2 * 1 - 2 * 2 = 0.
    for (const Case& c : {Case{"touching", {1, 0, 0}, {0, 0, 1}, 0}, Case{"apart", {1, 0, 0}, {0, 0, 1}, 1},
                          Case{"passing through each other", {0, 1, 0}, {0, 0, -1}, -0.1f},
                          Case{"turned", normalized(vec3f{1, 2, 2}), normalized(vec3f{2, 1, -2}), 0.3f}}) {
        SCOPED_TRACE(c.name);
        const float radius = 4;
        const vec3f middle{10, -20, 5};
        // The gap is shared evenly: with 1 the centres lie 4.5 from the middle, and each surface
        // ends 0.5 short of it. A negative gap lets the balls overlap.
        const auto first = MakeBall(40, radius, middle - c.way * (radius + c.gap / 2)),
                   second = MakeBall(40, radius, middle + c.way * (radius + c.gap / 2));
        const auto connector = bridges::FindConnector(first.get(), second.get(), c.up, {}, Area);
        ASSERT_TRUE(connector) << connector.error().text;
        EXPECT_LT(distance(connector->points[1], middle), 0.3f);
        const auto made = bridges::MakeConnector(*connector, first.get(), second.get());
        ASSERT_TRUE(made) << made.error().text;
        EXPECT_NEAR(made->section, Area, 0.1);
        EXPECT_GE(made->section, Area);
        auto bridge = bridges::Unite({first.get(), second.get()}, {made->body.get()});
        ASSERT_TRUE(bridge) << bridge.error().text;
        // Measures whatever `bridge` holds at the time, so it serves before and after the
        // rounding.
        const auto thinnest = [&] {
            double least = 99;
            for (double at = -1; at <= 1; at += 0.1)
                least = std::min(least,
                                 bridges::SectionArea(bridge->get(), vec3d(middle) + vec3d(c.way) * at, vec3d(c.way)));
            return least;
        };
        EXPECT_NEAR(thinnest(), Area, 0.1);
        const double sharp = (*bridge)->ComputeVolume();
        const std::vector<xPolyData*> crowns{first.get(), second.get()};
        ASSERT_TRUE(bridges::RoundSeams(*bridge, crowns, {{&*connector, made->body.get()}}, nullptr));
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bridge->get()));
        // RoundSeams also succeeds when it leaves the bridge alone. Only the added volume shows
        // that a rounding was taken over.
        EXPECT_GT((*bridge)->ComputeVolume(), sharp);
        EXPECT_GT(thinnest(), Area - 0.05);
    }
}

TEST(Bridges, HaveTheShapeThatIsChosenOrDrawn) {
    const auto first = MakeBall(40, 4, {-4.2f, 0, 0}), second = MakeBall(40, 4, {4.2f, 0, 0});
    auto connector = *bridges::FindConnector(first.get(), second.get(), {0, 0, 1}, {});
    connector.width = 1;
    connector.height = 1.5f;
    // Drawn 4 wide and 8 high around (5, 4). Its place and size drop out: `width` and `height` are
    // half extents, so the section is 2 * 1 * 1.5 = 3.
    const std::vector<std::array<double, 2>> rhombus{{5, 0}, {7, 4}, {5, 8}, {3, 4}};
    connector.shape = bridges::ShapeOf(rhombus);
    auto made = bridges::MakeConnector(connector, first.get(), second.get());
    ASSERT_TRUE(made) << made.error().text;
    EXPECT_NEAR(made->section, 2 * 1 * 1.5, 0.05);
    const std::vector<float> sections = bridges::SectionsAlong(connector, made->body.get());
    ASSERT_EQ(sections.size(), made->body->Points().size());
    // One value belongs to each point of the body, and the smallest has to agree with the section
    // that MakeConnector reports.
    EXPECT_NEAR(*std::ranges::min_element(sections), made->section, 1e-3);
    EXPECT_GT(sections.front(), made->section);

    // Contours take precedence over the shape and its size. The narrower circle, of radius 0.6,
    // sets the section: about 1.13.
    connector.contours[1].assign(16, 0.8f);
    connector.contours[0].assign(16, 0.6f);
    made = bridges::MakeConnector(connector, first.get(), second.get());
    ASSERT_TRUE(made) << made.error().text;
    EXPECT_NEAR(made->section, M_PI * 0.36, 0.02);
    const vec3f middle(connector.points[1]);
    for (const vec3f& p : made->contours[1]) EXPECT_NEAR(length(p - middle), 0.8f, 1e-3);

    // Without contours and shape the section is an ellipse of area 4.71. It lies in the tilted
    // plane and counts as seen along the connector, which leaves 4.71 * 0.928, or about 4.38.
    connector.contours = {};
    connector.shape.clear();
    connector.facing = normalized(vec3f{1, 0, 0.4f});  // its upper edge goes into the second crown
    made = bridges::MakeConnector(connector, first.get(), second.get());
    ASSERT_TRUE(made) << made.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(made->body.get()));
    for (const vec3f& p : made->contours[1]) EXPECT_NEAR(dot(p - middle, connector.facing), 0, 1e-4);
    EXPECT_NEAR(made->section, M_PI * 1.5 * connector.facing.x, 0.03);
    EXPECT_TRUE(bridges::Unite({first.get(), second.get()}, {made->body.get()}));

    // The middle of this outline's extent, (2, 2), lies outside of it, and the answer has to be an
    // empty shape.
    const std::vector<std::array<double, 2>> hook{{0, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 4}, {0, 4}};
    EXPECT_TRUE(bridges::ShapeOf(hook).empty());
}

TEST(Bridges, KeepTheSectionAboveTheMargins) {
    const auto first = MakeBall(40, 4, {-4, 0, 0}), second = MakeBall(40, 4, {4, 0, 0});
    const std::vector<vec3f> margins{{-1, 0, -0.5f}, {-6, 0, 2}};  // the second one is on the far side
    const auto connector = bridges::FindConnector(first.get(), second.get(), {0, 0, 1}, margins);
    ASSERT_TRUE(connector);
    EXPECT_GT(connector->points[1].z - connector->height, -0.5f);
    // If the far margin at height 2 counted, the section would have to lie above it, and its
    // middle with it.
    EXPECT_LT(connector->points[1].z, 1.5f);
}

TEST(Bridges, KeepOffTheInsidesOfCrowns) {
    const auto first = MakeBall(40, 4, {-4.1f, 0, 0}), second = MakeBall(40, 4, {4.1f, 0, 0});
    // Set 1 lower than the crown, so the wall towards the neighbour gets thinner downwards: about
    // 0.54 at height 0 and 0.27 at -1.
    const auto inside = MakeBall(40, 3.6f, {-4.1f, 0, -1});
    const std::array insides{inside.get()};
    const auto blind = bridges::FindConnector(first.get(), second.get(), {0, 0, 1}, {}, 9);
    ASSERT_TRUE(blind);
    // A connector found without knowing the insides has to be refused once they are given.
    ASSERT_FALSE(bridges::MakeConnector(*blind, first.get(), second.get(), insides));
    const auto connector = bridges::FindConnector(first.get(), second.get(), {0, 0, 1}, {}, 9, insides);
    ASSERT_TRUE(connector) << connector.error().text;
    const auto made = bridges::MakeConnector(*connector, first.get(), second.get(), insides);
    ASSERT_TRUE(made) << made.error().text;
    // Less than the 9 asked for is accepted here, since the insides limit the room.
    EXPECT_GT(made->section, 4);
}

TEST(Bridges, KeepOutOfTheOtherJaw) {
    constexpr float Cusp = 2;
    const auto first = MakeBall(40, 4, {-4, 0, 0}), second = MakeBall(40, 4, {4, 0, 0});
    // The cusp's lowest place is at 0.6, while a round section of 9 around the contact would reach
    // up to about 1.7.
    const vec3f middle{0, 0, 2.6f};
    const auto otherJaw = MakeBall(40, Cusp, middle);
    const auto deepest = [&](xPolyData* jaw) {
        const auto connector = bridges::FindConnector(first.get(), second.get(), {0, 0, 1}, {}, 9, {}, jaw);
        const auto made = bridges::MakeConnector(connector.value(), first.get(), second.get());
        // Starts at the cusp's radius, so a connector that stays outside gives a depth of 0.
        float nearest = Cusp;
        for (const vec3f& p : made.value().body->Points()) nearest = std::min(nearest, distance(p, middle));
        return Cusp - nearest;
    };
    EXPECT_GT(deepest(nullptr), 0.5f);
    EXPECT_LT(deepest(otherJaw.get()), 0.05f);
}

TEST(Bridges, FollowWhenOneOfTheirPointsIsDragged) {
    for (const float gap : {-0.05f, 0.1f}) {
        // The surfaces are twice `gap` apart: they overlap by 0.1 or leave 0.2 free.
        const auto first = MakeBall(40, 4, {-4 - gap, 0, 0}), second = MakeBall(40, 4, {4 + gap, 0, 0});
        const auto proposed = bridges::FindConnector(first.get(), second.get(), {0, 0, 1}, {});
        ASSERT_TRUE(proposed);
        for (int point = 0; point < 3; ++point)
            for (const vec3f& way : {vec3f{0, 0.5f, 0}, vec3f{0, 0, -0.5f}, vec3f{0, -0.3f, 0.4f}}) {
                // Each of the three points is moved by 0.5, always across the connector, starting
                // from the proposal again. Settled adapts the rest before the body is built.
                auto connector = *proposed;
                connector.points[point] += way;
                const auto made = bridges::MakeConnector(bridges::Settled(connector, first.get(), second.get()),
                                                         first.get(), second.get());
                ASSERT_TRUE(made) << "point " << point << ": " << made.error().text;
                EXPECT_GT(made->section, 5);
            }
    }
}

TEST(Bridges, AreThinnerBetweenSmallTeeth) {
    const auto first = MakeBall(40, 1.2f, {-1.2f, 0, 0}), second = MakeBall(40, 1.2f, {1.2f, 0, 0});
    // The balls' largest section is 3.14 * 1.44, about 4.52, so the 5 asked for can't be reached.
    // A smaller connector has to come out instead of an error.
    const auto connector = bridges::FindConnector(first.get(), second.get(), {0, 0, 1}, {}, 5);
    ASSERT_TRUE(connector) << connector.error().text;
    const auto made = bridges::MakeConnector(*connector, first.get(), second.get());
    ASSERT_TRUE(made) << made.error().text;
    EXPECT_GT(made->section, 1);
    EXPECT_LT(made->section, M_PI * 1.2 * 1.2);
}

TEST(Bridges, FailRatherThanFallApart) {
    const auto first = MakeBall(20, 4, {-5, 0, 0}), second = MakeBall(20, 4, {5, 0, 0});
    EXPECT_FALSE(bridges::Unite({first.get(), second.get()}, {}));
    // Straight above the first ball, so the way between the two runs along `up`.
    const auto beside = MakeBall(20, 4, {-5, 0, 30});
    EXPECT_FALSE(bridges::FindConnector(first.get(), beside.get(), {0, 0, 1}, {}));
}

TEST(Bridges, LeaveTheSetRoomAboveTheGum) {
    // The pontic reaches down to -1 and the gum up to 0, so something has to be cut away at each
    // of the three distances.
    const auto pontic = MakeBall(40, 4, {0, 0, 3}), gum = MakeBall(60, 20, {0, 0, -20});
    for (const float distance : {0.3f, 0.f, -0.3f}) {
        const auto rests = bridges::RestOnGum(pontic.get(), gum.get(), {0, 0, 1}, distance);
        ASSERT_TRUE(rests) << rests.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(rests->get()));
        float least = 99;
        // Height above the gum's ball, measured from its centre. The point that comes closest must
        // keep the set distance.
        for (const vec3f& p : (*rests)->Points()) least = std::min(least, length(p - vec3f{0, 0, -20}) - 20);
        EXPECT_NEAR(least, distance, 0.05);
    }
}
