/*
 * Checks that the tables and trees a mesh builds on demand are shared between threads, and rebuilt
 * only when the data beneath them changes. One test lets many readers use one mesh while a second
 * mesh is edited; the other compares the cached objects before and after each kind of change.
 */
#include <gtest/gtest.h>

#include <thread>

#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

TEST(MeshCaches, ServeManyReadersWhileAnotherMeshChanges) {
    const xPolyDataPtr shared = MakeBall(40), changing = MakeBall(40);
    const auto queries = RandomPoints(400, 15);
    // Declared after the mesh and the queries, so the threads are joined before the data they
    // refer to is destroyed.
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
        // Writing through Points() goes unnoticed by the mesh, so the change has to be announced
        // before the next tree is asked for.
        changing->PointsModified();
        EXPECT_FLOAT_EQ(changing->polygon_tree()->closest({0, 0, 100}).point.z, 11.f + i);
        EXPECT_FLOAT_EQ(old->closest({0, 0, 100}).point.z, 10.f + i) << "who has the old tree keeps it";
    }
}

TEST(MeshCaches, AreRebuiltForWhatTheyDependOn) {
    const xPolyDataPtr mesh = MakeCube();
    auto table = mesh->point_poly_connectivity();
    auto tree = mesh->polygon_tree();
    const auto fresh = [&] {
        // Exchange stores the new object and returns the old one, so each call reports what
        // changed since the last call.
        const bool newTable = std::exchange(table, mesh->point_poly_connectivity()) != table;
        const bool newTree = std::exchange(tree, mesh->polygon_tree()) != tree;
        return std::pair(newTable, newTree);
    };
    constexpr std::pair None(false, false), Tree(false, true), Both(true, true);
    EXPECT_EQ(fresh(), None);
    mesh->PointsModified();
    EXPECT_EQ(fresh(), Tree) << "moved points keep their neighbours";
    vtkNew<vtkPoints> points;
    points->DeepCopy(mesh->GetPoints());
    mesh->SetPoints(points);
    EXPECT_EQ(fresh(), Tree);
    points->InsertNextPoint(5, 5, 5);
    // InsertNextPoint does not update the modification time in VTK, so this call makes the change
    // visible.
    points->Modified();
    EXPECT_EQ(fresh(), Both) << "a point more";
    mesh->PolysModified();
    EXPECT_EQ(fresh(), Both);
    mesh->structure_modified();
    EXPECT_EQ(fresh(), Both);
    mesh->ComputePolyNormals();
    EXPECT_EQ(fresh(), None) << "attributes change nothing";
}

}  // namespace
