/*
 * Tests the extraction, measuring and protection of curves and surfaces on small shapes whose
 * results can be worked out by hand. Many tests start from a fresh copy of the same square and
 * line, because the functions change the mesh they are given. Others build a cube, balls or a
 * strip and compare counts of points, lines or triangles. Degenerate input, such as empty points
 * or a mask of the wrong size, is checked beside the ordinary cases.
 */
#include "VexelCAD/library/curves/meshes/CurveDistances.h"
#include "VexelCAD/library/curves/meshes/ExtractContour.h"
#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/meshes/ExtractCurvesOnMesh.h"
#include "VexelCAD/library/curves/meshes/ExtractMaxMesh.h"
#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/curves/tests/curves.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

using namespace xMeshLibrary;
using testing::Each;
using testing::ElementsAre;
using testing::FloatEq;
using testing::Pair;

namespace {

/// A closed unit square, a line of length 5 above it, and a point.
xPolyDataPtr SquareAndLine() {
    // The square measures 3 along its given points and 4 with its closing edge. The tests below
    // rely on both numbers.
    return MakeLines({{{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, true}, {{{0, 0, 3}, {5, 0, 3}}, false}});
}

}  // namespace

TEST(ExtractCurves, EachHasItsOwnPointsAndStaysClosed) {
    TCurves curves;
    const xPolyDataPtr lines = SquareAndLine();
    ExtractCurves(lines.get(), curves);
    ASSERT_EQ(curves.size(), 2u);
    EXPECT_EQ(curves[0]->GetNumberOfPoints(), 4);
    EXPECT_TRUE(IsCurveClosed(curves[0].get()));
    EXPECT_FALSE(IsCurveClosed(curves[1].get()));
    // Index 2 is past the last curve. The mesh is input and output at once and has to keep both
    // lines.
    ExtractCurve(lines.get(), 2, lines.get());
    EXPECT_EQ(lines->Lines().size(), 2);
}

TEST(ExtractCurves, ChoosesByLengthHeightAndDistance) {
    const float point[3] = {0, 0, 4}, down[3] = {0, 0, -1};
    // Each call has to leave the square alone. With true the longest curve is the square, although
    // the line is longer at 5 against 4; with false the line counts as the longest and is removed.
    // Likewise the point at height 4 is 1 from the line and 4 from the square, yet true picks the
    // square. Along the downward axis the square's height 0 beats the line's -3.
    const std::function<void(xPolyData*)> keepsSquare[] = {
        [](xPolyData* m) { ExtractLongestCurve(m, true); },
        [](xPolyData* m) { RemoveLongestCurve(m, false); },
        [](xPolyData* m) { ExtractMinZCurve(m, nullptr, false); },
        [&](xPolyData* m) { ExtractMaxCurveAlongAxis(m, down, false); },
        [&](xPolyData* m) { ExtractClosestCurve(m, point, true); },
        [](xPolyData* m) {
            ExtractClosestCurve(m, MakePoints({{0, 0, 0}}), false, 10);
        },
        [](xPolyData* m) {
            RemoveClosestCurve(m, MakePoints({{0, 0, 3}}), 1, false, 10);
        }};
    for (const auto& keep : keepsSquare) {
        const xPolyDataPtr lines = SquareAndLine();
        keep(lines.get());
        EXPECT_EQ(lines->GetNumberOfPoints(), 4);
        EXPECT_TRUE(IsCurveClosed(lines.get()));
        // A single curve stays.
        RemoveClosestCurve(lines.get(), MakePoints({{0, 0, 0}}), 1, false, 10);
        EXPECT_FALSE(ExtractClosestCurve(lines.get(), MakePoints({{0, 0, 0}}), false, 10));
        EXPECT_EQ(lines->GetNumberOfPoints(), 4);
    }
}

TEST(ExtractCurves, FiltersShortOnesWithoutTheirClosingPiece) {
    const xPolyDataPtr lines = SquareAndLine();
    // The square counts as 3 here, and a length equal to the limit is kept. The limit 3.5 then
    // drops the square, and 9 drops the line of length 5 too, which leaves no points.
    FilterShortCurves(lines.get(), 3);
    EXPECT_EQ(lines->Lines().size(), 2);
    FilterShortCurves(lines.get(), 3.5f);
    EXPECT_EQ(lines->Lines().size(), 1);
    FilterShortCurves(lines.get(), 9);
    EXPECT_FALSE(lines->HasPoints());
}

TEST(CurveDistances, MeasureEachCurve) {
    const xPolyDataPtr lines = SquareAndLine();
    TCurveValues lengths, distances;
    ExtractCurveDistances(lines.get(), lengths);
    // Here the closing edge counts, so the square measures 4 and not 3 as in the filter.
    EXPECT_THAT(lengths, ElementsAre(Pair(0, FloatEq(4)), Pair(1, FloatEq(5))));
    ExtractCurveToPointsDistances(lines.get(), MakePoints({{0, 0, 1}}), distances, 10);
    // The point at height 1 is 1 above the square's corner and 2 below the start of the line.
    EXPECT_THAT(distances, ElementsAre(Pair(0, FloatEq(1)), Pair(1, FloatEq(2))));
    // The middle of the closing edge lies on a curve, but not on a line of two points.
    EXPECT_THAT(
        ExtractCurveToPointsStatistic(MakePoints({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}}), MakePoints({{1, 1, 0}}), 1),
        Pair(0, 0));
    // With two points the distance runs to the nearer end, so the middle of a line of length 2
    // gives 1.
    EXPECT_THAT(ExtractCurveToPointsStatistic(MakePoints({{0, 0, 0}, {2, 0, 0}}), MakePoints({{1, 0, 0}}), 1),
                Pair(1, 0));
    const auto none = MakePoints({});
    constexpr float None = std::numeric_limits<float>::max();
    // Without points the result is the largest float, which compares as farther than a real
    // distance.
    EXPECT_EQ(ExtractCurveToPointsDistance(none, none, 10), None);
    EXPECT_EQ(ExtractCurveToMeshDistance(none, MakeCube().get()), None);
}

