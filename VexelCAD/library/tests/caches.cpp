#include <gtest/gtest.h>

#include <thread>

#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

TEST(MeshCaches, ServeManyReadersWhileAnotherMeshChanges) {
    const xPolyDataPtr shared = MakeBall(40), changing = MakeBall(40);
    const auto queries = RandomPoints(400, 15);
    std::vector<std::jthread> readers;
    for (int i = 0; i < 16; ++i)
        readers.emplace_back([&] {
            const auto tree = shared->polygon_tree();
            EXPECT_EQ(tree, shared->polygon_tree()) << "built once for all";
            ml::alg::parallel_for(
                static_cast<long>(queries.size()), [&](long q) { EXPECT_TRUE(tree->closest(queries[q])); }, 16);
            // Asking for a table within a loop must not hang, though its builder waits for loops itself.
            ml::alg::parallel_for(
                8, [&](long) { EXPECT_EQ(shared->half_edges()->polygon_handles.size(), shared->Triangles().size()); },
                1);
            EXPECT_EQ(shared->GetBounds()[5], 10);
        });
    for (int i = 0; i < 20; ++i) {
        const auto old = changing->polygon_tree();
        changing->Points()[0].z += 1;
        changing->PointsModified();
        EXPECT_FLOAT_EQ(changing->polygon_tree()->closest({0, 0, 100}).point.z, 11.f + i);
        EXPECT_FLOAT_EQ(old->closest({0, 0, 100}).point.z, 10.f + i) << "who has the old tree keeps it";
    }
}

TEST(MeshCaches, AreRebuiltForEveryKindOfChange) {
    const xPolyDataPtr mesh = MakeCube();
    auto last = mesh->point_poly_connectivity();
    const auto isFresh = [&] { return std::exchange(last, mesh->point_poly_connectivity()) != last; };
    EXPECT_FALSE(isFresh());
    mesh->PointsModified();
    EXPECT_TRUE(isFresh());
    mesh->PolysModified();
    EXPECT_TRUE(isFresh());
    mesh->structure_modified();
    EXPECT_TRUE(isFresh());
    mesh->ComputePolyNormals();
    EXPECT_FALSE(isFresh()) << "attributes change nothing";
}

}  // namespace
