/*
 * Checks operations that change or inspect voxel volumes: drawing contours into slices, merging,
 * copying boxes, transforms about the centre and marking voxels inside a mesh. Tiny volumes are
 * filled with known values, put through the operation and read back as single voxels or rows.
 * Inputs that do not fit, such as another scalar type or a box beyond the grid, must leave the
 * target as it was. Drawing keeps the order the slice functions need: first ask whether the slice
 * is empty and whether the contour lies outside, then hand both answers to the combination.
 */
#include <gmock/gmock.h>
#include <vtkTransform.h>

#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/CentredTransforms.h"
#include "VexelCAD/library/volume/CopySubVolume.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/SliceContours.h"
#include "VexelCAD/library/volume/VolumeMerge.h"
#include "VexelCAD/library/volume/VolumeSignLUT.h"
#include "VexelCAD/library/volume/VolumeValues.h"

using testing::Each;
using testing::ElementsAre;

namespace {

vtkNew<vtkImageData> Make(int type, std::array<int, 3> size, double value) {
    vtkNew<vtkImageData> volume;
    volume->SetDimensions(size.data());
    volume->AllocateScalars(type, 1);
    xVolumeLibrary::MemSetImageData(volume, value);
    return volume;
}
std::vector<double> Line(vtkImageData* volume, int axis) {
    std::vector<double> values;
    // The two other indices stay 0, so this is the row along the axis that starts at the first
    // voxel.
    for (int at[3]{}; at[axis] < volume->GetDimensions()[axis]; ++at[axis])
        values.push_back(volume->GetScalarComponentAsDouble(at[0], at[1], at[2], 0));
    return values;
}

/// A label of short values with one voxel inside, and a contour of distances around the pixels of a slice.
struct Drawing {
    explicit Drawing(int across) : axis(across), label(Make(VTK_SHORT, {4, 3, 5}, -1000)) {
        label->SetSpacing(0.5, 0.5, 0.5);
        label->SetScalarComponentFromDouble(2, 1, 3, 0, 1000);
    }
    double Draw(TDrawOperation operation, float distance) {
        std::array<int, 3> size{4, 3, 5};
        // The contour is one voxel thick across the slice, so its own index there is 0 whichever
        // slice of the label is drawn into.
        size[axis] = 1;
        const auto contour = Make(VTK_FLOAT, size, -1);
        std::array<int, 3> pixel = index;
        pixel[axis] = 0;
        contour->SetScalarComponentFromDouble(pixel[0], pixel[1], pixel[2], 0, distance);
        std::array<int, 3> place{99, 99, 99};  // only the index across the slice counts
        place[axis] = index[axis];
        empty = xVolumeLibrary::VolumeSliceEmpty(label, place.data(), axis);
        outside = xVolumeLibrary::VolumeContourIntersection(label, contour, place.data(), axis);
        xVolumeLibrary::VolumeContourBoolean(label, contour, place.data(), axis, operation, empty, outside, false,
                                             nullptr);
        return label->GetScalarComponentAsDouble(index[0], index[1], index[2], 0);
    }

