/*
 * Checks the surface helpers of the booleans on small shapes whose results can be worked out by
 * hand: where surfaces meet, whether one pierces itself, how touching faces are parted, and how a
 * field runs between given values. The tests share no state. Several also pin down the borderline
 * answer, such as an empty curve or a refused system.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/boolean/HandleCoplanarFaces.h"
#include "VexelCAD/library/boolean/IntersectionCurve.h"
#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/SolveBiharmonicDirichletField.h"
#include "VexelCAD/library/tests/shapes.h"

TEST(IntersectionCurve, ClosesAroundBodiesAndEndsAtBorders) {
    const auto ball = MakeBall(16), other = MakeBall(13, 8, {6, 1, 2}), open = MakeBall(16);
    open->SetPolys(ml::vtk::memory::make_polys(open->Triangles().subspan(0, 30 * 16)));  // half of it
    const auto curve = MakePolyData();
    const auto expect_one = [&](bool closed, double radius) {
        // A failed ASSERT leaves only this lambda; the test around it goes on.
        ASSERT_EQ(curve->Lines().size(), 1);
        const auto line = curve->Lines()[0];
        // A closed line repeats its first point id at the end.
        EXPECT_EQ(line.front() == line.back(), closed);
        for (const vec3f& p : curve->Points()) EXPECT_NEAR(length(p), radius, .2);
    };
    ASSERT_TRUE(xMeshLibrary::IntersectionCurve(ball.get(), other.get(), curve.get()));
    expect_one(true, 10);
    ASSERT_TRUE(xMeshLibrary::IntersectionCurve(open.get(), other.get(), curve.get()));
    expect_one(false, 10);
    // The circle at z = 1 still lies on the ball, so its points stay 10 from the origin although
    // its own radius is about 9.95.
    double origin[]{0, 0, 1}, up[]{0, 0, 1};
    ASSERT_TRUE(xMeshLibrary::IntersectionCurve(ball.get(), origin, up, curve.get()));
    expect_one(true, 10);
    for (const vec3f& p : curve->Points()) EXPECT_NEAR(p.z, 1, 1e-5);
    // A plane that misses the ball is no failure: the call succeeds and leaves a curve without
    // lines.
    origin[2] = 20;
    ASSERT_TRUE(xMeshLibrary::IntersectionCurve(ball.get(), origin, up, curve.get()));
    EXPECT_FALSE(curve->HasLines());
}

TEST(SelfIntersection, FindsEdgesThatPierceTriangles) {
    EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(MakeBall(20).get()));
    const auto pinched = MakeBall(20);
    pinched->Points()[200] = pinched->Points()[200] * -1.2f;  // through the opposite wall
    EXPECT_TRUE(xMeshLibrary::IsSelfIntersecting(pinched.get()));
    // A roof of two triangles with a common corner: once beside each other, once through each other.
    const std::vector<ml::triangle_ids> two{{0, 1, 2}, {0, 3, 4}};
    EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(
        MakeMesh({{0, 0, 0}, {2, -1, 0}, {2, 1, 0}, {-2, 0, -1}, {-2, 0, 1}}, two).get()));
    // The edge from (1, 0, -1) to (1, 0, 1) crosses the first triangle at (1, 0, 0), well inside
    // it, so the common corner must not excuse the pair.
    EXPECT_TRUE(xMeshLibrary::IsSelfIntersecting(
        MakeMesh({{0, 0, 0}, {2, -1, 0}, {2, 1, 0}, {1, 0, -1}, {1, 0, 1}}, two).get()));
}

TEST(HandleCoplanarFaces, LiftsPointsOffTheReference) {
    const auto reference = MakeCube(), mesh = MakeCube();
    for (vec3f& p : mesh->Points()) p.z += 1;  // stands on the reference
    mesh->PointsModified();
    std::unique_ptr<std::optional<std::array<float, 3>>[]> before(new std::optional<std::array<float, 3>>[8]);
    xMeshLibrary::HandleCoplanarFaces(reference.get(), mesh.get(), before, -.01f);
    for (int i = 0; i < 8; ++i) {
        // Points 0 to 3 are the lower corners at z = 1. Only they may get an entry and move, by
        // less than 0.01; the upper ones stay at 2.
        EXPECT_EQ(before[i].has_value(), i < 4);
        EXPECT_EQ(mesh->Points()[i].z > 1 && mesh->Points()[i].z < 1.01f, i < 4);
    }
}

TEST(SolveBiharmonicDirichletField, JoinsGivenValuesSmoothly) {
    const int count = 9;  // a chain, on which the field is a straight line
    Eigen::SparseMatrix<double> laplacian(count, count);
    for (int i = 0; i + 1 < count; ++i) {
        laplacian.coeffRef(i, i + 1) = laplacian.coeffRef(i + 1, i) = 1;
        laplacian.coeffRef(i, i) -= 1;
        laplacian.coeffRef(i + 1, i + 1) -= 1;
    }
    Eigen::VectorXd area = Eigen::VectorXd::Ones(count), field;
    // Two values at each end fix place and slope. Inner rows then vanish on the line, as 3 - 2 * 4
    // + 5 = 0 at point 4.
    const Eigen::VectorXi at = Eigen::Vector4i(0, 1, 7, 8);
    ASSERT_TRUE(xMeshLibrary::SolveBiharmonicDirichletField(laplacian, area, at, Eigen::Vector4d(0, 1, 7, 8), field));
    for (int i = 0; i < count; ++i) EXPECT_NEAR(field[i], i, 1e-9);

    // Point 0 is asked to be both 0 and 1, which has to fail and empty the field.
    const Eigen::VectorXi twice = Eigen::Vector4i(0, 0, 7, 8);
    EXPECT_FALSE(
        xMeshLibrary::SolveBiharmonicDirichletField(laplacian, area, twice, Eigen::Vector4d(0, 1, 7, 8), field));
    EXPECT_EQ(field.size(), 0);
    area[4] = 0;
    EXPECT_FALSE(xMeshLibrary::SolveBiharmonicDirichletField(laplacian, area, at, Eigen::Vector4d(0, 1, 7, 8), field));
}
