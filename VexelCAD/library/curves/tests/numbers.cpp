/*
 * Tests the plain number and geometry functions with values simple enough to check by hand. The
 * cases cover ordinary results as well as ties, crossed limits, parallel lines and coinciding
 * points. Some results are preset to 7 to show that a function leaves them untouched when it has
 * no answer. Exact comparison is used where the inputs give exact results, and a tolerance for the
 * fitted radius.
 */
#include <gmock/gmock.h>

#include <limits>

#include "VexelCAD/library/curves/numbers/Distances.h"
#include "VexelCAD/library/curves/numbers/FitCircle.h"
#include "VexelCAD/library/curves/numbers/Intersections.h"
#include "VexelCAD/library/curves/numbers/Numbers.h"
#include "VexelCAD/library/curves/numbers/ViewPlanes.h"

using namespace xMathLibrary;
using testing::ElementsAre;
using testing::Pair;

TEST(Numbers, ClampPrefersTheLowerLimit) {
    EXPECT_EQ(Clamp(5, 0, 3), 3);
    // When the limits are crossed the lower one wins, and a value that isn't a number also becomes
    // the lower limit.
    EXPECT_EQ(Clamp(2, 3, 1), 3);
    EXPECT_EQ(Clamp(std::nan(""), 0., 3.), 0);
}

TEST(Numbers, SpacesValuesEvenly) {
    EXPECT_THAT(LinSpace(0., 1., 5), ElementsAre(0, 0.25, 0.5, 0.75, 1));
    // A single value is the start of the range.
    EXPECT_THAT(LinSpace(2., 7., 1), ElementsAre(2));
    // The exact inner values are 3.33 and 6.67. Mode 0 rounds them down, 1 to the nearest and 2
    // up.
    EXPECT_THAT(LinSpace(0.f, 10.f, 4, 0), ElementsAre(0, 3, 6, 10));
    EXPECT_THAT(LinSpace(0.f, 10.f, 4, 1), ElementsAre(0, 3, 7, 10));
    EXPECT_THAT(LinSpace(0.f, 10.f, 4, 2), ElementsAre(0, 4, 7, 10));
}

TEST(Numbers, ListsCombinationsInOrder) {
    EXPECT_THAT(MakeCombi(4, 2), ElementsAre(ElementsAre(1, 2), ElementsAre(1, 3), ElementsAre(1, 4), ElementsAre(2, 3),
                                             ElementsAre(2, 4), ElementsAre(3, 4)));
    // Choosing nothing is one empty combination; choosing more than there are gives none.
    EXPECT_EQ(MakeCombi(3, 0).size(), 1u);
    EXPECT_TRUE(MakeCombi(2, 3).empty());
}

TEST(Numbers, TheSmallestOfEquallyFrequentValuesWins) {
    std::vector<int> tie{3, 1, 3, 2, 1}, none;
    // Both 1 and 3 occur twice. An empty list gives 0.
    EXPECT_EQ(MostFrequent(tie), 1);
    EXPECT_EQ(MostFrequent(none), 0);
}

TEST(Numbers, SmoothingGrowsWithItsStrength) {
    const auto map = [](double value) {
        return SmoothValueIterationsKernelMapping(value, 0, 10, 0, 10, 1, 7, 1.1, 2.5);
    };
    EXPECT_THAT(map(0), Pair(0, 0));
    EXPECT_THAT(map(1), Pair(1, 1));
    EXPECT_THAT(map(5), Pair(5, 2));
    // The value 11 is held at the limit 10, where the second number reaches its upper bound 7.
    EXPECT_THAT(map(11), Pair(10, 7));
}

