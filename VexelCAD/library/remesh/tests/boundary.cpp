/*
 * Checks the functions that thin out or divide the border of an open mesh. Flat fans have a border
 * whose places can be worked out by hand, while bowls have a ragged rim and many inner points. The
 * functions edit the mesh in place, so a second, equal bowl serves as the state before. The border
 * is found with BoundaryEdges first, or given as a loop of points.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/remesh/CollapseBoundaryEdges.h"
#include "VexelCAD/library/remesh/tests/measures.h"

using namespace xMeshLibrary;

namespace {

/// A fan from (0, 1, 0) over points at these places of the x axis.
xPolyDataPtr MakeFan(const std::vector<float>& places) {
    std::vector<vec3f> points{{0, 1, 0}};
    std::vector<ml::triangle_ids> triangles;
    for (const float x : places) points.emplace_back(x, 0.f, 0.f);
    // Point 0 is the tip, so the first triangle is {0, 1, 2}. Five places give four triangles, one
    // fewer than places.
    for (long long i = 2; i < static_cast<long long>(points.size()); ++i) triangles.push_back({0, i - 1, i});
    return MakeMesh(points, triangles);
}

std::vector<float> Bottom(xPolyData& mesh) {
    std::vector<float> places;
    for (const vec3f& p : mesh.Points())
        if (p.y == 0) places.push_back(p.x);
    std::sort(places.begin(), places.end());
    return places;
}

}  // namespace

TEST(CollapseBoundaryEdges, TakesShortOnesAwayOnce) {
    struct Case {
        float length;
        bool collapse;
        std::vector<float> left;
    };
    // Only the edge from 0 to 0.25 is short enough to matter. The flag decides the tie: at a limit
    // of 0.25 it goes with true and stays with false, while 0.26 takes it either way and 0.2 never
    // does.
    for (const Case& c : {Case{0.25f, true, {-3, -1, 0, 2}},  // an edge as long as the limit goes, too
                          Case{0.2f, true, {-3, -1, 0, 0.25f, 2}}, Case{0.26f, false, {-3, -1, 0, 2}},
                          Case{0.25f, false, {-3, -1, 0, 0.25f, 2}}}) {
        const xPolyDataPtr mesh = MakeFan({-3, -1, 0, 0.25f, 2}), curves = MakePolyData();
        CollapseBoundaryEdges(mesh.get(), curves.get(), c.length, c.collapse);
        EXPECT_EQ(mesh->GetNumberOfPolys(), 4);  // no curves, nothing done
        BoundaryEdges(mesh.get(), curves.get());
        CollapseBoundaryEdges(mesh.get(), curves.get(), c.length, c.collapse);
        EXPECT_EQ(Bottom(*mesh), c.left);
        EXPECT_EQ(mesh->GetNumberOfPolys(), c.left.size() - 1);
    }
}

TEST(CollapseBoundaryEdges, LeavesInnerPointsAlone) {
    const xPolyDataPtr mesh = MakeBowl(30), rim = MakePolyData(), before = MakeBowl(30);
    BoundaryEdges(mesh.get(), rim.get());
    CollapseBoundaryEdges(mesh.get(), rim.get(), 1.5f, true);
    EXPECT_LT(RimPlaces(*mesh).size(), RimPlaces(*before).size());
    // The points off the rim are counted as all points less those on the rim, so the loss must be
    // on the rim alone.
    EXPECT_EQ(mesh->GetNumberOfPoints() - RimPlaces(*mesh).size(),
              before->GetNumberOfPoints() - RimPlaces(*before).size());
    EXPECT_TRUE(ml::topology::is_manifold(mesh->Triangles(), *mesh->point_poly_connectivity()));
}

TEST(BoundaryPointsSubSample, DividesEdgesEvenly) {
    const xPolyDataPtr mesh = MakeFan({-3, 0.5f, 2});
    const double area = mesh->ComputeArea();
    vtkNew<vtkPoints> loop;
    for (const float x : {2.f, 0.5f, -3.f}) loop->InsertNextPoint(x, 0, 0);
    BoundaryPointsSubSample(loop, mesh.get(), 2.f);
    // The bottom edges are 3.5 and 1.5 long, both below 2 * 2.
    EXPECT_EQ(mesh->GetNumberOfPolys(), 2);  // no edge is twice as long
    BoundaryPointsSubSample(loop, mesh.get(), 1.f);
    // With a length of 1, the edge of 3.5 becomes three pieces of about 1.17, and the one of 1.5
    // stays whole as it is shorter than 2. Two new points add two triangles.
    EXPECT_THAT(Bottom(*mesh),
                testing::Pointwise(testing::FloatEq(), std::vector{-3.f, -3 + 3.5f / 3, -3 + 7.f / 3, 0.5f, 2.f}));
    EXPECT_EQ(mesh->GetNumberOfPolys(), 4);
    EXPECT_NEAR(mesh->ComputeArea(), area, 1e-5);
}

TEST(DecimateBoundary, RemovesOnlyTheGivenPoints) {
    const xPolyDataPtr mesh = MakeBowl(30), rim = MakePolyData(), before = MakeBowl(30);
    BoundaryEdges(mesh.get(), rim.get());
    DecimateBoundary(mesh.get(), rim->GetPoints(), 2);
    const PointSet left = RimPlaces(*mesh), all = RimPlaces(*before);
    EXPECT_LT(left.size(), all.size());
    // std::includes needs sorted ranges, which multisets give. Places are compared exactly, so a
    // rim point that had moved would fail here.
    EXPECT_TRUE(std::includes(all.begin(), all.end(), left.begin(), left.end()));
    EXPECT_EQ(mesh->GetNumberOfPoints() - left.size(), before->GetNumberOfPoints() - all.size());
}
