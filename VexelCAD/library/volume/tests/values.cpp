/*
 * Checks the arithmetic on voxel values and the layout of volumes. Many tests write a short row of
 * numbers into a volume, run one operation and read the row back, which shows how values are cut,
 * saturated or wrapped in each scalar type. Others check where a volume is placed around given
 * bounds, how points and offsets map to voxels, and which voxels an operation reaches.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/TSeed.h"
#include "VexelCAD/library/volume/VolumeContour.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/VolumeValues.h"
#include "VexelCAD/library/volume/xUtil.h"

using testing::ElementsAre;

namespace {

// The volume is a single row along x, so a value's position in the list is both its point id and
// its x index.
vtkNew<vtkImageData> MakeVolume(int type, const std::vector<double>& values) {
    vtkNew<vtkImageData> volume;
    volume->SetDimensions(static_cast<int>(values.size()), 1, 1);
    volume->AllocateScalars(type, 1);
    for (std::size_t i = 0; i < values.size(); ++i)
        volume->GetPointData()->GetScalars()->SetComponent(static_cast<vtkIdType>(i), 0, values[i]);
    return volume;
}
std::vector<double> Values(vtkImageData* volume) {
    std::vector<double> values;
    for (vtkIdType i = 0; i < volume->GetNumberOfPoints(); ++i)
        values.push_back(volume->GetPointData()->GetScalars()->GetComponent(i, 0));
    return values;
}

TEST(VolumeValues, ConversionsCutFractionsAndSaturate) {
    const auto from = MakeVolume(VTK_FLOAT, {2.9, -2.9, 70000, -1e30, std::nan("")});
    const auto to = MakeVolume(VTK_SHORT, {1, 2, 3, 4, 5});
    // With true as the last argument the two volumes trade values: from ends up with what to held
    // before.
    xVolumeLibrary::CopyImageData(from, to, true);
    EXPECT_THAT(Values(to), ElementsAre(2, -2, 32767, -32768, 0));
    EXPECT_THAT(Values(from), ElementsAre(1, 2, 3, 4, 5));

    const auto bytes = MakeVolume(VTK_UNSIGNED_CHAR, {0, 0, 0, 0, 0});
    xVolumeLibrary::CopyImageData(to, bytes, false);
    // A plain cast would wrap -2 to 254, deep inside. Saturating makes it 0.
    EXPECT_THAT(Values(bytes), ElementsAre(2, 0, 255, 0, 0)) << "outside must not become inside";

    // The number is 2^64, one more than the type holds. The type's maximum rounds to the same
    // double, so a test for "greater than the maximum" would let it through. The float 2^31 below
    // is the same case for int.
    EXPECT_EQ(xArrayLibrary::Saturate<unsigned long>(1.8446744073709552e19), std::numeric_limits<unsigned long>::max());
    EXPECT_EQ(xArrayLibrary::Saturate<int>(2147483648.0f), 2147483647);
}

TEST(VolumeValues, NegatingKeepsSigns) {
    std::vector<short> numbers{5, -32768};
    xArrayLibrary::MultiplyScalarArray(numbers.data(), numbers.data(), short(-1), 2L);
    // The negative of -32768 is 32768, which does not fit a short, so it stops at 32767 and stays
    // positive.
    EXPECT_THAT(numbers, ElementsAre(-5, 32767));
    std::vector<unsigned char> bytes{0, 1, 10};
    // For bytes 255 stands for -1 and the product wraps: 10 * 255 = 2550 = 9 * 256 + 246.
    xArrayLibrary::MultiplyScalarArray(bytes.data(), bytes.data(), (unsigned char)(255), 3L);
    EXPECT_THAT(bytes, ElementsAre(0, 255, 246));
}

TEST(VolumeValues, CopiesAreIndependentAndOfAnyType) {
    for (const int type : {VTK_CHAR, VTK_INT, VTK_LONG_LONG, VTK_DOUBLE}) {
        const auto from = MakeVolume(type, {1, 2, 3});
        from->SetOrigin(4, 5, 6);
        vtkNew<vtkImageData> copy;
        xVolumeLibrary::CopyVolume(from, copy, false);
        // Changing the source afterwards shows that the copy has its own voxels.
        from->GetPointData()->GetScalars()->SetComponent(0, 0, 9);
        EXPECT_THAT(Values(copy), ElementsAre(1, 2, 3)) << type;
        EXPECT_EQ(copy->GetScalarType(), type);
        EXPECT_EQ(copy->GetOrigin()[2], 6);
    }
}

TEST(VolumeValues, FillsLargeVolumesAndNoOthers) {
    vtkNew<vtkImageData> volume;
    volume->SetDimensions(70, 70, 70);
    xVolumeLibrary::MemSetImageData(volume, 1);  // has a size, but no voxels yet
    volume->AllocateScalars(VTK_UNSIGNED_CHAR, 3);
    // The fraction is cut, so all three components of each voxel must hold 200. A range whose ends
    // are equal proves that no voxel was missed.
    xVolumeLibrary::MemSetImageData(volume, 200.9);
    double range[2];
    for (int component = 0; component < 3; ++component) {
        volume->GetPointData()->GetScalars()->GetRange(range, component);
        EXPECT_THAT(range, ElementsAre(200, 200));
    }
}

TEST(VolumeLayout, SurroundsWhatItIsGiven) {
    vtkNew<vtkImageData> volume;
    const float none[6]{}, one[6]{1, 0, 0, 0, 0, 0};
    const double bounds[6]{0, 49.5, 0, 10, 0, 10};
    const auto [spacing, side] = xVolumeLibrary::AllocateMeshVolumeOffset(nullptr, volume, 0, none, 500, bounds);
    // The longest side is 49.5. Five more voxels of 0.1 make 50, which is 500 voxels, and the
    // origin lies two voxels before the bounds.
    EXPECT_NEAR(spacing, 0.1, 1e-12);
    EXPECT_NEAR(side, 50, 1e-12);
    EXPECT_NEAR(volume->GetOrigin()[0], -0.2, 1e-12);
    EXPECT_NEAR(volume->GetDimensions()[0], 500, 1);

    xVolumeLibrary::AllocateMeshVolumeOffset(nullptr, volume, -2, one, 100, bounds);
    // A negative offset makes room by its size, 2. The smaller margin of 1 is not added on top,
    // and the two spare voxels remain.
    EXPECT_NEAR(volume->GetOrigin()[0], -2 - 2 * volume->GetSpacing()[0], 1e-9);

    vtkNew<vtkImageData> untouched;
    // A mesh without points gives no bounds to work from, so the spacing comes back as 0 and the
    // volume is not allocated.
    EXPECT_EQ(xVolumeLibrary::AllocateMeshVolumeOffset(MakePolyData().get(), untouched, 1, none, 100).first, 0);
    EXPECT_EQ(untouched->GetNumberOfPoints(), 0);

    const auto cube = MakeCube();
    // An edge of 1 at this spacing takes 3.5 samples, which becomes 4. At 1e-4 it would take
    // 10000, and the count stops at 500.
    EXPECT_EQ(xVolumeLibrary::EstimateVolumeSamples(cube.get(), 2.0 / 7), 4);
    EXPECT_EQ(xVolumeLibrary::EstimateVolumeSamples(cube.get(), 1e-4), 500);
}

TEST(VolumeLayout, FindsTheNearestVoxel) {
    vtkNew<vtkImageData> volume;
    volume->SetDimensions(10, 10, 10);
    // A voxel reaches half a step to either side, and halves go up, so 2.5 belongs to 3. Both
    // outer limits, -0.5 and 9.5, count as outside. The index is written even then, held within 0
    // to 9, and a NaN gives 0.
    for (const auto& [x, index, inside] : {std::tuple{9.4, 9, true},
                                           {9.5, 9, false},
                                           {-0.49, 0, true},
                                           {-0.5, 0, false},
                                           {2.5, 3, true},
                                           {std::nan(""), 0, false}}) {
        const double point[3]{x, 1, 1};
        int found[3];
        EXPECT_EQ(xVolumeLibrary::Point2Index(volume, point, found), inside) << x;
        EXPECT_THAT(found, ElementsAre(index, 1, 1));
    }
    const long long steps[3]{1, 100, 10000};
    TSeedIdx place;
    // With these steps 50403 = 3 * 1 + 4 * 100 + 5 * 10000. Converting back must give the same
    // offset.
    place.offset = 50403;
    const TSeed seed(place, steps);
    EXPECT_THAT(seed.index, ElementsAre(3, 4, 5));
    EXPECT_EQ(TSeedIdx(seed, steps).offset, 50403);
}

TEST(VolumeValues, UndercutCastsShadows) {
    using Line = std::vector<double>;
    // Each voxel becomes the smaller of itself and the previous result plus the tolerance. With
    // tolerance 1, the last 3 follows a 1 and becomes 2. A negative tolerance changes nothing. In
    // the last row 1 + 300 must not wrap in a byte: it would become 45 and wrongly lower the 250.
    for (const auto& [line, tolerance, backwards, expected] :
         {std::tuple{Line{5, 3, 4, 1, 2}, 0., false, Line{5, 3, 3, 1, 1}},
          {Line{5, 3, 4, 1, 2}, 0., true, Line{1, 1, 1, 1, 2}},
          {Line{5, 3, 4, 1, 3}, 1., false, Line{5, 3, 4, 1, 2}},
          {Line{5, 3, 4, 1, 2}, -0.5, false, Line{5, 3, 4, 1, 2}},
          {Line{1, 250, 255}, 300., false, Line{1, 250, 255}}}) {
        const auto volume = MakeVolume(VTK_UNSIGNED_CHAR, line);
        xVolumeLibrary::Undercut(volume, tolerance, backwards);
        EXPECT_EQ(Values(volume), expected);
    }
}

TEST(VolumeValues, ShiftAndClampKeepToTheType) {
    const auto bytes = MakeVolume(VTK_UNSIGNED_CHAR, {3, 250, 100});
    xVolumeLibrary::Shift(bytes, 10.7);
    // 3 + 10.7 = 13.7 is cut to 13, and 250 stops at 255. What saturation took is lost: shifting
    // back by 20 starts from 255 and gives 235.
    EXPECT_THAT(Values(bytes), ElementsAre(13, 255, 110));
    xVolumeLibrary::Shift(bytes, -20);
    EXPECT_THAT(Values(bytes), ElementsAre(0, 235, 90));

    vtkNew<vtkImageData> volume;
    volume->SetDimensions(3, 4, 5);
    volume->AllocateScalars(VTK_SHORT, 1);
    const int index[3]{1, 2, 3};
    const double range[2]{-0.5, 2.7};
    // Axis 0 selects the slice at x = 1 with 4 * 5 = 20 voxels, axis 1 one of 3 * 5, axis 2 one of
    // 3 * 4, and -1 the whole volume of 60.
    for (const auto& [axis, voxels] : {std::pair{0, 20}, {1, 15}, {2, 12}, {-1, 60}}) {
        // Refilled for each axis, so that the voxels counted below were clamped in this round. The
        // 9 is held to 2.7, which a short stores as 2.
        xVolumeLibrary::MemSetImageData(volume, 9);
        xVolumeLibrary::ClampValuesToMaxSpacing(volume, index, axis, range);
        const std::vector<double> values = Values(volume);
        EXPECT_EQ(std::count(values.begin(), values.end(), 2), voxels);
        EXPECT_EQ(volume->GetScalarComponentAsDouble(1, 2, 3, 0), 2);
    }
}

TEST(VolumeValues, TheBandFollowsTheFacesBetweenInsideAndOutside) {
    vtkNew<vtkImageData> grid, band;
    grid->SetDimensions(5, 5, 5);
    std::vector<unsigned char> table(125, 0);
    // Entry 62 = 2 + 2 * 5 + 2 * 25 is the middle voxel. The band is that voxel and its six face
    // neighbours, 7 in all, without the diagonal ones.
    table[62] = 1;
    xVolumeLibrary::DilateErodeLUT(grid, band, table.data());
    const std::vector<double> one = Values(band);
    EXPECT_EQ(std::count(one.begin(), one.end(), 255), 7);
    std::fill(table.begin(), table.end(), 1);  // the volume's border is no boundary
    xVolumeLibrary::DilateErodeLUT(grid, band, table.data());
    EXPECT_THAT(Values(band), testing::Each(0));
}

TEST(VolumeContour, CutsABallInEachDirection) {
    vtkNew<vtkImageData> volume;
    volume->SetDimensions(21, 21, 21);
    // The origin differs per axis so that indices 13, 12 and 11 all lie at coordinate 3. Mixing up
    // the axes would put the cut somewhere else.
    volume->SetOrigin(-10, -9, -8);
    volume->AllocateScalars(VTK_FLOAT, 1);
    for (int i = 0; i < 9261; ++i) {
        const double* p = volume->GetPoint(i);
        static_cast<float*>(volume->GetScalarPointer())[i] = static_cast<float>(std::hypot(p[0], p[1], p[2]) - 5);
    }
    const int index[3]{13, 12, 11};
    for (int axis = 0; axis < 3; ++axis) {
        // Starts from a cube to show that old polygons are removed from the output.
        const xPolyDataPtr curve = MakeCube();
        xVolumeLibrary::VolumeContour(volume, curve.get(), index, axis);
        EXPECT_FALSE(curve->HasPolys());
        // The pieces of the cut have to be joined into one line, not left as separate segments.
        EXPECT_EQ(curve->GetNumberOfLines(), 1);
        for (const vec3f& p : curve->Points()) {
            EXPECT_FLOAT_EQ(p[axis], 3);
            // The plane is 3 from the centre, so the curve is a circle of radius 4 whose points
            // still lie 5 from the centre.
            EXPECT_NEAR(length(p), 5, 0.05);
        }
    }
}

}  // namespace
