/*
 * Builds small meshes with known flaws, repairs them and checks both the outcome and what must
 * stay as it was. CheckMesh counts the flaws before and after, so a test first proves that the
 * flaw is there and then that RepairMesh removed it or declined. The last test goes past
 * RepairMesh and sews a mesh directly through its rims.
 */
#include "VexelCAD/tools/repair/MeshCheck.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/library/holes/write_mesh.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/tools/cutting/FillRims.h"

/// A needle sticks through a small hole: what closes it would cross the needle.
TEST(MeshRepair, IsTakenBackWhenItBringsOtherFlaws) {
    constexpr double Scale = 10;
    const xPolyDataPtr ball = Sphere(10), needle = Sphere(0.1, 24), mesh = MakePolyData();
    // The vertex farthest along x; dropping the triangles around it opens the one small hole.
    const ml::vec3f center = *std::ranges::max_element(ball->Points(), {}, &ml::vec3f::x);
    std::vector<ml::triangle_ids> left;
    for (const ml::triangle_ids& t : ball->Triangles())
        if (std::ranges::none_of(t, [&](long long p) { return distance(ball->Points()[p], center) == 0; }))
            left.push_back(t);
    ball->SetPolys(ml::vtk::memory::make_polys(left));
    const ml::vec3f out = normalized(center);
    // Stretches the needle tenfold along the outward direction: 0.1 becomes 1, so it reaches from
    // 1 inside the ball to 1 outside, through the middle of the hole.
    for (ml::vec3f& p : needle->Points()) p = center + p + out * (9 * dot(p, out));
    ml::vtk::poly::concat(std::array<vtkPolyData*, 2>{ball.get(), needle.get()}, mesh.get(), false);
    const MeshIssues holes{false, false, false, true, false};
    ASSERT_EQ(CheckMesh(mesh.get(), Scale).smallHoleCount, 1);
    ASSERT_TRUE(CheckMesh(mesh.get(), Scale).intersectingPolys.empty());
    EXPECT_FALSE(RepairMesh(mesh.get(), holes, Scale));
    EXPECT_EQ(CheckMesh(mesh.get(), Scale).smallHoleCount, 1);
    // The same hole without the needle does get closed, which shows that the refusal above came
    // from the needle and not from the hole.
    EXPECT_TRUE(RepairMesh(ball.get(), holes, Scale));
    EXPECT_EQ(CheckMesh(ball.get(), Scale).smallHoleCount, 0);
}

/// Flaws at the border, a ring of flaws around a sound place, and a flawed shred beside it all.
TEST(MeshRepair, MendsBordersAndTakesInWhatFlawsEnclose) {
    constexpr double Scale = 10;
    constexpr int Side = 40;
    std::vector<ml::vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (int y = 0; y <= Side; ++y)
        for (int x = 0; x <= Side; ++x) points.emplace_back(x, y, 0.f);
    for (long long y = 0; y < Side; ++y)
        for (long long x = 0; x < Side; ++x) {
            const long long a = y * (Side + 1) + x, b = a + 1, c = a + Side + 1, d = c + 1;
            triangles.push_back({a, b, d});
            triangles.push_back({a, d, c});
        }
    const auto at = [&](int x, int y) -> ml::vec3f& { return points[y * (Side + 1) + x]; };
    at(20, 0) = {20.4f, 2.3f, 0.2f};  // folded over its neighbours
    // A square ring of 24 points around (20, 20) whose heights alternate: (-3, -3) has an even sum
    // and goes to -6, its neighbour (-2, -3) an odd one and goes to 6. The corners are visited
    // twice but get the same height. The points inside stay flat.
    for (int i = -3; i <= 3; ++i)
        for (const auto& [x, y] : {std::pair(i, -3), {i, 3}, {-3, i}, {3, i}})
            at(20 + x, 20 + y).z = (x + y) % 2 ? 6.f : -6.f;
    const long long first = std::ssize(points);
    for (const ml::vec3f& p : {ml::vec3f(50, 0, 0), {51, 0, 0}, {50, 1, 0}, {50.3f, 0.3f, 0.01f}}) points.push_back(p);
    triangles.push_back({first, first + 1, first + 2});
    // The fourth point lies 0.01 above the inside of the first triangle, so this one folds back
    // over it.
    triangles.push_back({first + 2, first + 1, first + 3});
    const xPolyDataPtr mesh = MakePolyData();
    ml::holes::write_mesh(points, triangles, mesh.get());

    const MeshCheck before = CheckMesh(mesh.get(), Scale);
    EXPECT_EQ(before.smallHoleCount, 0) << "the outline of a shred is no hole";
    ASSERT_FALSE(before.creasedPolys.empty());
    ASSERT_FALSE(before.curvaturePoints.empty());
    ASSERT_TRUE(RepairMesh(mesh.get(), {}, Scale));
    EXPECT_EQ(CountIssues(CheckMesh(mesh.get(), Scale), {}), 0u);
    // One region means that the shred is gone; one rim means that the sheet kept its outline and
    // no hole was left where flaws were cut out.
    EXPECT_EQ(mesh->GetNumberOfRegions(), 1);
    EXPECT_EQ(FindRims(mesh.get()).size(), 1);
    EXPECT_NEAR(mesh->ComputeArea(), Side * Side, 0.05 * Side * Side);
}

TEST(MeshRepair, SewsFacesThatDontShareTheirPoints) {
    const xPolyDataPtr cube = MakeCrackedCube(4);
    ASSERT_EQ(FindRims(cube.get()).size(), 2);
    ASSERT_TRUE(SewAndFillRims(cube.get(), std::vector<char>(cube->GetNumberOfPoints(), 1), TFillMode::Curved, 1));
    EXPECT_EQ(FindRims(cube.get()).size(), 0);
    EXPECT_NEAR(cube->ComputeVolume(), 1, 1e-4);
}
