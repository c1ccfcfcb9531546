/*
 * Checks the canal search against a phantom head whose canal centres are known. A panorama surface
 * is laid through the lower arch, and for each tested canal point a search starts on that surface
 * at the canal's height, shifted by a chosen offset. A result has to lie close to the true centre
 * line, and far from the canal there must be no result.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "VexelView/panorama/FindCanal.h"
#include "VexelView/panorama/tests/PanoramaDesk.h"
#include "VexelView/views/ViewPlane.h"

using namespace views;

/// What the user sees in the panorama, also when the hand isn't steady, and where something else was meant.
TEST(Canal, IsFoundBehindThePanoramaOrNotAtAll) {
    const phantom::Head head;
    phantom::Grid grid;
    grid.size = {275, 225, 150};
    grid.spacing = {0.4, 0.4, 0.4};
    grid.centre = {0, 32, -28};
    const auto volume = Load(head.Volume(grid));
    TCurveSource curve;
    curve.SetSimpleSpline(ArchPoints(*volume, head.Truth().lowerArch), {{0, 0, 1}});
    TCPRReslicer surface(*volume);
    std::vector<VoxelPoint> voxels;
    for (const VolumePoint& p : curve.Points()) voxels.push_back(volume->Convert3D_Raw(p));
    surface.SetInput(voxels, curve.Binormals());
    ASSERT_TRUE(surface.PerformCPR());
    const double mm = volume->ConvertScalar_mm_3D({1}).units;
    // Millimetres along the binormal: 0 is an exact hit, 1.5 a slightly wrong one, and at -5
    // nothing may be found.
    for (const double off : {0., 1.5, -5.}) {
        int asked = 0, found = 0;
        for (const auto* const canal : {&head.Truth().leftCanal, &head.Truth().rightCanal}) {
            for (std::size_t i = 0; i < canal->centre.size(); i += 5) {
                const VolumePoint truth = In(*volume, canal->centre[i]);
                const int column = surface.FindNearestPoint(truth);
                // Canal points past the ends of the curve have an end column as their nearest,
                // which says nothing about them; so the outer three columns on each side are left
                // out.
                if (!volume->PointInside3D(truth) || column < 3 || column > surface.Count() - 4) continue;
                const CurveFrame frame = surface.GetCrossImageVectors(column);
                // Only the height of the true point is kept. Its distance from the surface is
                // dropped, and the search has to recover that depth itself.
                const double height = Dot(truth - frame.Point, frame.Binormal);
                const auto place = FindCanal(*volume, frame.Point + frame.Binormal * (height + off * mm), frame);
                ++asked;
                if (!place) continue;
                ++found;
                double away = HUGE_VAL;
                for (const auto& p : canal->centre) away = std::min(away, Length(*place - In(*volume, p)) / mm);
                EXPECT_LT(away, 0.7) << i << ", " << off << " mm above it";
            }
        }
        EXPECT_GT(asked, 20);
        if (off < -3)
            EXPECT_EQ(found, 0);
        else
            EXPECT_GT(found, asked * 3 / 4);
    }
}
