/*
 * Checks CutBack on crowns whose right answer is known from formulas: a ball on a stump, a crown
 * over a ledge and a ball without a bottom. Rays compare the outside before and after the cut, and
 * closest points show the depth near the margin and the wall that is left. Two of the tests also
 * pass the result on to FinishCrown, because a cut outside must still join with its bottom.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/library/bottoms/tests/stump.h"
#include "VexelCAD/library/cutback/CutBack.h"

using ml::vec3d;

namespace {

// The ball spans z from -2.5 to 8.5, so its widest place is at z = 3.
constexpr double Radius = 5.5, Middle = 3;

/// A ball for a crown, on a stump by formulas.
struct Case {
    vec3f up;
    xPolyDataPtr bottom, outside;

    explicit Case(const vec3f& direction = {0, 0, 1}) : up(direction) {
        const auto scan = Stump().Scan(), ball = MakeBall(60, Radius, {0, 0, Middle});
        // For a crown that points down, y and z are both negated. That is half a turn about x and
        // no mirroring, so the triangles keep facing outwards.
        if (up.z < 0)
            for (xPolyData* const mesh : {scan.get(), ball.get()})
                for (vec3f& p : mesh->Points()) p = {p.x, -p.y, -p.z};
        auto made = crowns::MakeCrownBottom(scan.get(), up, {.ApplyTool = false});
        if (made) bottom = std::move(*made);
        auto merged = crowns::MergeCrown(ball.get(), bottom.get(), up);
        // Stays null if merging fails, which the first test asserts before it uses the case.
        if (merged) outside = std::move(*merged);
    }
    /// How deep below the whole crown's surface the new one lies, along the ball's radius at that height angle.
    double Depth(xPolyData* cut, double turn, double rise) const {
        // The ray starts in the ball's centre and has length 1, so the difference of the two hits
        // is a depth in mm.
        const vec3d centre(0, 0, Middle * up.z),
            way(std::cos(turn) * std::cos(rise), std::sin(turn) * std::cos(rise), std::sin(rise) * up.z);
        const auto hit = cut->polygon_tree()->first_hit({centre, way}, 1);
        const auto whole = outside->polygon_tree()->first_hit({centre, way}, 1);
        // A miss gives a depth that no expectation accepts, so a hole in either surface fails the
        // test.
        return hit && whole ? whole.t - hit.t : 99;
    }
};

}  // namespace

TEST(CutBack, TakesTheWholeAmountAwayFromTheMarginAndNothingAtIt) {
    for (const float z : {1.f, -1.f}) {
        SCOPED_TRACE(z);
        const Case c({0, 0, z});
        ASSERT_TRUE(c.outside);
        const auto cut = crowns::CutBack(c.outside.get(), c.bottom.get(), c.up, 0.4f, {});
        ASSERT_TRUE(cut) << cut.error().text;
        // The turns wind around the axis while the rise goes from 0.2 to about 1.2 rad, which
        // keeps the rays above the widest place and far from the margin.
        for (int i = 0; i < 200; ++i)
            EXPECT_NEAR(c.Depth(cut->outside.get(), i * 0.7, 0.2 + i * 0.005), 0.8, 0.01) << i;
        EXPECT_NEAR(cut->least, 0.8, 0.02);

        // By the distance from the border, straight and therefore a little less than along the surface.
        const crowns::sheet whole(c.outside.get());
        // The tree holds the border's points and not its line, so distances come out slightly
        // large between them.
        const ml::rtree::points border(whole.At(crowns::LongestBorder(whole)));
        for (const vec3f& p : cut->outside->Points()) {
            const auto foot = c.outside->polygon_tree()->closest(p);
            const double away = std::sqrt(border.closest(foot.point).distance2), depth = std::sqrt(foot.distance2);
            // The ramp runs from 0.25 to 1.17 along the surface. Below 0.2 nothing may be gone,
            // above 1.25 nearly all of the 0.8 must be, and between them only the upper limit
            // counts, as -1 is always met.
            ASSERT_LT(depth, away < 0.2 ? 0.01 : 0.815) << away;
            ASSERT_GT(depth, away > 1.25 ? 0.78 : -1) << away;
        }
        // The smallest wall asked for is 0.4, and the finished crown has to keep it up to
        // rounding.
        const auto crown = crowns::FinishCrown(cut->outside.get(), c.bottom.get(), c.up, 0.4f);
        ASSERT_TRUE(crown) << crown.error().text;
        EXPECT_GE(crown->thinnest, 0.399f);
    }
}

/// The stump's wall is at most 3.3 mm from its axis where the ball is widest: there is a wall of two millimetres.
TEST(CutBack, LeavesTheMinimalThickness) {
    const Case c;
    // At the widest place 5.5 - 3.3 leaves about 2.2 mm. Taking 1.6 would leave 0.6, so the wall
    // of 1.5 must win and only about 0.7 can go.
    const auto cut = crowns::CutBack(c.outside.get(), c.bottom.get(), c.up, 1.5f, {.Shrink = 1.6f});
    ASSERT_TRUE(cut) << cut.error().text;
    EXPECT_LT(cut->least, 1.2f) << "what can't be cut is told";
    for (int i = 0; i < 100; ++i) {
        const double turn = i * 0.7, z = 1.5 + i * 0.02;
        const vec3d way(std::cos(turn), std::sin(turn), 0);
        // Both rays leave the axis horizontally at the same height. A wall measured so is never
        // thinner than the shortest way through it, so the limit of 1.5 must hold here, too.
        const auto in = c.bottom->polygon_tree()->first_hit({{0, 0, z}, way}),
                   out = cut->outside->polygon_tree()->first_hit({{0, 0, z}, way});
        ASSERT_TRUE(in && out);
        EXPECT_GT(out.t - in.t, 1.49) << z;
    }
}

TEST(CutBack, MindsWhatWasPainted) {
    const Case c;
    ShrinkAreas areas;
    // Values are below 0 inside an area: points with x < 1 are to stay, and those with x > 3.5 get
    // their own amount. Each list needs one value per point, in the order of the points.
    for (const vec3f& p : c.outside->Points()) {
        areas.keep.push_back(p.x - 1);       // behind
        areas.custom.push_back(3.5f - p.x);  // in front
    }
    // One amount below the usual 0.8 and one above it, since the two are blended in different
    // ways.
    for (const float own : {0.3f, 1.2f}) {
        const auto cut = crowns::CutBack(c.outside.get(), c.bottom.get(), c.up, 0.4f, {.CustomShrink = own}, areas);
        ASSERT_TRUE(cut) << cut.error().text;
        // At a rise of 0.5 these rays leave the ball at x of about 4.7 to 4.8, well inside the
        // custom area, and the opposite ones end as deep in the area that stays.
        for (const double turn : {-0.2, 0., 0.2}) {
            EXPECT_NEAR(c.Depth(cut->outside.get(), turn, 0.5), own, 0.02);
            EXPECT_NEAR(c.Depth(cut->outside.get(), turn + M_PI, 0.5), 0, 0.01);
        }
    }
    // A list that is one value short no longer fits the points, and CutBack has to refuse it.
    areas.keep.pop_back();
    EXPECT_FALSE(crowns::CutBack(c.outside.get(), c.bottom.get(), c.up, 0.4f, {}, areas));
}

/// As where a crown goes through the gum: from the edge of its inside a ledge leads to the margin, and the outside
/// leaves that at a narrow angle.
TEST(CutBack, LeavesAWallOverALedge) {
    // The outside rises 0.45 mm over the ledge for each mm inwards from the margin, so 0.81 mm of
    // room is reached over the inner edge.
    constexpr float Wide = 1.8f, Opens = 0.45f, Wall = 0.4f;
    for (const float rise : {-0.3f, 0.3f}) {
        SCOPED_TRACE(rise);
        const Case c;
        crowns::sheet inside(c.bottom.get()), outside;
        crowns::loop ring = crowns::LongestBorder(inside);
        const std::vector<vec3f> edge = inside.At(ring);
        // Pushes the edge away from the axis by `out` and lifts it by `up`. Its points must not
        // lie on the axis, as their distance from it is the divisor.
        const auto moved = [&](float out, float up) {
            std::vector<vec3f> places;
            for (const vec3f& p : edge) {
                const float wider = 1 + out / std::hypot(p.x, p.y);
                places.emplace_back(p.x * wider, p.y * wider, p.z + up);
            }
            return places;
        };
        // Adds a ring, joins it to the last one and makes it the next start. The order of the pair
        // depends on the surface: the ledge grows outwards from its ring, while the outside comes
        // back in above it.
        const auto join = [](crowns::sheet& surface, crowns::loop& from, const std::vector<vec3f>& places, bool wider) {
            const crowns::loop to = surface.Add(places);
            wider ? surface.JoinPairs(from, to) : surface.JoinPairs(to, from);
            from = to;
        };
        for (int i = 1; i <= 12; ++i) join(inside, ring, moved(Wide * i / 12, rise * Wide * i / 12), true);
        const std::vector<vec3f> margin = inside.At(ring);
        // The outside starts with its own copies of the margin's points, so both surfaces have a
        // border at the same places.
        ring = outside.Add(margin);
        for (int i = 11; i > 0; --i) {
            const float out = Wide * i / 12;
            join(outside, ring, moved(out, rise * out + Opens * (Wide - out)), false);
        }
        // A straight wall 0.15 mm outside the edge, up to 7 mm above it, then a flat top that runs
        // inwards and is closed by a fan.
        for (int i = 1; i <= 40; ++i) join(outside, ring, moved(0.15f, 1 + 0.15f * i), false);
        for (int i = 1; i <= 27; ++i) join(outside, ring, moved(0.15f - 0.15f * i, 7), false);
        const vec3f top(0, 0, outside.At(ring).front().z);
        const int middle = outside.Add({&top, 1}).front();
        for (std::size_t i = 0; i < ring.size(); ++i)
            outside.triangles.push_back({ring[i], ring[(i + 1) % ring.size()], middle});

        const xPolyDataPtr whole = outside.ToMesh(), seat = inside.ToMesh();
        const auto cut = crowns::CutBack(whole.get(), seat.get(), c.up, Wall, {});
        ASSERT_TRUE(cut) << cut.error().text;
        const ml::rtree::segments line = crowns::ClosedLine(margin);
        for (const vec3f& p : cut->outside->Points()) {
            const float away = std::sqrt(line.closest(p).distance2);
            // At the narrower of the two angles, about 20 degrees, the outside lies about 0.345 mm
            // from the ledge for each mm from the margin. So the wall can't be asked for near the
            // margin: 0.5 mm away 0.145 is enough, and from about 1.14 mm on it must be the full
            // 0.4 less the tolerance.
            ASSERT_GT(std::sqrt(seat->polygon_tree()->closest(p).distance2), std::min(Wall, 0.35f * away) - 0.03f);
        }
        // Far above the ledge the wall is thick enough, and the whole amount has to be gone.
        for (const float z : {4.f, 5.f})
            EXPECT_NEAR(whole->polygon_tree()->first_hit({{0, 0, z}, {1, 0, 0}}).t -
                            cut->outside->polygon_tree()->first_hit({{0, 0, z}, {1, 0, 0}}).t,
                        0.8, 0.02);
        const auto crown = crowns::FinishCrown(cut->outside.get(), seat.get(), c.up, Wall);
        EXPECT_TRUE(crown) << crown.error().text;
    }
}

TEST(CutBack, CutsAPonticBackAllAround) {
    const auto ball = MakeBall(40, 4);
    // Without a bottom and with a wall of 0 nothing holds the cut back, and a closed ball has no
    // margin to fade towards.
    const auto cut = crowns::CutBack(ball.get(), nullptr, {0, 0, 1}, 0, {.Shrink = 0.5f});
    ASSERT_TRUE(cut) << cut.error().text;
    EXPECT_TRUE(ml::topology::is_closed(cut->outside->Triangles(), *cut->outside->point_poly_connectivity()));
    // A ball of radius 4 must become one of 3.5. The tolerance of 1.5 is about 0.01 mm of radius
    // over its surface.
    EXPECT_NEAR(cut->outside->ComputeVolume(), 4. / 3 * M_PI * 3.5 * 3.5 * 3.5, 1.5);
}
