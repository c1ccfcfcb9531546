/*
 * Tests distance fields against shapes whose true distances have a formula, and against small
 * meshes with gaps. `Distances` wraps the call under test, and `WorstError` compares its result
 * with an exact function given by the test. The accuracy test uses a ball and an uneven tube; the
 * other covers caps, unreachable points, repeated seeds and an empty seed list.
 */
#include <gmock/gmock.h>
#include <vtkFloatArray.h>

#include <numbers>

#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

// Larger than any distance on these meshes, so a result equal to it marks a point that was not
// reached.
constexpr float Anywhere = 1000;

using enum TComputeDistanceFieldFromPointsMode;

std::vector<float> Distances(xPolyData& mesh, std::vector<long long> seeds, float cap = Anywhere,
                             TComputeDistanceFieldFromPointsMode mode = EuclideanApproximation) {
    std::vector<float> out;
    xMeshLibrary::ComputeDistanceFieldFromPoints(&mesh, seeds, out, cap, nullptr, mode);
    return out;
}

/// An open tube with quads cut both ways, so that many triangles are far from even.
xPolyDataPtr MakeTube(int around, int along, float radius, float height) {
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (int i = 0; i <= along; ++i)
        for (int k = 0; k < around; ++k) {
            // Turns each row by up to 0.3 of a step, so the quads between rows are skewed by
            // varying amounts.
            const double turn = 2 * M_PI * (k + 0.3 * std::sin(2.0 * i)) / around;
            points.emplace_back(float(radius * std::cos(turn)), float(radius * std::sin(turn)), height * i / along);
        }
    for (int i = 0; i < along; ++i)
        for (int k = 0; k < around; ++k) {
            // The modulo joins the last column to the first: with 80 around, column 79 has column
            // 0 as its neighbour.
            const long long a = i * around + k, b = i * around + (k + 1) % around, c = b + around, d = a + around;
            if ((i + k) % 2) {
                triangles.push_back({a, b, c});
                triangles.push_back({a, c, d});
            } else {
                triangles.push_back({a, b, d});
                triangles.push_back({b, c, d});
            }
        }
    return MakeMesh(points, triangles);
}

/// The largest relative error beyond a few edges from the seed.
template <class Exact>
double WorstError(xPolyData& mesh, long long seed, float near, Exact&& exact,
                  TComputeDistanceFieldFromPointsMode mode = EuclideanApproximation) {
    const std::vector<float> found = Distances(mesh, {seed}, Anywhere, mode);
    const vec3f from = mesh.Points()[seed];
    double worst = 0;
    for (std::size_t i = 0; i < found.size(); ++i) {
        const double truth = exact(from, mesh.Points()[i]);
        // Leaving out near points also keeps the seed, with a true distance of 0, out of the
        // division.
        if (truth > near) worst = std::max(worst, std::abs(found[i] - truth) / truth);
    }
    return worst;
}

TEST(Distances, AreWithinAPercentOnABallAndATube) {
    // The arc on a ball of radius 10: the radius times the angle between the two points.
    const auto onBall = [](vec3f a, vec3f b) { return 10 * std::atan2(length(cross(a, b)), dot(a, b)); };
    const xPolyDataPtr ball = MakeBall(130);
    for (const long long seed : {0, 11000, 17000}) {
        EXPECT_LT(WorstError(*ball, seed, 1, onBall), 0.01) << seed;
        EXPECT_LT(WorstError(*ball, seed, 1, onBall, VirtualSource), 0.03) << seed;
    }

    // Unrolled, the tube is flat, so the way is a straight line over the arc and the height. The
    // remainder picks the shorter way round.
    const auto onTube = [](vec3f a, vec3f b) {
        const double turn = std::abs(std::remainder(std::atan2(a.y, a.x) - std::atan2(b.y, b.x), 2 * M_PI));
        return std::hypot(5 * turn, b.z - a.z);
    };
    const xPolyDataPtr tube = MakeTube(80, 60, 5, 20);
    // Seed 0 is on the open edge; 2400 is 30 rows of 80 further, halfway up.
    for (const long long seed : {0, 2400}) EXPECT_LT(WorstError(*tube, seed, 1, onTube), 0.01) << seed;
}

TEST(Distances, StopAtTheCapAndAtGaps) {
    // Two separate triangles and a lone point, so a seed in the first triangle cannot reach the
    // rest.
    const xPolyDataPtr two =
        MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {5, 0, 0}, {6, 0, 0}, {5, 1, 0}, {9, 9, 9}}, {{0, 1, 2}, {3, 4, 5}});
    for (const auto mode : {EuclideanApproximation, VirtualSource}) {
        using testing::FloatEq, testing::Pointwise;
        // The seed is given twice, which must not change the result.
        EXPECT_THAT(Distances(*two, {0, 0}, Anywhere, mode),
                    Pointwise(FloatEq(), {0.f, 1.f, 1.f, Anywhere, Anywhere, Anywhere, Anywhere}));
        EXPECT_THAT(Distances(*two, {0}, 0.5f, mode), Pointwise(FloatEq(), {0.f, .5f, .5f, .5f, .5f, .5f, .5f}));
    }

    std::vector<float> out{7};
    xMeshLibrary::ComputeDistanceFieldFromPoints(two.get(), std::vector<long long>{}, out, 1);
    // Without seeds the output is left as it was, not cleared or resized.
    EXPECT_EQ(out, std::vector<float>{7});
    xMeshLibrary::ComputeDistanceFieldFromPoints(two.get(), *two->point_poly_connectivity(), std::vector<long long>{0},
                                                 out, 2, -1);
    // This overload gives unreached points the value passed last, -1, instead of the cap of 2.
    EXPECT_EQ(out, (std::vector<float>{0, 1, 1, -1, -1, -1, -1}));
}

}  // namespace
