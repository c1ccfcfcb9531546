#include <gtest/gtest.h>

#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

using ml::vec3d;

TEST(Bridges, AreThickestWhereTheConnectorIsSet) {
    struct Case {
        const char* name;
        vec3f way, up;
        float gap;
    };
    for (const Case& c : {Case{"touching", {1, 0, 0}, {0, 0, 1}, 0}, Case{"apart", {1, 0, 0}, {0, 0, 1}, 1},
                          Case{"passing through each other", {0, 1, 0}, {0, 0, -1}, -0.1f},
                          Case{"turned", normalized(vec3f{1, 2, 2}), normalized(vec3f{2, 1, -2}), 0.3f}}) {
        SCOPED_TRACE(c.name);
        const float radius = 4;
        const vec3f middle{10, -20, 5};
        const auto first = MakeBall(40, radius, middle - c.way * (radius + c.gap / 2)),
                   second = MakeBall(40, radius, middle + c.way * (radius + c.gap / 2));
        const auto connector = bridges::FindConnector(first.get(), second.get(), c.up, {});
        ASSERT_TRUE(connector) << connector.error().text;
        EXPECT_LT(distance(connector->points[1], middle), 0.3f);
        const auto made = bridges::MakeConnector(*connector, first.get(), second.get());
        ASSERT_TRUE(made) << made.error().text;
        EXPECT_NEAR(made->section, M_PI * 1.44, 0.02);
        const auto bridge = bridges::Unite({first.get(), second.get()}, {made->body.get()});
        ASSERT_TRUE(bridge) << bridge.error().text;
        double thinnest = 99;
        for (double at = -1; at <= 1; at += 0.1)
            thinnest = std::min(thinnest,
                                bridges::SectionArea(bridge->get(), vec3d(middle) + vec3d(c.way) * at, vec3d(c.way)));
        EXPECT_NEAR(thinnest, M_PI * 1.44, 0.05);
    }
}

TEST(Bridges, KeepTheSectionAboveTheMargins) {
    const auto first = MakeBall(40, 4, {-4, 0, 0}), second = MakeBall(40, 4, {4, 0, 0});
    const std::vector<vec3f> margins{{-1, 0, -0.5f}, {-6, 0, 2}};  // the second one is on the far side
    const auto connector = bridges::FindConnector(first.get(), second.get(), {0, 0, 1}, margins);
    ASSERT_TRUE(connector);
    EXPECT_GT(connector->points[1].z - connector->height, -0.5f);
    EXPECT_LT(connector->points[1].z, 1.5f);
}

TEST(Bridges, FailRatherThanFallApart) {
    const auto first = MakeBall(20, 4, {-5, 0, 0}), second = MakeBall(20, 4, {5, 0, 0});
    EXPECT_FALSE(bridges::Unite({first.get(), second.get()}, {}));
    const auto beside = MakeBall(20, 4, {-5, 0, 30});
    EXPECT_FALSE(bridges::FindConnector(first.get(), beside.get(), {0, 0, 1}, {}));
}

TEST(Bridges, LeaveTheSetRoomAboveTheGum) {
    const auto pontic = MakeBall(40, 4, {0, 0, 3}), gum = MakeBall(60, 20, {0, 0, -20});
    for (const float distance : {0.3f, 0.f, -0.3f}) {
        const auto rests = bridges::RestOnGum(pontic.get(), gum.get(), {0, 0, 1}, distance);
        ASSERT_TRUE(rests) << rests.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(rests->get()));
        float least = 99;
        for (const vec3f& p : (*rests)->Points()) least = std::min(least, length(p - vec3f{0, 0, -20}) - 20);
        EXPECT_NEAR(least, distance, 0.05);
    }
}
