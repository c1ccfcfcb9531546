/*
 * Builds a crown on a `Stump` and takes a shell 0.6 mm thick from it, once touching the bottom and
 * once 0.05 mm away. Bottom, merged outside and finished crown have to succeed in this order, as
 * each step needs the one before.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/Shell.h"
#include "VexelCAD/library/bottoms/tests/stump.h"

using ml::vec3d;

TEST(Shell, IsAsThickAsAskedForAndOpenToTheTooth) {
    const auto scan = Stump{.height = 3}.Scan(), tooth = MakeBall(60, 6, {0, 0, 3});
    const vec3f up(0, 0, 1);
    const auto bottom = crowns::MakeCrownBottom(scan.get(), up, {});
    ASSERT_TRUE(bottom) << bottom.error().text;
    const auto outside = crowns::MergeCrown(tooth.get(), bottom->get(), up);
    ASSERT_TRUE(outside) << outside.error().text;
    const auto crown = crowns::FinishCrown(outside->get(), bottom->get(), up, 0.4f);
    ASSERT_TRUE(crown) << crown.error().text;
    for (const float margin : {0.f, 0.05f}) {
        SCOPED_TRACE(margin);
        const auto shell = crowns::MakeShell(crown->body.get(), {bottom->get()}, up, {0.6f, margin});
        ASSERT_TRUE(shell) << shell.error().text;
        EXPECT_TRUE(ml::topology::is_closed((*shell)->Triangles(), *(*shell)->point_poly_connectivity()));
        // A sealed hollow would be a region of its own, so one region means that the inside runs
        // out to the surface.
        EXPECT_EQ((*shell)->GetNumberOfRegions(), 1);
        for (int i = 0; i < 100; ++i) {  // over the top and down to the widest place
            // The rays go from straight up to 11 degrees above the horizontal. They start in the
            // middle of the ball and meet its surface at right angles, so the distance between the
            // two hits is the thickness. The stump's top is at 3.98, so the start lies in the
            // hollow.
            const double rise = M_PI / 2 - i * 0.014, turn = i * 0.7;
            const vec3d way(std::cos(turn) * std::cos(rise), std::sin(turn) * std::cos(rise), std::sin(rise));
            const auto hits = (*shell)->polygon_tree()->hits({{0, 0, 3}, way});
            ASSERT_EQ(hits.size(), 2u) << i;
            EXPECT_NEAR(hits.back().t - hits.front().t, 0.6, 0.02) << i;
        }
        double nearest = 9;
        for (const vec3f& p : (*shell)->Points())
            nearest = std::min(nearest, std::sqrt(double{(*bottom)->polygon_tree()->closest(p).distance2}));
        EXPECT_NEAR(nearest, margin, 0.01);
    }
    EXPECT_FALSE(crowns::MakeShell(tooth.get(), {bottom->get()}, up)) << "it has no inside";
}
