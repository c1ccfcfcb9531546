/*
 * Tests the triangulation by the properties that its result must have, on random points and on
 * small shapes with a known area. Check does the main work: it compares sides, neighbours, circles
 * and segments with exact predicates, where a tolerance would hide errors. The random generators
 * have fixed seeds, so a failure can be repeated. One triangulation object serves many runs within
 * a test, which also shows that nothing remains from the run before.
 */
#include "VexelCAD/library/plane/triangulate.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>

#include "VexelCAD/library/exact/predicates.h"

using namespace ml::plane;
using ml::exact::InCircle, ml::exact::Orient2D;

namespace {

// The area has a sign: a triangle that turns right would be subtracted.
double Area(const std::vector<point>& p, std::span<const triangle> triangles) {
    double sum = 0;
    for (const auto& [a, b, c] : triangles)
        sum += ((p[b][0] - p[a][0]) * (p[c][1] - p[a][1]) - (p[b][1] - p[a][1]) * (p[c][0] - p[a][0])) / 2;
    return sum;
}

/// All points, given and added, of a triangulation that holds: triangles turn left, lie side to side, have empty
/// circles except across segments, and the sides that a segment lies on lead from its first point to its last.
std::vector<point> Check(const triangulation& t, std::vector<point> points, const std::vector<segment>& segments) {
    // Corners of triangles may name added points, whose numbers follow those of the given ones.
    points.insert(points.end(), t.added().begin(), t.added().end());
    std::map<segment, int> sides;
    const auto triangles = t.triangles();
    for (int i = 0; i < static_cast<int>(triangles.size()); ++i) {
        const triangle& c = triangles[i];
        EXPECT_GT(Orient2D(points[c[0]].data(), points[c[1]].data(), points[c[2]].data()), 0);
        for (int k = 0; k < 3; ++k) {
            // A side has a direction, and two triangles that turn left run through a common side
            // in opposite ways. If the same direction comes twice, triangles overlap.
            EXPECT_TRUE(sides.emplace(segment{c[k], c[(k + 1) % 3]}, i).second);
            const int other = t.neighbour(i, k);
            // Across a segment the circle need not be empty, and at the border there is nothing to
            // compare.
            if (other < 0 || t.segment_on(i, k) >= 0) continue;
            // Two of these corners are shared and give 0. The third may lie on the circle too, as
            // the four corners of a square do.
            for (const int q : triangles[other])
                EXPECT_LE(InCircle(points[c[0]].data(), points[c[1]].data(), points[c[2]].data(), points[q].data()), 0);
        }
    }
    for (int i = 0; i < static_cast<int>(triangles.size()); ++i)
        for (int k = 0; k < 3; ++k) {
            // Side k leads from corner k to the next one, so the neighbour must own the same side
            // reversed, or be -1 if no triangle does.
            const auto twin = sides.find({triangles[i][(k + 1) % 3], triangles[i][k]});
            EXPECT_EQ(t.neighbour(i, k), twin == sides.end() ? -1 : twin->second);
        }
    // Walks along sides of triangles from one end to the other, since a segment may be broken up
    // by points that lie on it. The ends are looked up with used_for, as another point at the same
    // place may stand for them.
    for (const auto& [a, b] : segments) {
        int at = t.used_for(a);
        const int end = t.used_for(b);
        // The limit ends the walk if the triangulation is broken; the check after the loop then
        // fails.
        for (int steps = 0; at != end && steps < 1000; ++steps) {
            int reached = -1;
            for (const auto& [side, i] : sides)
                for (const auto& [from, to] : {side, segment{side[1], side[0]}})
                    if (from == at && Orient2D(points[at].data(), points[end].data(), points[to].data()) == 0 &&
                        std::hypot(points[to][0] - points[end][0], points[to][1] - points[end][1]) <
                            std::hypot(points[at][0] - points[end][0], points[at][1] - points[end][1]))
                        reached = to;
            if (reached < 0) break;
            at = reached;
        }
        EXPECT_EQ(at, end);
    }
    return points;
}

}  // namespace

TEST(Triangulate, PointsOfAnyKind) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0, 10);
    triangulation t;
    for (int round = 0; round < 60; ++round) {
        // From 3 points in the first round to 873 in the last.
        const int count = 3 + round * round / 4;
        std::vector<point> points(count);
        for (point& p : points) {
            p = {place(random), place(random)};
            if (round % 3 == 1) p = {std::floor(p[0]), std::floor(p[1])};  // many at one place
            if (round % 3 == 2) p = {std::cos(std::floor(p[0] * 9)), std::sin(std::floor(p[0] * 9))};  // on a circle
        }
        // Small rounds may have their points in one line or at one place, which is no failure.
        if (t.run(points) != outcome::ok) continue;
        Check(t, points, {});
        // By now the 100 places of the grid are well filled, so the hull is the square from 0 to 9
        // with area 81. The coordinates are whole numbers, so the sum has no rounding error.
        if (round % 3 == 1 && count > 600) {
            EXPECT_EQ(Area(points, t.triangles()), 81);
        }
    }
}

