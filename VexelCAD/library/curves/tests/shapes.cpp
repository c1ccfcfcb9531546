/*
 * Tests resampling, smoothing, polygon measures, intersection and alignment on squares and circles
 * whose results can be worked out by hand. Moved and Turned derive variants of a shape: another
 * place or size, another first point, another direction. Many functions write into a point set
 * passed by the caller, so several tests also check whether the input stayed as it was or what
 * became of the old output.
 */
#include <vtkTransform.h>

#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/points/xPolyLineInterpolationBase.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/curves/shape/PlanarCurvesIntersect.h"
#include "VexelCAD/library/curves/shape/Polygon2D.h"
#include "VexelCAD/library/curves/tests/curves.h"
#include "VexelCAD/library/mesh/TransformPoints.h"

using namespace xMeshLibrary;
using testing::Each;
using testing::ElementsAre;
using testing::Pair;

namespace {

constexpr float Up[3] = {0, 0, 1};
// Runs counterclockwise seen from +z and doesn't repeat its first point; the tests on turn and
// area rely on both.
const std::vector<vec3f> Square{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};

std::vector<vec3f> Moved(std::vector<vec3f> points, const vec3f& by, float scale = 1) {
    // Scales about the origin first and shifts afterwards, so the shift itself is not scaled.
    for (vec3f& p : points) p = p * scale + by;
    return points;
}

std::vector<vec3f> Turned(std::vector<vec3f> points, long start, bool reverse) {
    // Reversing comes second, which puts the chosen start at the end: 0 1 2 3 with start 1 becomes
    // 1 2 3 0, and then 0 3 2 1.
    std::rotate(points.begin(), points.begin() + start, points.end());
    if (reverse) std::reverse(points.begin(), points.end());
    return points;
}

}  // namespace

TEST(ResamplePolyLine, SpacesPointsEvenly) {
    vtkNew<vtkPoints> out;
    // A length of 3 and four points make steps of 1. The third point lands inside the longer
    // segment, where the input has none.
    SamplePolyLine(MakePoints({{0, 0, 0}, {1, 0, 0}, {3, 0, 0}}), 4, out, false);
    EXPECT_THAT(Read(out), ElementsAre(IsNear(vec3f(0, 0, 0), 1e-6), IsNear(vec3f(1, 0, 0), 1e-6),
                                       IsNear(vec3f(2, 0, 0), 1e-6), IsNear(vec3f(3, 0, 0), 1e-6)));
    const auto square = MakePoints(Square);
    SamplePolyLine(square, 5, out, true);
    // On a closed curve the last sample repeats the first, so five points make four steps of 1.
    // The closing point must not be added to the input.
    EXPECT_EQ(Read(out).back(), Square[0]);
    EXPECT_EQ(square->GetNumberOfPoints(), 4);
}

TEST(ResamplePolyLine, DegenerateCurvesHaveDefinedPoints) {
    const vec3f a(1, 2, 3);
    // These curves have no length, and a count of 1 leaves no step between samples; either could
    // end in a division by zero. Every sample has to be the point itself.
    for (const auto& points : {std::vector<vec3f>{a}, std::vector<vec3f>{a, a}, std::vector<vec3f>{a, a, a}})
        for (const bool closed : {false, true})
            for (const int count : {1, 7}) {
                vtkNew<vtkPoints> out;
                SamplePolyLine(MakePoints(points), count, out, closed);
                EXPECT_EQ(out->GetNumberOfPoints(), count);
                EXPECT_THAT(Read(out), Each(a));
            }
}

