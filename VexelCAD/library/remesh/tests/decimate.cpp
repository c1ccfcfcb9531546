#include <gmock/gmock.h>

#include <set>

#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/tests/shapes.h"

using namespace xMeshLibrary;

namespace {

bool IsSound(xPolyData& mesh) {
    return ml::topology::is_closed(mesh.Triangles(), *mesh.point_poly_connectivity()) &&
           ml::topology::is_manifold(mesh.Triangles(), *mesh.point_poly_connectivity());
}

/// The largest distance of a point of `a` from the surface `b`.
float Deviation(xPolyData& a, xPolyData& b) {
    float most = 0;
    for (const vec3f& p : a.Points()) most = std::max(most, b.polygon_tree()->closest(p).distance2);
    return std::sqrt(most);
}

/// Triangles that face away from the surface next to them.
int CountFlipped(xPolyData& mesh, xPolyData& original) {
    const auto normal = [](xPolyData& m, const ml::triangle_ids& t) {
        return cross(m.Points()[t[1]] - m.Points()[t[0]], m.Points()[t[2]] - m.Points()[t[0]]);
    };
    int flipped = 0;
    for (const auto& t : mesh.Triangles()) {
        const vec3f middle = (mesh.Points()[t[0]] + mesh.Points()[t[1]] + mesh.Points()[t[2]]) / 3.f;
        const int nearest = original.polygon_tree()->closest(middle).id;
        flipped += dot(normal(mesh, t), normal(original, original.Triangles()[nearest])) <= 0;
    }
    return flipped;
}

}  // namespace

TEST(Decimate, KeepsShapeAndReachesItsTarget) {
    struct Case {
        float radius, wave, reduction, tolerance;
        int passes;
    };
    // The small ball is one whose edges cost next to nothing.
    for (const Case& c : {Case{4, 0, 0.9f, 0.03f, 1}, Case{30, 1.5f, 0.5f, 0.1f, 1}, Case{30, 1.5f, 0.5f, 0.3f, 3}}) {
        const xPolyDataPtr mesh = MakeBall(72, c.radius, {50, 20, -80}, c.wave), out = MakePolyData();
        ASSERT_EQ(Decimate(mesh.get(), out.get(), c.reduction, c.passes, false), Decimated::AsAsked);
        const double wanted = mesh->GetNumberOfPolys() * std::pow(1 - c.reduction, c.passes);
        EXPECT_NEAR(out->GetNumberOfPolys(), wanted, 4);
        EXPECT_TRUE(IsSound(*out));
        EXPECT_LT(Deviation(*out, *mesh), c.tolerance);
        EXPECT_LT(Deviation(*mesh, *out), c.tolerance);
        EXPECT_EQ(CountFlipped(*out, *mesh), 0);
    }
}

TEST(Decimate, KeepsProtectedPointsAndBoundaryToTheBit) {
    const xPolyDataPtr ball = MakeBall(40, 10, {}, 0.7f);
    std::vector<ml::triangle_ids> open;
    for (const auto& t : ball->Triangles())
        if (ball->Points()[t[0]].z < 5) open.push_back(t);
    const xPolyDataPtr mesh = MakeMesh({ball->Points().begin(), ball->Points().end()}, open), out = MakePolyData();
    std::vector<unsigned char> mask(mesh->GetNumberOfPoints());
    std::multiset<std::array<float, 3>> held;
    const auto key = [](const vec3f& p) { return std::array{p.x, p.y, p.z}; };
    for (std::size_t i = 0; i < mask.size(); ++i)
        if (mesh->Points()[i].x > 6) mask[i] = 7, held.insert(key(mesh->Points()[i]));

    ASSERT_EQ(Decimate(mesh.get(), out.get(), mask, 0.8f, 1, true), Decimated::AsAsked);
    ASSERT_EQ(mask.size(), out->GetNumberOfPoints());
    std::multiset<std::array<float, 3>> kept;
    for (std::size_t i = 0; i < mask.size(); ++i)
        if (mask[i] == 7) kept.insert(key(out->Points()[i]));
    EXPECT_EQ(kept, held);

    const auto rim = [&](xPolyData& m) {
        std::set<std::array<float, 3>> points;
        for (const auto& [a, b] : ml::topology::compute_boundary_edges(m.Triangles(), *m.point_poly_connectivity()))
            points.insert(key(m.Points()[a]));
        return points;
    };
    EXPECT_EQ(rim(*out), rim(*mesh));
}

TEST(Decimate, SaysWhenItCannotGoOn) {
    const xPolyDataPtr cube = MakeCube();
    EXPECT_EQ(Decimate(cube.get(), cube.get(), 0.9f, 1, false), Decimated::Short);
    EXPECT_TRUE(IsSound(*cube));
    // Nothing or everything: a copy.
    const xPolyDataPtr ball = MakeBall(8), out = MakePolyData();
    for (const float reduction : {0.f, 1.f, -2.f, 3.f}) {
        EXPECT_EQ(Decimate(ball.get(), out.get(), reduction, 1, false), Decimated::AsAsked);
        EXPECT_EQ(out->GetNumberOfPolys(), ball->GetNumberOfPolys());
    }
}

TEST(Decimate, LeavesTheMeshAloneWhenCancelled) {
    const xPolyDataPtr mesh = MakeBall(100);
    const vtkIdType before = mesh->GetNumberOfPolys();
    Job* running = nullptr;
    Job job([&](double done) {
        if (done > 0.3) running->Cancel();
    });
    running = &job;
    const auto result = Decimate(mesh.get(), mesh.get(), 0.9f, 1, false, job);
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().kind, Failure::Kind::Cancelled);
    EXPECT_EQ(mesh->GetNumberOfPolys(), before);
}
