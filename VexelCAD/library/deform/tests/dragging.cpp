/*
 * Tests deformations that pull parts of a mesh onto given targets, and the cages used to steer
 * some of them. The border test runs several functions through one table and one set of checks:
 * the border must land on the loop, the top must stay and the surface between must not tear.
 * Further tests drag single points, cusps of a tooth and whole curves. They compare with copies of
 * the points taken beforehand, because the functions change the mesh in place.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <vtkNew.h>
#include <vtkPoints.h>

#include <functional>
#include <numbers>

#include "VexelCAD/library/curves/meshes/line_cells.h"
#include "VexelCAD/library/deform/ControlMesh.h"
#include "VexelCAD/library/deform/LaplacianDeformation.h"
#include "VexelCAD/library/deform/PointsDeformation.h"
#include "VexelCAD/library/deform/loops.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"
#include "testing/phantom/head.h"

namespace {

constexpr float Up[3] = {0, 0, 1}, Ahead[3] = {1, 0, 0};

/// The upper half of a ball of radius 10, open below.
xPolyDataPtr MakeCap(int rings) {
    const xPolyDataPtr ball = MakeBall(2 * rings);
    const auto points = ball->Points();
    // One top point and `rings` rings of 4 * `rings` points: 1601 for 20 rings. This relies on the
    // ball numbering its points from the top down.
    const long long kept = 1 + 4 * rings * rings;
    std::vector<ml::triangle_ids> triangles;
    // The kept points are the first ones of the ball, so triangles can keep their ids. One whose
    // largest id is too high would reach below the cut.
    for (const auto& t : ball->Triangles())
        if (std::ranges::max(t) < kept) triangles.push_back(t);
    return MakeMesh({points.begin(), points.begin() + kept}, triangles);
}

vtkSmartPointer<vtkPoints> Circle(int count, float radius, float height) {
    auto points = vtkSmartPointer<vtkPoints>::New();
    for (int i = 0; i < count; ++i) {
        // The shift by 0.4 of a step keeps the loop's points from lining up with those of the mesh
        // border.
        const double turn = 2 * std::numbers::pi * (i + 0.4) / count;
        points->InsertNextPoint(radius * std::cos(turn), radius * std::sin(turn), height);
    }
    return points;
}

TEST(BorderDeformations, CarryTheBorderOntoALoop) {
    using namespace xMeshLibrary;
    const TCage cage{.columns = 40, .divisions = 10, .rings = 6, .innerRings = 3, .reduced = true};
    // A new way to deform needs just an entry here. The name is printed when a check fails, to
    // tell the ways apart.
    const std::pair<const char*, std::function<void(xPolyData*, vtkPoints*)>> ways[] = {
        {"laplacian", [](auto* m, auto* t) { LaplacianDeformation(m, t, Up, {.radius = 4, .bandWidth = 3}); }},
        {"smoothed",
         [](auto* m, auto* t) {
             LaplacianDeformation(m, t, Up, {4, 3, 5, 5, 0.2f});
         }},
        {"steps", [](auto* m, auto* t) { MeshPointsDeformation(m, t, 6, Up, 10, 1); }},
        {"seen from the centre", [](auto* m, auto* t) { MeshBoundaryPointsDeformation(m, t, Up, Ahead, 6, 10, 1); }},
        {"rings", [](auto* m, auto* t) { MeshBoundaryPointsDeformation(m, t, Up, Ahead, 12); }},
        {"cage", [&](auto* m, auto* t) { MeshBoundaryPointsDeformation(m, t, Up, cage, 8, 0); }},
    };
    for (const auto& [name, deform] : ways) {
        // Each way starts from a fresh cap, since the one before has changed its mesh.
        const xPolyDataPtr cap = MakeCap(20);
        const std::vector<vec3f> before(cap->Points().begin(), cap->Points().end());
        // The border has to go from radius 10 at height 0 to radius 11 at -1.5. The loop has 57
        // points and the border 80, so they cannot simply be matched one to one.
        deform(cap.get(), Circle(57, 11, -1.5f));
        const auto border = LongestBorder(cap.get());
        for (const vec3f& p : ml::vtk::range::points(border)) {
            // Points may lie on the straight pieces between the loop's points. With 57 of these
            // the middle of a piece is 0.017 inside the circle, which the tolerance allows.
            ASSERT_NEAR(std::hypot(p.x, p.y), 11, 0.03) << name;
            ASSERT_NEAR(p.z, -1.5, 1e-3) << name;
        }
        // The top point is the farthest from the border and must not be dragged along.
        EXPECT_LT(distance(cap->Points()[0], before[0]), 1e-5f) << name;
        // What lies between follows smoothly: no edge gets long.
        const auto points = cap->Points();
        for (const auto& [a, b, c] : cap->Triangles())
            ASSERT_LT(std::max({distance(points[a], points[b]), distance(points[b], points[c])}), 2.5f) << name;
    }
}

TEST(LaplacianDeformation, PutsHandlesOnTheirTargets) {
    const xPolyDataPtr ball = MakeBall(40);
    const std::vector<vec3f> before(ball->Points().begin(), ball->Points().end());
    vtkNew<vtkPoints> from, to;
    for (const int id : {500, 501, 502, 503, 503}) {  // the last one's place is taken
        // The first handle goes out by 15 percent and the others by 10, so the targets are not one
        // even scaling.
        from->InsertNextPoint(before[id].data());
        to->InsertNextPoint((before[id] * (id == 500 ? 1.15f : 1.1f)).data());
    }
    xMeshLibrary::LaplacianDeformation(ball.get(), from, to, {.radius = 4, .bandWidth = 2, .seamIterations = 3});
    // Handles have to match exactly. The fifth pair repeats the fourth, so four comparisons cover
    // them.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(ball->Points()[500 + i], ml::vtk::range::points(to)[i]);
    EXPECT_EQ(ball->Points().back(), before.back());

    // Now there are six targets for five handles. Such a call must leave the mesh as it is.
    to->InsertNextPoint(0, 0, 0);
    const std::vector<vec3f> after(ball->Points().begin(), ball->Points().end());
    xMeshLibrary::LaplacianDeformation(ball.get(), from, to, {.radius = 4, .bandWidth = 2});
    EXPECT_TRUE(std::ranges::equal(ball->Points(), after));
}

TEST(LaplacianDeformation, DragsTheCuspsOfACrown) {
    const phantom::Mesh tooth = phantom::Head().Tooth(37, 8000);
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : tooth.points) points.emplace_back(p.data());
    for (const auto& t : tooth.triangles) triangles.push_back({t[0], t[1], t[2]});
    const xPolyDataPtr crown = MakeMesh(points, triangles);
    crown->ComputeNormals(false);
    // A copy, because computing the normals again after the deformation replaces those held by the
    // mesh.
    const std::vector<float> normals(crown->GetPolyNormalsPointer(),
                                     crown->GetPolyNormalsPointer() + 3 * triangles.size());
    const double volume = crown->ComputeVolume();

    vec3f center;
    // The mean of the points, taken as the origin from which the cusps are looked for.
    for (const vec3f& p : points) center += p / static_cast<float>(points.size());
    vtkNew<vtkPoints> cusps, raised;
    // Four diagonal directions that lean upward. The point farthest along each one stands for a
    // cusp.
    for (const vec3f way : {vec3f(1, 1, 2), vec3f(1, -1, 2), vec3f(-1, 1, 2), vec3f(-1, -1, 2)}) {
        const vec3f cusp = *std::ranges::max_element(points, {}, [&](const vec3f& p) { return dot(p - center, way); });
        cusps->InsertNextPoint(cusp.data());
        raised->InsertNextPoint((cusp + vec3f(0, 0, 0.4f)).data());
    }
    xMeshLibrary::LaplacianDeformation(crown.get(), cusps, raised, {.radius = 3, .bandWidth = 1.5f});
    for (const vec3f& cusp : ml::vtk::range::points(raised))
        EXPECT_TRUE(std::ranges::find(crown->Points(), cusp) != crown->Points().end());
    const double grown = crown->ComputeVolume() / volume;
    EXPECT_GT(grown, 1);
    EXPECT_LT(grown, 1.1);
    crown->ComputeNormals(false);  // smooth: no triangle turns far
    // For unit normals 0.5 is the cosine of 60 degrees, so no triangle may turn further than that.
    // Comparing by index needs the order of the triangles to be unchanged.
    for (std::size_t t = 0; t < triangles.size(); ++t)
        ASSERT_GT(dot(vec3f(&normals[3 * t]), vec3f(crown->GetPolyNormalsPointer() + 3 * t)), 0.5f) << t;
}

TEST(LaplacianMerge, MovesCurvesButNotWhatIsAnchoredOrMasked) {
    const xPolyDataPtr ball = MakeBall(40);
    const std::vector<vec3f> before(ball->Points().begin(), ball->Points().end());
    const auto curve = [&](int first, float scale) {
        xPolyDataPtr mesh = MakePolyData();
        ml::vtk::line_cells::curve points;
        for (int i = 0; i < 12; ++i) points.points.push_back(before[first + i] * scale);
        ml::vtk::line_cells::write(std::vector{points}, mesh.get());
        return mesh;
    };
    // A row of this ball has 80 points, so the anchor runs four rows from the source curve.
    const xPolyDataPtr source = curve(1601, 1), target = curve(1601, 1.08f), anchor = curve(1601 + 4 * 80, 1);
    std::vector<float> mask(before.size(), 1);
    // Point 1606 is on the source curve as well, which tests that a mask of 0 wins over the
    // curve's pull.
    mask[1606] = 0;
    const xMeshLibrary::TLaplacianMergeZone zone{8, 4, 6, 1, 0.5};
    xMeshLibrary::LaplacianMerge(ball.get(), {source.get()}, {target.get()}, {anchor.get()}, zone, mask);
    EXPECT_EQ(ball->Points()[1601], target->Points()[0]);
    EXPECT_EQ(ball->Points()[1606], before[1606]);
    // 320 ids are four rows, so this point is on the anchor and may barely move.
    EXPECT_LT(distance(ball->Points()[1606 + 320], before[1606 + 320]), 0.1f);
    // Two rows away on the side without an anchor, the surface has to follow the curve.
    EXPECT_GT(distance(ball->Points()[1604 - 160], before[1604 - 160]), 0.2f);
}

TEST(Cages, AreClosedAndFaceOutward) {
    // Pairs of lowest and highest value for x, y and z: a box of 2 x 4 x 3, with volume 24.
    const double bounds[6] = {-1, 1, -2, 2, 0, 3};
    const xPolyDataPtr mesh = MakePolyData();
    xMeshLibrary::BoundsMesh(mesh.get(), bounds, 0);
    EXPECT_EQ(mesh->GetNumberOfPolys(), 12);
    // The volume is signed, so a positive 24 also shows that the triangles face outward.
    EXPECT_NEAR(mesh->ComputeVolume(), 24, 1e-5);
    xMeshLibrary::BoundsMesh(mesh.get(), bounds, 0.5);
    EXPECT_NEAR(mesh->ComputeVolume(), 24, 1e-4);
    // The box has a surface of 52. Squares with a side of 0.5 would make 208 of them, or 416
    // triangles.
    EXPECT_GT(mesh->GetNumberOfPolys(), 400);

    for (const bool reduced : {false, true}) {
        ASSERT_TRUE(xMeshLibrary::ControlMesh(bounds, Circle(20, 0.8f, 0), Up, 20, 5, 6, 2, reduced, mesh.get()));
        // Two end points and rings of 20: 122 points in full, or 82 when two of the six rings are
        // left out.
        EXPECT_EQ(mesh->GetNumberOfPoints(), 2 + 20 * (reduced ? 4 : 6));
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(mesh.get()));
    }
    // Ten loop points do not fit 20 columns, so the call has to refuse them.
    EXPECT_FALSE(xMeshLibrary::ControlMesh(bounds, Circle(10, 0.8f, 0), Up, 20, 5, 6, 2, false, mesh.get()));
}

}  // namespace
