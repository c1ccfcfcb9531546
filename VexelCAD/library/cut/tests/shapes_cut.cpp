/*
 * These tests cut with shapes made from curves, tubes and sheets, and choose whole pieces by their
 * open borders. A polygon is first checked as a signed distance in its plane, then as a sampled
 * image and as a prism. The others cut a ball of radius 10, whose caps and bands have areas that
 * are easily worked out, or sort open boxes by counting triangles.
 */
#include <gmock/gmock.h>
#include <vtkFloatArray.h>
#include <vtkImageData.h>

#include "VexelCAD/library/cut/BiLinear2DInterpolation.h"
#include "VexelCAD/library/cut/ExtractMeshAboveSurface.h"
#include "VexelCAD/library/cut/ExtractMeshInsideCurve.h"
#include "VexelCAD/library/cut/ExtractMeshInsideTubes.h"
#include "VexelCAD/library/cut/FilterMeshes.h"
#include "VexelCAD/library/cut/xPolygonOnPlaneFunction.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

// The first corner comes again at the end, so the outline is closed and has five points.
vtkSmartPointer<vtkPoints> Square(float size, float z = 0) {
    const auto square = vtkSmartPointer<vtkPoints>::New();
    for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}, {0, 0}})
        square->InsertNextPoint(size * float(x), size * float(y), z);
    return square;
}

}  // namespace

TEST(PolygonOnPlane, MeasuresInThePlaneOnly) {
    vtkNew<xPolygonOnPlaneFunction> function;
    double point[] = {0.5, 0.5, 7};
    // Without a polygon the function gives 0 instead of failing.
    EXPECT_EQ(function->EvaluateFunction(point), 0);
    double origin[] = {0, 0, 0}, up[] = {0, 0, 1}, slanted[] = {0, 1, 1};
    function->SetPolygon(Square(1), origin, up, false, 0.0);
    // Inside is negative. The middle is 0.5 from each side, and the height 7 doesn't count, as
    // only the distance within the plane is measured.
    EXPECT_NEAR(function->EvaluateFunction(0.5, 0.5, 7), -0.5, 1e-6);
    EXPECT_NEAR(function->EvaluateFunction(2, 0.5, 0), 1, 1e-6);
    EXPECT_TRUE(function->IsPointInside(point));

    function->SetPolygon(Square(1), origin, up, false, 0.1);
    // The offset of 0.1 pushes the outline outwards, so the middle is now 0.5 + 0.1 deep.
    EXPECT_NEAR(function->EvaluateFunction(0.5, 0.5, 7), -0.6, 5e-3);
    function->SetPolygon(Square(1), origin, up, false, 0.0);

    function->GeneratePolygonSDF(0, 0.25);
    int size[3];
    function->GetPolygonSDF()->GetDimensions(size);
    EXPECT_THAT(size, testing::ElementsAre(10, 10, 1));
    double minimum[2];
    function->GetPolygonSDF()->GetScalarRange(minimum);
    // Only the very middle of the square is 0.5 deep, so one of the samples must sit right there.
    EXPECT_NEAR(minimum[0], -0.5, 1e-6);

    vtkImageData* const image = function->GetPolygonSDF();  // between samples it gives the same as the function
    const float place[] = {0.4f, 0.3f, 9};
    int dimensions[3];
    vtkIdType steps[3];
    image->GetDimensions(dimensions);
    image->GetIncrements(steps);
    // The nearest side is y = 0, at a distance of 0.3, so the value is about -0.3; the third
    // coordinate has no effect. The cast needs an image that holds floats.
    EXPECT_NEAR(xMathLibrary::BiLinear2DInterpolation(place, static_cast<float*>(image->GetScalarPointer()),
                                                      image->GetOrigin(), image->GetSpacing(), dimensions, steps),
                -0.3, 0.02);

    xPolyDataPtr prism = MakePolyData();
    const float center[] = {0.5f, 0.5f, 1};
    for (double* const normal : {up, slanted}) {
        function->SetPolygon(Square(1), origin, normal, false, 0.0);
        function->GetCutMesh(prism.get(), center, 2, true);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(prism.get()));
        // Upright, the prism has a base of 1 and a height of 2. On the slanted plane the square
        // shrinks in one direction by the square root of 2, so the volume is 2 / 1.414 = 1.414.
        // The sign depends on which way the outline turns and is ignored.
        EXPECT_NEAR(std::abs(prism->ComputeVolume()), normal == up ? 2 : std::sqrt(2), 1e-5);
    }
}

TEST(ExtractMeshInsideCurve, CutsAPrismOut) {
    const xPolyDataPtr ball = MakeBall(60);
    xPolyDataPtr curve = MakePolyData(), inside = MakePolyData(), outside = MakePolyData();
    vtkNew<vtkPoints> circle;
    // The circle lies inside the ball, not on it, and its first point is not repeated; the curve
    // counts as closed all the same.
    for (int i = 0; i < 100; ++i) circle->InsertNextPoint(5 * std::cos(i * M_PI / 50), 5 * std::sin(i * M_PI / 50), 3);
    curve->SetPoints(circle);
    for (const float offset : {0.f, 1.f}) {
        ASSERT_TRUE(xMeshLibrary::ExtractMeshInsideCurve(ball.get(), curve.get(), inside.get(), nullptr, false, offset,
                                                         false, 0.1f));
        ASSERT_TRUE(xMeshLibrary::ExtractMeshInsideCurve(ball.get(), curve.get(), outside.get(), nullptr, true, offset,
                                                         false, 0.1f));
        const double r = 5 + offset;  // two caps
        // The prism goes right through the ball and cuts a cap at both ends. For r = 6 each is 10
        // - 8 = 2 high, which gives 4 * pi * 10 * 2, about 251.
        EXPECT_NEAR(inside->ComputeArea(), 4 * M_PI * 10 * (10 - std::sqrt(100 - r * r)), 1);
        EXPECT_NEAR(inside->ComputeArea() + outside->ComputeArea(), ball->ComputeArea(), 1e-2);
    }
}