TEST(Triangulate, SegmentsAndTheirCrossings) {
    std::mt19937 random(2);
    triangulation t;
    int whole = 0;
    for (int round = 0; round < 400; ++round) {
        const int size = round % 2 ? 1000000 : 6;  // on a small grid nearly everything touches
        std::uniform_int_distribution<int> place(0, size), id(0, 9 + round / 10);
        std::vector<point> points(10 + round / 10);
        // A seventh has no exact double, so points in one line on the grid may be slightly off it
        // after the division.
        for (point& p : points) p = {place(random) / 7., place(random) / 7.};
        std::vector<segment> segments(1 + round % 12);
        // Both ends may be the same point, and a segment may come twice.
        for (segment& s : segments) s = {id(random), id(random)};
        const outcome result = t.run(points, segments);
        if (result == outcome::ok) {
            ++whole;
            Check(t, points, segments);
        } else if (result == outcome::crossed) {
            const auto [first, second] = t.crossing();
            EXPECT_NE(first, second);
        }
        // Without segments the triangles fill the hull, which gives the area to compare with.
        if (t.run(points) != outcome::ok) continue;
        const double area = Area(points, t.triangles());
        ASSERT_EQ(t.run(points, segments, {.split_crossings = true}), outcome::ok);
        // Added crossings are rounded and may lie beside their segments, so Check gets no segments
        // here. The area may differ by rounding for the same reason.
        EXPECT_NEAR(Area(Check(t, points, {}), t.triangles()), area, 1e-9 * area);
        if (result == outcome::ok) {
            EXPECT_TRUE(t.added().empty());
        }
    }
    // Makes sure that the branch with the strict check was really taken, and often.
    EXPECT_GT(whole, 50);
}

TEST(Triangulate, LoopsWithHoles) {
    // A square of 10 with a hole of 4 in it, in the hole an island of 2, beside it a loop that shares a side.
    std::vector<point> points;
    std::vector<segment> loops;
    // With left the corners run anticlockwise; without it x and y change places and they run
    // clockwise, which makes a hole for the winding count.
    const auto square = [&](double x, double y, double size, bool left) {
        const int first = static_cast<int>(points.size());
        for (const auto& [i, k] : std::initializer_list<segment>{{0, 0}, {1, 0}, {1, 1}, {0, 1}})
            points.push_back({x + (left ? i : k) * size, y + (left ? k : i) * size});
        for (int i = 0; i < 4; ++i) loops.push_back({first + i, first + (i + 1) % 4});
    };
    square(0, 0, 10, true);
    square(3, 3, 4, false);
    square(4, 4, 2, true);
    square(10, 0, 10, true);
    triangulation t;
    ASSERT_EQ(t.run(points, loops, {.what = keep::inside}), outcome::ok);
    // 100 - 16 + 4 for the nested squares, and 100 for the one beside them.
    EXPECT_DOUBLE_EQ(Area(points, t.triangles()), 188);
    ASSERT_EQ(t.run(points, loops, {.what = keep::wound}), outcome::ok);
    EXPECT_DOUBLE_EQ(Area(points, t.triangles()), 188);
    square(5, 5, 10, true);  // overlaps all: with `wound` the union remains
    ASSERT_EQ(t.run(points, loops, {.what = keep::wound, .split_crossings = true}), outcome::ok);
    points.insert(points.end(), t.added().begin(), t.added().end());
    // The new square covers 5 to 15 both ways. Above y = 10 it adds 10 * 5 = 50. In the hole it
    // covers 2 * 2 = 4, of which 1 belongs to the island already, so 3 are added.
    EXPECT_NEAR(Area(points, t.triangles()), 188 + 50 + 3, 1e-9);
}

TEST(Triangulate, LongSegmentThroughManyPoints) {
    std::mt19937 random(3);
    std::uniform_real_distribution<double> place(0, 1);
    std::vector<point> points(20000);
    for (point& p : points) p = {place(random), place(random)};
    // Both ends lie outside the unit square, so the segment has to cut through the triangles all
    // the way across.
    points.push_back({-0.1, 0.3});
    points.push_back({1.1, 0.71});
    const std::vector<segment> segments{{20000, 20001}};
    triangulation t;
    ASSERT_EQ(t.run(points, segments), outcome::ok);
    int on = 0;
    for (int i = 0; i < static_cast<int>(t.triangles().size()); ++i)
        for (int k = 0; k < 3; ++k) on += t.segment_on(i, k) == 0;
    // No random point lies on the segment, so it is a single side, seen once from each of its two
    // triangles.
    EXPECT_EQ(on, 2);
}

TEST(Triangulate, WhatCantBeDone) {
    triangulation t;
    const std::vector<point> line{{0, 0}, {1, 1}, {1, 1}, {3, 3}};
    EXPECT_EQ(t.run(line), outcome::flat);
    EXPECT_EQ(t.run({}), outcome::flat);
    EXPECT_EQ(t.run(std::vector<point>{{0, 0}, {1, NAN}, {1, 1}}), outcome::bad_input);
    // The points are in one line as well, but numbers out of range are reported first.
    EXPECT_EQ(t.run(line, std::vector<segment>{{0, 4}}), outcome::bad_input);
    // The first side and the third are the diagonals of a square and meet in its middle.
    EXPECT_EQ(t.run_polygon(std::vector<point>{{0, 0}, {1, 1}, {1, 0}, {0, 1}}), outcome::crossed);
    EXPECT_TRUE(t.triangles().empty());
}
