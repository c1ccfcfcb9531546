/*
 * Seats inlays and onlays in teeth made from formulas, so that gaps, thicknesses and volumes can
 * be compared with calculated ones. `Turn` makes the scans as rings around the z axis, with the
 * margin first. A scan then goes through `MakeCrownBottom`, `MergeCrown` and `FinishCrown`; each
 * result feeds the next, so a test stops at the first that fails. The finished body is measured
 * with rays, by its volume or by its distance from the margin.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bottoms/ContinueTooth.h"
#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/tests/shapes.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// The surface of these rings of radius and height, from the margin inwards.
xPolyDataPtr Turn(const std::vector<std::array<double, 2>>& line, bool closed) {
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    constexpr int Around = 160;
    for (const auto& [r, z] : line)
        for (int k = 0; k < Around; ++k)
            points.push_back(vec3f(vec3d(r * std::cos(2 * M_PI * k / Around), r * std::sin(2 * M_PI * k / Around), z)));
    // `k % Around` closes a ring: after k = 159 comes id(i, 160), which is id(i, 0) again. The
    // rings have to run inwards, or the triangles would look down instead of up.
    const auto id = [&](std::size_t i, int k) { return static_cast<long long>(i) * Around + k % Around; };
    for (std::size_t i = 0; i + 1 < line.size(); ++i)
        for (int k = 0; k < Around; ++k) {
            triangles.push_back({id(i, k), id(i, k + 1), id(i + 1, k + 1)});
            triangles.push_back({id(i, k), id(i + 1, k + 1), id(i + 1, k)});
        }
    if (closed) {
        // Taken before the middle point is added, so it is that point's index.
        const auto last = static_cast<long long>(points.size());
        points.emplace_back(0.f, 0.f, static_cast<float>(line.back()[1]));
        for (int k = 0; k < Around; ++k)
            triangles.push_back({id(line.size() - 1, k), id(line.size() - 1, k + 1), last});
    }
    return MakeMesh(points, triangles);
}

/// A cavity by formulas, in the top of a ball: its margin is a circle of 2.5 mm at z = 0. The walls lean outwards.
struct Hollow {
    double lean = 6, depth = 2, round = 0.4;
    static constexpr double Margin = 2.5, Ball = 6;

    /// The radius at a depth below the margin, above the rounded corner.
    double At(double below) const { return Margin - below * std::tan(lean * M_PI / 180); }

    // With the default sizes the wall ends 1.6 mm below the margin at a radius of 2.33, and the
    // floor begins at a radius of 1.93. A `hole` above zero ends the floor at that radius and
    // leaves it open.
    xPolyDataPtr Scan(double hole = 0) const {
        std::vector<std::array<double, 2>> line;  // radius and height, from the margin to the middle
        const double foot = depth - round, wall = At(foot);
        for (double z = 0; z < foot; z += 0.1) line.push_back({At(z), -z});
        // The corner stops at 75 degrees, because its point at 90 degrees is the first of the
        // floor. A second ring there would give triangles without area.
        for (int k = 0; k < 6; ++k) {
            const double turn = k * M_PI / 12;
            line.push_back({wall - round * (1 - std::cos(turn)), -foot - round * std::sin(turn)});
        }
        for (double r = wall - round; r > std::max(hole, 0.05); r -= 0.1) line.push_back({r, -depth});
        return Turn(line, hole == 0);
    }
};

}  // namespace

TEST(CavityBottom, FillsTheCavityFlushWithTheTooth) {
    const Hollow cavity;
    const auto scan = cavity.Scan();
    // A ball around this height, -5.45, passes through the margin, as 2.5² + 5.45² = 6². The tooth
    // is then shifted by 0.1 mm sideways and upwards, so it misses the margin and the merge has to
    // make up for that.
    const auto middle = static_cast<float>(-std::sqrt(Hollow::Ball * Hollow::Ball - Hollow::Margin * Hollow::Margin));
    const auto tooth = MakeBall(60, Hollow::Ball, {0.1f, 0, middle + 0.1f});
    const auto direction = crowns::FindInsertionDirection(scan.get(), {0, 0, 1});
    ASSERT_TRUE(direction);
    EXPECT_GT(direction->z, 0.9999f);
    const TMilledBottomParams params{.TightHeight = 0.5f};
    using enum crowns::Seat;
    const auto bottom = crowns::MakeCrownBottom(scan.get(), *direction, params, Job::Silent(), {}, Cavity);
    ASSERT_TRUE(bottom) << bottom.error().text;
    const auto outside = crowns::MergeCrown(tooth.get(), bottom->get(), *direction, 0.8f, Job::Silent(), Cavity);
    ASSERT_TRUE(outside) << outside.error().text;
    const auto shell = crowns::MakeMinimalThickness(bottom->get(), *direction, 0.4f, Job::Silent(), Cavity);
    ASSERT_TRUE(shell) << shell.error().text;
    const auto inlay = crowns::FinishCrown(outside->get(), bottom->get(), *direction, 0.4f, Job::Silent(), Cavity);
    ASSERT_TRUE(inlay) << inlay.error().text;
    EXPECT_GE(inlay->thinnest, 0.399f);
    EXPECT_EQ(inlay->body->GetNumberOfRegions(), 1);
    EXPECT_LT(crowns::FindObstacle(bottom->get(), scan.get(), *direction).depth, crowns::TightSeat);

    const auto tree = inlay->body->polygon_tree();
    for (int k = 0; k < 60; ++k) {
        // The 0.01 turns the rays away from the scan's columns of points, which are 2.25 degrees
        // apart. Without it, k = 3 would run along the one at 18 degrees.
        const double turn = 0.01 + k * M_PI / 30, x = std::cos(turn), y = std::sin(turn);
        for (double below = 0.1; below < 1.5; below += 0.1) {
            // The ray starts on the axis inside the inlay and its direction has length 1, so `t`
            // is the inlay's radius at this depth. At 1 mm the cavity's radius is 2.395, so a hit
            // at 2.37 is a gap of 0.025.
            const auto wall = tree->first_hit({{0, 0, -below}, {x, y, 0}});
            ASSERT_TRUE(wall);
            const double gap = cavity.At(below) - wall.t;
            EXPECT_GT(gap, -0.004) << below;
            // Down to `TightHeight`, 0.5 mm, the inlay has to fit closely; deeper it may have more
            // room.
            EXPECT_LT(gap, below < 0.5 ? 0.01 : 0.045) << below;
            const auto least = (*shell)->polygon_tree()->first_hit({{0, 0, -below}, {x, y, 0}});
            if (below > 0.6 && below < 1.1) {
                ASSERT_TRUE(least);
                EXPECT_NEAR(wall.t - least.t, 0.4, 0.05) << "what the inlay has to cover beside the wall, at " << below;
            }
        }
        for (double r = 0; r < 2.45; r += 0.2) {
            // The flat floor reaches out to 1.93 mm, so these rays stay clear of the rounded
            // corner. A `floor.t` of 1.03 is a height of -1.97, which is 0.03 above the floor.
            if (r < 1.4) {
                const auto floor = tree->first_hit({{r * x, r * y, -3}, {0, 0, 1}});
                ASSERT_TRUE(floor);
                EXPECT_NEAR(floor.t - 3 + cavity.depth, 0.03, 0.01) << r;
                const auto least = (*shell)->polygon_tree()->first_hit({{r * x, r * y, -3}, {0, 0, 1}});
                ASSERT_TRUE(least);
                EXPECT_NEAR(least.t - floor.t, 0.4, 0.04) << "what the inlay has to cover, at " << r;
            }
            const auto top = tree->first_hit({{r * x, r * y, 5}, {0, 0, -1}});
            ASSERT_TRUE(top);
            EXPECT_NEAR(5 - top.t, std::sqrt(Hollow::Ball * Hollow::Ball - r * r) + middle, 0.13) << r;
        }
    }
    // The ball is much wider than the margin, so whatever the merge left of it outside would show
    // up here.
    for (const vec3f& p : inlay->body->Points())
        EXPECT_LT(std::hypot(p.x, p.y), Hollow::Margin + 0.03) << "beyond the margin";
}

// The ball's top is at z = 2, and it cuts the plane z = 0 in a circle of 4 mm, since 3² + 4² = 5².
// That is the radius at which the callers' scans end.
static Result<crowns::FinishedCrown> CoverByBall(xPolyData* scan) {
    using enum crowns::Seat;
    const vec3f up(0, 0, 1);
    const auto bottom = crowns::MakeCrownBottom(scan, up, {}, Job::Silent(), {}, Cavity);
    if (!bottom) return tl::unexpected(bottom.error());
    const auto outside =
        crowns::MergeCrown(MakeBall(60, 5, {0, 0, -3}).get(), bottom->get(), up, 0.8f, Job::Silent(), Cavity);
    if (!outside) return tl::unexpected(outside.error());
    return crowns::FinishCrown(outside->get(), bottom->get(), up, 0.4f, Job::Silent(), Cavity);
}

TEST(CavityBottom, ContinuesWhatIsLeftOfTheTooth) {
    const auto dome = [](double from, double to, double top, double width) {
        std::vector<std::array<double, 2>> line;
        for (double r = from; r > to; r -= 0.1) line.push_back({r, top - r * r / width});
        return Turn(line, to < 0.1);
    };
    // `left` is open within 2 mm of the axis; `crown` is a whole, flatter dome. Its middle starts
    // at 2.4 and has to come down to 2, where the parabola of `left` leads. The points of `crown`
    // are changed in place.
    const auto left = dome(5, 2, 2, 8), crown = dome(5, 0.05, 2.4, 20);
    ASSERT_TRUE(crowns::ContinueTooth(*crown, *left));
    for (const vec3f& p : crown->Points()) {
        const double r2 = p.x * p.x + p.y * p.y;
        if (r2 < 9) {
            EXPECT_NEAR(p.z, 2 - r2 / 8, 0.1) << std::sqrt(r2) << " from the middle";
        }
    }
}

TEST(CavityBottom, CoversWhatWasTakenOffTheTop) {
    constexpr double Width = 4;  // from the axis
    std::vector<std::array<double, 2>> line;
    for (double r = Width; r > 0.05; r -= 0.1) line.push_back({r, 0.3 * std::cos(r * M_PI / (2 * Width))});
    const auto scan = Turn(line, true);
    const auto onlay = CoverByBall(scan.get());
    ASSERT_TRUE(onlay) << onlay.error().text;
    // `Cap` is the ball above z = 0: π · 2² · (15 - 2) / 3. `Floor` is the volume under the cosine
    // of the scan, and `Gap` amounts to 0.02 mm over the 50 mm2 within the margin. About 46.5
    // remain.
    constexpr double Cap = 54.5, Floor = 7, Gap = 1;  // mm3
    EXPECT_NEAR(onlay->body->ComputeVolume(), Cap - Floor - Gap, 2);
}

/// Where the margin falls steeply beside the cusp, the crown comes down across its inside.
TEST(CavityBottom, CoversACuspThatWasTakenOff) {
    std::vector<std::array<double, 2>> line;
    for (double r = 4; r > 0.05; r -= 0.1) line.push_back({r, 0});
    const auto scan = Turn(line, true);
    constexpr float Slope = 0.5f;
    // Up to x = 0 the scan stays at height 0, from x = 0.5 on it lies at -1.5, and between them it
    // falls steeply: x = 0.25 gives -0.75. The margin falls with it.
    for (vec3f& p : scan->Points()) p.z = -1.5f * std::clamp(p.x / Slope, 0.f, 1.f);
    scan->PointsModified();
    const auto onlay = CoverByBall(scan.get());
    ASSERT_TRUE(onlay) << onlay.error().text;
    EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(onlay->body.get()));
    const auto tree = onlay->body->polygon_tree();
    const auto points = scan->Points();
    // The 160 has to agree with `Around` in `Turn`.
    for (std::size_t k = 0; k < 160; ++k)  // the first ring is the margin
        EXPECT_TRUE(tree->closest(points[k], 0.01f)) << "the onlay doesn't reach the margin at " << k;
}

TEST(CavityBottom, RefusesAPartialScan) {
    // The floor stops 1 mm from the axis and isn't closed. The error has to mention the hole, so
    // that a failure for another reason doesn't pass.
    const auto scan = Hollow().Scan(1);
    const auto bottom = crowns::MakeCrownBottom(scan.get(), {0, 0, 1}, {}, Job::Silent(), {}, crowns::Seat::Cavity);
    ASSERT_FALSE(bottom);
    EXPECT_NE(bottom.error().text.find("hole"), std::string::npos) << bottom.error().text;
}
