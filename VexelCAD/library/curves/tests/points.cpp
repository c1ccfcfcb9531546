/*
 * Feeds small point sets with known answers to the measuring, fitting and searching functions for
 * points and polylines. Each test also covers input where an answer is missing or ambiguous, such
 * as empty sets, zero directions, repeated points or ties, and pins down what comes back then.
 * Results often arrive through output arguments, so some are filled with a marker value first to
 * tell "left alone" from "written".
 */
#include "VexelCAD/library/curves/points/ClosestOnPolyLine.h"
#include "VexelCAD/library/curves/points/ClosestPoints.h"
#include "VexelCAD/library/curves/points/DropLoops.h"
#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/curves/points/PointsAlongAxis.h"
#include "VexelCAD/library/curves/points/PrincipalAxes.h"
#include "VexelCAD/library/curves/tests/curves.h"

using namespace xMeshLibrary;
using testing::ElementsAre;
using testing::Pair;

TEST(PointStatistics, OfNoneOneAndMany) {
    const auto none = MakePoints({}), one = MakePoints({{1, 2, 3}}), circle = MakePoints(Circle(60, 5, {1, 2, 3}));
    float center[3], mean, smallest;
    EXPECT_FALSE(PointsCenterAndRadii(none, center, mean, &smallest));
    // The radius is set to 0 even though the call reports failure.
    EXPECT_EQ(smallest, 0);
    ASSERT_TRUE(PointsCenterAndRadii(circle, center, mean, &smallest));
    EXPECT_NEAR(mean, 5, 1e-5);
    EXPECT_NEAR(smallest, 5, 1e-5);
    EXPECT_NEAR(PointsRadiiByCenter(circle, true), 5, 1e-5);
    EXPECT_EQ(LoopLength(one, true), 0);
    EXPECT_EQ(MeanDistanceBetweenPoints(none, one), 0);

    double middle[3], bounds[6] = {};
    EXPECT_EQ(PointsBoundsAndCenter(none, middle, bounds), 0);
    // A single point gives 0 just as no points do, so the returned value can't tell the two apart.
    EXPECT_EQ(PointsBoundsAndCenter(one, middle, bounds), 0);
    EXPECT_THAT(middle, ElementsAre(1, 2, 3));
}

