/*
 * Checks remeshing from end to end: even edges, sharp features, thin walls, protected points,
 * cancelling and the data carried by points. Shapes are built in code, remeshed, and then measured
 * against the original. Calls often write back into their input, so whatever is compared later is
 * saved first. A mask goes in with one value for each old point and comes back fitted to the new
 * ones.
 */
#include "VexelCAD/library/remesh/remesh.h"

#include <gmock/gmock.h>
#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/remesh/IsotropicRemesher.h"
#include "VexelCAD/library/remesh/crossings.h"
#include "VexelCAD/library/remesh/tests/measures.h"

using ml::csg::remesh_operation_t;

TEST(IsotropicRemesher, EvensOutEdgesAndStaysOnTheSurface) {
    for (const double length : {0.4, 1.0}) {
        const xPolyDataPtr mesh = MakeBall(50, 10), out = MakePolyData();
        // Squeezes the ball to between 0.5 and 0.9 of its height, depending on x, so that its
        // curvature varies.
        for (vec3f& p : mesh->Points()) p.z *= 0.7f + 0.2f * std::sin(0.4f * p.x);
        // The points were written through references, so the mesh has to be told before anything
        // derived from them is used.
        mesh->PointsModified();
        ASSERT_TRUE(xOpenMeshLibrary::IsotropicRemesher(mesh.get(), length, out.get()));
        EXPECT_TRUE(IsClosed(*out));
        EXPECT_EQ(CountFlipped(*out, *mesh), 0);
        EXPECT_LT(Deviation(*out, *mesh), 0.1 * length);
        EXPECT_NEAR(xMeshLibrary::MeanEdgeLength(out.get(), true), length, 0.1 * length);
        EXPECT_LT(xMeshLibrary::MaxMeshEdgeLength(out.get()), 2 * length);
    }
}

namespace {

/// A closed prism around z; `inner` above 0 makes it a tube.
xPolyDataPtr MakePrism(int sides, float radius, float inner, float height) {
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    // The four rings follow the outline of the wall: outer bottom, outer top, inner top, inner
    // bottom. Joining each to the next and the last to the first closes the surface.
    for (const auto& [r, z] : {std::pair{radius, 0.f}, {radius, height}, {inner, height}, {inner, 0.f}})
        for (int i = 0; i < sides; ++i) {
            const double at = 2 * M_PI * i / sides;
            points.emplace_back(static_cast<float>(r * std::cos(at)), static_cast<float>(r * std::sin(at)), z);
        }
    for (int ring = 0; ring < 4; ++ring)
        for (int i = 0; i < sides; ++i) {
            // Both remainders close a loop. With 4 sides, ring 3 and i = 3 give a = 15, b = 12, c
            // = 3 and d = 0, back at the first ring.
            const long long a = ring * sides + i, b = ring * sides + (i + 1) % sides;
            const long long c = (ring + 1) % 4 * sides + i, d = (ring + 1) % 4 * sides + (i + 1) % sides;
            // This order of corners makes the outer wall face away from the axis; the other rings
            // follow suit.
            triangles.push_back({a, b, d});
            triangles.push_back({a, d, c});
        }
    return MakeMesh(points, triangles);
}

}  // namespace

TEST(IsotropicRemesher, KeepsSharpEdgesAndThinWalls) {
    struct Case {
        int sides;
        float radius, inner, height;
        double length;
    };
    // A cylinder's tube, a ring as thin as foil, a square frame with corners, a disc flatter than its edges,
    // and edges longer than the tube is wide.
    for (const Case& c : {Case{64, 2.5f, 1, 10, 0.3}, Case{90, 5, 4.95f, 3, 0.5}, Case{4, 6, 3, 2, 0.5},
                          Case{80, 5, 2, 0.1f, 0.6}, Case{64, 2.5f, 1, 10, 3.5}}) {
        const xPolyDataPtr mesh = MakePrism(c.sides, c.radius, c.inner, c.height), out = MakePolyData();
        ASSERT_TRUE(xOpenMeshLibrary::IsotropicRemesher(mesh.get(), c.length, out.get()));
        EXPECT_TRUE(IsClosed(*out));
        // The limit grows with the edge length but stops at 0.02: a length of 0.3 allows 0.012,
        // and 3.5 allows 0.02 instead of 0.14. That is below half of the foil's wall of 0.05.
        EXPECT_LT(Deviation(*out, *mesh), std::min(0.04 * c.length, 0.02));
        EXPECT_NEAR(out->ComputeVolume(), mesh->ComputeVolume(), 0.01 * mesh->ComputeVolume());
        EXPECT_TRUE(ml::csg::find_crossings(out->Points(), out->Triangles()).empty());
    }
}

