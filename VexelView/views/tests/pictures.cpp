/*
 * Checks the slice sampler and the ray caster on small volumes made in memory, where the right
 * pixel can be worked out or taken from VTK. Voxels lie with x running fastest, then y, then z,
 * and the index sums below rely on that. The slice tests fill a SliceFrame, call SampleSlice and
 * look at the shorts it writes, with OutsideVolume marking pixels beyond the data. The ray test
 * sets a look first, then casts one view after another and reads the alpha byte of the pixels.
 */
#include <gtest/gtest.h>
#include <vtkImageReslice.h>

#include <cmath>

#include "VexelView/views/RayCaster.h"
#include "VexelView/views/SliceSampler.h"

namespace {

// Voxels that jump from one to the next, so a sample taken slightly off its place gives a clearly
// different value. The seed is fixed and each run sees the same volume.
struct Noise {
    std::array<int, 3> Dims{40, 33, 27};
    std::vector<short> Voxels = std::vector<short>(std::size_t(40) * 33 * 27);
    Noise() {
        unsigned seed = 7;
        // Unsigned arithmetic wraps at 32 bits. The shift keeps the top 12 bits, 0 to 4095, so the
        // voxels range from -1000 to 3095.
        for (short& v : Voxels) v = short((seed = seed * 1664525u + 1013904223u) >> 20) - 1000;
    }
    VoxelGrid Grid() const { return {Voxels.data(), Dims}; }
};

}  // namespace

TEST(SampleSlice, AgreesWithALinearReslice) {
    const Noise noise;
    vtkNew<vtkImageData> image;
    image->SetDimensions(noise.Dims.data());
    image->AllocateScalars(VTK_SHORT, 1);
    std::copy(noise.Voxels.begin(), noise.Voxels.end(), static_cast<short*>(image->GetScalarPointer()));
    const double c = std::cos(0.4), s = std::sin(0.4);
    // Two planes along the axes, one of them with a reversed direction, and an oblique one. In
    // each, Right and Up are perpendicular and equally long: 0.7, 0.7 and 0.5 voxels per pixel.
    const struct {
        std::array<double, 3> Right, Up;
    } planes[] = {{{0.7, 0, 0}, {0, 0.7, 0}},
                  {{0, -0.7, 0}, {0, 0, 0.7}},
                  {{0.5 * c, 0.5 * s, 0}, {-0.5 * s * c, 0.5 * c * c, 0.5 * s}}};
    for (const auto& plane : planes) {
        SliceFrame frame;
        frame.Width = 90, frame.Height = 70;
        frame.Right = plane.Right, frame.Up = plane.Up;
        for (int a = 0; a < 3; ++a) {
            // Half the picture, 45 by 35 pixels, is taken back from the volume's centre, and 0.3
            // moves the samples off the voxel centres so that interpolation matters. In the first
            // plane x starts at 19.5 - 31.5 + 0.3 = -11.7, and column 17 is the first inside, at
            // 0.2.
            frame.Corner[a] = (noise.Dims[a] - 1) / 2.0 - 45 * plane.Right[a] - 35 * plane.Up[a] + 0.3;
        }
        std::vector<short> ours;
        SampleSlice(noise.Grid(), frame, ours);

        // VTK wants unit axes and takes the pixel size apart from them, so each vector is split
        // into its length and its direction.
        const double px = std::hypot(plane.Right[0], plane.Right[1], plane.Right[2]);
        double x[3], y[3];
        for (int a = 0; a < 3; ++a)
            x[a] = plane.Right[a] / px, y[a] = plane.Up[a] / std::hypot(plane.Up[0], plane.Up[1], plane.Up[2]);
        const double z[3] = {x[1] * y[2] - x[2] * y[1], x[2] * y[0] - x[0] * y[2], x[0] * y[1] - x[1] * y[0]};
        vtkNew<vtkImageReslice> reslice;
        reslice->SetInputData(image);
        reslice->SetResliceAxesDirectionCosines(x, y, z);
        reslice->SetResliceAxesOrigin(frame.Corner.data());
        reslice->SetOutputSpacing(px, std::hypot(plane.Up[0], plane.Up[1], plane.Up[2]), 1);
        reslice->SetOutputOrigin(0, 0, 0);
        reslice->SetOutputExtent(0, 89, 0, 69, 0, 0);
        reslice->SetInterpolationModeToLinear();
        // Without a border, VTK gives the background to points beyond the outermost voxel centres
        // instead of stretching the edge voxels.
        reslice->SetBorder(false);
        reslice->SetBackgroundLevel(OutsideVolume);
        reslice->Update();
        const auto* const theirs = static_cast<const short*>(reslice->GetOutput()->GetScalarPointer());
        int compared = 0;
        for (std::size_t i = 0; i < ours.size(); ++i) {
            // At the rim rounding may put a pixel inside for one and outside for the other, so
            // these are left out.
            if (ours[i] == OutsideVolume || theirs[i] == OutsideVolume) continue;
            ASSERT_NEAR(ours[i], theirs[i], 2) << "pixel " << i;
            ++compared;
        }
        // Fails if nearly all pixels were skipped above and the comparison proved nothing.
        EXPECT_GT(compared, 1000);
    }
}

