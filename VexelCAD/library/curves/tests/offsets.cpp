/*
 * Grows and shrinks curves whose answers can be worked out by hand, and checks radius, height,
 * number of points and order. The wave tests build a curve, offset it and hand the result to
 * ExpectFollowsWave, which works out the right height from a point's direction. Squares, a line
 * and curves that vanish cover the lengths and the empty results.
 */
#include <vtkTransform.h>

#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/curves/shape/CurveOffset.h"
#include "VexelCAD/library/curves/shape/xPolyLineOffset.h"
#include "VexelCAD/library/curves/tests/curves.h"
#include "VexelCAD/library/mesh/TransformPoints.h"

using namespace xMeshLibrary;

namespace {

constexpr float Up[3] = {0, 0, 1};

/// A closed curve that goes up and down twice.
std::vector<vec3f> Wave(int count, float radius) {
    std::vector<vec3f> all = Circle(count, radius);
    // The height depends on the angle alone, so it stays known after the radius has changed: z is
    // 1 at angle 0 and -1 at a quarter turn, on any ring.
    for (vec3f& p : all) p.z = std::cos(2 * std::atan2(p.y, p.x));
    return all;
}

// An empty curve passes, so callers check the number of points first. The tolerance is for
// heights; the one for the radius is fixed.
void ExpectFollowsWave(const std::vector<vec3f>& curve, float radius, float tolerance) {
    for (const vec3f& p : curve) {
        EXPECT_NEAR(std::hypot(p.x, p.y), radius, 0.05);
        EXPECT_NEAR(p.z, std::cos(2 * std::atan2(p.y, p.x)), tolerance);
    }
}

}  // namespace

TEST(CurveOffset, OfASquareWhicheverWayItRuns) {
    std::vector<vec3f> square{{0, 0, 3}, {1, 0, 3}, {1, 1, 4}, {0, 1, 3}};
    for (int turn = 0; turn < 2; ++turn) {
        const auto grown = MakePoints(square), shrunk = MakePoints(square);
        // Starts at a value that neither call should give, so a count that is never written shows
        // up.
        int count = 7;
        CurveOffset(grown, nullptr, 0.5f, 10000, 0.001f, &count);
        EXPECT_EQ(count, 1);
        // Four sides of 1, plus four rounded corners that make one full circle of radius 0.5: 4 +
        // 2 * pi * 0.5.
        EXPECT_NEAR(LoopLength(grown, true), 4 + M_PI, 0.01);
        // The corner at height 4 leaves no trace; a mean height of 3.25 would fail here.
        for (const vec3f& p : Read(grown)) EXPECT_FLOAT_EQ(p.z, 3);
        // The middle of the square is only 0.5 from its sides, so shrinking by 1 leaves nothing.
        CurveOffset(shrunk, nullptr, -1, 10000, 0.001f, &count);
        EXPECT_EQ(count, 0);
        EXPECT_EQ(shrunk->GetNumberOfPoints(), 0);
        // A positive distance must grow the square in the second pass too, where it runs the other
        // way.
        std::reverse(square.begin(), square.end());
    }
}

TEST(CurveOffset, AroundALine) {
    const auto line = MakePoints({{0, 0, 0}, {10, 0, 0}});
    CurveOffset(line, nullptr, 1, ClipperLib::jtRound, 10000, 1, nullptr, ClipperLib::etOpenRound);
    // Two sides of 10 and a half circle of radius 1 around each end.
    EXPECT_NEAR(LoopLength(line, true), 20 + 2 * M_PI, 0.01);
}