TEST(ExtractContour, OfABallIsACircleAndOfNothingIsEmpty) {
    const xPolyDataPtr ball = MakeBall(60), section = SquareAndLine();
    // A ball of radius 10 cut at height 6 gives a circle of radius 8, as 100 - 36 = 64. The plane
    // at height 11 misses it. The normal has length 3, so it needn't be a unit vector.
    const double origin[3] = {0, 0, 6}, normal[3] = {0, 0, 3}, above[3] = {0, 0, 11};
    ExtractContour(ball.get(), section.get(), origin, normal);
    ASSERT_TRUE(IsCurveClosed(section.get()));
    for (const vec3f& p : section->Points()) {
        EXPECT_NEAR(p.z, 6, 1e-3);
        EXPECT_NEAR(std::hypot(p.x, p.y), 8, 0.02);
    }
    ExtractContour(ball.get(), section.get(), above, normal);
    // The contour of the first cut has to be gone, not left over from the earlier call.
    EXPECT_FALSE(section->HasPoints());
}

TEST(ExtractCurvesOnMesh, BridgesGapsAndOpensCurves) {
    const xPolyDataPtr cube = MakeCube(), output = MakePolyData();
    // The first curve loses its point at height 2 and closes over the gap with three points. The
    // second keeps two points and becomes open. The third has one point on the cube, which makes
    // no curve.
    const xPolyDataPtr lines = MakeLines({{{{0.2f, 0.5f, 1}, {0.4f, 0.5f, 1}, {0.5f, 0.5f, 2}, {0.6f, 0.5f, 1}}, true},
                                          {{{0.5f, 0.5f, 3}, {0.1f, 0.1f, 1}, {0.1f, 0.2f, 1}}, true},
                                          {{{5, 5, 5}, {6, 5, 5}, {0, 0, 1}}, false}});
    TCurves curves;
    ExtractCurvesOnMesh(lines.get(), cube.get(), curves, 0.1);
    ASSERT_EQ(curves.size(), 2u);
    EXPECT_EQ(curves[0]->GetNumberOfPoints(), 3);
    EXPECT_TRUE(IsCurveClosed(curves[0].get()));
    EXPECT_FALSE(IsCurveClosed(curves[1].get()));
    ExtractCurvesOnMesh(lines.get(), cube.get(), output.get(), 0.1);
    EXPECT_EQ(output->Lines().size(), 2);
}