TEST(ResamplePolyLine, FollowsAnotherCurvesSpacing) {
    const auto target = MakePoints({{0, 0, 0}, {4, 0, 0}, {9, 0, 0}});
    // The first curve has its middle point at 1/4 of its length. On the second, 9 long, that is
    // 2.25; its own middle point at 4 is gone.
    PointsEquallyResampled(MakePoints({{0, 0, 0}, {0, 1, 0}, {0, 4, 0}}), target);
    EXPECT_THAT(Read(target), ElementsAre(vec3f(0, 0, 0), IsNear(vec3f(2.25f, 0, 0), 1e-6), vec3f(9, 0, 0)));

    const auto reference = MakePoints(Circle(36, 1)), loop = MakePoints(Circle(50, 3));
    PointsClosedEquallyResampled(reference, loop);
    // The loop takes over the number of points of the reference, 36 instead of 50, so that id 9 is
    // again a quarter turn.
    ASSERT_EQ(loop->GetNumberOfPoints(), 36);
    EXPECT_EQ(reference->GetNumberOfPoints(), 36);
    EXPECT_THAT(Read(loop)[9], IsNear(vec3f(0, 3, 0), 0.02));
}

TEST(PolyLineInterpolation, ByAngle) {
    const xPolyLineInterpolationBase curve(MakePoints({{1, 0, 0}, {0, 1, 5}, {0, -1, 0}}), true, Up, vec3f().data());
    // Seen from the centre, the points lie at 0, 90 and 270 degrees. Locations are shares of the
    // last angle and begin with the second point: 90 / 270, then 1. The height of 5 has no
    // influence.
    EXPECT_NEAR(curve.GetLocations()[0], 1 / 3., 1e-6);
    EXPECT_EQ(curve.GetLocations()[1], 1);
    vec3f p(7, 7, 7), tangent;
    // Past the last location, at 1, nothing is written.
    curve.Evaluate(1.5f, p.data());
    EXPECT_EQ(p, vec3f(7, 7, 7));
    curve.Evaluate(curve.GetLocations()[0], p.data(), tangent.data());
    EXPECT_THAT(p, IsNear(vec3f(0, 1, 5), 1e-6));
}

TEST(SmoothPoints, HeightsOfAClosedCurveAndOpenOnes) {
    const auto loop = MakePoints({{1, 0, 0}, {0, 1, 1}, {-1, 0, 0}, {0, -1, 1}});
    SmoothPointsAlongAxis(loop, Up, 1, 1);
    // Each height becomes the mean of itself and its two neighbours, wrapping around at the ends:
    // (1 + 0 + 1) / 3 and (0 + 1 + 0) / 3. x and y stay.
    EXPECT_THAT(Read(loop), ElementsAre(IsNear(vec3f(1, 0, 2 / 3.f), 1e-6), IsNear(vec3f(0, 1, 1 / 3.f), 1e-6),
                                        IsNear(vec3f(-1, 0, 2 / 3.f), 1e-6), IsNear(vec3f(0, -1, 1 / 3.f), 1e-6)));
    const auto open = MakePoints({{0, 0, 0}, {1, 3, 0}, {2, 0, 0}, {3, 0, 0}});
    SmoothPointsOpen(open, 1, 1);
    // The inner points become (0 + 3 + 0) / 3 = 1 and (3 + 0 + 0) / 3 = 1 in y, while the ends
    // stay in place.
    EXPECT_THAT(Read(open), ElementsAre(vec3f(0, 0, 0), IsNear(vec3f(1, 1, 0), 1e-6), IsNear(vec3f(2, 1, 0), 1e-6),
                                        vec3f(3, 0, 0)));
    // Stronger smoothing must not pull in the end point either, hence the exact comparison.
    SmoothPointsOpen(open, 2, 9);
    EXPECT_EQ(Read(open)[3], vec3f(3, 0, 0));
}

