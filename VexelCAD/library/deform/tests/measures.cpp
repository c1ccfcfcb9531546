/*
 * Compares surface measurements with values that geometry gives directly: curvature on a ball,
 * normals on a cube, shortest ways on a sheet and a ball, and counts of pieces on tiny meshes.
 * Each case builds its mesh, runs one or two measurements and checks the numbers; normals and
 * directions are read as three floats per entry.
 */
#include <gtest/gtest.h>

#include <vtkFloatArray.h>
#include <vtkNew.h>

#include "VexelCAD/library/deform/SurfaceMeasures.h"
#include "VexelCAD/library/deform/tests/sheet.h"

namespace {

using namespace xLibiglLibrary;

TEST(Curvature, IsThatOfABall) {
    const xPolyDataPtr ball = MakeBall(40, 5);
    vtkNew<vtkFloatArray> mean, first, second, size;
    PrincipalMeanCurvature(ball.get(), mean, first, second);
    MeanCurvature(ball.get(), size);
    for (int i = 500; i < 2500; ++i) {
        // The ball has radius 5, so both principal curvatures, and with them their mean, are 1/5.
        ASSERT_NEAR(mean->GetValue(i), 0.2, 0.01);
        ASSERT_NEAR(size->GetValue(i), 0.4, 0.05);  // the length of the vector is twice the mean bend
        const vec3f a(first->GetPointer(3 * i)), b(second->GetPointer(3 * i)), out = normalized(ball->Points()[i]);
        ASSERT_NEAR(dot(a, b), 0, 1e-3);
        // The ball is centered on the origin, so a point's own direction is the outward normal,
        // and a direction of curvature must be perpendicular to it.
        ASSERT_NEAR(dot(a, out), 0, 0.05);
    }
}

TEST(ComputeNormals, KeepsEdgesSharpBelowTheThreshold) {
    const xPolyDataPtr cube = MakeCube();
    vtkNew<vtkFloatArray> points, faces, corners;
    // Faces of a cube meet at 90 degrees. A threshold of 20 keeps them apart, so each corner has
    // the normal of its own triangle; with 100 they blend.
    ComputeNormals(cube.get(), points, faces, corners, 20);
    ASSERT_EQ(corners->GetNumberOfTuples(), 36);
    for (int i = 0; i < 36; ++i)
        ASSERT_LT(distance(vec3f(corners->GetPointer(3 * i)), vec3f(faces->GetPointer(i / 3 * 3))), 1e-6f);
    ComputeNormals(cube.get(), points, faces, corners, 100);
    EXPECT_LT(dot(vec3f(corners->GetPointer(0)), vec3f(faces->GetPointer(0))), 0.9f);
}

TEST(ExactDistances, AreStraightOnASheetAndAroundItsHoles) {
    const xPolyDataPtr sheet = MakeSheet(21);
    // Point 23 lies at (-8, -9). On a flat sheet without holes the shortest way is the straight
    // line, also where it crosses triangles.
    std::vector<double> found = ExactDiscreteGeodesicDistances(sheet.get(), 23);
    for (std::size_t i = 0; i < found.size(); ++i)
        ASSERT_NEAR(found[i], distance(sheet->Points()[i], sheet->Points()[23]), 1e-5) << i;

    // A slot from the lower edge up to y = 5: the way leads around its end.
    std::vector<ml::triangle_ids> kept;
    for (const auto& t : sheet->Triangles())
        if (std::ranges::none_of(t,
                                 [&](long long id) { return sheet->Points()[id].x == 0 && sheet->Points()[id].y < 5; }))
            kept.push_back(t);
    const xPolyDataPtr slotted = MakeMesh({sheet->Points().begin(), sheet->Points().end()}, kept);
    found = ExactDiscreteGeodesicDistances(slotted.get(), 5);
    const vec3f from = sheet->Points()[5], to = sheet->Points()[15];
    // The way runs from (-5, -10) to (-1, 4), along a diagonal to (0, 5), on to (1, 5) and down to
    // (5, -10), about 32.5 in all. It is lopsided because the square left of the slot's end keeps
    // one triangle and the square on its right loses both.
    const double around = std::hypot(-1 - from.x, 4 - from.y) + std::hypot(1, 1) + 1 + std::hypot(to.x - 1, 5 - to.y);
    EXPECT_NEAR(found[15], around, 1e-4);
    // Point 10 lies in the slot and has lost its triangles, so no way leads there.
    EXPECT_TRUE(std::isinf(found[10]));

    const xPolyDataPtr ball = MakeBall(30);
    found = ExactDiscreteGeodesicDistances(ball.get(), 700);
    for (std::size_t i = 0; i < found.size(); ++i) {
        const vec3f a = ball->Points()[700], b = ball->Points()[i];
        // Radius 10 times the angle between the two directions. Taking it by atan2 stays accurate
        // for points close together or opposite, and the tolerance allows for flat triangles.
        ASSERT_NEAR(found[i], 10 * std::atan2(length(cross(a, b)), dot(a, b)), 0.1);
    }
}

TEST(TopologicalMeasures, CountPiecesAndHandles) {
    const auto measure = [](const xPolyDataPtr& mesh) {
        const TopologicalMeasures m = ComputeTopologicalMeasures(mesh.get());
        return std::tuple(m.ConnectedComponents, m.EulerCharacteristic, m.IsEdgeManifold, m.HasZeroAreaFaces);
    };
    // The Euler characteristic is points minus edges plus faces: 3 - 3 + 1 = 1 here, and 8 - 18 +
    // 12 = 2 for the cube.
    EXPECT_EQ(measure(MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}})), std::tuple(1, 1, true, false));
    EXPECT_EQ(measure(MakeCube()), std::tuple(1, 2, true, false));
    // Two separate triangles give 6 - 6 + 2 = 2. The second has its points on one line, hence the
    // zero area.
    EXPECT_EQ(
        measure(MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}}, {{0, 1, 2}, {3, 4, 5}})),
        std::tuple(2, 2, true, true));
}

}  // namespace
