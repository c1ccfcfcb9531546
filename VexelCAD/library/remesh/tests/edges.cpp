/*
 * Checks the list of edges and their lengths on two triangles small enough to add up by hand, and
 * on an empty mesh.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/remesh/MeshEdges.h"
#include "VexelCAD/library/tests/shapes.h"

using namespace xMeshLibrary;

TEST(MeshEdges, CountsSharedEdgesOnceOrTwice) {
    // Two triangles with sides 3, 4 and 5 that share the long one.
    const xPolyDataPtr mesh = MakeMesh({{0, 0, 0}, {3, 0, 0}, {0, 4, 0}, {3, 4, 0}}, {{0, 1, 2}, {3, 2, 1}});
    EXPECT_THAT(MeshEdges(mesh.get()), testing::ElementsAre(std::array{0, 1}, std::array{0, 2}, std::array{1, 2},
                                                            std::array{1, 3}, std::array{2, 3}));
    EXPECT_FLOAT_EQ(MaxMeshEdgeLength(mesh.get()), 5);
    // Once each: (3 + 4 + 5 + 4 + 3) / 5 = 3.8. By triangle the shared 5 counts twice: 24 / 6 = 4.
    EXPECT_FLOAT_EQ(MeanEdgeLength(mesh.get(), true), 19 / 5.f);
    EXPECT_FLOAT_EQ(MeanEdgeLength(mesh.get(), false), 4);

    const xPolyDataPtr empty = MakePolyData();
    EXPECT_EQ(MaxMeshEdgeLength(empty.get()), std::numeric_limits<float>::lowest());
    EXPECT_EQ(MeanEdgeLength(empty.get(), true), 0);
}