TEST(Polygon2D, AreaAndTurn) {
    const auto square = MakePoints(Square), reversed = MakePoints(Turned(Square, 0, true));
    EXPECT_EQ(Polygon2DArea(square), 1);
    // The area has no sign: the direction of the curve doesn't show in it.
    EXPECT_EQ(Polygon2DArea(reversed), 1);
    EXPECT_EQ(Polygon2DArea(MakePoints({{0, 0, 0}, {1, 1, 0}, {2, 2, 0}})), 0);
    const float center[3] = {0.5f, 0.5f, 0}, down[3] = {0, 0, -1};
    long long start = 7;
    // True means counterclockwise seen against the given axis, so reversing either the curve or
    // the axis turns the answer around.
    EXPECT_TRUE(PointsCWCCW(square, center, Up, nullptr, start));
    EXPECT_FALSE(PointsCWCCW(reversed, center, Up, nullptr, start));
    EXPECT_FALSE(PointsCWCCW(square, center, down, nullptr, start));
    EXPECT_FALSE(PointsCWCCW(MakePoints({{1, 0, 0}}), center, Up, nullptr, start));
    // It began at 7, so one of the calls has written the 0.
    EXPECT_EQ(start, 0);
}

TEST(Polygon2D, ConvexHull) {
    auto points = Square;
    // An inner point, one on a side, a second copy of a corner at another height and a NaN: none
    // of them may reach the hull.
    points.insert(points.end(), {{0.5f, 0.5f, 9}, {0.5f, 0, 0}, {1, 1, 5}, {std::nanf(""), 0, 0}});
    const auto hull = MakePoints({{9, 9, 9}});
    GrahamScanConvexHull2D(MakePoints({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}), hull);
    // Three points are too few here, and the output keeps its single old point. The last case
    // below differs: four points of which two are distinct empty it.
    EXPECT_EQ(hull->GetNumberOfPoints(), 1);
    GrahamScanConvexHull2D(MakePoints(points), hull);
    // The hull runs clockwise from the lower left corner, and the doubled corner keeps the height
    // of its first copy.
    EXPECT_THAT(Read(hull), ElementsAre(vec3f(0, 0, 0), vec3f(0, 1, 0), vec3f(1, 1, 0), vec3f(1, 0, 0)));
    GrahamScanConvexHull2D(MakePoints({{2, 0, 0}, {0, 0, 0}, {3, 0, 0}, {1, 0, 0}}), hull);
    EXPECT_THAT(Read(hull), ElementsAre(vec3f(0, 0, 0), vec3f(3, 0, 0)));
    GrahamScanConvexHull2D(MakePoints({{1, 1, 0}, {1, 1, 0}, {1, 1, 0}, {2, 0, 0}}), hull);
    EXPECT_EQ(hull->GetNumberOfPoints(), 0);
}

TEST(Polygon2D, MeanAxisOfACircleIsItsCentre) {
    const auto circle = Circle(12, 3, {1, 2, 0});
    std::vector<vec3f> inward;
    for (const vec3f& p : circle) inward.push_back(vec3f(1, 2, 0) - p);
    // One normal points outwards and finds no centre on its side.
    inward[3] = -inward[3];
    const auto centers = MakePoints(circle);
    Polygon2DMeanAxisCenterPoints(MakePoints(circle), MakePoints(circle), MakePoints(inward), centers);
    EXPECT_THAT(Read(centers)[0], IsNear(vec3f(1, 2, 0), 1e-4));
    // Such a point gets zeros and doesn't keep the position it had in the output.
    EXPECT_THAT(Read(centers)[3], IsNear(vec3f(), 1e-6));
}

