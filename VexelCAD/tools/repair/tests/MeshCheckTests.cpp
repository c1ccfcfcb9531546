#include "VexelCAD/tools/repair/MeshCheck.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/mesh/poly_copy.h"

/// A needle sticks through a small hole: what closes it would cross the needle.
TEST(MeshRepair, IsTakenBackWhenItBringsOtherFlaws) {
    constexpr double Scale = 10;
    const xPolyDataPtr ball = Sphere(10), needle = Sphere(0.1, 24), mesh = MakePolyData();
    const ml::vec3f center = *std::ranges::max_element(ball->Points(), {}, &ml::vec3f::x);
    std::vector<ml::triangle_ids> left;
    for (const ml::triangle_ids& t : ball->Triangles())
        if (std::ranges::none_of(t, [&](long long p) { return distance(ball->Points()[p], center) == 0; }))
            left.push_back(t);
    ball->SetPolys(ml::vtk::memory::make_polys(left));
    const ml::vec3f out = normalized(center);
    for (ml::vec3f& p : needle->Points()) p = center + p + out * (9 * dot(p, out));
    ml::vtk::poly::concat(std::array<vtkPolyData*, 2>{ball.get(), needle.get()}, mesh.get(), false);
    const MeshIssues holes{false, false, false, true, false};
    ASSERT_EQ(CheckMesh(mesh.get(), Scale).smallHoleCount, 1);
    ASSERT_TRUE(CheckMesh(mesh.get(), Scale).intersectingPolys.empty());
    EXPECT_FALSE(RepairMesh(mesh.get(), holes, Scale));
    EXPECT_EQ(CheckMesh(mesh.get(), Scale).smallHoleCount, 1);
    EXPECT_TRUE(RepairMesh(ball.get(), holes, Scale));
    EXPECT_EQ(CheckMesh(ball.get(), Scale).smallHoleCount, 0);
}
