/*
 * Tests cutting the shell around a ball with a flat sheet. The volume holds distances from the
 * ball, so for a horizontal sheet the expected values follow from the height of a voxel alone. The
 * cases cover a sheet that parts the shell, one that misses it, and a shell folded around its
 * middle. Offsets and start are passed as variables, which the cut may change, and are read again
 * afterwards.
 */
#include <gtest/gtest.h>

#include <vtkImageData.h>

#include "VexelCAD/library/shells/xCutOffsetProgress.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/grid.h"

namespace {

/// Distances from a ball of radius 10 around the origin, at steps of half a millimetre.
vtkNew<vtkImageData> BallVolume() {
    vtkNew<vtkImageData> volume;
    // 61 points at steps of 0.5 reach from -15 to 15 on each axis, so the middle voxel lies at the
    // origin and holds -10.
    volume->SetDimensions(61, 61, 61);
    volume->SetSpacing(0.5, 0.5, 0.5);
    volume->SetOrigin(-15, -15, -15);
    volume->AllocateScalars(VTK_FLOAT, 1);
    const ml::voxel::grid g(volume);
    auto* const voxels = static_cast<float*>(volume->GetScalarPointer());
    for (long i = 0; i < g.count(); ++i) voxels[i] = length(g.at(i)) - 10;
    return volume;
}

/// A square at the height z, which cuts the ball.
xPolyDataPtr Sheet(float z) {
    // 57 points reach from -14 to 14, beyond the outer radius of the shells tested here, so a
    // sheet near the middle parts them completely.
    constexpr int Side = 57;
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (int i = 0; i < Side * Side; ++i) {
        points.push_back({i % Side * 0.5f - 14, i / Side * 0.5f - 14, z});
        // Points of the first row and column have no square before them.
        if (i % Side == 0 || i < Side) continue;
        triangles.push_back({i - Side - 1, i - Side, i});
        triangles.push_back({i - Side - 1, i, i - 1});
    }
    return MakeMesh(points, triangles);
}

// An index of -1 stands for a start not yet chosen.
TSeed Unset() {
    TSeed seed;
    for (int& i : seed.index) i = -1;
    return seed;
}

}  // namespace

TEST(CutOffset, KeepsWhatCanBeReachedWithoutCrossingTheMesh) {
    for (const float z : {2.f, 2.13f, 2.25f}) {  // through voxels and between them
        auto volume = BallVolume();
        const auto before = BallVolume();
        const ml::voxel::grid g(volume);
        const auto sheet = Sheet(z);
        float lower = 0.2f, upper = 2.2f;
        TSeed start = Unset();
        xCutOffsetProgress cut(sheet.get(), volume, lower, upper, 0, false, start);
        cut.Execute();
        ASSERT_GE(cut.GetLastInsideSeed().index[0], 0);
        // The cut picks the start, so the side that stays is read from it and not assumed.
        const bool keepsTop = start.point[2] > z;
        const auto* const now = static_cast<float*>(volume->GetScalarPointer());
        const auto* const old = static_cast<float*>(before->GetScalarPointer());
        for (long i = 0; i < g.count(); ++i) {
            const float beyond = keepsTop ? z - g.at(i).z : g.at(i).z - z;
            const bool in = lower <= old[i] && old[i] <= upper;
            if (in && beyond > 0.01f) {
                // Behind the sheet a value rises to the upper offset plus the distance; the small
                // margin allows for rounding.
                ASSERT_GE(now[i], upper + beyond - 0.001f) << i;
            }
            // More than 2.5 before the sheet, the upper offset of 2.2 less the distance is below
            // any value in the shell, so nothing may change.
            if (beyond < -2.5f || !in) {
                ASSERT_EQ(now[i], old[i]) << i;
            }
        }
    }
}

TEST(CutOffset, LeavesAShellThatTheMeshDoesNotPart) {
    auto volume = BallVolume();
    const auto before = BallVolume();
    // The shell ends at a radius of 12.2, so a sheet at height 14 does not touch it.
    const auto outside = Sheet(14);
    float lower = 0.2f, upper = 2.2f;
    TSeed start = Unset();
    xCutOffsetProgress cut(outside.get(), volume, lower, upper, 2, false, start);
    cut.Execute();
    EXPECT_EQ(cut.GetLastInsideSeed().index[0], -1);
    EXPECT_EQ(start.index[0], -1);
    const auto* const now = static_cast<float*>(volume->GetScalarPointer());
    EXPECT_TRUE(std::equal(now, now + volume->GetNumberOfPoints(), static_cast<float*>(before->GetScalarPointer())));
}

TEST(CutOffset, FoldsTheShellAroundItsMiddle) {
    auto volume = BallVolume();
    const auto sheet = Sheet(0.1f);
    float lower = 1, upper = 3;
    TSeed start = Unset();
    xCutOffsetProgress cut(sheet.get(), volume, lower, upper, 2, true, start);
    cut.Execute();
    // Both offsets move by their middle, 2: from 1 and 3 to -1 and 1.
    EXPECT_EQ(lower, -1);
    EXPECT_EQ(upper, 1);
    ASSERT_GE(cut.GetLastInsideSeed().index[0], 0);
    // The edge of what remains lies at the sheet.
    EXPECT_NEAR(cut.GetLastInsideSeed().point[2], 0.1, 1.5);
}
