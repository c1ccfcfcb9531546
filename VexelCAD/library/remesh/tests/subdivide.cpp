/*
 * Checks mesh refinement on small shapes whose counts, area and volume can be worked out by hand.
 * The in-place form runs on a square with a length limit, a number of passes, a point mask and a
 * transform; the adaptive forms write to a second mesh and are judged by edge length, closedness,
 * volume and rim.
 */
#include "VexelCAD/library/remesh/Subdivide.h"

#include <gmock/gmock.h>
#include <vtkTransform.h>

#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/remesh/tests/measures.h"

using namespace xMeshLibrary;

namespace {

/// Two triangles that share the edge from (1, 0, 0) to (0, 1, 0).
xPolyDataPtr MakeSquare() {
    // The second triangle runs along the shared edge the other way, from 2 to 1, so both face the
    // same side and the area is 1.
    return MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {{0, 1, 2}, {3, 2, 1}});
}

}  // namespace

TEST(Subdivide, HalvesLongEdgesOfUnprotectedPoints) {
    vtkNew<vtkTransform> twice;
    // In this frame the sides are 2 long, over the limit of 1.9. In the mesh's own frame even the
    // diagonal, at 1.41, would stay whole.
    twice->Translate(5, 6, 7);
    twice->Scale(2, 2, 2);
    struct Case {
        float length;
        int passes;
        vtkTransform* transform;
        std::vector<unsigned char> mask;
        int points, triangles;
    };
    // At 0.9 all five edges split: 4 + 5 = 9 points, and two triangles become eight. The halves
    // are at most 0.71 long, so a second pass changes nothing.
    for (const Case& c : {Case{1, 1, nullptr, {}, 5, 4},            // only the diagonal is longer
                          Case{0.9f, 1, nullptr, {}, 9, 8},         // all
                          Case{0.9f, 2, nullptr, {}, 9, 8},         // halves are short enough
                          Case{1, 1, nullptr, {0, 1, 1, 0}, 4, 2},  // both ends protected
                          Case{1, 1, nullptr, {0, 1}, 5, 4},        // one end
                          Case{1.9f, 1, twice, {}, 9, 8},           // measured in another frame
                          Case{0.1f, 0, nullptr, {}, 4, 2}}) {
        const xPolyDataPtr mesh = MakeSquare();
        std::vector<unsigned char> mask = c.mask;
        Subdivide(mesh.get(), mask, c.transform, c.length, c.passes);
        EXPECT_EQ(mesh->GetNumberOfPoints(), c.points);
        EXPECT_EQ(mesh->GetNumberOfPolys(), c.triangles);
        // The mask has to end up with one entry for each point, even when it came in empty or too
        // short.
        EXPECT_EQ(mask.size(), c.points);
        // Points that had been moved by the transform would give 4 here: it serves to measure
        // edges.
        EXPECT_FLOAT_EQ(mesh->ComputeArea(), 1);
    }
}

TEST(Subdivide, RefinesUntilNoEdgeIsTooLong) {
    const xPolyDataPtr cube = MakeCube(), out = MakePolyData();
    ASSERT_TRUE(AdaptiveSubdivide(cube.get(), out.get(), 0.1f));
    EXPECT_LE(MaxMeshEdgeLength(out.get()), 0.1f);
    // Both triangles at a split edge have to use the same new point, or gaps would open.
    EXPECT_TRUE(IsClosed(*out));
    EXPECT_NEAR(out->ComputeVolume(), 1, 1e-5);
}

TEST(Subdivide, LeavesTheBoundaryWhole) {
    const xPolyDataPtr bowl = MakeBowl(20), out = MakePolyData(), closed = MakeCube();
    ASSERT_TRUE(AdaptiveSubdivideBoundaryProtection(bowl.get(), out.get(), 0.1f));
    EXPECT_GT(out->GetNumberOfPolys(), 3 * bowl->GetNumberOfPolys());
    EXPECT_EQ(RimPlaces(*out), RimPlaces(*bowl));
    // A closed mesh is expected back unrefined, though its edges are longer than 0.1. `out` still
    // holds the bowl, which has to be replaced and not added to.
    ASSERT_TRUE(AdaptiveSubdivideBoundaryProtection(closed.get(), out.get(), 0.1f));
    EXPECT_EQ(out->GetNumberOfPolys(), 12);
}