TEST(IsotropicRemesher, KeepsTheSidesOfAWavyShellApart) {
    const xPolyDataPtr outer = MakeBall(30, 10, {}, 0.3f), inner = MakeBall(30, 9.9f, {}, 0.3f), out = MakePolyData();
    std::vector<vec3f> points(outer->Points().begin(), outer->Points().end());
    std::vector<ml::triangle_ids> triangles(outer->Triangles().begin(), outer->Triangles().end());
    const long long shift = outer->GetNumberOfPoints();
    points.insert(points.end(), inner->Points().begin(), inner->Points().end());
    // Reversed corners make the inner ball face into the hollow, so that both balls bound one thin
    // shell.
    for (const auto& [a, b, c] : inner->Triangles()) triangles.push_back({a + shift, c + shift, b + shift});
    // The wanted edges are 20 times as long as the gap of 0.1 between the balls, so a point drawn
    // to the wrong side would soon make them cross.
    ASSERT_TRUE(xOpenMeshLibrary::IsotropicRemesher(MakeMesh(points, triangles).get(), 2, out.get()));
    EXPECT_TRUE(IsClosed(*out));
    EXPECT_TRUE(ml::csg::find_crossings(out->Points(), out->Triangles()).empty());
}

TEST(IsotropicRemesher, RefusesPointsWithoutAPlace) {
    // 1e38 still fits a float but its square doesn't, so distances overflow. NaN fails every
    // comparison. Both have to end in an error, here and in Decimate.
    for (const float x : {1e38f, std::numeric_limits<float>::quiet_NaN()}) {
        const xPolyDataPtr mesh = MakeBall(10), out = MakePolyData();
        mesh->Points()[5].x = x;
        mesh->PointsModified();
        EXPECT_FALSE(xOpenMeshLibrary::IsotropicRemesher(mesh.get(), 1, out.get()));
        EXPECT_FALSE(xMeshLibrary::Decimate(mesh.get(), out.get(), 0.5f, 1, true));
    }
}

TEST(IsotropicRemesher, KeepsWhatIsProtected) {
    const xPolyDataPtr mesh = MakeBowl(40), out = MakePolyData();
    ASSERT_TRUE(xMeshLibrary::IsotropicRemesher(mesh.get(), 0.7, true, out.get()));
    EXPECT_EQ(RimPlaces(*out), RimPlaces(*mesh));

    std::vector<unsigned char> mask(mesh->GetNumberOfPoints());
    for (std::size_t i = 0; i < mask.size(); ++i) mask[i] = mesh->Points()[i].x > 6;
    // Taken before the call, which replaces both the mesh and the mask.
    const PointSet held = Places(*mesh, [&](int i) { return mask[i]; });
    ASSERT_TRUE(xOpenMeshLibrary::IsotropicRemesher(mesh.get(), 1.5, mask, mesh.get(), false, true, 3, false));
    EXPECT_EQ(Places(*mesh, [&](int i) { return mask[i]; }), held);
    // A mask that is one value short no longer matches the points and has to be refused.
    mask.pop_back();
    EXPECT_FALSE(xOpenMeshLibrary::IsotropicRemesher(mesh.get(), 1.5, mask, mesh.get(), false, true, 3, false));
}

TEST(IsotropicRemesher, LeavesTheMeshAloneWhenCancelled) {
    const xPolyDataPtr mesh = MakeBowl(40);
    const vtkIdType before = mesh->GetNumberOfPolys();
    Job* running = nullptr;
    // Cancels half way, when work has been done but must not have reached the mesh or the mask.
    Job job([&](double done) {
        if (done >= 0.5) running->Cancel();
    });
    running = &job;
    std::vector<unsigned char> mask(mesh->GetNumberOfPoints(), 0);
    const auto result =
        xOpenMeshLibrary::IsotropicRemesher(mesh.get(), 0.5, mask, mesh.get(), false, true, 10, false, job);
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().kind, Failure::Kind::Cancelled);
    EXPECT_EQ(mesh->GetNumberOfPolys(), before);
    EXPECT_EQ(mask.size(), mesh->GetNumberOfPoints());
}