TEST(Distances, ToSegmentsReportWhereTheFootLies) {
    const double a[3] = {0, 0, 0}, b[3] = {2, 0, 0}, beside[3] = {3, 1, 0};
    double t = 7, near[3];
    // Distances are squared. The foot at t = 1.5 is past the end, so the nearest point is the end
    // b and the result 1 + 1 = 2.
    EXPECT_EQ(DistanceToLine(beside, a, b, t, near), 2);
    EXPECT_EQ(t, 1.5);
    EXPECT_THAT(near, ElementsAre(2, 0, 0));
    t = 7;
    // A segment without length is treated as a point, 9 + 1 = 10, and t isn't written.
    EXPECT_EQ(DistanceToLine(beside, a, a, t, near), 10);
    EXPECT_EQ(t, 7);
}

TEST(Distances, ToPolygons) {
    const double square[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, in[3] = {0.5, 0.5, 0}, out[3] = {2, 0.5, 0};
    double t;
    int edge;
    bool inside;
    // The centre is 0.5 from all four edges, and edge 0 is reported.
    EXPECT_EQ(Distance2Polygon(4, square, in, t, edge, inside), 0.25);
    EXPECT_EQ(edge, 0);
    EXPECT_TRUE(inside);
    EXPECT_EQ(Distance2Polygon(4, square, out, t, edge, inside), 1);
    // The nearest edge runs from point 1 to point 2 and bears the number of its end point.
    EXPECT_EQ(edge, 2);
    EXPECT_FALSE(inside);
    EXPECT_EQ(Distance2Polygon(0, square, out), std::numeric_limits<double>::max());
}

TEST(Distances, BetweenLinesAlsoParallelOnesAndPoints) {
    const double o[3] = {0, 0, 0}, x[3] = {1, 0, 0}, m0[3] = {0, 2, 1}, m1[3] = {0, 2, 2}, p[3] = {2, 2, 1};
    double near1[3], near2[3], t1, t2, det;
    EXPECT_EQ(DistanceBetweenLines(o, x, m0, m1, near1, near2, t1, t2), 4);
    // The lines reach beyond their given points: the second starts at height 1 and needs t = -1 to
    // come down to 0.
    EXPECT_EQ(t2, -1);
    // This overload returns the distance itself, 2, where the other returns its square, 4.
    EXPECT_EQ(DistanceBetweenLines(o, x, m0, m1, 1e-4, near1, near2, det, t1, t2), 2);
    EXPECT_EQ(DistanceBetweenLines(o, x, m0, p, near1, near2, t1, t2), 5);   // parallel
    EXPECT_EQ(DistanceBetweenLines(o, x, m0, m0, near1, near2, t1, t2), 5);  // a point
}

TEST(FitCircle, ThroughThreePoints) {
    const double a[3] = {101, 50, 7}, b[3] = {100, 51, 7}, c[3] = {99, 50, 7};
    double radius = 7, center[3];
    ASSERT_TRUE(FitCircle(a, b, c, radius, center));
    EXPECT_NEAR(radius, 1, 1e-12);
    EXPECT_THAT(center, ElementsAre(100, 50, 7));
    radius = 7;
    // Two equal points define no circle, and the radius stays as it was.
    EXPECT_FALSE(FitCircle(a, a, c, radius, center));
    EXPECT_EQ(radius, 7);
}

TEST(Intersections, OfSegmentsInThePlane) {
    float at[2];
    ASSERT_TRUE(GetLineIntersection(0, 0, 2, 2, 0, 2, 2, 0, at));
    EXPECT_THAT(at, ElementsAre(1, 1));
    // Touching at an end counts as crossing, while parallel segments don't meet.
    EXPECT_TRUE(GetLineIntersection(0, 0, 1, 0, 1, 0, 1, 1, at));
    EXPECT_FALSE(GetLineIntersection(0, 0, 1, 0, 0, 1, 1, 1, at));
}

TEST(Intersections, OfAPlaneAndASegment) {
    const double up[3] = {0, 0, 1}, o[3] = {};
    // A crossing gives 0, also when an end is on the plane. Segments above give 1 and below -1.
    // Parallel ones give 2 within the plane and -2 off it.
    const struct {
        double a[3], b[3];
        int code;
    } cases[] = {{{0, 0, -1}, {0, 0, 1}, 0}, {{0, 0, 1}, {0, 0, 3}, 1}, {{0, 0, -3}, {0, 0, -1}, -1},
                 {{0, 0, 1}, {1, 0, 1}, -2}, {{0, 0, 0}, {1, 0, 0}, 2}, {{0, 0, 0}, {0, 0, 5}, 0}};
    for (const auto& c : cases) {
        double out[3];
        EXPECT_EQ(Plane_Line_Intersect(up, o, c.a, c.b, out), c.code) << c.a[2] << " to " << c.b[2];
    }
}

TEST(Intersections, OfTwoRectangles) {
    const double r1[4][3] = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};
    // This rectangle stands at x = 1 with y from 1 to 3. The other reaches y = 2, so they share
    // the piece from y = 1 to 2.
    const double r2[4][3] = {{1, 1, -1}, {1, 1, 1}, {1, 3, 1}, {1, 3, -1}};
    double a[3], b[3];
    ASSERT_EQ(Rect_Rect_Intersect(r1, r2, a, b), 1);
    EXPECT_THAT(a, ElementsAre(1, 1, 0));
    EXPECT_THAT(b, ElementsAre(1, 2, 0));
    // Rectangles in the same plane have no single line in common and give 0.
    EXPECT_EQ(Rect_Rect_Intersect(r1, r1, a, b), 0);
}

