#include <gmock/gmock.h>

#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/library/remesh/patches/RoundMeshAlongCurves.h"
#include "VexelCAD/library/remesh/tests/measures.h"

using namespace xMeshLibrary;

namespace {

/// The upper edges of the unit cube as a closed curve.
xPolyDataPtr MakeTopEdges() {
    const xPolyDataPtr square = MakeMesh({{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}}, {{0, 1, 2}});
    xPolyDataPtr curve = MakePolyData();
    curve->SetPoints(square->GetPoints());
    vtkNew<vtkCellArray> lines;
    lines->InsertNextCell({0, 1, 2, 3, 0});
    curve->SetLines(lines);
    return curve;
}

}  // namespace

TEST(RoundMeshAlongCurves, TakesTheEdgeOffACube) {
    const xPolyDataPtr cube = MakeCube(), curve = MakeTopEdges();
    ASSERT_TRUE(AdaptiveSubdivide(cube.get(), cube.get(), 0.1f));
    const xPolyDataPtr mesh = MakePolyData(), patch = MakePolyData();
    CopyMesh(cube.get(), mesh.get(), false, false);
    ASSERT_TRUE(RoundMeshAlongCurves(mesh.get(), curve.get(), 0.2f, nullptr, nullptr));
    EXPECT_TRUE(IsClosed(*mesh));
    EXPECT_LT(mesh->ComputeVolume(), 0.999);
    EXPECT_GT(mesh->ComputeVolume(), 0.96);
    // The surface has left the edges along the curve, and no others.
    EXPECT_GT(std::sqrt(mesh->polygon_tree()->closest({0.5f, 0, 1}).distance2), 0.01f);
    EXPECT_LT(std::sqrt(mesh->polygon_tree()->closest({0.5f, 0, 0}).distance2), 1e-5f);

    // As a patch of its own; the mesh keeps the rest.
    ASSERT_TRUE(RoundMeshAlongCurves(cube.get(), curve.get(), 0.2f, nullptr, patch.get()));
    EXPECT_EQ(RimPlaces(*cube), RimPlaces(*patch));
    EXPECT_NEAR(cube->ComputeArea() + patch->ComputeArea(), mesh->ComputeArea(), 1e-4);
    const double area = cube->ComputeArea();
    ASSERT_TRUE(RoundMeshAlongCurves(cube.get(), curve.get(), 0, nullptr, nullptr));
    EXPECT_EQ(cube->ComputeArea(), area);
}
