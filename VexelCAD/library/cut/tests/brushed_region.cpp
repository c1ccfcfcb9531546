/*
 * Paints regions around the top of a ball, with -1 for marked points and 1 for the others, and
 * checks how cutting and smoothing change these values in place. At() reads the result at a
 * distance and direction from the top.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/cut/BrushedRegion.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

/// A ball of 10 mm, marked around its top as far as `reach` tells for each direction.
struct Brushed {
    template <class Reach>
    explicit Brushed(Reach&& reach) {
        // The distance from the top is measured along the surface. Rounding can bring z / 10 just
        // past 1, where acos gives NaN, hence the clamp.
        for (const vec3f& p : ball->Points())
            values.push_back(10 * std::acos(std::clamp(p.z / 10, -1.f, 1.f)) < reach(std::atan2(p.y, p.x)) ? -1 : 1);
    }
    // `away` is in mm along the surface: 31 is an angle of 3.1, almost at the bottom.
    float At(float away, float angle) const {
        const vec3f place(std::sin(away / 10) * std::cos(angle), std::sin(away / 10) * std::sin(angle),
                          std::cos(away / 10));
        return values[ball->point_tree()->closest(place * 10).id];
    }
    xPolyDataPtr ball = MakeBall(120);
    std::vector<float> values;
};

}  // namespace

TEST(BrushedRegion, IsCutAtItsNecks) {
    // A finger of 1 mm to the right, an inlet to the left.
    Brushed brushed([](float angle) {
        // Roughly the distance in mm from the x axis at 7 mm from the top. Within 0.5 of it the
        // mark reaches 9.5 on the right but only 4.5 on the left.
        const float side = std::abs(std::sin(angle)) * 7;
        return side > 0.5f ? 7.f : std::cos(angle) > 0 ? 9.5f : 4.5f;
    });
    ASSERT_LT(brushed.At(9, 0), 0);
    ASSERT_GT(brushed.At(6, M_PI), 0);
    ASSERT_TRUE(xMeshLibrary::CutBrushedRegion(brushed.ball.get(), brushed.values));
    EXPECT_EQ(brushed.At(9, 0), 1) << "the finger goes";
    EXPECT_EQ(brushed.At(5.5f, M_PI), -1) << "the inlet is closed";
    EXPECT_EQ(brushed.At(6, 1), -1);
    EXPECT_EQ(brushed.At(8, 1), 1);
}

TEST(BrushedRegion, GetsOneSmoothBorder) {
    // The border swings between 6.7 and 7.3, so the samples at 6.5 and 7.5 below lie clear of it.
    Brushed brushed([](float angle) { return 7 + 0.3f * std::sin(40 * angle); });
    for (std::size_t i = 0; i < brushed.values.size(); ++i) {
        const vec3f p = brushed.ball->Points()[i];
        if (p.z < -9.9f) brushed.values[i] = -1;  // a speck
        if (p.z > 9.95f) brushed.values[i] = 1;   // a hole
    }
    ASSERT_TRUE(xMeshLibrary::SmoothBrushedRegion(brushed.ball.get(), brushed.values));
    EXPECT_LT(brushed.At(0, 0), 0);
    EXPECT_GT(brushed.At(31, 0), 0);
    for (float angle = 0; angle < 6; angle += 0.5f) {
        EXPECT_LT(brushed.At(6.5f, angle), 0);
        EXPECT_GT(brushed.At(7.5f, angle), 0);
    }
    // With nothing marked there is no border to work on.
    std::vector<float> none(brushed.values.size(), 1);
    EXPECT_FALSE(xMeshLibrary::SmoothBrushedRegion(brushed.ball.get(), none));
    EXPECT_FALSE(xMeshLibrary::CutBrushedRegion(brushed.ball.get(), none));
}
