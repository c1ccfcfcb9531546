/*
 * Checks that Decimate reaches the number of triangles asked for without spoiling the surface, and
 * what it reports when it can't. Results are held against the input by distance, facing,
 * closedness and crossings. Some calls write to a second mesh and others to the input itself,
 * which matters most for the cancelled run.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/remesh/crossings.h"
#include "VexelCAD/library/remesh/tests/measures.h"

using namespace xMeshLibrary;

TEST(Decimate, KeepsShapeAndReachesItsTarget) {
    struct Case {
        float radius, wave, reduction, tolerance;
        int passes;
    };
    // The small ball is one whose edges cost next to nothing.
    for (const Case& c : {Case{4, 0, 0.9f, 0.03f, 1}, Case{30, 1.5f, 0.5f, 0.1f, 1}, Case{30, 1.5f, 0.5f, 0.3f, 3}}) {
        const xPolyDataPtr mesh = MakeBall(72, c.radius, {50, 20, -80}, c.wave), out = MakePolyData();
        ASSERT_EQ(Decimate(mesh.get(), out.get(), c.reduction, c.passes, false), Decimated::AsAsked);
        // Each pass works on what the one before left: three passes of 0.3 keep 0.7 * 0.7 * 0.7 =
        // 0.343 of the triangles.
        const double wanted = mesh->GetNumberOfPolys() * std::pow(1 - c.reduction, c.passes);
        EXPECT_NEAR(out->GetNumberOfPolys(), wanted, 4);
        EXPECT_TRUE(IsClosed(*out));
        EXPECT_LT(Deviation(*out, *mesh), c.tolerance);
        EXPECT_EQ(CountFlipped(*out, *mesh), 0);
    }
}

TEST(Decimate, GoesOnWhereWallsAreThinnerThanEdgesGetLong) {
    // Two bowls in each other, a tenth of a millimetre apart.
    const xPolyDataPtr outer = MakeBall(60, 10), inner = MakeBall(60, 9.9f), out = MakePolyData();
    std::vector<vec3f> points(outer->Points().begin(), outer->Points().end());
    std::vector<ml::triangle_ids> triangles(outer->Triangles().begin(), outer->Triangles().end());
    const auto count = static_cast<long long>(points.size());
    points.insert(points.end(), inner->Points().begin(), inner->Points().end());
    // The inner ball's numbers are shifted past the outer points, and two corners are swapped so
    // that its triangles face into the hollow.
    for (const auto& [a, b, c] : inner->Triangles()) triangles.push_back({a + count, c + count, b + count});
    const xPolyDataPtr hollow = MakeMesh(points, triangles);
    for (const float reduction : {0.9f, 0.97f}) {
        ASSERT_TRUE(Decimate(hollow.get(), out.get(), reduction, 1, false));
        // Looser than the targets of 0.1 and 0.03, as the thin wall may stop some collapses. What
        // counts is that most triangles go and the two sides don't cut each other.
        EXPECT_LT(out->GetNumberOfPolys(), 0.2 * hollow->GetNumberOfPolys()) << reduction;
        EXPECT_TRUE(ml::csg::find_crossings(out->Points(), out->Triangles()).empty()) << reduction;
    }
}

TEST(Decimate, KeepsProtectedPointsAndBoundaryToTheBit) {
    const xPolyDataPtr mesh = MakeBowl(40), out = MakePolyData();
    std::vector<unsigned char> mask(mesh->GetNumberOfPoints());
    // The held points carry 7 rather than 1, so the check below also shows that the mask's values
    // survive.
    for (std::size_t i = 0; i < mask.size(); ++i) mask[i] = mesh->Points()[i].x > 6 ? 7 : 0;
    const PointSet held = Places(*mesh, [&](int i) { return mask[i] == 7; });

    ASSERT_EQ(Decimate(mesh.get(), out.get(), mask, 0.8f, 1, true), Decimated::AsAsked);
    // Decimate rewrites the mask to fit the points of the result. Its size has to be known good
    // before it is read with the new numbers.
    ASSERT_EQ(mask.size(), out->GetNumberOfPoints());
    EXPECT_EQ(Places(*out, [&](int i) { return mask[i] == 7; }), held);
    EXPECT_EQ(RimPlaces(*out), RimPlaces(*mesh));
}

TEST(Decimate, SaysWhenItCannotGoOn) {
    const xPolyDataPtr cube = MakeCube();
    EXPECT_EQ(Decimate(cube.get(), cube.get(), 0.9f, 1, false), Decimated::Short);
    EXPECT_TRUE(IsClosed(*cube));
    // Nothing or everything: a copy.
    const xPolyDataPtr ball = MakeBall(8), out = MakePolyData();
    // A reduction has to lie between 0 and 1, both excluded, to remove anything. Others still
    // count as done as asked.
    for (const float reduction : {0.f, 1.f, -2.f, 3.f}) {
        EXPECT_EQ(Decimate(ball.get(), out.get(), reduction, 1, false), Decimated::AsAsked);
        EXPECT_EQ(out->GetNumberOfPolys(), ball->GetNumberOfPolys());
    }
}

TEST(Decimate, LeavesTheMeshAloneWhenCancelled) {
    const xPolyDataPtr mesh = MakeBall(100);
    const vtkIdType before = mesh->GetNumberOfPolys();
    // The callback needs the job that it belongs to, which doesn't exist yet when the lambda is
    // made. The pointer is set before Decimate can report progress.
    Job* running = nullptr;
    Job job([&](double done) {
        if (done > 0.3) running->Cancel();
    });
    running = &job;
    // Input and output are the same mesh, so a result written too early would show in the count
    // below.
    const auto result = Decimate(mesh.get(), mesh.get(), 0.9f, 1, false, job);
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().kind, Failure::Kind::Cancelled);
    EXPECT_EQ(mesh->GetNumberOfPolys(), before);
}
