/*
 * Cuts balls along closed curves that hover just above them and checks the sides that come out.
 * build() has to succeed before sides are taken; a side can then be taken as often as needed, and
 * lines() needs the very result whose ids it is to use. The curves range from smooth rings over
 * exact mesh edges to shaky strokes, and to those that have to be refused.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/cut/curve_cutter.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

using ml::csg::classification;
using ml::vtk::poly::curve_cutter;

namespace {

/// Counter-clockwise around +z, hovering over a ball of radius 10.
std::vector<vec3f> Ring(double height, int points, double wave = 0, bool closed = true) {
    std::vector<vec3f> ring;
    // `closed` adds one more point, and the modulo makes it equal to the first to the last bit, as
    // a curve counts as closed only then.
    for (int i = 0; i < points + closed; ++i) {
        const double angle = 2 * M_PI * (i % points) / points, z = height + wave * std::sin(5 * angle);
        // Keeps the points at √102, about 10.1, from the centre, which is 0.1 above the ball.
        const double r = std::sqrt(102 - z * z);
        ring.emplace_back(ml::vec3d(r * std::cos(angle), r * std::sin(angle), z));
    }
    return ring;
}

xPolyDataPtr Take(const curve_cutter& cutter, classification side) {
    xPolyDataPtr part = MakePolyData();
    part->ShallowCopy(cutter.take(side, false).mesh);
    return part;
}

}  // namespace

TEST(CurveCutter, TheSidesMeetAlongTheCurve) {
    const xPolyDataPtr ball = MakeBall(60);
    // A wavy ring, one with long straight pieces, the equator, and a tiny cap near the pole.
    for (const auto& ring : {Ring(4, 200, 1.5), Ring(4, 12), Ring(0, 120), Ring(9.9, 40)}) {
        curve_cutter cutter;
        const Status built = cutter.build(ball.get(), ring);
        ASSERT_TRUE(built) << built.error().text;
        const xPolyDataPtr left = Take(cutter, classification::below), right = Take(cutter, classification::above);
        // The 1 is for the equator, where both halves are about equal.
        EXPECT_LT(left->ComputeArea(), right->ComputeArea() + 1);  // the cap above
        EXPECT_GT(left->GetPointsCenter()[2], 0);
        EXPECT_NEAR(left->ComputeArea() + right->ComputeArea(), ball->ComputeArea(), 1e-2);
        const xPolyDataPtr both = Take(cutter, classification::both);
        // Both sides share the points along the cut, so taking them together must leave no seam.
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(both.get()));
        EXPECT_TRUE(xMeshLibrary::IsMeshManifold(both.get()));

        const auto taken = cutter.take(classification::below, false);
        const auto lines = cutter.lines(taken, classification::below);
        ASSERT_EQ(lines.size(), 1);
        EXPECT_EQ(lines[0].front(), lines[0].back());
        std::vector<std::pair<int, int>> border;
        xMeshLibrary::BoundaryEdges(left.get(), border);
        // A loop repeats its first point, so it has one entry more than edges.
        EXPECT_EQ(lines[0].size(), border.size() + 1);
    }
}

TEST(CurveCutter, FollowsPointsAndEdgesOfTheMesh) {
    const xPolyDataPtr ball = MakeBall(60);
    std::vector<vec3f> meridian;  // along edges through both poles and back over the other side
    const auto points = ball->Points();
    meridian.push_back(points[0]);
    // The ball has a pole, 59 rings of 120 points and the other pole. The first points of the
    // rings form one meridian, and those 60 further on the opposite one.
    for (int ring = 0; ring < 59; ++ring) meridian.push_back(points[1 + ring * 120]);
    meridian.push_back(points[points.size() - 1]);
    for (int ring = 58; ring >= 0; --ring) meridian.push_back(points[1 + ring * 120 + 60]);
    meridian.push_back(points[0]);
    curve_cutter cutter;
    ASSERT_TRUE(cutter.build(ball.get(), meridian));
    const auto half = cutter.take(classification::below, false);
    // The curve runs along existing edges, so no triangle is divided and each half gets an equal
    // share of them.
    EXPECT_EQ(half.layout.points.split, half.layout.points.end);  // no new points
    EXPECT_EQ(half.layout.cells.end, ball->GetNumberOfPolys() / 2);
}

TEST(CurveCutter, StandsAWaveringHand) {
    // Back and forth along the edges of a meridian, then over it and back.
    const xPolyDataPtr ball = MakeBall(60);
    std::vector<vec3f> curve = Ring(0.1, 60);
    const auto on = [](double polar, double azimuth) {
        return vec3f(
            ml::vec3d(std::sin(polar) * std::cos(azimuth), std::sin(polar) * std::sin(azimuth), std::cos(polar)) * 10);
    };
    // The distance between mesh points in both directions, so whole numbers of steps fall on
    // points, and 30 steps from the pole is the equator.
    const double step = M_PI / 60;
    std::vector<vec3f> detour;
    for (const double polar : {29.5, 28.2, 28.8, 28.4, 27.1, 28.6, 27.6, 26.5}) detour.push_back(on(polar * step, 0));
    // Less than one step to each side, so these strokes stay in the triangles next to the
    // meridian.
    for (const double azimuth : {0.4, -0.4, 0.6}) detour.push_back(on(27.4 * step, azimuth * step));
    curve.insert(curve.begin() + 1, detour.begin(), detour.end());
    curve_cutter cutter;
    const Status built = cutter.build(ball.get(), curve);
    ASSERT_TRUE(built) << built.error().text;
    const xPolyDataPtr left = Take(cutter, classification::below), right = Take(cutter, classification::above);
    // The ring runs at about z = 0.1, which alone makes the sides differ by some 4π, or 12.6.
    EXPECT_NEAR(left->ComputeArea(), right->ComputeArea(), 15);
    // The strokes must not leave loose slivers on either side.
    EXPECT_EQ(left->GetNumberOfRegions(), 1);
    EXPECT_EQ(right->GetNumberOfRegions(), 1);
}

TEST(CurveCutter, RefusesWhatCantCut) {
    const xPolyDataPtr ball = MakeBall(40);
    std::vector<vec3f> eight, far = Ring(0, 20), undefined = Ring(0, 20), curl = Ring(3, 100);
    for (int i = 0; i <= 100; ++i) {
        const double angle = 2 * M_PI * i / 100;
        // A figure eight that crosses itself at the top of the ball.
        eight.emplace_back(ml::vec3d(4 * std::sin(angle), 4 * std::sin(angle) * std::cos(angle), 9));
    }
    // The sine of 2π isn't exactly 0, so without this the curve would count as open and be refused
    // for the wrong reason.
    eight.back() = eight.front();
    for (vec3f& p : far) p.x += 100;
    undefined[4].y = NAN;
    curve_cutter cutter;
    for (const auto& curve : {eight, far, undefined, Ring(0, 20, 0, false), std::vector<vec3f>{{1, 2, 3}}})
        EXPECT_FALSE(cutter.build(ball.get(), curve));
    // The centres are 21 apart and the radii 10 each, which leaves a gap of 1 that no way on the
    // mesh crosses.
    const xPolyDataPtr other = MakeBall(40, 10, {21, 0, 0});  // beside the first, without touching it
    std::vector<vec3f> points(ball->Points().begin(), ball->Points().end());
    std::vector<ml::triangle_ids> triangles(ball->Triangles().begin(), ball->Triangles().end());
    const long long first = static_cast<long long>(points.size());
    points.insert(points.end(), other->Points().begin(), other->Points().end());
    // The second ball's points follow those of the first, so its ids move up by their number.
    for (const auto& [a, b, c] : other->Triangles()) triangles.push_back({a + first, b + first, c + first});
    const std::vector<vec3f> across{{0, 0, 10}, {21, 0, 10}, {21, 10, 0}, {0, 10, 0}, {0, 0, 10}};
    EXPECT_FALSE(cutter.build(MakeMesh(points, triangles).get(), across));

    Job job;
    job.Cancel();
    EXPECT_EQ(cutter.build(ball.get(), curl, job).error().kind, Failure::Kind::Cancelled);

    // A small curl of the pen is no reason to refuse.
    const vec3f at = curl[50];
    // The pen overshoots point 50 by 0.5, goes up, returns to 0.5 before it, and only then comes
    // to the point itself. `at` is a copy, so the insertion below can't invalidate it.
    const vec3f knot[] = {at + vec3f(0, -0.5f, 0), at + vec3f(0, -0.5f, 0.5f), at + vec3f(0, 0.5f, 0.5f)};
    curl.insert(curl.begin() + 50, std::begin(knot), std::end(knot));
    const Status built = cutter.build(ball.get(), curl);
    ASSERT_TRUE(built) << built.error().text;
    // A cap from z = 3 to the top is 7 high. The tolerance of 8 leaves room for what the knot adds
    // or takes.
    EXPECT_NEAR(Take(cutter, classification::below)->ComputeArea(), 2 * M_PI * 10 * 7, 8);
}
