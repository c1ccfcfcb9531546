/*
 * Measures flat shapes numerically: a shape is turned into signed depths, positive inside, and the
 * samples inside are counted and compared with areas known from geometry. The shapes come from
 * brush strokes, from the positive region of a function and from explicit rings. The last test
 * reads the depths themselves.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "VexelCAD/library/volume/PlaneShape.h"

using ml::vec3d;

namespace {

double Area(const PlaneShape& shape) {
    const PlaneDepths depths(shape, 1, 0.1);
    double inside = 0;
    for (double x = -20; x < 20; x += 0.05)
        for (double y = -20; y < 20; y += 0.05) inside += depths.At(x, y) > 0;
    return inside * 0.05 * 0.05;
}

}  // namespace

TEST(PlaneShape, CoversWhatABrushPassesAndClosesItsRings) {
    const double disc = std::numbers::pi * 4;
    EXPECT_NEAR(Area(PlaneShape::Stroke({{1, 2, 0}}, 2)), disc, 0.2);
    // The brush runs 6 out and 6 back over the same strip, which must count once: a 6 x 4
    // rectangle plus two half discs.
    EXPECT_NEAR(Area(PlaneShape::Stroke({{-3, 0, 0}, {3, 0, 0}, {-3, 0, 0}}, 2)), disc + 6 * 4, 0.2);
    PlaneShape::Line ring;
    // The last angle is 90 * 0.07 = 6.3, just past a full turn of 6.283, so the stroke's ends
    // overlap and enclose a hole of radius 7.
    for (int i = 0; i <= 90; ++i) ring.emplace_back(8 * std::cos(i * 0.07), 8 * std::sin(i * 0.07), 0);
    const PlaneShape painted = PlaneShape::Stroke(ring, 1);
    EXPECT_NEAR(Area(painted), std::numbers::pi * (81 - 49), 1);
    EXPECT_NEAR(Area(painted.WithoutHoles()), std::numbers::pi * 81, 1);
}

TEST(PlaneShape, KeepsThePiecesThatWerePainted) {
    const auto discs = [](const vec3d& p) {
        return std::max(2 - std::hypot(p.x + 5, p.y), 3 - std::hypot(p.x - 5, p.y));
    };
    const PlaneShape both = PlaneShape::Where(discs, {-10, -10, 0}, {10, 10, 0}, 0.3);
    EXPECT_NEAR(Area(both), std::numbers::pi * (4 + 9), 0.5);
    EXPECT_NEAR(Area(both.PiecesAt({{4, 1, 0}})), std::numbers::pi * 9, 0.4);
    // The origin is 5 away from both centres and so outside both discs.
    EXPECT_TRUE(both.PiecesAt({{0, 0, 0}}).IsEmpty());
    // A box that cuts through them closes them there.
    EXPECT_NEAR(Area(PlaneShape::Where(discs, {-10, 0, 0}, {10, 10, 0}, 0.3)), std::numbers::pi * (4 + 9) / 2, 2);
}

TEST(PlaneDepths, TellHowFarTheBorderIs) {
    const PlaneDepths depths(
        PlaneShape({{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, {{4, 4, 0}, {6, 4, 0}, {6, 6, 0}, {4, 6, 0}}}), 1,
        0.1);
    EXPECT_NEAR(depths.At(0.5, 5), 0.5, 0.01);
    EXPECT_NEAR(depths.At(-0.25, 5), -0.25, 0.01);
    EXPECT_NEAR(depths.At(5, 4.5), -0.5, 0.01);  // in the hole
    // The border is 2 away here, but depths stop at the given limit of 1, as they do at -1 far
    // outside.
    EXPECT_NEAR(depths.At(2, 2), 1, 0.01);
    EXPECT_NEAR(depths.At(50, 50), -1, 0.01);
}
