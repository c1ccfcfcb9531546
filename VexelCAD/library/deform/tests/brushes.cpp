/*
 * Tests selecting, pushing, cutting out, deforming and filling parts of a mesh around a place.
 * Most cases use a flat square sheet centred on the origin, where expected distances and counts
 * follow from the grid; the hole filling uses a ball of radius 10. Point ids are worked out as row
 * times row length plus column, so the tests depend on how the sheet numbers its points.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <vtkNew.h>
#include <vtkPoints.h>
#include <vtkTransform.h>

#include "VexelCAD/library/deform/AddRemoveMaterial.h"
#include "VexelCAD/library/deform/ExtractMeshNear.h"
#include "VexelCAD/library/deform/HarmonicDeformation.h"
#include "VexelCAD/library/deform/tests/sheet.h"
#include "VexelCAD/library/deform/xGeodesicPolarCoordinates.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

namespace {

TEST(GeodesicPolarCoordinates, SelectsByDistanceWithAngles) {
    const xPolyDataPtr sheet = MakeSheet(41);
    vtkNew<vtkTransform> twice;
    // Doubling the sheet makes its grid step 1, so the radius of 6 and the count below are in grid
    // steps.
    twice->Scale(2, 2, 2);
    xGeodesicPolarCoordinates polar(sheet.get(), twice);
    // Row 20, column 20 of a sheet with 41 points a side: id 840, at the origin.
    const int center = 20 * 41 + 20;
    polar.SelectVerticesInsideRadius(center, 6);
    ASSERT_EQ(polar.selectedIds.size(), 113u);  // as many grid points as a circle of radius 6 holds
    double zero = 0;
    for (std::size_t i = 0; i < polar.selectedIds.size(); ++i) {
        const vec3f p = sheet->Points()[polar.selectedIds[i]] * 2;
        ASSERT_NEAR(polar.selectedDistances[i], length(p), 0.02);
        if (polar.selectedIds[i] == center) continue;
        const double turn = std::atan2(p.y, p.x) - polar.selectedAngles[i];
        if (i == 0) zero = turn;
        // Where angle 0 points is up to the class, so angles are compared by their offset from
        // that of the first point. The remainder lets them differ by full turns.
        ASSERT_NEAR(std::remainder(turn - zero, 2 * M_PI), 0, 0.02);
    }
    // A radius of 0 selects nothing, not even the centre, while one shorter than the grid step
    // selects the centre alone.
    polar.SelectVerticesInsideRadius(center, 0);
    EXPECT_TRUE(polar.selectedIds.empty());
    polar.SelectVerticesInsideRadius(0, 0.5f);
    EXPECT_THAT(polar.selectedIds, testing::ElementsAre(0));
}

TEST(AddRemoveMaterial, PushesAlongNormalsWithinTheRadius) {
    const xPolyDataPtr sheet = MakeSheet(41);
    vtkNew<vtkPoints> at;
    at->InsertNextPoint(0, 0, 5);
    const int center = 20 * 41 + 20;
    // The point for which the callback returns true must stay in place although it lies well
    // within the radius.
    xMeshLibrary::AddRemoveMaterial(sheet.get(), at, 4, 0.1f, 5, [&](long long id) { return id == center + 1; });
    EXPECT_GT(sheet->Points()[center].z, 0.2f);
    EXPECT_EQ(sheet->Points()[center + 1].z, 0);
    // Nine steps of 0.5 are 4.5, just beyond the radius of 4.
    EXPECT_EQ(sheet->Points()[center + 9].z, 0);
    EXPECT_FALSE(sheet->HasPointNormals());
}

TEST(ExtractMeshNear, TakesWholeTriangles) {
    const xPolyDataPtr sheet = MakeSheet(21), near = MakePolyData();
    std::vector<int> ids;
    xMeshLibrary::ExtractMeshInGeodesicDistance(sheet.get(), near.get(), {220}, ids, 1.1f);
    // The centre and its four direct neighbours, one row of 21 ids or one id away. Just two
    // triangles have their three corners among these five.
    EXPECT_THAT(ids, testing::ElementsAre(199, 219, 220, 221, 241));
    EXPECT_EQ(near->GetNumberOfPoints(), 5);
    EXPECT_EQ(near->GetNumberOfPolys(), 2);
    // 1.5 takes in the diagonal neighbours at 1.41 too, which gives 3 x 3 points and 2 x 2 squares
    // of two triangles.
    xMeshLibrary::ExtractMeshInGeodesicDistance(sheet.get(), near.get(), {220}, 1.5f);
    EXPECT_EQ(near->GetNumberOfPolys(), 8);
    const xPolyDataPtr patch = MakePolyData();
    patch->DeepCopy(near.get());
    // One ring makes 4 x 4 squares, or 32 triangles, less the two in corners that touch no point
    // of the patch: 30. The second ring makes 72 less 8.
    for (const auto& [rings, triangles] : {std::pair(0, 8), std::pair(1, 30), std::pair(2, 64)}) {
        const xPolyDataPtr rest = MakePolyData(), taken = MakePolyData();
        rest->DeepCopy(sheet.get());
        taken->DeepCopy(patch.get());
        xMeshLibrary::ExtractMeshPatchVicinity(rest.get(), taken.get(), rings);
        EXPECT_EQ(taken->GetNumberOfPolys(), triangles);
        // Triangles pass from one mesh to the other, so none may be lost or doubled.
        EXPECT_EQ(taken->GetNumberOfPolys() + rest->GetNumberOfPolys(), sheet->GetNumberOfPolys());
    }
}

TEST(HarmonicDeformation, CarriesAHandle) {
    const xPolyDataPtr sheet = MakeSheet(41);
    std::vector<int> region, faces, constrained;
    const auto inside = [](const vec3f& p) { return std::max(std::abs(p.x), std::abs(p.y)) < 5.1f; };
    const auto points = sheet->Points();
    for (int i = 0; i < static_cast<int>(points.size()); ++i)
        if (inside(points[i])) {
            region.push_back(i);
            // Picks the rim of the region: 5 * 1.1 is 5.5 and falls outside 5.1, while the next
            // row, 4.5 * 1.1 = 4.95, stays inside.
            if (!inside(points[i] * 1.1f)) constrained.push_back(i);
        }
    for (int t = 0; t < sheet->GetNumberOfPolys(); ++t)
        if (std::ranges::all_of(sheet->Triangles()[t], [&](long long id) { return inside(points[id]); }))
            faces.push_back(t);
    const int center = 20 * 41 + 20;
    // Rim and handle go into one list. The checks below want the handle raised by 2 and the rim,
    // ten points from the centre, left at 0.
    constrained.insert(constrained.end(), {center, center + 1, center + 41});
    ASSERT_TRUE(xLibiglLibrary::HarmonicDeformation(sheet.get(), region, faces, constrained, {0, 0, 2}));
    EXPECT_EQ(points[center].z, 2);
    EXPECT_GT(points[center + 3].z, 1.2f);
    EXPECT_LT(points[center + 8].z, 0.5f);
    EXPECT_EQ(points[center + 10].z, 0);
    // Id 5000 is beyond the sheet's 1681 points, so the call has to fail.
    EXPECT_FALSE(xLibiglLibrary::HarmonicDeformation(sheet.get(), region, faces, {0, center, 5000}, {0, 0, 2}));
}

TEST(IGLHarmonic, FairsBetweenFixedPoints) {
    const xPolyDataPtr bumpy = MakeSheet(21), fair = MakePolyData();
    vtkNew<vtkPoints> rim;
    std::vector<int> free{220, 221};
    for (vec3f& p : bumpy->Points()) {
        // A tilted plane is harmonic, so fairing between rim points on it must give the plane
        // back.
        p.z = 0.1f * p.x;
        if (std::max(std::abs(p.x), std::abs(p.y)) > 9.9f) rim->InsertNextPoint(p.data());
    }
    // Point 220 is the centre, where the plane has height 0, so this makes a bump.
    bumpy->Points()[220].z = 0.05f;
    ASSERT_TRUE(xLibiglLibrary::IGLHarmonic(bumpy.get(), rim, fair.get()));
    for (const vec3f& p : fair->Points()) ASSERT_NEAR(p.z, 0.1f * p.x, 1e-3);
    ASSERT_TRUE(xLibiglLibrary::IGLHarmonic(bumpy.get(), rim, fair.get(), free));
    EXPECT_NEAR(fair->Points()[220].z, 0, 1e-3);
    // With a list of free points, those not listed have to keep their exact place.
    EXPECT_EQ(fair->Points()[100], bumpy->Points()[100]);
}

TEST(SmoothlyFillingHoles, GoesOnWithABall) {
    const xPolyDataPtr ball = MakeBall(24), filled = MakePolyData();
    std::vector<ml::triangle_ids> kept;
    // Cuts off the top of the ball: one corner above 8 is enough to drop a triangle.
    for (const auto& t : ball->Triangles())
        if (std::ranges::none_of(t, [&](long long id) { return ball->Points()[id].z > 8; })) kept.push_back(t);
    const xPolyDataPtr open = MakeMesh({ball->Points().begin(), ball->Points().end()}, kept);
    for (const auto& [subdivisions, faces] : {std::pair(0, -1), std::pair(1, 3000)}) {
        ASSERT_TRUE(xLibiglLibrary::SmoothlyFillingHoles(open.get(), subdivisions, faces, filled.get()));
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(filled.get()));
        if (faces > 0) {
            EXPECT_NEAR(static_cast<double>(filled->GetNumberOfPolys()), faces, 100);
        }
    }
    // Checks the mesh of the last pass. A flat lid would fail, as its middle would be about 8 from
    // the centre instead of 10.
    for (const vec3f& p : filled->Points()) ASSERT_NEAR(length(p), 10, 0.5);
}

}  // namespace
