/*
 * Checks distance fields and inside tables made from meshes against distances that can be worked
 * out by hand. All but the band test use a cube from 3 to 7 on a grid with a voxel at each whole
 * number: the mesh goes through a filter or function, and single voxels are read back. The band is
 * compared voxel by voxel with a dense volume instead. Some switches of the distance map are
 * static and outlive the map, so a test that sets one has to reset it for the next.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshToDistanceField.h"
#include "VexelCAD/library/volume/VolumeSignLUT.h"
#include "VexelCAD/library/volume/distance_band.h"
#include "VexelCAD/library/volume/xDistanceMap.h"

namespace {

/// 11 x 11 x 11 voxels, one apart, around a cube of side 4 in their middle.
struct Cube {
    explicit Cube(int type) {
        mesh = MakeCube();
        // Takes the corners from 0 and 1 to 3 and 7, so the centre falls on voxel 5 and the faces
        // pass through voxel centres.
        for (vec3f& p : mesh->Points()) p = p * 4.f + vec3f(3, 3, 3);
        mesh->PointsModified();
        volume->SetDimensions(11, 11, 11);
        volume->AllocateScalars(type, 1);
    }
    double At(int x, int y = 5, int z = 5) { return volume->GetScalarComponentAsDouble(x, y, z, 0); }

    xPolyDataPtr mesh;
    vtkNew<vtkImageData> volume;
};

TEST(DistanceMap, MeasuresWithinItsReach) {
    Cube cube(VTK_FLOAT);
    vtkNew<vtkImageData> mask;
    mask->SetDimensions(11, 11, 11);
    mask->AllocateScalars(VTK_UNSIGNED_CHAR, 1);
    xVolumeLibrary::MemSetImageData(mask, 129);
    // This voxel is 1 away from the face at 7 and well within the reach, so the cap value found
    // there can come from the mask alone.
    mask->SetScalarComponentFromDouble(8, 5, 5, 0, 128);
    vtkNew<xDistanceMap> map;
    map->SetInputData(cube.mesh.get());
    map->SetAllocatedOutput(cube.volume, 2.5);
    map->SetMaskImage(mask);
    map->SetUseSignedDistance(1);
    map->SetCapValue(7);
    map->Update();
    EXPECT_EQ(cube.At(8), 7) << "masked out";
    EXPECT_EQ(cube.At(2), 1);
    EXPECT_EQ(cube.At(4), -1);
    EXPECT_EQ(cube.At(5), -2);
    // Voxel 0 is 3 away from the face, beyond the reach of 2.5.
    EXPECT_EQ(cube.At(0), 7) << "out of reach";
    EXPECT_FLOAT_EQ(cube.At(2, 2, 5), std::sqrt(2.f));
}

TEST(DistanceMap, CanKeepToTheBorder) {
    Cube cube(VTK_FLOAT);
    // Moves the voxels off the faces: voxel 2 lies at 2.25, which is 0.75 outside, and voxel 3 at
    // 3.25, which is 0.25 inside. Their neighbours get the cap with a sign although the reach of
    // 20 would cover them.
    cube.volume->SetOrigin(0.25, 0, 0);
    vtkNew<xDistanceMap> map;
    map->SetInputData(cube.mesh.get());
    map->SetAllocatedOutput(cube.volume, 20);
    map->SetUseSignedDistance(1);
    map->SetCapValue(7);
    xDistanceMap::sDilateErodeMask = true;
    map->Update();
    xDistanceMap::sDilateErodeMask = false;
    EXPECT_THAT((std::array{cube.At(1), cube.At(2), cube.At(3), cube.At(4)}), testing::ElementsAre(7, 0.75, -0.25, -7));
}

TEST(DistanceMap, ScalesIntegersToTheCap) {
    Cube cube(VTK_UNSIGNED_CHAR);
    // Voxel 2 is 1 away from the cube. Scaled, the reach of 2 becomes the cap of 255, so 255 * 1 /
    // 2 = 127.5 is cut to 127. Unscaled, the distance 1 is stored as it is.
    for (const auto& [scale, reach, expected] : {std::tuple{1, 2., 127}, {0, 2., 1}}) {
        vtkNew<xDistanceMap> map;
        map->SetInputData(cube.mesh.get());
        map->SetOutputScalarTypeToUnsignedChar();
        map->SetCapValue(255);
        map->SetScaleToMaximumDistance(scale);
        map->SetAllocatedOutput(cube.volume, reach);
        map->Update();
        EXPECT_EQ(cube.At(2), expected) << scale;
        EXPECT_EQ(cube.At(0), 255);
    }
}

TEST(DistanceMap, LaysOutItsOwnVolume) {
    Cube cube(VTK_FLOAT);
    vtkNew<xDistanceMap> map;
    map->SetInputData(cube.mesh.get());
    // 21 samples from 0 to 10 lie 0.5 apart. Sample 10 is the centre at 5, which is 2 deep, and
    // sample 1 is at 0.5, which is 2.5 from the face at 3.
    map->SetSampleDimensions(21, 21, 21);
    map->SetModelBounds(0, 10, 0, 10, 0, 10);
    map->AdjustBoundsOff();
    map->SetMaximumDistance(1);
    map->SetUseSignedDistance(1);
    map->Update();
    EXPECT_FLOAT_EQ(map->GetOutput()->GetScalarComponentAsDouble(10, 10, 10, 0), -2);
    EXPECT_FLOAT_EQ(map->GetOutput()->GetScalarComponentAsDouble(1, 10, 10, 0), 2.5);
}

TEST(DistanceMap, NormalsGiveTheSameSigns) {
    Cube inside(VTK_FLOAT), behind(VTK_FLOAT);
    for (Cube* cube : {&inside, &behind}) {
        xDistanceMap::sSignedByEvaluatingNormals = cube == &behind;
        vtkNew<xDistanceMap> map;
        map->SetInputData(cube->mesh.get());
        map->SetAllocatedOutput(cube->volume, 20);
        map->SetUseSignedDistance(1);
        map->Update();
    }
    xDistanceMap::sSignedByEvaluatingNormals = false;
    // Normals used for the signs must not stay behind on the caller's mesh.
    EXPECT_FALSE(behind.mesh->HasNormals());
    for (int x = 0; x < 11; ++x) EXPECT_FLOAT_EQ(inside.At(x), behind.At(x)) << x;
}

TEST(DistanceBand, HoldsWhatADenseVolumeDoes) {
    const xPolyDataPtr ball = MakeBall(30, 8, {15, 16, 14}, 1);
    vtkNew<vtkImageData> dense;
    // Three different sizes, so that mixed-up axes would show.
    dense->SetDimensions(37, 30, 33);
    dense->AllocateScalars(VTK_FLOAT, 1);
    const auto tree = ball->polygon_tree();
    for (const bool closed : {true, false}) {
        vtkNew<xDistanceMap> map;
        map->SetInputData(ball.get());
        map->SetAllocatedOutput(dense, 100);
        // Without signs no distance is below 0, so the band from -5 to -3 must then hold -3 in
        // every voxel.
        map->SetUseSignedDistance(closed);
        map->Update();
        for (const auto& [low, high] : {std::pair{-2.f, 2.f}, {3.f, 5.f}, {-5.f, -3.f}}) {
            const auto band = ml::voxel::distance_band::measure(ml::voxel::grid(dense),
                                                                {*tree, ball->Points(), ball->Triangles(), closed}, low,
                                                                high, [](double) { return true; });
            ASSERT_TRUE(band);
            for (int z = 0; z < 33; ++z)
                for (int y = 0; y < 30; ++y)
                    for (int x = 0; x < 37; ++x)
                        ASSERT_NEAR(band->at(x, y, z),
                                    std::clamp<double>(dense->GetScalarComponentAsDouble(x, y, z, 0), low, high), 1e-5)
                            << x << ' ' << y << ' ' << z << ' ' << low;
        }
    }
}

TEST(MeshToDistanceField, TakesSignsFromTheOtherVolume) {
    Cube cube(VTK_FLOAT);
    vtkNew<vtkImageData> signs;
    signs->SetDimensions(11, 11, 11);
    signs->AllocateScalars(VTK_SHORT, 1);
    xVolumeLibrary::MemSetImageData(signs, 0);
    signs->SetScalarComponentFromDouble(2, 5, 5, 0, -3);
    cube.volume->SetOrigin(0.25, 0, 0);
    // Voxel 2 lies outside, at 2.25, but gets a minus from the -3 in the other volume. Voxel 3
    // lies inside, at 3.25, and gets a plus from its 0. Voxel 0 is 2.75 away and is cut off at 1.
    xVolumeLibrary::MeshToDistanceFieldConversion(cube.volume, signs, cube.mesh.get());
    EXPECT_FLOAT_EQ(cube.At(2), -0.75);
    EXPECT_FLOAT_EQ(cube.At(3), 0.25);
    EXPECT_EQ(cube.At(0), 1);
    xVolumeLibrary::MeshToDistanceFieldConversion(cube.volume, nullptr, cube.mesh.get());
    EXPECT_EQ(cube.At(0), -1);
}

TEST(VolumeSignLUT, CountsEdgesAndCornersOnce) {
    // The cube's faces, edges and corners all pass through voxel centres.
    Cube cube(VTK_FLOAT);
    for (const bool cut : {false, true}) {
        if (cut) cube.volume->SetOrigin(5, 0, 0);  // the body begins below the first voxel
        // 9 is neither of the two answers, so a voxel that was never written fails the comparison
        // below.
        std::vector<unsigned char> table(cube.volume->GetNumberOfPoints(), 9);
        xVolumeLibrary::VolumeSignLUT(cube.volume, cube.mesh.get(), table.data());
        for (int z = 0; z < 11; ++z)
            for (int y = 0; y < 11; ++y)
                for (int x = 0; x < 11; ++x) {
                    // The origin differs from 0 in x alone, so y and z are positions as well as
                    // indices. With the cut, the places run from 5 to 15.
                    const auto place = cube.volume->GetOrigin()[0] + x;
                    const auto between = [](double low, double v, double high) { return low < v && v < high; };
                    const int inside = table[x + 11 * (y + 11 * z)];
                    // A voxel centre on a face plane may get either answer.
                    const bool onFace = place == 3 || place == 7 || y == 3 || y == 7 || z == 3 || z == 7;
                    const bool within = between(3, place, 7) && between(3, y, 7) && between(3, z, 7);
                    EXPECT_TRUE(onFace || inside == within) << place << ' ' << y << ' ' << z;
                }
    }
}

}  // namespace