TEST(ExtractMeshInsideTubes, CutsARoundBand) {
    const xPolyDataPtr ball = MakeBall(20);  // far coarser than the tube
    xPolyDataPtr curve = MakePolyData(), inside = MakePolyData(), rest = MakePolyData();
    vtkNew<vtkPoints> circle;
    // The circle lies on the ball, since 8 * 8 + 6 * 6 = 100, so the tube cuts a band along it.
    for (int i = 0; i < 100; ++i) circle->InsertNextPoint(8 * std::cos(i * M_PI / 50), 8 * std::sin(i * M_PI / 50), 6);
    curve->SetPoints(circle);
    for (const bool outside : {false, true}) {
        ASSERT_TRUE(xMeshLibrary::ExtractMeshInsideTube(ball.get(), curve.get(), inside.get(), 0.5f, outside,
                                                        rest.get(), nullptr));
        // The band is as wide as the tube, 2 * 0.5 = 1, and as long as the circle, 2 * pi * 8.
        // With outside set, the band goes to the rest instead.
        EXPECT_NEAR((outside ? rest : inside)->ComputeArea(), 2 * M_PI * 8, 1.5);
        EXPECT_NEAR(inside->ComputeArea() + rest->ComputeArea(), ball->ComputeArea(), 1e-2);
    }
    ASSERT_TRUE(
        xMeshLibrary::ExtractMeshInsideTube(ball.get(), curve.get(), inside.get(), 0.5f, false, nullptr, ball.get()));
    EXPECT_EQ(inside->GetNumberOfPolys(), 0);  // all of it is protected
}

TEST(ExtractMeshAboveSurface, LooksAlongTheDirection) {
    const xPolyDataPtr ball = MakeBall(40);
    // The sheet reaches far beyond the ball, so there is sheet below or above each of its points
    // along the direction.
    const xPolyDataPtr sheet =
        MakeMesh({{-30, -30, 2}, {30, -30, 2}, {30, 30, 2}, {-30, 30, 2}}, {{0, 1, 2}, {0, 2, 3}});
    const float up[] = {0, 0, 1};
    xPolyDataPtr above = MakePolyData();
    for (const float offset : {0.f, 3.f, -4.f}) {
        ASSERT_TRUE(xMeshLibrary::ExtractMeshAboveSurface(ball.get(), sheet.get(), above.get(), up, false, offset));
        // The offset moves the border to z = 2 + offset, and the cap above it is 10 - (2 + offset)
        // high: 8, 5 and 12 for the three offsets.
        EXPECT_NEAR(above->ComputeArea(), 2 * M_PI * 10 * (8 - offset), 2);
        for (const vec3f& p : above->Points()) EXPECT_GT(p.z, 2 + offset - 1e-3);
    }
}

TEST(FilterMeshes, ChoosePiecesByTheirBorders) {
    // Three open boxes: one upright, one lying on its side, and one far away.
    xPolyDataPtr all = MakePolyData();
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    const xPolyDataPtr cube = MakeCube();
    const auto add = [&](vec3f at, int open) {
        // The indices of the cube start at 0 again for each box, so they are shifted by the number
        // of points already there.
        const long long first = static_cast<long long>(points.size());
        for (const vec3f& p : cube->Points()) points.push_back(p + at);
        for (int i = 0; i < 12; ++i)
            if (i / 2 != open) {
                const auto [a, b, c] = cube->Triangles()[i];
                triangles.push_back({first + a, first + b, first + c});
            }
    };
    add({0, 0, 0}, 1);
    add({3, 0, 0}, 5);
    add({90, 0, 0}, 1);
    all = MakeMesh(points, triangles);
    xPolyDataPtr part = MakePolyData(), rest = MakePolyData(), rim = MakePolyData();
    const float up[] = {0, 0, -1}, slanted[] = {1, 1, 1};
    xMeshLibrary::FilterMeshesRegardingBoundaryAxis(all.get(), part.get(), up, 0.1f);
    // The two boxes with the same face missing fit the axis, 2 * 10 triangles; the one lying on
    // its side doesn't.
    EXPECT_EQ(part->GetNumberOfPolys(), 20);
    xMeshLibrary::FilterMeshesRegardingBoundaryAxis(all.get(), part.get(), slanted, 0.1f);
    // With the slanted axis all three boxes are kept.
    EXPECT_EQ(part->GetNumberOfPolys(), 30);

    // This square has the place of the first box at z = 1. The next box begins at x = 3, far more
    // than the 0.1 allowed, so only the first one is connected.
    rim = MakeMesh({{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}}, {{0, 1, 2}, {0, 2, 3}});
    xMeshLibrary::ExtractToBoundaryConnectedMesh(rim.get(), all.get(), part.get(), rest.get(), true, 0.1f);
    EXPECT_EQ(part->GetNumberOfPolys(), 10);
    EXPECT_EQ(rest->GetNumberOfPolys(), 20);
}
