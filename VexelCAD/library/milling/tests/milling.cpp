/*
 * Checks milling and joining on bodies whose volumes can be worked out by hand. The helpers make a
 * block of 10 x 10 x 6, 600 mm3 with its top at z = 6, and curves at that height with the tool
 * pointing down. The cases compare the removed volume with a formula, or check that a cut is
 * refused or finds nothing to touch.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/milling/MillingCut.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

xPolyDataPtr Block() {
    xPolyDataPtr block = MakeCube();
    for (vec3f& p : block->Points()) p = {10 * p.x, 10 * p.y, 6 * p.z};
    return block;
}

/// From x = a to b over the top of the block.
milling::path Straight(float a, float b, float y = 5) {
    // Going towards larger x, the tool clears towards larger y; with `a` and `b` swapped it clears
    // the other way.
    milling::path way{{}, {0, 0, -1}};
    for (int i = 0; i <= 100; ++i) way.curve.emplace_back(a + (b - a) * i / 100, y, 6);
    return way;
}

/// Around a corner of the block, turning left.
milling::path Arc(float radius, double from, double to) {
    // With `from` below `to` the ways point to the centre and the room is about `radius`. The
    // other way round they spread and nothing limits them.
    milling::path way{{}, {0, 0, -1}};
    for (int i = 0; i <= 200; ++i) {
        const double turn = from + (to - from) * i / 200;
        way.curve.emplace_back(ml::vec3d(radius * std::cos(turn), radius * std::sin(turn), 6));
    }
    return way;
}

}  // namespace

TEST(Milling, TakesAwayWhatLiesLeftOfTheCurve) {
    struct Case {
        const char* name;
        milling::path way;
        TMillingSubtractorParams tool;
        double removed;  ///< mm3
    };
    // What a round foot of radius 0.5 leaves standing in the cross-section: its square less a
    // quarter disc, about 0.054 mm2. Over the block's length of 10 that is 0.54 mm3, just more
    // than the tolerance below.
    const double corner = 0.25 * (1 - M_PI / 4);
    for (const Case& c :
         {Case{"left", Straight(-2, 12), {.depth = 2}, 10 * (5 * 2 - corner)},
          Case{"right", Straight(12, -2), {.depth = 2}, 10 * (5 * 2 - corner)},
          Case{"flat", Straight(-2, 12), {.depth = 2, .flatPercentage = 100}, 10 * 5 * 2},
          Case{"offset", Straight(-2, 12), {.depth = 2, .flatPercentage = 100, .offset = 0.5f}, 10 * 4.5 * 1.5},
          Case{"leaning",
               Straight(-2, 12),
               {.depth = 2, .angle = 3, .flatPercentage = 100},
               10 * (10 - 2 * std::tan(3 * M_PI / 180))},
          Case{"around a corner", Arc(5, -0.5, 2.2), {.depth = 2, .flatPercentage = 100}, 2 * M_PI * 25 / 4}}) {
        SCOPED_TRACE(c.name);
        TMillingSubtractorParams tool = c.tool;
        // Rounded edges would change the volume that the formulas give.
        tool.cutRoundness = 0;
        const auto body = Block();
        const auto milled = milling::Subtract(body.get(), c.way, tool);
        ASSERT_TRUE(milled) << milled.error().text;
        ASSERT_TRUE(*milled);
        const xPolyDataPtr& left = (*milled)->body;
        EXPECT_NEAR(600 - left->ComputeVolume(), c.removed, 0.5);
        EXPECT_TRUE(ml::topology::is_closed(left->Triangles(), *left->point_poly_connectivity()));
        EXPECT_EQ(body->ComputeVolume(), 600);
    }
}

TEST(Milling, TellsWhetherTheEdgesAreRound) {
    for (const float wall : {0.1f, 0.2f}) {  // the thinner one leaves no room for them
        const auto shell = MakeBall(60, 4), hollow = MakeBall(60, 4 - wall);
        ASSERT_TRUE(xMeshLibrary::Combine(shell.get(), hollow.get(), BooleanDifference, Job::Silent()));
        milling::path way = Straight(6, -6, -3);
        for (vec3f& p : way.curve) p.z = 4;
        const auto sharp = milling::Subtract(shell.get(), way, {.cutRoundness = 0}),
                   round = milling::Subtract(shell.get(), way, {.cutRoundness = 0.1f});
        ASSERT_TRUE(sharp && *sharp && round && *round) << wall;
        // Ties the flag to a real change of volume, without fixing which wall can be rounded.
        EXPECT_EQ((*round)->isRounded,
                  std::abs((*round)->body->ComputeVolume() - (*sharp)->body->ComputeVolume()) > 1e-3)
            << wall;
    }
}

TEST(Milling, RefusesACurveThatEndsWithin) {
    const auto body = Block();
    EXPECT_FALSE(milling::Subtract(body.get(), Straight(-2, 5), {}));
    // The floor ends 5.5 beside the curve, at y = 7.5, which is still inside the block. From y = 5
    // it ends at 10.5, past the side at 10, so the cases above go through.
    EXPECT_FALSE(milling::Subtract(body.get(), Straight(-2, 12, 2), {})) << "it clears only five millimetres";
    const auto beside = milling::Subtract(body.get(), Straight(-2, 12, 11), {});
    ASSERT_TRUE(beside) << beside.error().text;
    EXPECT_FALSE(*beside) << "nothing was touched";
    EXPECT_FALSE(milling::Subtract(body.get(), {{{0, 0, 0}}, {0, 0, -1}}, {}));
}

TEST(Milling, FindsBendsThatAreTooTight) {
    // The radius of 1 gives a limit of 1.05, which lies between the two arcs of 0.8 and 1.2.
    const TMillingSubtractorParams tool{.diameter = 2};
    EXPECT_EQ(milling::FindTightBends(Arc(0.8f, 0, 3), tool).size(), 1U);
    EXPECT_TRUE(milling::FindTightBends(Arc(1.2f, 0, 3), tool).empty());
    EXPECT_TRUE(milling::FindTightBends(Arc(0.8f, 3, 0), tool).empty()) << "the tool runs around it";
}

TEST(Milling, JoinsAnotherBodyOrCutsItOut) {
    const auto block = Block();
    // Half a ball of radius 2, about 16.8 mm3. Centred on the top face it adds or removes just
    // that; centred at z = 9 it reaches down to 7 and misses the block.
    const double half = 2 * M_PI / 3 * 8;
    for (const auto& [subtract, place, change] :
         {std::tuple(false, vec3f(5, 5, 6), half), {true, vec3f(5, 5, 6), -half}, {true, vec3f(5, 5, 9), 0.}}) {
        const auto made = milling::Attach(block.get(), MakeBall(60, 2, place).get(), subtract, 0);
        ASSERT_TRUE(made) << made.error().text;
        ASSERT_EQ(made->has_value(), change != 0) << "the last one doesn't touch it";
        if (*made) {
            EXPECT_NEAR((*made)->body->ComputeVolume(), 600 + change, 0.2);
        }
    }
}