TEST(CurveOffset, InAnAxisPlaneKeepsHeightsAndPairsPoints) {
    vtkNew<vtkTransform> tilt;
    tilt->Translate(3, 4, 5);
    tilt->RotateX(40);
    vec3f axis(0, 0, 1);
    // The axis has to turn with the curve, or the offset would run in the wrong plane.
    TransformNormals(axis.data(), 1, tilt, false);
    for (const bool matchPoints : {false, true})
        for (const bool repeats : {false, true}) {
            auto points = Wave(120, 5);
            if (repeats) points.push_back(points[0]);
            const auto curve = MakePoints(points), result = MakePoints({});
            TransformPoints(curve, tilt, false);
            CurveOffsetInAxisPlane(curve, result, 1, axis.data(), matchPoints, 2, 5, 10);
            ASSERT_EQ(result->GetNumberOfPoints(), curve->GetNumberOfPoints());
            ASSERT_EQ(static_cast<std::size_t>(curve->GetNumberOfPoints()), points.size());
            TransformPoints(result, tilt, true);
            // The input is brought back as well, to show that offsetting left it at radius 5.
            TransformPoints(curve, tilt, true);
            const auto offset = Read(result), inner = Read(curve);
            ExpectFollowsWave(offset, 6, 0.1f);
            ExpectFollowsWave(inner, 5, 1e-3f);
            // The offset alone makes 1. Pairs three of the 120 steps out of place would be about
            // 1.3 apart.
            for (std::size_t i = 0; i < inner.size(); ++i) EXPECT_LT(distance(offset[i], inner[i]), 1.2);
            EXPECT_EQ(repeats, distance(offset.front(), offset.back()) < 1e-6);
        }
}

TEST(CurveOffset, ThatLeavesNothingIsEmptyAndTheCurveStays) {
    const auto circle = MakePoints(Circle(30, 2)), result = MakePoints({}), line = MakePoints({{0, 0, 0}, {1, 0, 0}});
    CurveOffsetInAxisPlane(circle, result, -3, Up, true, 2, 5, 5);
    EXPECT_EQ(result->GetNumberOfPoints(), 0);
    EXPECT_EQ(Read(circle), Circle(30, 2));
    CurveOffsetInAxisPlane(line, result, 1, Up, true, 2, 5, 5);
    EXPECT_EQ(result->GetNumberOfPoints(), 0);

    // Holds a point beforehand, so that an empty result proves it was cleared.
    const auto output = MakePoints({{7, 7, 7}});
    xPolyLineOffset(circle, -3, Up, 40).Update(output);
    EXPECT_EQ(output->GetNumberOfPoints(), 0);
}

TEST(CurveOffset, RingsWidenAtTheCurvesHeights) {
    const auto curve = MakePoints(Wave(120, 5));
    const auto rings = CurveVolumeOffsetsInAxisPlane(curve, 2, Up, 4, true, 5, 2, 0.1f);
    ASSERT_EQ(rings.size(), 4u);
    for (std::size_t k = 0; k < rings.size(); ++k) {
        EXPECT_EQ(rings[k]->GetNumberOfPoints(), 120);
        // Four rings share the width of 2, which puts them at radius 5.5, 6, 6.5 and 7.
        ExpectFollowsWave(Read(rings[k].get()), 5 + 0.5f * float(k + 1), 0.2f);
        // Point 30 of 120 sits a quarter turn along; a ring that started elsewhere or ran
        // backwards would have it too far away.
        EXPECT_LT(distance(Read(rings[k].get())[30], Read(curve)[30]), 0.5f * float(k + 1) + 0.3f);
    }
    EXPECT_TRUE(CurveVolumeOffsetsInAxisPlane(MakePoints({}), 2, Up, 4, true, 5, 2, 0.1f).empty());
    EXPECT_TRUE(CurveVolumeOffsetsInAxisPlane(MakePoints({{1, 1, 1}, {1, 1, 1}}), 2, Up, 4, true, 5, 2, 0.1f).empty());
}

TEST(PolyLineOffset, HasTheWantedPointsAndHeights) {
    const auto curve = MakePoints(Wave(200, 5)), output = MakePoints({});
    xPolyLineOffset(curve, 1, Up, 80).Update(output);
    EXPECT_EQ(output->GetNumberOfPoints(), 80);
    ExpectFollowsWave(Read(output), 6, 0.1f);
    // Distance 0 must still resample the 200 points to 80.
    xPolyLineOffset(curve, 0, Up, 80).Update(output);
    EXPECT_EQ(output->GetNumberOfPoints(), 80);
    ExpectFollowsWave(Read(output), 5, 0.01f);
}
