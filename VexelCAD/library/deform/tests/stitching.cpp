/*
 * Tests the bands that xGammaStitching builds, first between plain circles, where the number of
 * triangles and the area are known, then between two parts of a ball, where the result has to be
 * closed and hold the ball's volume. Input that can't be stitched has to give no band.
 */
#include <gtest/gtest.h>

#include <vtkNew.h>
#include <vtkPoints.h>

#include <numbers>

#include "VexelCAD/library/deform/xGammaStitching.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

constexpr float Up[3] = {0, 0, 1};

// The first point isn't repeated at the end. The shift of 0.3 makes circles of different counts
// start at different angles: 9 degrees for 12 points, 3 for 36.
vtkSmartPointer<vtkPoints> Circle(int count, double radius, double height, bool reversed = false) {
    auto points = vtkSmartPointer<vtkPoints>::New();
    for (int i = 0; i < count; ++i) {
        const double turn = (reversed ? -2 : 2) * std::numbers::pi * (i + 0.3) / count;
        points->InsertNextPoint(radius * std::cos(turn), radius * std::sin(turn), height);
    }
    return points;
}

TEST(GammaStitching, JoinsCurvesOfAnySizeAndDirection) {
    for (const auto& [inner, outer, steps] : {std::tuple(12, 36, 1), std::tuple(36, 12, 5), std::tuple(20, 20, 3)})
        for (const bool reversed : {false, true}) {
            const auto a = Circle(inner, 1, 0), b = Circle(outer, 3, 0, reversed);
            const xPolyDataPtr band = MakePolyData();
            xGammaStitching(Up, 1, steps).StitchCurves(a, b, band.get(), false);
            // Each edge of either circle gets a strip of 2 * steps - 1 triangles: 48 edges at 5
            // steps give 432.
            EXPECT_EQ(band->GetNumberOfPolys(), (inner + outer) * (2 * steps - 1));
            // The ring between radii 1 and 3 has the area 8 pi; polygons with few corners cover a
            // little less.
            EXPECT_EQ(band->ComputeArea() > 0.9 * std::numbers::pi * 8, true);
            EXPECT_EQ(band->GetNumberOfRegions(), 1);
            float up = 0;  // all triangles face the same way
            for (const auto& [p, q, r] : band->Triangles()) {
                const auto at = band->Points();
                const float z = cross(at[q] - at[p], at[r] - at[p]).z;
                // The first triangle sets the direction; the product below also rejects triangles
                // without area.
                if (up == 0) up = z;
                ASSERT_GT(z * up, 0);
            }
            EXPECT_EQ(a->GetNumberOfPoints(), inner);
        }
    const xPolyDataPtr none = MakePolyData();
    // Two points make no closed curve, so the output stays empty.
    xGammaStitching(Up).StitchCurves(Circle(2, 1, 0), Circle(9, 2, 0), none.get(), false);
    EXPECT_FALSE(none->HasPoints());
}

TEST(GammaStitching, ClosesTheGapBetweenTwoBowls) {
    const xPolyDataPtr ball = MakeBall(24), whole = MakePolyData();
    // Keeps triangles whose corners all lie beyond z = 1 on one side, which opens a gap around the
    // equator.
    const auto part = [&](int sign) {
        std::vector<ml::triangle_ids> kept;
        for (const auto& t : ball->Triangles())
            if (std::ranges::all_of(t, [&](long long id) { return sign * ball->Points()[id].z > 1; }))
                kept.push_back(t);
        return MakeMesh({ball->Points().begin(), ball->Points().end()}, kept);
    };
    const xPolyDataPtr upper = part(1), lower = part(-1);
    EXPECT_NEAR(xGammaStitching(Up, 1, 3).StitchMeshes(upper.get(), lower.get(), whole.get(), true), 2.6, 0.3);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(whole.get()));
    EXPECT_NEAR(std::abs(whole->ComputeVolume()), 4 / 3. * std::numbers::pi * 1000, 100);
    // A whole ball has no border to stitch, which is reported as 0.
    EXPECT_EQ(xGammaStitching(Up).StitchMeshes(ball.get(), lower.get(), whole.get(), true), 0);
}

}  // namespace