TEST(Intersections, OfARayAndAPlaneBehindItToo) {
    const double n[3] = {0, 0, 2}, p[3] = {0, 0, 5}, o[3] = {1, 1, 0}, down[3] = {0, 0, -1}, flat[3] = {1, 0, 0.001};
    double out[3];
    ASSERT_TRUE(TryRayPlaneIntersection(n, p, o, down, out, 0.01));
    // The ray points down from height 0, so the plane at height 5 is met backwards.
    EXPECT_THAT(out, ElementsAre(1, 1, 5));
    // A slope of 0.001 is under the limit 0.01, and the ray counts as parallel.
    EXPECT_FALSE(TryRayPlaneIntersection(n, p, o, flat, out, 0.01));
}

TEST(ViewPlanes, HoldTheDraggedLineAndTheView) {
    const double a[3] = {0, 0, 0}, b[3] = {1, 0, 0}, view[3] = {0, 0, 1}, p[3] = {5, 5, 5};
    double at[3], normal[3];
    ASSERT_TRUE(ViewLineCutPlaneOrthographic(a, b, view, p, at, normal, 1e-9));
    // The plane contains the x axis and the view along z, so its normal lies along y. The point is
    // dropped onto it and y becomes 0.
    EXPECT_THAT(normal, ElementsAre(0, -1, 0));
    EXPECT_THAT(at, ElementsAre(5, 0, 5));
    // Looking along the line leaves the plane undetermined.
    EXPECT_FALSE(ViewLineCutPlaneOrthographic(a, b, b, p, at, normal, 1e-9));
    EXPECT_FALSE(ViewLineCutPlanePerspective(a, b, b, p, at, normal, 1e-9));
}

TEST(ViewPlanes, CarryVectorsBetweenFrames) {
    const double x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, z[3] = {0, 0, 1}, v[3] = {2, 3, 4};
    double out[3];
    ASSERT_TRUE(MapPlanarVectorBetweenCoordinateSystems(v, x, y, z, y, x, z, out));
    // The parts 2 and 3 go to the new axes y and x, and the part 4 along the normal is dropped. A
    // vector along the normal has nothing left to carry and is refused.
    EXPECT_THAT(out, ElementsAre(3, 2, 0));
    EXPECT_FALSE(MapPlanarVectorBetweenCoordinateSystems(z, x, y, z, x, y, z, out));
}