TEST(PlanarCurvesIntersect, InAnyPlane) {
    vtkNew<vtkTransform> tilt;
    tilt->Translate(3, 4, 5);
    tilt->RotateX(50);
    const auto place = [&](const std::vector<vec3f>& curve) {
        const auto points = MakePoints(curve);
        TransformPoints(points, tilt, false);
        return points;
    };
    vec3f normal(0, 0, 1);
    // The normal has to turn with the curves, as the functions work in the plane it defines.
    TransformNormals(normal.data(), 1, tilt, false);
    const auto square = place(Square);
    const auto common = PlanarCurvesIntersect(square, place(Moved(Square, {0.5f, 0, 0})), normal.data(), 10000);
    // Stops the test if there is no curve, because the first one is read next.
    ASSERT_EQ(common.size(), 1u);
    TransformPoints(common[0].get(), tilt, true);
    EXPECT_NEAR(Polygon2DArea(common[0].get()), 0.5, 1e-3);

    // True doesn't mean that the curves overlap: a square half outside and one far away both give
    // true. Only the small one from 0.2 to 0.7, which lies wholly inside, gives false.
    EXPECT_TRUE(PlanarCurvesIntersectArea(square, place(Moved(Square, {0.5f, 0, 0})), normal.data(), 10000));
    EXPECT_TRUE(PlanarCurvesIntersectArea(square, place(Moved(Square, {5, 0, 0})), normal.data(), 10000));
    EXPECT_FALSE(PlanarCurvesIntersectArea(square, place(Moved(Square, {0.2f, 0.2f, 0}, 0.5f)), normal.data(), 10000));
    const auto line = place({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}});
    // A line encloses no area, so there is nothing in common to return.
    EXPECT_TRUE(PlanarCurvesIntersect(square, line, normal.data(), 10000).empty());
}

TEST(CheckPointsOrientation, CurvesTurnAndStartAlike) {
    // The first curve starts at 120 degrees and runs counterclockwise. The second starts at 90
    // degrees and runs clockwise, because of the reversal.
    const auto a = MakePoints(Turned(Circle(12, 5), 4, false)), b = MakePoints(Turned(Circle(24, 6), 7, true));
    const float y[3] = {0, 1, 0};
    const auto done = CheckPointsOrientationAndShift({a, b}, nullptr, Up, y, true, true, true, true);
    // Each pair holds the old id of the new first point and whether the curve was reversed. In the
    // first curve, the point along y was the last of 12, id 11; in the second it was already in
    // front, but the direction was wrong.
    EXPECT_THAT(done, ElementsAre(Pair(11, false), Pair(0, true)));
    EXPECT_THAT(Read(a)[0], IsNear(vec3f(0, 5, 0), 1e-5));
    EXPECT_THAT(Read(b)[0], IsNear(vec3f(0, 6, 0), 1e-5));
    EXPECT_THAT(Read(a)[3], IsNear(vec3f(-5, 0, 0), 1e-5));
    // 6 of 24 points make the same quarter turn as 3 of 12, so both curves now run the same way.
    EXPECT_THAT(Read(b)[6], IsNear(vec3f(-6, 0, 0), 1e-5));

    const auto c = MakePoints(Turned(Circle(24, 6), 3, true));
    CheckPointsOrientationAndTangentShift({a, c}, nullptr, Up, true, true, false, true);
    // The radii are 5 and 6, so only the directions of the first points can agree.
    EXPECT_THAT(normalized(Read(c)[0]), IsNear(normalized(Read(a)[0]), 1e-4));
    EXPECT_TRUE(CheckPointsOrientationAndShift({}, nullptr, Up, y, true, true, true, true).empty());
}

TEST(AppendPoints, KeepsNormalsOnlyWhenAllHaveThem) {
    const xPolyDataPtr cube = MakeCube(), ball = MakeBall(4), target = MakePolyData();
    AppendPoints({cube.get(), ball.get()}, target.get());
    EXPECT_EQ(target->GetNumberOfPoints(), 8 + ball->GetNumberOfPoints());
    // Neither mesh has normals yet. After both have computed theirs, the same target must hold one
    // normal for each point.
    EXPECT_FALSE(target->GetPointData()->GetNormals());
    cube->ComputeNormals(false);
    ball->ComputeNormals(false);
    AppendPoints({cube.get(), ball.get()}, target.get());
    EXPECT_EQ(target->GetPointData()->GetNormals()->GetNumberOfTuples(), target->GetNumberOfPoints());
}
