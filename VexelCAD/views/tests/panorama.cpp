/*
 * Tests the dental curve and the dataset's slices on a half circle of radius 25, where lengths and
 * directions can be worked out by hand. Points go to the curve's coordinates and back, a ball in a
 * CT is compared with the same ball as a mesh, and the slices are checked to follow the arch.
 */
#include <gtest/gtest.h>
#include <vtkImageData.h>
#include <vtkMatrix4x4.h>
#include <vtkSphereSource.h>

#include <cmath>
#include <numbers>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/views/xDataset.h"
#include "VexelCAD/views/xDentalCurve.h"

using ml::vec3d;

namespace {

constexpr double radius = 25;

/// A half circle from the patient's right over the front to the left, in the plane z = 3.
vec3d OnArch(double angle, double r = radius) {
    // Angle 0 gives (-25, 0, 3), a quarter turn (0, -25, 3) and π ends at (25, 0, 3).
    return {-r * std::cos(angle), -r * std::sin(angle), 3};
}

xDentalCurve Arch() {
    std::vector<vec3d> points;
    for (int i = 0; i <= 40; ++i) points.push_back(OnArch(std::numbers::pi * i / 40));
    return {points, {0, 0, 1}};
}

}  // namespace

TEST(DentalCurve, LeadsFromTheWorldAndBack) {
    const xDentalCurve arch = Arch();
    // The 40 chords add up to about 78.52, the true arc to 78.54.
    EXPECT_NEAR(arch.GetLength(), std::numbers::pi * radius, 0.4);
    // The coordinates are the way along the curve, the depth towards the tongue and the height
    // above it, here about (39.27, 4, 6).
    const vec3d front = arch.ToDental(OnArch(std::numbers::pi / 2, radius - 4) + vec3d(0, 0, 6));
    EXPECT_LT(distance(front, vec3d(std::numbers::pi * radius / 2, 4, 6)), 0.2) << "4 mm towards the tongue";
    for (const double angle : {0.1, 1., 2.5}) {
        const vec3d place = OnArch(angle, radius + 5) - vec3d(0, 0, 8);
        EXPECT_LT(distance(arch.ToWorld(arch.ToDental(place)), place), 1e-6);
    }
}

TEST(DentalCurve, ShowsVoxelsAndSurfacesAtTheSamePlace) {
    // A dense ball on the arch, in the CT and as a surface.
    const vec3d tooth = OnArch(1) + vec3d(0, 0, 5);
    vtkNew<vtkImageData> ct;
    ct->SetDimensions(120, 120, 60);
    ct->SetSpacing(0.5, 0.5, 0.5);
    ct->SetOrigin(-30, -45, -10);
    ct->AllocateScalars(VTK_SHORT, 1);
    // x runs fastest and z slowest, as VTK lays out its scalars, so i keeps step with the voxels.
    for (int z = 0, i = 0; z < 60; ++z)
        for (int y = 0; y < 120; ++y)
            for (int x = 0; x < 120; ++x, ++i)
                static_cast<short*>(ct->GetScalarPointer())[i] =
                    distance(vec3d(-30 + x * 0.5, -45 + y * 0.5, -10 + z * 0.5), tooth) < 3 ? 2000 : 0;
    vtkNew<vtkSphereSource> ball;
    ball->SetCenter(tooth.x, tooth.y, tooth.z);
    ball->SetRadius(3);
    ball->SetThetaResolution(60);
    ball->SetPhiResolution(61);
    ball->Update();
    const xPolyDataPtr mesh = MakePolyData();
    (void)mesh->Adopt(ball->GetOutput());

    const xDentalCurve arch = Arch();
    const auto flat = arch.Unroll(ct, 5, 10);
    // Angle 1 on radius 25 is 25 along the arch; the ball's centre lies on the curve, 5 above it.
    const vec3d expected(radius, 0, 5);
    vec3d middle;
    double weight = 0;
    const int* const size = flat->GetDimensions();
    for (int z = 0; z < size[2]; ++z)
        for (int x = 0; x < size[0]; ++x) {
            // Only the middle layer in depth is searched; the mean place of its bright voxels
            // stands for the ball's centre.
            const int voxel[3]{x, size[1] / 2, z};
            if (*static_cast<short*>(flat->GetScalarPointer(voxel[0], voxel[1], voxel[2])) < 1000) continue;
            vec3d place;
            flat->GetPoint(flat->ComputePointId(const_cast<int*>(voxel)), place.data());
            middle += place;
            ++weight;
        }
    ASSERT_GT(weight, 0);
    EXPECT_LT(distance(middle / weight, expected), 0.3);

    vtkNew<vtkMatrix4x4> here;
    const auto outline = arch.Cut(*mesh, here, 0);
    EXPECT_GT(outline.size(), 50u);
    for (const auto& [from, to] : outline) EXPECT_NEAR(distance(vec3d(from), expected), 3, 0.3);
    // Depth 4 is beyond the ball's radius of 3.
    EXPECT_TRUE(arch.Cut(*mesh, here, 4).empty());
}

/// On both sides of the mouth the cheek is on the left of the cross-section.
TEST(DentalCurve, SlicesLieAcrossTheArch) {
    vtkNew<vtkImageData> ct;
    ct->SetDimensions(101, 101, 41);
    ct->SetOrigin(-50, -50, -20);
    xDataset dataset(ct);
    const xDentalCurve arch = Arch();
    for (const double angle : {0.2, 1.5, 2.9}) {
        // OnArch sets z = 3 at any radius; without it a unit vector from the centre to the arch
        // remains.
        const vec3d along = OnArch(angle + 0.01) - OnArch(angle), outwards = OnArch(angle, 1) - vec3d(0, 0, 3);
        dataset.SetOriginAlign(OnArch(angle), {0, 0, 1}, along);
        const vec3d normal(dataset.GetPlane(TViewMode::Coronal)->GetNormal());
        EXPECT_GT(dot(cross(normal, vec3d(0, 0, 1)), -outwards), 0.99);
        EXPECT_NEAR(dataset.GetPlane(TViewMode::Axial)->GetNormal()[2], 1, 1e-9);
    }
    // A slice that leans holds what leans like it, also further along the arch.
    constexpr double lean = 0.3;
    dataset.SetCrossAngle(lean);
    // At 2.9 the slice still stands where the loop above left it, so SetCrossAngle alone has to
    // tilt it. At 0.7 a new place is set, and the lean has to survive that.
    for (const double angle : {2.9, 0.7}) {
        const vec3d along = normalized(OnArch(angle + 0.001) - OnArch(angle - 0.001));
        if (angle < 1) dataset.SetOriginAlign(OnArch(angle), {0, 0, 1}, along);
        const vec3d normal(dataset.GetPlane(TViewMode::Coronal)->GetNormal());
        EXPECT_NEAR(dot(normal, along * std::sin(lean) + vec3d(0, 0, std::cos(lean))), 0, 0.01);
        EXPECT_NEAR(dot(normal, OnArch(angle, 1) - vec3d(0, 0, 3)), 0, 0.01);
    }
    // A free rotation drops the lean to exactly 0.
    dataset.Rotate(0.1, {0, 0, 1});
    EXPECT_EQ(dataset.GetCrossAngle(), 0);
}
