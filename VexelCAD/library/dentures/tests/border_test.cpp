/*
 * Tests how a pull reshapes a border and how holes in a scan are found. The first test draws a
 * closed line around an arch and checks which places the pulled line still passes. The second
 * takes triangles out of an arch without holes, then looks for the gap under two borders, one over
 * it and one elsewhere.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "VexelCAD/library/dentures/PullBorder.h"
#include "VexelCAD/library/dentures/ScanHoles.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/volume/tests/arch.h"

using ml::vec3d;

/// A band around an arch: its inner line runs from one end to the other in front of the palate.
TEST(PullBorder, CoversThePalateByOnePullAndMovesTheRimByShortOnes) {
    std::vector<vec3d> border;
    constexpr int Points = 18;
    const auto add = [&](const vec3d& middle, double radius, double from, double to, int count) {
        for (int i = 0; i < count; ++i) {
            const double turn = (from + (to - from) * (i + 0.5) / count) * std::numbers::pi / 180;
            border.push_back(middle + vec3d(std::cos(turn), std::sin(turn), 0) * radius);
        }
    };
    // Runs along the outer line, around one end, back along the inner line and around the other
    // end: 18 + 4 + 18 + 4 points. Index 18 + 4 + 9 = 31 is thus near the middle of the inner
    // line, index 9 near that of the outer one.
    add({}, 30, 0, -180, Points);
    add({-24, 0, 0}, 6, 180, 0, 4);
    add({}, 18, -180, 0, Points);
    add({24, 0, 0}, 6, 180, 0, 4);
    const auto nearest = [](const std::vector<vec3d>& line, const vec3d& p) {
        double least = 100;
        for (const vec3d& q : line) least = std::min(least, distance(p, q));
        return least;
    };
    const vec3d behind(0, 8, 0), front(0, -18, 0), rim(0, -30, 0);
    const int inner = Points + 4 + Points / 2;
    // This pull goes back by about 26 mm, the later one outwards by less than 7.
    const auto palate = dentures::PullBorder(border, inner, behind);
    EXPECT_EQ(palate.front(), behind);
    EXPECT_GT(nearest(palate, front), 10) << "the line in front of the palate is gone";
    EXPECT_LT(nearest(palate, rim), 3) << "the outer one stays";
    const auto wider = dentures::PullBorder(border, Points / 2, {0, -36, 0});
    EXPECT_LT(nearest(wider, front), 3);
    EXPECT_LT(nearest(wider, {30, 0, 0}), 3);
    EXPECT_GT(nearest(wider, rim), 2) << "neighbours come along";
}

TEST(ScanHoles, AreFoundWhereTheBaseCoversThem) {
    const xPolyDataPtr scan = MakeArch({.triangles = 30'000});
    ASSERT_TRUE(dentures::FindHoles(scan.get()).empty());
    const auto points = scan->Points();
    double bounds[6];
    scan->GetBounds(bounds);
    const ml::vec3f side = scan->polygon_tree()->closest({static_cast<float>(bounds[1]) - 8, 0, 100}).point;
    std::vector<ml::triangle_ids> kept;
    // The first corner alone decides, so the rim is ragged and the hole isn't exactly 6 mm across.
    for (const auto& ids : scan->Triangles())
        if (distance(points[ids[0]], side) > 3) kept.push_back(ids);
    scan->SetPolys(ml::vtk::memory::make_polys(kept));
    const auto holes = dentures::FindHoles(scan.get());
    ASSERT_EQ(holes.size(), 1u);
    EXPECT_NEAR(dentures::WidthOf(holes[0]), 5, 1.5);
    const auto around = [&](float x) {
        return dentures::Curve{
            {x - 6, side.y - 6, 0}, {x + 6, side.y - 6, 0}, {x + 6, side.y + 6, 0}, {x - 6, side.y + 6, 0}};
    };
    EXPECT_EQ(dentures::HolesWithin(holes, around(side.x), {0, 0, 1}).size(), 1u);
    // The same square, mirrored to the other side of the arch, covers no hole.
    EXPECT_TRUE(dentures::HolesWithin(holes, around(-side.x), {0, 0, 1}).empty());
}
