/*
 * Compares measurements in the resliced views with the known geometry of a phantom head. One test
 * checks that distances along the panorama match those along the arch, and that the search for the
 * nearest sample agrees with trying every sample. The other measures the length of a rod in a
 * cross-section, with even and with uneven voxel spacing.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "VexelView/panorama/tests/PanoramaDesk.h"

using namespace views;

namespace {

double Mm(const TRawData& volume, const VolumePoint& a, const VolumePoint& b) {
    // Both points are converted to millimetres before they are subtracted, so uneven spacing is
    // accounted for.
    const MmPoint p = volume.Convert3D_mm(a), q = volume.Convert3D_mm(b);
    return std::hypot(p.v[0] - q.v[0], p.v[1] - q.v[1], p.v[2] - q.v[2]);
}

// Adds up the straight pieces between the two indices; equal indices give 0.
double LengthOf(const phantom::Line& line, std::size_t from, std::size_t to) {
    double length = 0;
    for (std::size_t i = from + 1; i <= to; ++i) {
        length += std::hypot(line[i][0] - line[i - 1][0], line[i][1] - line[i - 1][1], line[i][2] - line[i - 1][2]);
    }
    return length;
}

}  // namespace

TEST(Truth, DistancesAlongTheArchAgree) {
    const phantom::Head head;
    const auto volume = Load(head.Volume({200, 200, 60}, 0.6));
    const phantom::Line& arch = head.Truth().lowerArch;
    TCurveSource curve;
    curve.SetSimpleSpline(ArchPoints(*volume, arch), {{0, 0, 1}});
    TCPRReslicer reslicer(*volume);
    std::vector<VoxelPoint> voxels;
    for (const VolumePoint& p : curve.Points()) voxels.push_back(volume->Convert3D_Raw(p));
    reslicer.SetInput(voxels, curve.Binormals());
    ASSERT_TRUE(reslicer.PerformCPR());
    const double column = reslicer.GetOutputImage().ColumnSpacing;
    for (std::size_t i = 0; i < arch.size(); ++i) {
        // Column number times column spacing is the way along the panorama. The tolerance of 0.6
        // mm is one voxel.
        const double along = reslicer.FindNearestPoint(In(*volume, arch[i])) * column;
        EXPECT_NEAR(along, LengthOf(arch, 0, i), 0.6) << i;
    }
    for (int i = 0; i < 1000; ++i) {
        // Scattered but repeatable places: i = 6 gives (22, 146, 18). Where two samples are
        // equally near, min_element returns the first, and the search must do the same.
        const VolumePoint p{{double(i * 37 % 200), double(i * 91 % 200), double(i * 13 % 60)}};
        const auto& samples = reslicer.Points();
        const auto nearer = [&](const auto& a, const auto& b) { return Length(a - p) < Length(b - p); };
        ASSERT_EQ(reslicer.FindNearestPoint(p),
                  std::min_element(samples.begin(), samples.end(), nearer) - samples.begin());
    }
    EXPECT_NEAR(column * (reslicer.Count() - 1), LengthOf(arch, 0, arch.size() - 1), 0.3);
}

/// Draws a short curve across the rod, and measures the rod in the cross-section there.
TEST(Truth, RodMeasuresTenMillimetresInACrossSection) {
    const phantom::Head head;
    const auto& rod = head.Truth().rod;
    for (const phantom::Point& spacing : {phantom::Point{0.2, 0.2, 0.2}, phantom::Point{0.2, 0.2, 0.35}}) {
        phantom::Grid grid;
        grid.size = {150, 150, 90};
        grid.spacing = spacing;
        // The small volume is centred half way between the rod's ends.
        for (int a = 0; a < 3; ++a) grid.centre[a] = (rod[0][a] + rod[1][a]) / 2;
        PanoramaDesk desk(Load(head.Volume(grid)));
        const TRawData& volume = *desk.Volume();
        const VolumePoint from = In(volume, rod[0]), to = In(volume, rod[1]);
        // The helper vector must not be parallel to the rod, or the cross product would vanish and
        // leave no direction.
        const VolumeVector axis = Unit(to - from), across = Unit(Cross(axis, {{0.01, 0.02, 1}}));
        const VolumePoint middle = from + (to - from) * 0.5;
        // The curve runs at right angles to the rod through its middle, so the cross-section there
        // contains the rod's axis at full length.
        AddCprCurve(desk, "Custom")->SetPoints({middle - across * 40, middle, middle + across * 40});
        FinishCPRCurve(desk);
        desk.Dental->SetCenter(middle, &desk.View());

        auto& section = static_cast<xViewWidget2D&>(*desk.Cross->MainWidget());
        EXPECT_NEAR(std::abs(Dot(section.GetWidgetNormal(), across)), 1, 1e-4);
        EXPECT_NEAR(Dot(section.GetWidgetNormal(), axis), 0, 1e-4);
        // The end faces lie where the grey value is half way between rod and surroundings.
        const auto value = [&](double along) {
            double x, y;
            section.Convert3D_2D(middle + axis * along, x, y);
            const auto* const slice = section.UpdateSliceData();
            const int i = int(x), j = int(y);
            // Mixes the four pixels around the place: u = 0.25 and v = 0.5 give them the weights
            // 0.375, 0.125, 0.375 and 0.125.
            const double u = x - i, v = y - j;
            const auto at = [&](int p, int q) { return double(slice->Values[std::size_t(q) * slice->Width + p]); };
            return (1 - v) * ((1 - u) * at(i, j) + u * at(i + 1, j)) +
                   v * ((1 - u) * at(i, j + 1) + u * at(i + 1, j + 1));
        };
        // The rod's ends are 5 mm from its middle, so 7 mm is well outside.
        const double reach = volume.ConvertScalar_mm_3D({7}).units;
        double ends[2];
        for (int side = 0; side < 2; ++side) {
            const double sign = side ? 1 : -1, half = (value(0) + value(sign * reach)) / 2;
            // Walks outwards in steps of 0.01 units until the value falls to the half-way level,
            // which is worked out for each side separately.
            double at = 0;
            while (at < reach && value(sign * at) > half) at += 0.01;
            ends[side] = sign * at;
        }
        EXPECT_NEAR(Mm(volume, middle + axis * ends[0], middle + axis * ends[1]), 10, 0.05) << spacing[2];
    }
}
