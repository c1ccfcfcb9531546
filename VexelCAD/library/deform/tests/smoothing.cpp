/*
 * Runs the smoothing functions of xMeshLibrary on generated balls and sheets and checks the
 * outcome against the known ideal shape. The functions work in place, so a test copies the points
 * first and compares afterwards. Bounds such as half the former error judge how well a surface is
 * smoothed, while exact equality judges points that must not be touched at all. Each test builds
 * its own meshes, so none depends on another.
 */
#include <gtest/gtest.h>

#include <vtkFloatArray.h>

#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/tests/sheet.h"
#include "VexelCAD/library/mesh/xPointsConnectivity.h"

namespace {

// Points() gives a view of the live mesh, which would change along with it; comparing before and
// after needs a real copy.
std::vector<vec3f> Copy(std::span<vec3f> points) {
    return {points.begin(), points.end()};
}

/// How far the surface lies from its ball, on average.
double Roughness(xPolyData& ball, float radius) {
    double sum = 0;
    for (const vec3f& p : ball.Points()) sum += std::abs(length(p) - radius);
    return sum / static_cast<double>(ball.Points().size());
}

TEST(SmoothMesh, RemovesNoiseAndHoldsMaskedPoints) {
    const xPolyDataPtr ball = MakeBall(80);
    const std::vector<vec3f> noise = RandomPoints(static_cast<int>(ball->Points().size()), 0.3f);
    for (std::size_t i = 0; i < noise.size(); ++i) ball->Points()[i] += noise[i];
    const std::vector<vec3f> before = Copy(ball->Points());
    std::vector<unsigned char> mask(before.size());
    // A mask value of 1 holds a point and 0 lets it move.
    for (std::size_t i = 0; i < 500; ++i) mask[i] = 1;
    const double rough = Roughness(*ball, 10);

    xMeshLibrary::SmoothMesh(ball.get(), true, false, false, 5, 1, mask);
    // The mean still includes the 500 held points with their full noise, so the others have to
    // improve by more than half.
    EXPECT_LT(Roughness(*ball, 10), 0.5 * rough);
    // Compared without tolerance: a held point may not even change by rounding.
    EXPECT_EQ(Copy(ball->Points().first(500)), std::vector(before.begin(), before.begin() + 500));
    EXPECT_FALSE(ball->HasPointNormals());

    const vec3f held = ball->Points()[0];
    mask.pop_back();  // of the wrong length it holds nothing
    xMeshLibrary::SmoothMesh(ball.get(), true, false, false, 1, 0, mask);
    // Point 0 still has a 1 in the shortened mask, so its move shows that the whole mask was
    // ignored.
    EXPECT_NE(ball->Points()[0], held);
}

TEST(SmoothMesh, SmoothsNormalsWithoutMovingPoints) {
    const xPolyDataPtr ball = MakeBall(40, 10, {}, 0.3f);
    const std::vector<vec3f> before = Copy(ball->Points());
    // On a ball around the origin the ideal normal is the direction of the point itself, so this
    // sums how far the normals lie from it.
    const auto error = [&](const float* normals) {
        double sum = 0;
        for (std::size_t i = 0; i < before.size(); ++i) sum += distance(vec3f(normals + 3 * i), normalized(before[i]));
        return sum;
    };
    // Normals of the wavy surface set the error that smoothing has to halve.
    ball->ComputeNormals(false);
    const double rough = error(ball->GetPointNormalsPointer());
    xMeshLibrary::SmoothMesh(ball.get(), false, true, true, 10, 2);
    EXPECT_LT(error(ball->GetPointNormalsPointer()), 0.5 * rough);
    EXPECT_EQ(Copy(ball->Points()), before);
    // An average of differing unit vectors is shorter than 1, so this fails if smoothed normals
    // aren't normalized again.
    for (long long t = 0; t < ball->GetNumberOfPolys(); ++t)
        ASSERT_NEAR(length(vec3f(ball->GetPolyNormalsPointer() + 3 * t)), 1, 1e-5);
}

TEST(SmoothMesh, TakesTablesThatTheCallerKeeps) {
    // Two equal balls, one for each way of calling; the 2 that the first call passes last goes
    // into the tables in the second.
    const xPolyDataPtr a = MakeBall(20, 10, {}, 0.3f), b = MakeBall(20, 10, {}, 0.3f);
    xMeshLibrary::SmoothMesh(a.get(), true, true, true, 3, 2);
    xMeshLibrary::SmoothMesh(b.get(), xMeshConnectivities(b.get(), true, true, 2), true, true, true, 3);
    for (std::size_t i = 0; i < a->Points().size(); ++i) ASSERT_LT(distance(a->Points()[i], b->Points()[i]), 1e-5f);

    const std::vector<vec3f> before = Copy(b->Points());
    // Points and normals are both asked for here, but the tables were built without either.
    xMeshLibrary::SmoothMesh(b.get(), xMeshConnectivities(b.get(), false, false, 1), true, true, true, 3);
    EXPECT_EQ(Copy(b->Points()), before);  // no tables, no change
}

TEST(SmoothMeshPoints, MovesByWeight) {
    const xPolyDataPtr full = MakeBall(20), half = MakeBall(20);
    const vec3f before = full->Points()[100];
    // Weight 0 gives a point its full move, and weight 1 holds it.
    std::vector<float> weights(full->Points().size(), 0);
    xMeshLibrary::SmoothMeshPoints(full.get(), weights.data(), 1, 1);
    weights.assign(weights.size(), 0.5f);
    weights[7] = 1;
    const vec3f held = half->Points()[7];
    xMeshLibrary::SmoothMeshPoints(half.get(), weights.data(), 1, 1);
    // At weight 0.5 the point has to end midway between its start and where the full move took it.
    // `before` serves both balls because they start out equal.
    EXPECT_LT(distance((before + full->Points()[100]) * 0.5f, half->Points()[100]), 1e-5f);
    EXPECT_EQ(half->Points()[7], held);
}

TEST(SmoothHighCurvaturePoints, TouchesOnlySharpCorners) {
    const xPolyDataPtr cone = MakeBall(30);
    cone->Points()[0] *= 1.6f;  // a spike at the pole
    const std::vector<vec3f> before = Copy(cone->Points());
    // These settings have to leave even the spike alone; the looser ones below have to pull it in,
    // from 16 off the centre to less than 12, where the ball's radius is 10.
    xMeshLibrary::SmoothHighCurvaturePoints(cone.get(), 1, 1, 1);
    EXPECT_EQ(Copy(cone->Points()), before);
    xMeshLibrary::SmoothHighCurvaturePoints(cone.get(), 2, 0.15f, 1);
    EXPECT_LT(length(cone->Points()[0]), 12);
    // A point away from the spike stays exactly as it was.
    EXPECT_EQ(cone->Points()[900], before[900]);
}

TEST(SmoothWeightedNormals, PointsOutwardOnAWavyBall) {
    const xPolyDataPtr ball = MakeBall(40, 10, {}, 0.3f);
    // The smallest cosine between a normal and the outward direction, so one bad normal is enough
    // to fail. It starts at 1, the largest value a cosine can have.
    const auto worst = [&] {
        float least = 1;
        for (std::size_t i = 0; i < ball->Points().size(); ++i)
            least = std::min(least, dot(vec3f(ball->GetPointNormalsPointer() + 3 * i), normalized(ball->Points()[i])));
        return least;
    };
    // No iterations, which gives the value to improve on.
    xMeshLibrary::SmoothWeightedNormals(ball.get(), 0);
    const float rough = worst();
    xMeshLibrary::SmoothWeightedNormals(ball.get(), 50);
    EXPECT_GT(worst(), rough);
    // A cosine of 0.98 allows about 11 degrees.
    EXPECT_GT(worst(), 0.98f);
}

TEST(SmoothMeshToMinimalSurface, TightensAPatchOverItsBorder) {
    const xPolyDataPtr sheet = MakeSheet(31);
    // The grid step is 20 / 30, so the outermost inner points lie at 9.33: the whole inside rises
    // to heights between 1 and 3, and the border at 10 stays flat.
    for (vec3f& p : sheet->Points())
        if (std::max(std::abs(p.x), std::abs(p.y)) < 9.9f) p.z = 2 + std::sin(p.x);
    xMeshLibrary::SmoothMeshToMinimalSurface(sheet.get(), 4, 3, 50, 0.7f);
    float highest = 0, width = 0;
    for (const vec3f& p : sheet->Points()) {
        highest = std::max(highest, std::abs(p.z));
        width = std::max({width, std::abs(p.x), std::abs(p.y)});
    }
    // Over a flat border the surface of least area is flat too, so the bump has to vanish almost
    // entirely.
    EXPECT_LT(highest, 0.5f);
    // The border may neither shrink nor spread.
    EXPECT_EQ(width, 10);
    // The sheet starts with 30 * 30 * 2 = 1800 triangles; a patch that collapsed would fall below
    // this.
    EXPECT_GT(sheet->GetNumberOfPolys(), 500);
}

TEST(SmoothOutSelfIntersections, UntanglesAFold) {
    const xPolyDataPtr sheet = MakeSheet(41);
    const std::vector<vec3f> flat = Copy(sheet->Points());
    // A sheet without intersections counts as a success and has to come back unchanged.
    EXPECT_TRUE(xMeshLibrary::SmoothOutSelfIntersections(sheet.get()));
    EXPECT_EQ(Copy(sheet->Points()), flat);
    // With a step of 0.5 this takes the nine points around the origin and shifts them by more than
    // two cells, past neighbours that stay.
    for (vec3f& p : sheet->Points())  // a few points go through their neighbours' surface
        if (length(p) < 0.8f) p = {p.x + 1.2f, p.y, p.x > 0 ? -0.4f : 0.4f};
    sheet->PointsModified();
    EXPECT_TRUE(xMeshLibrary::SmoothOutSelfIntersections(sheet.get()));
    EXPECT_EQ(sheet->Points()[0], flat[0]);
    // Untangling is expected to add points, not only to move them.
    EXPECT_GT(sheet->GetNumberOfPoints(), static_cast<long long>(flat.size()));
}

TEST(SmoothOutSelfIntersections, LeavesAloneWhatItCannotUntangle) {
    // Two coarse sheets whose borders, which stay, pass through each other all along.
    const xPolyDataPtr sheets = MakeSheet(21);
    std::vector<vec3f> points = Copy(sheets->Points());
    std::vector<ml::triangle_ids> triangles(sheets->Triangles().begin(), sheets->Triangles().end());
    const auto count = static_cast<long long>(points.size());
    // The copy is tilted, from z = -2 at one side to 2 at the other, so it cuts the flat sheet
    // along x = 0, right up to the borders.
    for (long long i = 0; i < count; ++i) points.emplace_back(points[i].x + 0.1f, points[i].y, 0.2f * points[i].x);
    // The number is taken before the loop because the vector grows in it; the triangle is copied
    // for the same reason, as growth may move the storage.
    for (std::size_t i = 0, all = triangles.size(); i < all; ++i) {
        const auto [a, b, c] = triangles[i];
        triangles.push_back({a + count, b + count, c + count});
    }
    const xPolyDataPtr both = MakeMesh(points, triangles);
    EXPECT_FALSE(xMeshLibrary::SmoothOutSelfIntersections(both.get()));
    // Giving up must not leave a mesh refined without limit: at most 8 times the 1600 triangles of
    // both sheets.
    EXPECT_LT(both->GetNumberOfPolys(), 8 * static_cast<long long>(triangles.size()));
}

}  // namespace