    int axis;
    vtkNew<vtkImageData> label;
    std::array<int, 3> index{2, 1, 3};
    bool empty = false, outside = false;
};

TEST(SliceContours, CombineWithTheLabel) {
    for (const int axis : {0, 1, 2}) {
        // The label holds 1000 at the voxel. Distances fit a scale of 32767 for one voxel of 0.5:
        // 0.25 gives 16383.5, cut to 16383, and -1 is held at -32767. Add keeps the larger of this
        // and the label, Intersect the smaller. Within the contour, Erase writes the lowest short
        // and Xor turns 1000 into -1000; beyond it, both keep the 1000.
        for (const auto& [operation, distance, expected] : {std::tuple{TDrawOperation::Add, 0.25f, 16383},
                                                            {TDrawOperation::Add, -1.f, 1000},
                                                            {TDrawOperation::Erase, 0.25f, -32768},
                                                            {TDrawOperation::Erase, -0.25f, 1000},
                                                            {TDrawOperation::Intersect, 0.25f, 1000},
                                                            {TDrawOperation::Intersect, -1.f, -32767},
                                                            {TDrawOperation::Xor, 0.25f, -1000},
                                                            {TDrawOperation::Xor, -1.f, 1000},
                                                            {TDrawOperation::Replace, 0.f, 0}}) {
            Drawing drawing(axis);
            EXPECT_EQ(drawing.Draw(operation, distance), expected) << int(operation) << ' ' << distance;
            // All other pixels of the contour are -1, so the marked one decides. A distance of 0
            // does not count as outside.
            EXPECT_EQ(drawing.outside, distance < 0);
            // Whatever the axis, the slice passes through the voxel of 1000.
            EXPECT_FALSE(drawing.empty);
        }
    }
}

TEST(SliceContours, DrawIntoEmptySlices) {
    for (const auto& [operation, expected] : {std::tuple{TDrawOperation::Add, 32767},
                                              {TDrawOperation::Xor, 32767},
                                              {TDrawOperation::Intersect, -32768},
                                              {TDrawOperation::Erase, -32768}}) {
        Drawing drawing(2);
        // The voxel of 1000 is in slice 3, so slice 2 holds nothing but -1000.
        drawing.index = {1, 1, 2};
        // A distance of 2 is four voxels and is held at the full 32767. Intersect and Erase write
        // as well: they turn the -1000 of the empty slice into the lowest short.
        EXPECT_EQ(drawing.Draw(operation, 2), expected);
        EXPECT_TRUE(drawing.empty);
        EXPECT_EQ(drawing.label->GetScalarComponentAsDouble(2, 1, 3, 0), 1000) << "another slice changed";
    }
}

TEST(VolumeMerge, KeepsTheLargerOrTheSmaller) {
    for (const bool larger : {true, false}) {
        const auto volume = Make(VTK_UNSIGNED_CHAR, {3, 1, 1}, 100), other = Make(VTK_UNSIGNED_CHAR, {3, 1, 1}, 200);
        other->SetScalarComponentFromDouble(1, 0, 0, 0, 50);
        xVolumeLibrary::VolumeMerge(volume, other, larger);
        EXPECT_THAT(Line(volume, 0), larger ? ElementsAre(200, 100, 200) : ElementsAre(100, 50, 100));
        // A volume of another scalar type or size is not merged at all. The 255 or 0 of the
        // shorter one would win over every value here if it were.
        xVolumeLibrary::VolumeMerge(volume, Make(VTK_FLOAT, {3, 1, 1}, 255), larger);
        xVolumeLibrary::VolumeMerge(volume, Make(VTK_UNSIGNED_CHAR, {2, 1, 1}, larger ? 255 : 0), larger);
        EXPECT_THAT(Line(volume, 0), larger ? ElementsAre(200, 100, 200) : ElementsAre(100, 50, 100));
    }
}

TEST(VolumeMerge, FollowsThePlaces) {
    const auto volume = Make(VTK_FLOAT, {9, 9, 9}, 1), other = Make(VTK_FLOAT, {4, 4, 4}, 5);
    other->SetScalarComponentFromDouble(0, 0, 0, 0, 0);  // the lowest value is no content
    vtkNew<vtkTransform> place, otherPlace;
    place->Translate(10, 0, 0);
    otherPlace->Translate(12.5, 0, 0);
    xVolumeLibrary::VolumeMerge(volume, place, other, otherPlace, true);
    // The volume covers 10 to 18 and the other 12.5 to 15.5. Voxel 3 is at 13, halfway between the
    // other's 0 and 5, which gives 2.5. Voxels 4 and 5 lie among its fives. Voxel 2 at 12 and
    // voxel 6 at 16 are beyond its ends and keep their 1.
    EXPECT_THAT(Line(volume, 0), ElementsAre(1, 1, 1, 2.5, 5, 5, 1, 1, 1));
}

TEST(CopySubVolume, CropsAndRestores) {
    const auto volume = Make(VTK_SHORT, {8, 6, 5}, 0);
    // Each voxel holds its own number, x + 8 * (y + 6 * z), so that a copied value tells where it
    // came from.
    for (int i = 0; i < 240; ++i) static_cast<short*>(volume->GetScalarPointer())[i] = static_cast<short>(i);
    vtkNew<vtkImageData> before;
    before->DeepCopy(volume);
    std::vector<short> box(3 * 2 * 2);
    // The box has no gaps: its steps are 1 along a row, 3 to the next row and 3 * 2 = 6 to the
    // next slice.
    const xVolumeLibrary::CopySubVolumeData saved{{3, 2, 2}, {1, 3, 6}, 2, box.data()};
    // The copy starts at 5 + 8 * (4 + 6 * 3) = 181. The next row is 8 further on and the next
    // slice 48.
    xVolumeLibrary::CopySubVolume(volume, saved, {{5, 4, 3}, {0, 0, 0}, {3, 2, 2}});
    EXPECT_THAT(box, ElementsAre(181, 182, 183, 189, 190, 191, 229, 230, 231, 237, 238, 239));
    xVolumeLibrary::MemSetImageData(volume, -1);
    // Leaves out the first column of the box and puts the rest back where it was: box voxel (2, 1,
    // 1) with its 239 returns to (7, 5, 4). The row at the start of the volume is not touched.
    xVolumeLibrary::CopySubVolume(saved, volume, {{1, 0, 0}, {6, 4, 3}, {2, 2, 2}});
    EXPECT_THAT(Line(volume, 0), Each(-1));
    EXPECT_EQ(volume->GetScalarComponentAsDouble(7, 5, 4, 0), 239);

    // In turn: 6 + 3 is beyond the volume's 8, 1 + 3 is beyond the box's 3, a start is negative, a
    // size is negative, and the last start plus its size does not fit into an int, so a check that
    // adds them as ints would not hold.
    for (const xVolumeLibrary::CopySubImageDataConfig& outside :
         {xVolumeLibrary::CopySubImageDataConfig{{6, 0, 0}, {0, 0, 0}, {3, 1, 1}},
          {{0, 0, 0}, {1, 0, 0}, {3, 1, 1}},
          {{0, -1, 0}, {0, 0, 0}, {1, 1, 1}},
          {{0, 0, 0}, {0, 0, 0}, {1, 1, -1}},
          {{2147483647, 0, 0}, {0, 0, 0}, {3, 1, 1}}}) {
        std::fill(box.begin(), box.end(), 7);
        xVolumeLibrary::CopySubVolume(before, saved, outside);
        EXPECT_THAT(box, Each(7));
    }
    // Floats do not match the box of shorts, and a null volume offers nothing to copy. Both calls
    // leave the box alone.
    xVolumeLibrary::CopySubVolume(Make(VTK_FLOAT, {8, 6, 5}, 0), saved, {{}, {}, {1, 1, 1}});
    xVolumeLibrary::CopySubVolume(static_cast<vtkImageData*>(nullptr), saved, {{}, {}, {1, 1, 1}});
    EXPECT_THAT(box, Each(7));
}

TEST(CentredTransforms, KeepTheCentre) {
    using xVolumeLibrary::TAxis;
    // The centre is (5, 10, 15).
    const auto volume = Make(VTK_CHAR, {11, 21, 31}, 0);
    const auto flip = xVolumeLibrary::GetFlipMatrix(volume, TAxis::X);
    // The transform returns a pointer to its own storage, so both calls give the same address and
    // together form one range. Mirrored at 5, x goes from 0 to 10.
    EXPECT_THAT(std::vector(flip->TransformDoublePoint(0, 0, 0), flip->TransformDoublePoint(0, 0, 0) + 3),
                ElementsAre(10, 0, 0));
    const auto turn = xVolumeLibrary::GetRotationMatrix(volume, TAxis::Z, 90);
    // One step from the centre along x turns into one step along y.
    const double* turned = turn->TransformDoublePoint(6, 10, 15);
    EXPECT_THAT(std::vector(turned, turned + 3),
                ElementsAre(testing::DoubleNear(5, 1e-9), testing::DoubleNear(11, 1e-9), 15));
}

TEST(VolumeSignLUT, WritesOnlyTheRowsAskedFor) {
    const auto grid = Make(VTK_CHAR, {12, 12, 12}, 0);
    const xPolyDataPtr ball = MakeBall(20, 4.2f, {5.5f, 5.5f, 5.5f});
    std::vector<unsigned char> whole(1728), part(1728, 9);
    xVolumeLibrary::VolumeSignLUTRobust(grid, ball.get(), whole.data());
    // Both ends are included. x is limited to 5, yet whole rows are written, so the check below
    // looks at y and z alone.
    const int low[3]{5, 4, 3}, high[3]{5, 6, 8};
    xVolumeLibrary::VolumeSignLUTPartial(grid, ball.get(), low, high, part.data());
    for (int i = 0; i < 1728; ++i) {
        const int y = i / 12 % 12, z = i / 144;
        EXPECT_EQ(part[i], y >= 4 && y <= 6 && z >= 3 && z <= 8 ? whole[i] : 9);
    }
    // 74.1 is 4.2 cubed, so about 310 voxels lie inside.
    EXPECT_NEAR(std::count(whole.begin(), whole.end(), 1), 4.0 / 3 * M_PI * 74.1, 10);
    // The table still has ones from above; a mesh without triangles must clear them.
    xVolumeLibrary::VolumeSignLUTBorders(grid, MakePolyData().get(), whole.data());
    EXPECT_THAT(whole, Each(0));
}

}  // namespace
