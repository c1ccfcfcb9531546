/*
 * Checks the blocked-out surface and the arch finder on balls and phantom scans whose true shape
 * is known. The block-out tests mostly shoot rays at the polygon tree of the result and compare
 * the hit's distance with one worked out by hand; the arch test compares with the tooth tips of
 * the phantom head.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/tests/arch.h"

TEST(Blockout, LeavesNothingThatHoldsTheGuide) {
    const auto scan = MakeArch({.triangles = 100'000});
    const ml::vec3d up(0, 0.1, std::sqrt(0.99));
    const auto blocked = BlockOutUndercuts(scan.get(), up, {.Retention = 0.05f, .Spacing = 0.3f});
    ASSERT_TRUE(blocked) << blocked.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(blocked->get()));

    const auto before = scan->polygon_tree(), after = (*blocked)->polygon_tree();
    int hidden = 0, seen = 0, held = 0;
    for (const ml::vec3f& p : scan->Points()) {
        const ml::vec3d point(p);
        // From above the surface stays where it was.
        if (before->hits({point + up * 0.01, up}, 0, 100).empty()) {
            ++seen;
            hidden += after->closest(p).distance2 > 0.35 * 0.35;
        }
        // A ray down through a closed body without undercuts enters once and leaves once, which
        // makes two hits. More of them mean a hollow under an overhang, which would hold the
        // guide.
        held += after->hits({point + up * 60., -up}, 0, 200).size() > 2;
    }
    EXPECT_GT(seen, 10'000);
    EXPECT_LT(hidden, seen / 50);  // crevices are smoothed over
    EXPECT_LT(held, static_cast<int>(scan->Points().size()) / 100);
}

TEST(Blockout, LiesOnThePalateWhereThatIsTheDeepestPlace) {
    const auto scan = MakeArch({.jaw = phantom::Jaw::Upper, .triangles = 30'000});
    const ml::vec3d up(0, -0.3, -std::sqrt(0.91));
    const auto blocked = BlockOutUndercuts(
        scan.get(), up, {.Tool = xMillingTool{.Diameter = 2}, .Offset = 0, .Retention = 1000, .SmoothDiameter = 0});
    ASSERT_TRUE(blocked) << blocked.error().text;
    const auto surface = (*blocked)->polygon_tree();
    int palate = 0;
    for (const ml::vec3f& p : scan->Points())
        if (std::abs(p.x) < 5 && p.y > 25 && p.y < 40) {
            ++palate;
            // The ray starts 5 above the scan's point, so a hit at 5 lies on the palate itself; a
            // clearly shorter one would be a bridge across it.
            const auto hit = surface->first_hit({ml::vec3d(p) + up * 5., -up});
            ASSERT_TRUE(hit);
            EXPECT_NEAR(hit.t, 5, 0.15) << p.y;
        }
    EXPECT_GT(palate, 100);
}

TEST(Blockout, LiesHigherWhereTheUserWantsIt) {
    const xPolyDataPtr ball = MakeBall(60, 5);
    BlockoutShape shape{.Offset = 0.1f, .SmoothDiameter = 0, .CustomOffset = 0.6f};
    for (const ml::vec3f& p : ball->Points())
        if (p.z > 0 && p.x > 2) shape.CustomArea.push_back(p);
    const auto blocked = BlockOutUndercuts(ball.get(), {0, 0, 1}, shape);
    ASSERT_TRUE(blocked) << blocked.error().text;
    const auto tree = (*blocked)->polygon_tree();
    // Both rays leave the ball's centre, so a hit's distance is a radius. Towards (4, 0, 3) the
    // ball's point belongs to the custom area: 5 + 0.6 = 5.6. Towards (-4, 0, 3) it doesn't: 5 +
    // 0.1 = 5.1.
    for (const auto& [x, radius] : {std::pair(4., 5.6), {-4., 5.1}}) {
        const auto hit = tree->first_hit({{0, 0, 0}, ml::normalized(ml::vec3d(x, 0, 3))});
        ASSERT_TRUE(hit);
        EXPECT_NEAR(hit.t, radius, 0.1);
    }
}

TEST(GuideOutline, FindsTheTeethOfAScan) {
    const phantom::Head head;
    for (const auto& [jaw, up] : {std::pair(phantom::Jaw::Lower, 1.), {phantom::Jaw::Upper, -1.}}) {
        // What a scan's border says can be far off.
        const xPolyDataPtr scan = MakeArch(head, {.jaw = jaw, .triangles = 30'000});
        const ml::vec3d roughly(0, 0.3, up);
        // The direction given is tilted by about 0.29 radians, the one found has to be within 0.1
        // of the vertical. The factor makes the upper jaw's downward direction count as positive.
        EXPECT_GT(FindBiteDirection(scan.get(), roughly).z * up, std::cos(0.1));
        const auto arch = FindArch(scan.get(), roughly);
        ASSERT_GT(arch.size(), 12u);
        const auto far = [&](const phantom::ToothTruth& tooth) {
            double least = 100;
            // Only the distance seen from above counts; the arch's height is left out.
            for (const ml::vec3d& p : arch) least = std::min(least, std::hypot(p.x - tooth.tip[0], p.y - tooth.tip[1]));
            return least;
        };
        for (const phantom::ToothTruth& tooth : head.Truth().teeth) {
            // FDI numbers below 30 belong to the upper jaw, so teeth of the other jaw are passed
            // over.
            if ((tooth.fdi < 30) == (jaw == phantom::Jaw::Upper)) {
                EXPECT_LT(far(tooth), 6) << tooth.fdi;
            }
        }
        for (std::size_t i = 1; i < arch.size(); ++i) EXPECT_LT(distance(arch[i], arch[i - 1]), 25) << "it jumps";
    }
}

TEST(Blockout, WidensDownwardsByTheAngle) {
    const xPolyDataPtr ball = MakeBall(60, 5);
    for (const double angle : {0., 0.2, 0.5}) {
        const auto blocked = BlockOutUndercuts(
            ball.get(), {0, 0, 1}, {.Offset = 0, .Retention = 0, .Angle = angle, .SmoothDiameter = 0, .Spacing = 0.2f});
        ASSERT_TRUE(blocked) << blocked.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(blocked->get()));
        const auto tree = (*blocked)->polygon_tree();
        // Both depths are below the place where the cone touches the ball. For an angle of 0.2 and
        // a depth of 2.5 the radius is 5.10 + 0.51 = 5.61, while the ball itself has only 4.33
        // there.
        for (const double depth : {2.5, 4.}) {
            // A cone that touches the ball.
            const double radius = 5 / std::cos(angle) + depth * std::tan(angle);
            for (const double turn : {0., 0.4, 0.8}) {
                const auto wall = tree->first_hit({{0, 0, -depth}, {std::cos(turn), std::sin(turn), 0}});
                ASSERT_TRUE(wall);
                EXPECT_NEAR(wall.t, radius, 0.15) << angle << ' ' << depth << ' ' << turn;
            }
        }
    }
}
