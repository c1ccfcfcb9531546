/*
 * Checks operations that move or spread content: turning a volume, sweeping a volume or a mesh
 * along a motion, and blurring. The volume tests mark one voxel in an even background and look for
 * its value where arithmetic puts it, while the swept mesh is judged by its bounds and volume.
 * Calls that fail or are cancelled must leave the earlier output in place.
 */
#include <gmock/gmock.h>
#include <vtkTransform.h>

#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/GaussianFilter.h"
#include "VexelCAD/library/volume/ReOrientateVolume.h"
#include "VexelCAD/library/volume/SweptMesh.h"
#include "VexelCAD/library/volume/SweptVolume.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"

using testing::ElementsAre;

namespace {

/// 11 x 9 x 7 voxels with one that differs.
void Mark(vtkImageData* volume, double background, std::array<int, 3> at, double value) {
    volume->SetDimensions(11, 9, 7);
    volume->SetSpacing(0.5, 0.5, 0.5);
    volume->SetOrigin(1, 2, 3);
    volume->AllocateScalars(VTK_FLOAT, 1);
    std::fill_n(static_cast<float*>(volume->GetScalarPointer()), 11 * 9 * 7, static_cast<float>(background));
    volume->SetScalarComponentFromDouble(at[0], at[1], at[2], 0, value);
}

double At(vtkImageData* volume, const double* point) {
    int index[3];
    // NaN is near no number, so a point beyond the grid fails the check that reads it.
    return xVolumeLibrary::Point2Index(volume, point, index)
               ? volume->GetScalarComponentAsDouble(index[0], index[1], index[2], 0)
               : std::nan("");
}

TEST(ReOrientateVolume, TheTransformLeadsToWhereThingsWent) {
    // The offset from the centre is measured along each of these axes. The mark is (1, 0, 0) from
    // the centre, which gives 0 along the first and -1 along the second, so it lands at x = 3.5
    // and y = 4 - 1 = 3.
    double x[3]{0, 1, 0}, y[3]{-1, 0, 0};
    float z[3]{0, 0, 1};
    for (const bool keepGrid : {true, false}) {
        vtkNew<vtkImageData> volume;
        Mark(volume, -5, {7, 4, 3}, 100);
        double place[3], center[3]{3.5, 4, 4.5};
        const int index[3]{7, 4, 3};
        xVolumeLibrary::Index2Point(volume, index, place);
        const auto moved = xVolumeLibrary::ReOrientateVolume(volume, keepGrid, x, y, z, center);
        moved->TransformPoint(place, place);
        EXPECT_NEAR(place[0], 3.5, 1e-9);
        EXPECT_NEAR(place[1], 3, 1e-9);
        EXPECT_NEAR(At(volume, place), 100, 1e-3);
        EXPECT_EQ(volume->GetExtent()[0], 0);
        if (keepGrid) {
            EXPECT_THAT(std::vector<int>(volume->GetDimensions(), volume->GetDimensions() + 3), ElementsAre(11, 9, 7));
        } else {
            // The 11 voxels along x now lie along y, where the old grid had 9.
            EXPECT_GE(volume->GetDimensions()[1], 11) << "content was cut off";
        }
        // Voxels that receive no content take the background, not 0.
        EXPECT_EQ(volume->GetScalarRange()[0], -5);
    }
    // The second axis is longer but points the same way, so nothing turns and the voxels must stay
    // in the very same memory.
    double straight[3][3]{{1, 0, 0}, {0, 2, 0}, {0, 0, 1}};
    vtkNew<vtkImageData> volume;
    Mark(volume, 0, {1, 1, 1}, 1);
    const void* before = volume->GetScalarPointer();
    xVolumeLibrary::ReOrientateVolume(volume, true, straight[0], straight[1], straight[2]);
    EXPECT_EQ(volume->GetScalarPointer(), before);
}

TEST(SweptVolume, KeepsTheLowestValueOfTheMotion) {
    vtkNew<vtkImageData> volume, swept;
    Mark(volume, 9, {5, 4, 3}, -1);
    std::vector<std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>>> motion;
    // The steps of 0.05 reach 3 in the end. Ten of them make a voxel, so the mark meets each voxel
    // centre on its way exactly.
    for (int i = 0; i <= 60; ++i) motion.emplace_back(vtkTransform::New())->Translate(-0.05 * i, 0, 0);
    ASSERT_TRUE(xVolumeLibrary::SweptVolume(volume, motion, swept, false));
    // The motion of 3 is six voxels long and is added at both ends: 11 + 2 * 6 = 23, from -2 to 9.
    EXPECT_THAT(std::vector<int>(swept->GetDimensions(), swept->GetDimensions() + 3), ElementsAre(23, 9, 7));
    for (int i = 0; i < 23; ++i) {
        const double point[3]{-2 + 0.5 * i, 4, 4.5};
        // The mark starts at 3.5 and is found up to 6.5, against the direction of the
        // translations.
        EXPECT_NEAR(At(swept, point), point[0] > 3.4 && point[0] < 6.6 ? -1 : 9, 1e-3) << point[0];
    }

    Job job;
    job.Cancel();
    const void* before = swept->GetScalarPointer();
    EXPECT_FALSE(xVolumeLibrary::SweptVolume(volume, motion, swept, true, job));
    EXPECT_EQ(swept->GetScalarPointer(), before);
}

TEST(SweptMesh, GoesRoundTheAxis) {
    const xPolyDataPtr ball = MakeBall(40, 1, {3, 0, 0}), ring = MakePolyData();
    ASSERT_TRUE(xLibiglLibrary::SweptMesh(ball.get(), ring.get()));
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(ring.get()));
    // The ball circles the y axis at a distance of 3, so x and z both reach 3 + 1.
    EXPECT_NEAR(ring->GetBounds()[1], 4, 0.05);
    EXPECT_NEAR(ring->GetBounds()[4], -4, 0.05);
    EXPECT_NEAR(ring->GetBounds()[3], 1.125, 0.05) << "lifted where it starts";
    EXPECT_NEAR(ring->ComputeVolume(), 2 * M_PI * M_PI * 3, 3) << "a torus";
    // An empty input fails, and the ring from before stays.
    EXPECT_FALSE(xLibiglLibrary::SweptMesh(MakePolyData().get(), ring.get()));
    EXPECT_TRUE(ring->HasPolys());
}

