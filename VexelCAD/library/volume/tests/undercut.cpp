/*
 * Checks the frame in which undercuts are worked out and the shadows cast in it. The frame's x
 * axis runs against the given direction, so Undercut, which works along the rows of x, carries
 * inside values away from the side the mesh is seen from. MeshVolumeOffsetUndercutDir fills a
 * distance volume in that frame and a transform that leads back to the mesh's own space. The tests
 * compare the results with known box sides, a ball's silhouette and rays cast at the mesh.
 */
#include <gmock/gmock.h>
#include <vtkTransform.h>

#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/UndercutDirection.h"
#include "VexelCAD/library/volume/VolumeValues.h"
#include "VexelCAD/library/volume/tests/arch.h"

namespace {

std::array<double, 3> Sides(xPolyData* mesh) {
    double b[6];
    mesh->GetBounds(b);
    return {b[1] - b[0], b[3] - b[2], b[5] - b[4]};
}

/// 10 x 4 x 2, turned about z.
xPolyDataPtr MakeBox(double degrees) {
    xPolyDataPtr box = MakeCube();
    for (vec3f& p : box->Points()) p = {10 * p.x + 5, 4 * p.y, 2 * p.z};
    box->PointsModified();
    vtkNew<vtkTransform> turn;
    turn->RotateZ(degrees);
    box->TransformPoints(turn, false);
    return box;
}

TEST(UndercutDirection, AlignsTheMesh) {
    const float up[3]{0, 0, 1}, none[3]{};
    for (const double degrees : {0., 30., 90., 170.}) {
        for (const bool minimal : {false, true}) {
            const xPolyDataPtr box = MakeBox(degrees);
            vtkNew<vtkTransform> frame;
            ASSERT_TRUE(minimal ? xVolumeLibrary::MinimalUndercutDirTransform(box.get(), frame, up)
                                : xVolumeLibrary::UndercutDirTransform(box.get(), frame, up));
            // The up direction has to land on -x, which makes the box's height of 2 its extent
            // along x.
            EXPECT_NEAR(frame->TransformVector(0, 0, 1)[0], -1, 1e-6);
            box->TransformPoints(frame, false);
            const auto [x, y, z] = Sides(box.get());
            EXPECT_NEAR(x, 2, 1e-4);
            EXPECT_NEAR(std::min(y, z), 4, 1e-2) << degrees;
            // The minimal variant may put the long side on either y or z, so the larger one is
            // taken. The plain one must put it on z at each angle.
            EXPECT_NEAR(minimal ? std::max(y, z) : z, 10, 1e-2) << degrees;
            // A direction of length zero is refused.
            EXPECT_FALSE(xVolumeLibrary::UndercutDirTransform(box.get(), frame, none));
        }
    }
}

TEST(UndercutDirection, BlocksOutWhatLiesBehind) {
    // Seen from above, a ball hides what is under its equator.
    const xPolyDataPtr ball = MakeBall(60, 5, {3, 4, 5});
    const double up[3]{0, 0, 1};
    // The fifth margin leaves 4 below the ball, whose lowest point is at z = 0, so there is room
    // for the shadow.
    const float margins[6]{1, 1, 1, 1, 4, 1};
    vtkNew<vtkImageData> volume;
    vtkNew<vtkTransform> place;
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffsetUndercutDir(
        ball.get(), volume, place, up, {.offset = 0.1f, .margins = margins, .marginsFromMeshBox = true}, 80));
    xVolumeLibrary::Undercut(volume, 0, false);
    const xPolyDataPtr surface = MakePolyData();
    xVolumeLibrary::MeshReconstruct(volume, 0, surface.get(), xVolumeLibrary::Inside::Below);
    surface->TransformPoints(place, false);
    for (const vec3f& p : surface->Points()) {
        const float across = std::hypot(p.x - 3, p.y - 4);
        EXPECT_LT(across, 5.05);
        // Above the equator the outline is the ball's own circle, for example sqrt(25 - 9) = 4 at
        // z = 8. Below it the shadow is a column with the full radius of 5.
        const float expected = p.z > 5 ? std::sqrt(25 - (p.z - 5) * (p.z - 5)) : 5;
        // The ends are left out: at the top the radius changes too quickly with height, and at the
        // bottom the column is closed by a flat end.
        if (p.z > -3 && p.z < 9) {
            EXPECT_NEAR(across, expected, 0.05);
        }
    }
    EXPECT_LT(surface->GetBounds()[4], -3) << "the shadow reaches to the margin";
}

