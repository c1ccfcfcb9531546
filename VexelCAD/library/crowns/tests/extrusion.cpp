/*
 * Checks the growing of walls from an open border and the moving of a border along its surface.
 * The bodies are upper halves of a ball of radius 5 with the border at height 0, so that counts,
 * heights and volume can be worked out beforehand.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/crowns/rims.h"
#include "VexelCAD/library/crowns/tests/bodies.h"
#include "VexelCAD/library/crowns/xMeshExtrude.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

namespace {

constexpr float Up[3] = {0, 0, 1};

struct ExtrudeCase {
    xMeshExtrude::TExtrusionMode mode;
    int resolution;
    bool cap, flip;
};

TEST(MeshExtrude, GrowsWallsFromTheBorder) {
    const xPolyDataPtr bowl = MakeCap(20, {5, 5, 5}, 0);
    const int rim = static_cast<int>(crowns::LongestRim(bowl.get())->GetNumberOfPoints());
    for (const auto& [mode, resolution, cap, flip] : {ExtrudeCase{xMeshExtrude::AlongDirection, 0, false, false},
                                                      {xMeshExtrude::AlongDirection, 3, true, false},
                                                      {xMeshExtrude::AlongDirection, 1, true, true},
                                                      {xMeshExtrude::AlongSurface, 2, true, false}}) {
        SCOPED_TRACE(resolution);
        const xPolyDataPtr mesh = MakeCap(20, {5, 5, 5}, 0);
        xMeshExtrude extrude(mesh.get(), Up, 2, mode, xMeshExtrude::LongestBoundary, resolution);
        extrude.SetFlipExtrudeDirection(flip);
        extrude.Extrude(cap);
        // A resolution of 0 still gives one layer of wall.
        const int layers = std::max(resolution, 1);
        // A cap adds a single point in the middle. With a rim of 40, three layers and a cap add
        // 121 points and, by the next line, 280 triangles.
        EXPECT_EQ(mesh->GetNumberOfPoints(), bowl->GetNumberOfPoints() + layers * rim + cap);
        EXPECT_EQ(mesh->GetNumberOfPolys(), bowl->GetNumberOfPolys() + (2 * layers + cap) * rim);
        EXPECT_EQ(xMeshLibrary::IsMeshClosed(mesh.get()), cap);
        // Unflipped walls go against the given direction, down to -2; flipped ones rise into the
        // dome, and the border stays lowest. Walls that follow the surface may stray a little.
        EXPECT_NEAR(mesh->GetBounds()[4], flip ? 0 : -2, mode == xMeshExtrude::AlongSurface ? 0.3 : 0.01);
        if (cap && !flip) {
            // The half ball alone has about 262 and straight walls add about 157, so the bound is
            // cleared when the walls count the same way as the dome.
            EXPECT_GT(mesh->ComputeVolume(), 2. / 3 * M_PI * 125) << "faces turned round";
        }
    }
    // A closed ball has no border to start from, so it must come back with as many triangles as
    // before, even with a cap asked for.
    const xPolyDataPtr closed = MakeBall(10);
    xMeshExtrude(closed.get(), Up, 2, xMeshExtrude::AlongDirection, xMeshExtrude::AllBoundaries, 1).Extrude(true);
    EXPECT_EQ(closed->Triangles().size(), MakeBall(10)->Triangles().size());
}

TEST(MeshExtrude, GoesOnAcrossTheSurface) {
    const xPolyDataPtr cap = MakeCap(40, {5, 5, 5}, 0), longer = MakePolyData();
    const auto rim = crowns::LongestRim(cap.get());
    xMeshExtrude::TangentialPointsExtrude(cap.get(), rim, longer.get(), 0.5f, true, nullptr, false, false, 2, 2, true);
    // At the equator the surface runs straight down, so the full offset shows in the height.
    EXPECT_NEAR(longer->GetBounds()[4], cap->GetBounds()[4] - 0.5, 0.05);
    // One new point for each rim point and no more: the band shares the old border.
    EXPECT_EQ(longer->GetNumberOfPoints(), cap->GetNumberOfPoints() + rim->GetNumberOfPoints());
    EXPECT_TRUE(FacesAgree(longer.get()));

    vtkNew<vtkPoints> back;
    xMeshExtrude::TangentialPointsExtrude(cap.get(), rim, back, -0.5f, nullptr, false, false, 2, 2, true);
    for (const vec3f& p : ml::vtk::range::points(back.Get())) {
        EXPECT_NEAR(p.z, cap->GetBounds()[4] + 0.5, 0.05);
        // A straight step of 0.5 would end about 0.025 outside the ball, so this shows that the
        // points were brought back to the surface.
        EXPECT_LT(cap->polygon_tree()->closest(p).distance2, 1e-6f);
    }
}

}  // namespace