TEST(GaussianFilter, SpreadsByItsSigma) {
    vtkNew<vtkImageData> volume;
    volume->SetDimensions(41, 37, 33);
    volume->SetSpacing(0.5, 0.25, 1);
    volume->AllocateScalars(VTK_FLOAT, 1);
    std::fill_n(static_cast<float*>(volume->GetScalarPointer()), volume->GetNumberOfPoints(), 0.f);
    volume->SetScalarComponentFromDouble(20, 18, 16, 0, 1000);
    // The volume is input and output at once. The sigma of 1 is a length and not a number of
    // voxels: it spans 2, 4 and 1 voxels along x, y and z.
    ASSERT_TRUE(xVolumeLibrary::RecursiveGaussianFilter(volume, 1, volume));
    double sum = 0, spread[3]{};
    const double* middle = volume->GetCenter();
    for (vtkIdType i = 0; i < volume->GetNumberOfPoints(); ++i) {
        const double value = volume->GetPointData()->GetScalars()->GetComponent(i, 0);
        sum += value;
        for (int k = 0; k < 3; ++k) spread[k] += value * std::pow(volume->GetPoint(i)[k] - middle[k], 2);
    }
    // The blur has to keep the sum. Little can leave the grid, as the nearest border is 18 * 0.25
    // = 4.5 sigmas away.
    EXPECT_NEAR(sum, 1000, 1);
    // The mean squared distance from the middle is sigma squared along each axis.
    for (const double s : spread) EXPECT_NEAR(s / sum, 1, 0.02);
}

}  // namespace