TEST(UndercutDirection, BlocksOutWhatNoRayReaches) {
    const xPolyDataPtr arch = MakeArch({.triangles = 40000, .closed = true});
    const double insertion[3]{0.2, -0.1, 1};
    const float margins[6]{1, 1, 1, 1, 1, 1};
    vtkNew<vtkImageData> volume;
    vtkNew<vtkTransform> place;
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffsetUndercutDir(arch.get(), volume, place, insertion,
                                                            {.offset = 0.01f, .margins = margins}, 250));
    vtkNew<vtkImageData> open;
    // Undercut overwrites the volume, and the distances from before the shadows are still needed
    // to tell which voxels belong to the mesh.
    open->DeepCopy(volume);
    xVolumeLibrary::Undercut(volume, 0, false);
    const double voxel = volume->GetSpacing()[0];
    const double* up = place->TransformVector(-1, 0, 0);
    // TransformVector returns a pointer into the transform that its next call overwrites, so the
    // direction has to be taken from it before the two sideways steps are computed.
    const ml::vec3d towards(up),
        sides[2]{ml::vec3d(place->TransformVector(0, voxel, 0)), ml::vec3d(place->TransformVector(0, 0, voxel))};
    const int* size = volume->GetDimensions();
    int clear = 0, blocked = 0, wrong = 0;
    // Looks at one voxel in 97. The index runs along x first, then y, then z, which the divisions
    // below undo.
    for (long i = 0; i < volume->GetNumberOfPoints(); i += 97) {
        const int x = static_cast<int>(i % size[0]), y = static_cast<int>(i / size[0] % size[1]),
                  z = static_cast<int>(i / size[0] / size[1]);
        if (open->GetScalarComponentAsDouble(x, y, z, 0) < voxel) continue;  // the mesh itself
        // Rays along edges may go either way: all around must agree.
        const ml::vec3d from(place->TransformPoint(volume->GetPoint(i)));
        int hits = 0;
        for (const auto& [a, b] : {std::pair{0, 0}, {-1, 0}, {1, 0}, {0, -1}, {0, 1}})
            hits += bool(arch->polygon_tree()->first_hit({from + sides[0] * a + sides[1] * b, towards}));
        // The five parallel rays start at the voxel and one voxel to each side. Unless all hit or
        // all miss, the voxel is near a shadow's edge and is not judged.
        if (hits != 0 && hits != 5) continue;
        ++(hits ? blocked : clear);
        // A voxel whose rays hit the mesh must have become negative, and one with a clear way out
        // must not.
        wrong += (hits != 0) != (volume->GetScalarComponentAsDouble(x, y, z, 0) < 0);
    }
    // Without enough samples of both kinds, finding none wrong would prove little.
    EXPECT_GT(clear, 10000);
    EXPECT_GT(blocked, 1000);
    EXPECT_EQ(wrong, 0);
}

TEST(UndercutDirection, ScalesAcrossTheVolume) {
    const xPolyDataPtr ball = MakeBall(60, 5);
    const float along[3]{-1, 0, 0}, margins[6]{1, 1, 1, 1, 1, 1};
    vtkNew<vtkImageData> volume;
    vtkNew<vtkTransform> place;
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffsetUndercutDir(
        ball.get(), volume, place, along, {.offset = 1, .margins = margins, .scales = {2, 0.5f}}, 0.1f));
    const xPolyDataPtr surface = MakePolyData();
    xVolumeLibrary::MeshReconstruct(volume, 1, surface.get());
    surface->TransformPoints(place, false);
    const auto [x, y, z] = Sides(surface.get());
    // The ball is 10 across. The surface at level 1 lies only 0.5 outside it along x, giving 10 +
    // 2 * 0.5 = 11, but the full 1 outside along z, giving 12.
    EXPECT_NEAR(x, 11, 0.05) << "half as thick";
    EXPECT_NEAR(z, 12, 0.05);
}

}  // namespace
