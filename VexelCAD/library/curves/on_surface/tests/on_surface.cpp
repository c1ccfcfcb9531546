/*
 * Checks projection on a ball and resampling of an ellipse beside a circle, on shapes whose right
 * answers are known. The projection test reuses one output for all calls, so each step also shows
 * whether old points were replaced or kept. The resampling test changes its curve in place.
 */
#include "VexelCAD/library/curves/on_surface/ProjectCurveOnMesh.h"
#include "VexelCAD/library/curves/on_surface/ResampleByDistance.h"
#include "VexelCAD/library/curves/tests/curves.h"

using namespace xMeshLibrary;

TEST(ProjectCurveOnMesh, OutwardsFromACentreOrAnAxis) {
    const xPolyDataPtr ball = MakeBall(60, 10);
    const auto curve = MakePoints(Circle(40, 3, {0, 0, 4})), projected = MakePoints({{7, 7, 7}});
    const double origin[3] = {}, up[3] = {0, 0, 2}, above[3] = {0, 0, 30};
    for (const int passes : {0, 10}) {
        ProjectCurveOnMeshViaCenter(curve, ball.get(), projected, passes, origin, nullptr);
        ASSERT_EQ(projected->GetNumberOfPoints(), 40);
        for (const vec3f& p : Read(projected)) EXPECT_NEAR(length(p), 10, 0.03);
    }
    ProjectCurveOnMeshViaCenter(curve, ball.get(), projected, 0, nullptr, up);
    // From the centre, (3,0,4) would land at z = 8; at right angles to the axis it keeps its
    // height of 4.
    for (const vec3f& p : Read(projected)) EXPECT_NEAR(p.z, 4, 0.3);

    const auto beside = MakePoints(Circle(40, 3, {0, 0, 40}));
    const auto before = Read(projected);
    // These rays start above the ball and go further up, so none hits.
    ProjectCurveOnMeshViaCenter(beside, ball.get(), projected, 0, above, nullptr);
    EXPECT_EQ(Read(projected), before);
    EXPECT_FALSE(ball->HasPointNormals());
}

TEST(ResampleByDistance, PairsTheClosestPlaces) {
    // An ellipse comes closest to a circle around it at two places.
    std::vector<vec3f> ellipse = Circle(120, 5);
    for (vec3f& p : ellipse) p.y *= 0.5f;
    // A quarter turn, like the circle's below, so both start alike and the closest places fall on
    // 25 and 75, not on the seam.
    std::rotate(ellipse.begin(), ellipse.begin() + 30, ellipse.end());
    std::vector<vec3f> circle = Circle(100, 6);
    std::rotate(circle.begin(), circle.begin() + 25, circle.end());
    const auto reference = MakePoints(circle), curve = MakePoints(ellipse), few = MakePoints(Circle(9, 1));
    PointsUnequallyOnDistanceResampled(reference, curve);
    ASSERT_EQ(curve->GetNumberOfPoints(), 100);
    for (const int at : {25, 75}) EXPECT_LT(distance(Read(curve)[at], circle[at]), 1.2);
    for (const vec3f& p : Read(curve)) EXPECT_LT(length(p), 5.1);
    // One point short of the least number, so the curve has to stay as it is.
    PointsUnequallyOnDistanceResampled(reference, few);
    EXPECT_EQ(few->GetNumberOfPoints(), 9);
}