TEST(SampleSlice, APlaneWithoutAPlaceShowsNothing) {
    const Noise noise;
    SliceFrame frame;
    frame.Width = frame.Height = 4;
    // A NaN compares false with everything, so a range check written the wrong way round would let
    // it through to the voxel index.
    frame.Right = {std::nan(""), 0, 0};
    std::vector<short> out;
    SampleSlice(noise.Grid(), frame, out);
    EXPECT_EQ(out, std::vector<short>(16, OutsideVolume));
}

TEST(SampleSlice, SlabsTakeEverySlice) {
    Noise noise;
    std::fill(noise.Voxels.begin(), noise.Voxels.end(), short(100));
    // The voxel at x 12, y 10, z 13, three steps along Through from the frame's corner at z 10.
    noise.Voxels[(std::size_t(13) * 33 + 10) * 40 + 12] = 900;
    SliceFrame frame;
    frame.Width = 40, frame.Height = 33;
    frame.Corner = {0, 0, 10}, frame.Right = {1, 0, 0}, frame.Up = {0, 1, 0}, frame.Through = {0, 0, 1};
    frame.Samples = 8;
    std::vector<short> out;
    const std::size_t at = 10 * 40 + 12;
    SampleSlice(noise.Grid(), frame, out);
    // No Kind was set yet, so this also pins the default to the maximum.
    EXPECT_EQ(out[at], 900);
    frame.Kind = SliceFrame::Slab::Mean;
    SampleSlice(noise.Grid(), frame, out);
    // Seven samples of 100 and one of 900 make 1600 / 8 = 200.
    EXPECT_EQ(out[at], 200);
    frame.Kind = SliceFrame::Slab::Minimum;
    SampleSlice(noise.Grid(), frame, out);
    EXPECT_EQ(out[at], 100);
    frame.Kind = SliceFrame::Slab::Radiograph;
    frame.Clear = 150, frame.Dense = 600;
    SampleSlice(noise.Grid(), frame, out);
    // The samples of 100 lie below Clear and add nothing. The one of 900 lies above Dense and
    // counts in full from -1000: 1900 / 8 = 237.5, rounded to 238.
    EXPECT_EQ(out[at], std::lround((900 + 1000) / 8.0)) << "only what is dense dims the ray, by its share of the way";
    EXPECT_EQ(out[0], 0);
}

TEST(RayCaster, SkipsEmptySpaceButNothingInIt) {
    // Small things anywhere in a large empty volume are seen from every side.
    const std::array<int, 3> dims{130, 90, 110};
    std::vector<short> voxels(std::size_t(130) * 90 * 110, -1000);
    // Centres of cubes three voxels wide. Those near the corners keep the whole cube inside, such
    // as 126 to 128 of 130 in x.
    const std::array<int, 3> places[] = {{3, 4, 5}, {127, 86, 106}, {64, 45, 55}, {15, 80, 100}, {100, 8, 16}};
    for (const auto& [x, y, z] : places) {
        for (int k = -1; k < 2; ++k)
            for (int j = -1; j < 2; ++j)
                for (int i = -1; i < 2; ++i) voxels[(std::size_t(z + k) * 90 + y + j) * 130 + x + i] = 2000;
    }
    RayCaster caster({voxels.data(), dims}, {1, 1, 1});
    for (const bool maximum : {false, true}) {
        RayLook look;
        look.Maximum = maximum;
        // The table is indexed by voxel value plus 32768, so that -32768 falls on entry 0. From
        // 500 up everything is opaque white.
        for (int v = 500; v < 32768; ++v) look.Colors[v + 32768] = {1, 1, 1, 1};
        caster.SetLook(look);
        for (int axis = 0; axis < 3; ++axis) {
            for (const double sign : {-1.0, 1.0}) {
                // The two other axes in cyclic order span the picture, at one pixel per voxel, so
                // a cube's centre shows at pixel (place[u], place[w]).
                const int u = (axis + 1) % 3, w = (axis + 2) % 3;
                RayView view;
                view.Width = dims[u], view.Height = dims[w];
                view.Right[u] = 1, view.Up[w] = 1;
                view.Direction[axis] = sign;
                // The rays start 20 voxels outside the side they enter by.
                view.Corner[axis] = sign > 0 ? -20 : dims[axis] + 20;
                view.High = {130, 90, 110};
                std::vector<std::uint32_t> pixels;
                caster.Cast(view, pixels);
                for (const auto& place : places) {
                    EXPECT_EQ(pixels[std::size_t(place[w]) * view.Width + place[u]] >> 24, 255u)
                        << axis << sign << maximum;
                }
                // No cube has a coordinate near 30, so this ray meets nothing from any side.
                EXPECT_EQ(pixels[std::size_t(30) * view.Width + 30] >> 24, 0u);
            }
        }
    }
}
