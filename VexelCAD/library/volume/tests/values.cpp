#include <gmock/gmock.h>

#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/xUtil.h"

using testing::ElementsAre;

namespace {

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
    xVolumeLibrary::CopyImageData(from, to, true);
    EXPECT_THAT(Values(to), ElementsAre(2, -2, 32767, -32768, 0));
    EXPECT_THAT(Values(from), ElementsAre(1, 2, 3, 4, 5));

    const auto bytes = MakeVolume(VTK_UNSIGNED_CHAR, {0, 0, 0, 0, 0});
    xVolumeLibrary::CopyImageData(to, bytes, false);
    EXPECT_THAT(Values(bytes), ElementsAre(2, 0, 255, 0, 0)) << "outside must not become inside";

    EXPECT_EQ(xArrayLibrary::Saturate<unsigned long>(1.8446744073709552e19), std::numeric_limits<unsigned long>::max());
    EXPECT_EQ(xArrayLibrary::Saturate<int>(2147483648.0f), 2147483647);
}

TEST(VolumeValues, NegatingKeepsSigns) {
    std::vector<short> numbers{5, -32768};
    xArrayLibrary::MultiplyScalarArray(numbers.data(), numbers.data(), short(-1), 2L);
    EXPECT_THAT(numbers, ElementsAre(-5, 32767));
    std::vector<unsigned char> bytes{0, 1, 10};
    xArrayLibrary::MultiplyScalarArray(bytes.data(), bytes.data(), (unsigned char)(255), 3L);
    EXPECT_THAT(bytes, ElementsAre(0, 255, 246));
}

TEST(VolumeValues, CopiesAreIndependentAndOfAnyType) {
    for (const int type : {VTK_CHAR, VTK_INT, VTK_LONG_LONG, VTK_DOUBLE}) {
        const auto from = MakeVolume(type, {1, 2, 3});
        from->SetOrigin(4, 5, 6);
        vtkNew<vtkImageData> copy;
        xVolumeLibrary::CopyVolume(from, copy, false);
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
    EXPECT_NEAR(spacing, 0.1, 1e-12);
    EXPECT_NEAR(side, 50, 1e-12);
    EXPECT_NEAR(volume->GetOrigin()[0], -0.2, 1e-12);
    EXPECT_NEAR(volume->GetDimensions()[0], 500, 1);

    xVolumeLibrary::AllocateMeshVolumeOffset(nullptr, volume, -2, one, 100, bounds);
    EXPECT_NEAR(volume->GetOrigin()[0], -2 - 2 * volume->GetSpacing()[0], 1e-9);

    vtkNew<vtkImageData> untouched;
    EXPECT_EQ(xVolumeLibrary::AllocateMeshVolumeOffset(MakePolyData().get(), untouched, 1, none, 100).first, 0);
    EXPECT_EQ(untouched->GetNumberOfPoints(), 0);

    const auto cube = MakeCube();
    EXPECT_EQ(xVolumeLibrary::EstimateVolumeSamples(cube.get(), 2.0 / 7), 4);
    EXPECT_EQ(xVolumeLibrary::EstimateVolumeSamples(cube.get(), 1e-4), 500);
}

}  // namespace