TEST(PointStatistics, Lengths) {
    const auto corner = MakePoints({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
    EXPECT_FLOAT_EQ(LoopLength(corner, false), 2);
    // Closing the curve adds the way back from (1, 1) to (0, 0), which is the square root of 2.
    EXPECT_FLOAT_EQ(LoopLength(corner, true), 2 + std::sqrt(2.f));
    const auto a = MakePoints({{0, 0, 0}}), b = MakePoints({{1, 0, 0}, {3, 0, 0}});
    // The order of the arguments matters. The values fit a mean over the points of the second set,
    // each measured to its closest point in the first: (1 + 3) / 2 = 2 here, and 1 the other way
    // round.
    EXPECT_EQ(MeanDistanceBetweenPoints(a, b), 2);
    EXPECT_EQ(MeanDistanceBetweenPoints(b, a), 1);
}

TEST(PrincipalAxes, MeanAxisFollowsTheTurn) {
    std::vector<vec3f> square{{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}};
    float center[3] = {}, axis[3];
    PointsMeanAxis(MakePoints(square), center, axis);
    EXPECT_THAT(axis, IsNear(vec3f(0, 0, 1), 1e-6));
    // The same points in reverse order must flip the axis, so its sign tells which way a curve
    // turns.
    std::reverse(square.begin(), square.end());
    PointsMeanAxis(MakePoints(square), center, axis);
    EXPECT_THAT(axis, IsNear(vec3f(0, 0, -1), 1e-6));
    // Both points lie on one line through the centre and span no area; the axis must come out as
    // zeros, not as NaN.
    PointsMeanAxis(MakePoints({{1, 0, 0}, {2, 0, 0}}), center, axis);
    EXPECT_THAT(axis, ElementsAre(0, 0, 0));
}

TEST(PrincipalAxes, PlanesAndWidths) {
    float normal[3], origin[3];
    FitPlane(MakePoints({{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}}), normal, origin);
    EXPECT_THAT(normal, IsNear(vec3f(0, 0, 1), 1e-6));
    EXPECT_THAT(origin, IsNear(vec3f(0.5f, 0.5f, 1), 1e-6));

    const float up[3] = {0, 0, 1};
    // The rectangle is 4 by 2. Its least width is 2, and the most is the diagonal, the root of 16
    // + 4.
    const auto [least, most] = GetPointsDiameterRange(MakePoints({{2, 1, 0}, {-2, 1, 0}, {-2, -1, 0}, {2, -1, 0}}), up);
    EXPECT_NEAR(least, 2, 1e-4);
    EXPECT_NEAR(most, std::sqrt(20.f), 1e-3);

    std::vector<std::array<float, 3>> directions;
    PointsEigenVectors(MakePoints({{0, 0, 0}, {1, 0, 0}, {3, 0, 0}}), directions);
    ASSERT_EQ(directions.size(), 3u);
    // The direction in which the points spread comes first. Its sign is free, hence the absolute
    // value.
    EXPECT_NEAR(std::abs(directions[0][0]), 1, 1e-6);
}

TEST(ClosestPoints, TheFirstOfEqualPointsWinsAlsoInParallel) {
    std::vector<vec3f> far(120000, vec3f(9, 9, 9));
    // Two equal points, far apart in the list: if the search is split into ranges, they fall to
    // different ones, and the lower id must win whichever range is done first.
    far[10] = far[90000] = {1, 0, 0};
    const auto points = MakePoints(far);
    const float o[3] = {}, x[3] = {1, 0, 0}, none[3] = {};
    EXPECT_EQ(FindClosestPoint(points, o), 10);
    EXPECT_EQ(FindClosestPointOnLine(points, o, x), 10);
    EXPECT_EQ(FindClosestPointOnLineSegment(points, o, x), 10);
    // A zero direction defines no line, which gives -1 instead of some id.
    EXPECT_EQ(FindClosestPointOnLine(points, o, none), -1);
    float distance = 7;
    EXPECT_EQ(FindClosestPoint(MakePoints({}), o, distance), -1);
    // With no points to search, the caller's distance keeps its old value.
    EXPECT_EQ(distance, 7);
}

TEST(ClosestPoints, PairsAndExtremes) {
    const auto a = MakePoints({{0, 0, 0}, {5, 0, 0}}), b = MakePoints({{9, 0, 0}, {6, 0, 0}, {-3, 0, 0}});
    // 5 and 6 are the closest two, at distance 1; both happen to have id 1.
    EXPECT_THAT(FindClosestPairBetweenPoints(a, b), Pair(1, 1));
    EXPECT_THAT(FindClosestPairBetweenPoints(a, MakePoints({})), Pair(-1, -1));
    // Within b, 9 and -3 are 12 apart, the largest distance. The sets a and b have no point in
    // common and give -1 twice.
    EXPECT_THAT(FarthestCorrespondingPointPair(b, b, 1e-12), Pair(0, 2));
    EXPECT_THAT(FarthestCorrespondingPointPair(a, b, 1e-12), Pair(-1, -1));

    const float x[3] = {1, 0, 0}, none[3] = {};
    float point[3];
    MaxPointAlongAxis(b, x, point, false);
    EXPECT_EQ(point[0], 9);
    MaxPointAlongAxis(b, x, point, true);
    EXPECT_EQ(point[0], -3);
    // A zero vector as the last argument must give the same answer as leaving it out.
    MaxPointAlongAxis(b, x, point, false, none);
    EXPECT_EQ(point[0], 9);
}

TEST(ClosestPoints, MatchesNeverRunBackwards) {
    const auto line = MakePoints({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
    // The second argument is both the curve searched and the output, and ends with one point for
    // each of the first. 2.1 matches 2; then 0 would match the start, but a match may not go back,
    // so it stays at 2.
    ClosestPoints(MakePoints({{2.1f, 0, 0}, {0, 0, 0}, {3, 0, 0}}), line);
    EXPECT_THAT(Read(line), ElementsAre(vec3f(2, 0, 0), vec3f(2, 0, 0), vec3f(3, 0, 0)));
}

TEST(ClosestOnPolyLine, ClosedOpenAndDegenerate) {
    const auto square = MakePoints({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    const double beside[3] = {-1, 0.5, 0};
    double near[3] = {7, 7, 7};
    FindClosestPointOnPolyLine(square, beside, near, true);
    EXPECT_THAT(near, ElementsAre(0, 0.5, 0));
    // Without the closing side, the corners (0, 0) and (0, 1) are equally far away, and the first
    // one wins.
    FindClosestPointOnPolyLine(square, beside, near, false);
    EXPECT_THAT(near, ElementsAre(0, 0, 0));
    // Sides without length must not lead to a division by zero.
    FindClosestPointOnPolyLine(MakePoints({{1, 1, 1}, {1, 1, 1}}), beside, near, true);
    EXPECT_THAT(near, ElementsAre(1, 1, 1));

    // The directions have length 2, so distances must not depend on that length. The ray down
    // passes 0.1 beside the lower side; the ray up leaves the square behind, and its closest point
    // is its own start, 5 above.
    const ml::rtree::ray down{{0.25, 0.1, 5}, {0, 0, -2}}, up{{0.25, 0.1, 5}, {0, 0, 2}};
    EXPECT_NEAR(FindClosestPointOnPolyLine(square, down, near, true), 0.1, 1e-6);
    EXPECT_THAT(near, IsNear(vec3f(0.25f, 0, 0), 1e-6));
    EXPECT_NEAR(FindClosestPointOnPolyLine(square, up, near, true), std::hypot(5, 0.1), 1e-6);
    EXPECT_EQ(FindClosestPointOnPolyLine(MakePoints({}), up, near, true), std::numeric_limits<double>::max());
}

TEST(ClosestOnPolyLine, FindsWhatFacesAPointOfTheFirstCurve) {
    const auto inner = MakePoints(Circle(36, 5)), outer = MakePoints(Circle(72, 6));
    float tangent[3] = {-1, 0, 0.5f};  // at a quarter turn
    const float up[3] = {0, 0, 1};
    // The outer circle has twice as many points, so the one facing id 9 is id 18. The tangent
    // comes back without its part along the axis and with length 1.
    EXPECT_THAT(FindClosestPointAlongTangent({inner, outer}, nullptr, up, 9, tangent), ElementsAre(9, 18));
    EXPECT_THAT(tangent, IsNear(vec3f(-1, 0, 0), 1e-6));
}

TEST(PointsAlongAxis, SortsEachSideOfThePlane) {
    std::vector<std::pair<long long, float>> behind, ahead;
    // The length of the axis must not scale the distances: with length 2, a height of 3 still
    // counts as 3.
    float origin[3] = {}, axis[3] = {0, 0, 2};
    const auto points = MakePoints({{0, 0, 3}, {5, 0, -1}, {0, 7, 2}, {0, 0, 0}, {1, 0, -4}});
    OrderedIdsOfPointsAlongOriginAndAxis(origin, axis, points, behind, ahead);
    EXPECT_THAT(ahead, ElementsAre(Pair(2, 2), Pair(0, 3)));
    // Both lists run from the plane outwards, and a point exactly on the plane goes behind.
    EXPECT_THAT(behind, ElementsAre(Pair(3, 0), Pair(1, -1), Pair(4, -4)));
}

TEST(DropLoops, TakesSmallOnesOffALine) {
    std::vector<vec3f> line;
    for (int i = 0; i < 40; ++i) line.emplace_back(10 * std::cos(i * M_PI / 20), 10 * std::sin(i * M_PI / 20), i % 3);
    const std::vector<vec3f> whole = line;
    // The heights jump between 0, 1 and 2, but seen along the axis the line never crosses itself,
    // so nothing may change.
    DropLoops(line, {0, 0, 1});
    EXPECT_EQ(line, whole);
    // After the point (0, 10) the line makes a detour out to about 14.3 and crosses itself on the
    // way back. Of the five new points only the last, at just under 10.1, may stay.
    line.insert(line.begin() + 11, {{3, 12, 0}, {3, 14, 0}, {-3, 14, 0}, {-3, 12, 0}, {2, 9.9f, 0}});
    DropLoops(line, {0, 0, 1});
    EXPECT_LT(line.size(), 45);
    for (const vec3f& p : line) EXPECT_LT(std::hypot(p.x, p.y), 10.1);
}