TEST(ExtractMaxMesh, PicksThePieceThatReachesFarthest) {
    const xPolyDataPtr both = MakePolyData(), output = MakePolyData(), rest = MakePolyData();
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& ball : {MakeBall(8, 1), MakeBall(12, 1, {0, 0, 5})}) {
        // Triangle ids count from the start of their own ball, so those of the second ball are
        // shifted by the points already stored.
        const long long first = static_cast<long long>(points.size());
        for (const auto& [a, b, c] : ball->Triangles()) triangles.push_back({a + first, b + first, c + first});
        points.insert(points.end(), ball->Points().begin(), ball->Points().end());
    }
    const xPolyDataPtr mesh = MakeMesh(points, triangles);
    const float up[3] = {0, 0, 1};
    ExtractMaxMeshAlongAxis(mesh.get(), output.get(), up, false, rest.get());
    // The ball of 12 reaches height 6 and is picked; the ball of 8 goes to the rest.
    EXPECT_EQ(output->GetNumberOfPolys(), MakeBall(12)->GetNumberOfPolys());
    EXPECT_EQ(rest->GetNumberOfPolys(), MakeBall(8)->GetNumberOfPolys());
    // With true the choice turns round, and the lower ball wins along the same axis.
    ExtractMaxMeshAlongAxis({output.get(), rest.get()}, mesh.get(), up, true);
    EXPECT_EQ(mesh->GetNumberOfPolys(), rest->GetNumberOfPolys());
}

TEST(Protections, GrowByRings) {
    // A strip of ten squares; the point 0 is at its end.
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    // Points 2i and 2i + 1 lie opposite each other, which makes 22 points in two rows.
    for (int i = 0; i < 11; ++i) points.insert(points.end(), {{float(i), 0, 0}, {float(i), 1, 0}});
    for (long long i = 0; i < 20; i += 2) triangles.insert(triangles.end(), {{i, i + 2, i + 3}, {i, i + 3, i + 1}});
    const xPolyDataPtr strip = MakeMesh(points, triangles);
    TProtection mask;
    // The given point is 3 away from the strip, yet the nearest mesh point is still marked.
    FillPointsProtection(strip.get(), MakePoints({{-3, 0, 0}}), mask, false);
    EXPECT_EQ(CountProtected(mask), 1);
    TProtection one = mask, three = mask, wrong(5, 1);
    ExpandProtection(strip.get(), one, 0);
    // Zero rings act as one: point 0 gains its neighbours 1, 2 and 3. Three rings add two more
    // points twice, 4 + 2 + 2 = 8.
    EXPECT_EQ(CountProtected(one), 4);
    ExpandProtection(strip.get(), three, 3);
    EXPECT_EQ(CountProtected(three), 8);
    ExpandProtection(strip.get(), wrong, 1);
    // A mask of 5 values doesn't fit the 22 points and is left as it was.
    EXPECT_THAT(wrong, Each(1));
    FillPointsProtection(strip.get(), MakePoints({{-3, 0, 0}}), mask, true);
    EXPECT_EQ(CountProtected(mask), 0);
    FillBorderProtection(strip.get(), mask);
    // The strip has no inner points, so its whole outline is protected.
    EXPECT_EQ(CountProtected(mask), 22);
}

TEST(Protections, NearAnotherSurface) {
    const xPolyDataPtr cube = MakeCube();
    const xPolyDataPtr near =
        MakeMesh({{0.5f, 0.5f, 1.00005f}, {0.5f, 0.5f, 1.0002f}, {0.5f, 0.5f, 0.5f}}, {{0, 1, 2}});
    TProtection mask, none;
    FillMeshProtection(near.get(), cube.get(), mask);
    // The default tolerance lies between 0.00005 and 0.0002. The third point is in the middle of
    // the cube, so being inside doesn't count as near.
    EXPECT_THAT(mask, ElementsAre(1, 0, 0));
    FillMeshProtection(near.get(), cube.get(), none, 0);
    EXPECT_THAT(none, Each(0));
    // A closed surface has no border edges.
    FillBorderProtection(cube.get(), none);
    EXPECT_EQ(CountProtected(none), 0);
}

TEST(Protections, Unite) {
    TProtection result{9};
    UnionProtections({}, result);
    EXPECT_THAT(result, ElementsAre(9));
    UnionProtections({{0, 2, 0}, {1, 1, 0}}, result);
    // A 2 isn't lowered by the 1 of the other mask.
    EXPECT_THAT(result, ElementsAre(1, 2, 0));
    UnionProtections({{0, 1}, {1, 1, 1}}, result);
    // The second mask has another size and is passed over; otherwise the first value would be 1.
    EXPECT_THAT(result, ElementsAre(0, 1));
}