TEST(Remesh, CarriesPointData) {
    const xPolyDataPtr mesh = MakeBowl(30);
    vtkNew<vtkFloatArray> texture;
    texture->SetName("TextureCoordinates");
    texture->SetNumberOfComponents(2);
    vtkNew<vtkUnsignedCharArray> colours;
    colours->SetName("Colors");
    colours->SetNumberOfComponents(3);
    // Runs from about 20 to 220 over the bowl's x of about -10 to 10, so it fits a byte.
    const auto shade = [](float x) { return 120 + 10 * x; };
    for (const vec3f& p : mesh->Points()) {
        // Both coordinates are linear in the place, and blending along an edge keeps linear values
        // right. So the expected value can be worked out from wherever a point ends up.
        texture->InsertNextTuple2(p.x, p.y + 2 * p.z);
        colours->InsertNextTuple3(shade(p.x), 7, 255);
    }
    mesh->GetPointData()->SetTCoords(texture);
    mesh->GetPointData()->SetScalars(colours);

    // Empty: no point is held.
    std::vector<unsigned char> mask;
    // Works in place, so the remeshing below starts from values that have already been carried
    // once.
    ASSERT_TRUE(ml::vtk::poly::quadric_decimate(mesh.get(), mesh.get(), mask, 0.3, {.attributes = true}));
    const std::vector operations{remesh_operation_t::split_long_edges, remesh_operation_t::collapse_short_edges,
                                 remesh_operation_t::flip_edges, remesh_operation_t::relax_area_normals};
    ASSERT_TRUE(ml::vtk::poly::remesh(mesh.get(), mesh.get(), mask, operations, {.target_edge_length = 0.6f}, true));
    vtkDataArray* const uv = mesh->GetPointData()->GetTCoords();
    vtkDataArray* const rgb = mesh->GetPointData()->GetScalars();
    ASSERT_TRUE(uv && rgb);
    ASSERT_EQ(uv->GetNumberOfTuples(), mesh->GetNumberOfPoints());
    for (int i = 0; i < mesh->GetNumberOfPoints(); ++i) {
        const vec3f& p = mesh->Points()[i];
        // The tolerances leave room for points that slide on the curved surface and for colours
        // rounded to whole numbers. A colour error of 5 is 0.5 in x.
        ASSERT_NEAR(uv->GetComponent(i, 0), p.x, 0.3);
        ASSERT_NEAR(uv->GetComponent(i, 1), p.y + 2 * p.z, 0.8);
        ASSERT_NEAR(rgb->GetComponent(i, 0), shade(p.x), 5);
        // This channel is 255 everywhere, so any blend has to give exactly 255; a wrong sum of
        // weights or an overflow would show.
        ASSERT_EQ(rgb->GetComponent(i, 2), 255);
    }
}

TEST(Remesh, SplitsOnlyEdgesThatAreTooLong) {
    struct Case {
        float length;
        int flags;
        std::vector<unsigned char> mask;
        int triangles;
    };
    const float exact = 3 / 4.f;  // the short sides are just 4/3 of it
    using p = ml::csg::remesh_parameters;
    // Edges longer than 4/3 of the length are split. At 0.75 the limit is 1, so only the diagonal
    // of 1.41 goes and each triangle becomes two. At 0.99 of that, all sides go and each becomes
    // four. Keeping the boundary leaves the diagonal alone to split, and holding both its ends,
    // points 1 and 2, leaves nothing. A length of 2 is too long for any.
    for (const Case& c :
         {Case{exact, 0, {}, 4}, Case{exact * 0.99f, 0, {}, 8}, Case{exact * 0.99f, p::keep_boundary, {}, 4},
          Case{exact * 0.99f, p::keep_boundary, {0, 1, 1, 0}, 2}, Case{2, 0, {}, 2}}) {
        const xPolyDataPtr square = MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {{0, 1, 2}, {3, 2, 1}});
        std::vector<unsigned char> mask = c.mask;
        const std::vector operations{remesh_operation_t::split_long_edges, remesh_operation_t{512}};
        ASSERT_TRUE(ml::vtk::poly::remesh(square.get(), square.get(), mask, operations,
                                          {.iterations = 1, .target_edge_length = c.length, .flags = c.flags}));
        EXPECT_EQ(square->GetNumberOfPolys(), c.triangles);
        // An empty mask stays empty; a given one grows with the points.
        EXPECT_EQ(mask.size(), c.mask.empty() ? 0 : square->GetNumberOfPoints());
    }
}
