/*
 * Checks the offset of meshes by way of a distance volume, and the step that draws a surface from
 * such a volume. Most tests offset a ball, a cube or a jaw scan in place and then measure the new
 * surface: its distance to the old mesh, its volume, whether it is closed, crosses itself or falls
 * into parts. Since the input is overwritten, a test that still needs the old mesh works on a
 * copy. The later tests fill volumes directly and pass them to MeshReconstruct() with the offset
 * as the value of the surface.
 */
#include <gmock/gmock.h>
#include <vtkTransform.h>

#include <map>
#include <random>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/mend.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/tests/arch.h"

namespace {

/// The largest error of the surface's distance to the mesh.
float Error(xPolyData* surface, xPolyData* mesh, float distance) {
    float most = 0;
    // Looks at the corners alone and without a sign, so an inward offset has to be passed as a
    // positive distance.
    for (const vec3f& p : surface->Points())
        most = std::max(most, std::abs(std::sqrt(mesh->polygon_tree()->closest(p).distance2) - distance));
    return most;
}

/// The share of triangles whose middle is off by more than the tolerance, as those are that cut a crease off.
double ShareOff(xPolyData* surface, xPolyData* mesh, float distance, double tolerance) {
    int off = 0;
    for (const auto& [a, b, c] : surface->Triangles()) {
        // A triangle that spans a sharp edge can have three exact corners, so the gap shows in its
        // middle.
        const vec3f middle = (surface->Points()[a] + surface->Points()[b] + surface->Points()[c]) / 3.f;
        off += std::abs(std::sqrt(mesh->polygon_tree()->closest(middle).distance2) - distance) > tolerance;
    }
    return off / static_cast<double>(surface->GetNumberOfPolys());
}

xPolyDataPtr Copy(xPolyData* mesh) {
    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(mesh);
    return copy;
}

struct OffsetCase {
    const char* name;
    xPolyDataPtr mesh;
    float distance;
};

TEST(MeshVolumeOffset, IsExactClosedAndOnePiece) {
    const phantom::ScanOptions closed{.triangles = 40000, .closed = true};
    for (const auto& [name, mesh, distance] :
         {OffsetCase{"ball out", MakeBall(100), 1.5f}, OffsetCase{"ball in", MakeBall(100), -3.f},
          OffsetCase{"cube out", MakeCube(), 0.2f}, OffsetCase{"cube in", MakeCube(), -0.2f},
          OffsetCase{"arch out", MakeArch(closed), 1.f}, OffsetCase{"arch in", MakeArch(closed), -1.f}}) {
        SCOPED_TRACE(name);
        // The offset replaces the mesh it is given, and the old one is needed for the
        // measurements.
        const xPolyDataPtr surface = Copy(mesh.get());
        const xPolyDataPtr mended =
            ml::csg::mend(mesh.get(), Job::Silent()).value();  // an arch crosses itself a little
        // When mend() returns no new mesh, the input itself is what the surface is measured
        // against.
        xPolyData* const body = mended ? mended.get() : mesh.get();
        const auto cap = xVolumeLibrary::MeshVolumeOffset(surface.get(), distance, true, 0, false, 150, false);
        ASSERT_TRUE(cap) << cap.error().text;
        // The second number of the result lies four voxels beyond the distance, which gives the
        // voxel size back. With a distance of 1.5 and a result of 1.9, a voxel would be 0.1.
        const double voxel = (cap->second - std::abs(distance)) / 4;
        EXPECT_LT(Error(surface.get(), body, std::abs(distance)), voxel / 10);
        EXPECT_LT(ShareOff(surface.get(), body, std::abs(distance), voxel / 10), 5e-3) << "creases cut off";
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(surface.get()));
        EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(surface.get()));
        // A leftover inner wall or a stray piece would count as another region.
        EXPECT_EQ(surface->GetNumberOfRegions(), 1);
        if (distance > 0)
            EXPECT_GT(surface->ComputeVolume(), mesh->ComputeVolume());
        else
            EXPECT_LT(surface->ComputeVolume(), mesh->ComputeVolume());
        // The volume has a sign and turns negative when the triangles face inward.
        EXPECT_GT(surface->ComputeVolume(), 0) << "faces inward";
    }
}

TEST(MeshVolumeOffset, LeavesNoTrianglesBackToBack) {
    for (const float distance : {-2.f, -2.5f}) {
        const xPolyDataPtr surface = MakeArch({.triangles = 40000, .closed = true});
        ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffset(surface.get(), distance, true, 0, false, 150, false));
        // Read after the offset, so that points, triangles and neighbours all belong to the new
        // surface.
        const auto points = surface->Points();
        const auto triangles = surface->Triangles();
        const auto across = surface->polygon_half_edges();
        const auto normal = [&](std::size_t t) {
            const auto& [a, b, c] = triangles[t];
            return ml::normalized(ml::cross(points[b] - points[a], points[c] - points[a]));
        };
        int folded = 0;
        // A negative neighbour stands for an open side and is passed over. A product below -0.9
        // means that the normals are more than 154 degrees apart. Each fold is met from both of
        // its triangles, which does not matter as none is allowed.
        for (std::size_t t = 0; t < triangles.size(); ++t)
            for (const int other : (*across)[t]) folded += other >= 0 && ml::dot(normal(t), normal(other)) < -0.9f;
        EXPECT_EQ(folded, 0) << distance;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(surface.get()));
        EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(surface.get()));
    }
}

TEST(MeshVolumeOffset, KeepsEdgesSharp) {
    vtkNew<vtkTransform> turn;
    // Turned so that no face lies along the coordinate axes.
    turn->RotateWXYZ(40, 1, 2, 3);
    const xPolyDataPtr cube = MakeCube();
    cube->TransformPoints(turn, false);
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffset(cube.get(), -0.2f, true, 0, false, 60, false));
    // Each side shrinks to 1 - 2 * 0.2 = 0.6, and 0.6 cubed is 0.216.
    EXPECT_NEAR(cube->ComputeVolume(), 0.216, 1e-4);
}

TEST(MeshVolumeOffset, IsAsFineHoweverTheBodyLies) {
    const auto voxel = [](double degrees) {
        const xPolyDataPtr rod = MakeBall(40, 1);
        // Stretches the ball into a rod 40 long and 2 thick.
        for (vec3f& p : rod->Points()) p.z *= 20;
        vtkNew<vtkTransform> turn;
        turn->RotateX(degrees);
        rod->TransformPoints(turn, false);
        // The length along z is taken after the turn: 40 upright, but about 28 at 45 degrees.
        // Divided by 0.2 this asks for about 200 or 141 steps, so both should end with the same
        // voxel size.
        const double length = rod->GetBounds()[5] - rod->GetBounds()[4];
        return (xVolumeLibrary::MeshVolumeOffset(rod.get(), 0.5f, true, 0, false, static_cast<int>(length / 0.2), false)
                    .value()
                    .second -
                0.5) /
               4;
    };
    EXPECT_NEAR(voxel(45), voxel(0), 0.01);
}

TEST(MeshVolumeOffset, DecimatesTowardsTheMeshItHad) {
    const xPolyDataPtr ball = MakeBall(60), surface = Copy(ball.get());
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffset(surface.get(), 1, true, 0, true, 60, false));
    const double triangles = static_cast<double>(ball->GetNumberOfPolys());
    // The result may have a tenth more triangles than the mesh that was passed in, whatever number
    // the volume gave.
    EXPECT_NEAR(static_cast<double>(surface->GetNumberOfPolys()), 1.1 * triangles, 0.01 * triangles);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(surface.get()));
    EXPECT_LT(Error(surface.get(), ball.get(), 1), 0.02);
}

TEST(MeshVolumeOffset, ClosesOpenAndBrokenScans) {
    const xPolyDataPtr whole = MakeArch({.triangles = 40000, .closed = true});
    const xPolyDataPtr open = MakeArch({.triangles = 40000, .holes = 5});
    // Taken before the whole arch is offset below, because that call overwrites it.
    const xPolyDataPtr broken = Copy(whole.get());
    std::vector<ml::triangle_ids> triangles;
    // Of every 500 triangles the first is left out, the second turned round and the third added
    // twice.
    for (std::size_t i = 0; i < whole->Triangles().size(); ++i) {
        ml::triangle_ids t = whole->Triangles()[i];
        if (i % 500 == 0) continue;                // a hole
        if (i % 500 == 1) std::swap(t[0], t[1]);   // one turned round
        if (i % 500 == 2) triangles.push_back(t);  // one twice
        triangles.push_back(t);
    }
    broken->SetPolys(ml::vtk::memory::make_polys(triangles));

    xVolumeLibrary::MeshVolumeOffset(whole.get(), 0.5f, true, 0, false, 150, false).value();
    xVolumeLibrary::MeshVolumeOffset(broken.get(), 0.5f, true, 0, false, 150, false).value();
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(broken.get()));
    // The flaws may change the volume by a thousandth at most.
    EXPECT_NEAR(broken->ComputeVolume(), whole->ComputeVolume(), 1e-3 * whole->ComputeVolume());

    // Here the holes come from the scan itself. They must be closed without leaving separate
    // pieces.
    xVolumeLibrary::MeshVolumeOffset(open.get(), 0.5f, true, 0, false, 150, false).value();
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(open.get()));
    EXPECT_EQ(open->GetNumberOfRegions(), 1);
    EXPECT_GT(open->ComputeVolume(), 0);
}

TEST(MeshVolumeOffset, TakesOverlappingBodiesForOne) {
    const xPolyDataPtr one = MakeBall(60), other = MakeBall(60, 10, {6, 0, 0});
    std::vector<vec3f> points(one->Points().begin(), one->Points().end());
    std::vector<ml::triangle_ids> triangles(one->Triangles().begin(), one->Triangles().end());
    const long long first = static_cast<long long>(points.size());
    points.insert(points.end(), other->Points().begin(), other->Points().end());
    // The second ball's points follow those of the first, so its indices move up by the number of
    // points already there.
    for (const auto& [a, b, c] : other->Triangles()) triangles.push_back({a + first, b + first, c + first});
    const xPolyDataPtr both = MakeMesh(points, triangles);
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffset(both.get(), 1, true, 0, false, 100, true));
    EXPECT_EQ(both->GetNumberOfRegions(), 1) << "a void between them";
    // Grown by 1, the balls have a radius of 11 and centres 6 apart, so they meet in a plane 3
    // from each. The cap beyond it is 11 - 3 = 8 high: pi * 8 * 8 * (3 * 11 - 8) / 3, about 1676.
    // Each ball loses one cap in the union.
    const double cap = M_PI * 64 * (33 - 8) / 3;  // of a ball of radius 11, cut 3 from its middle
    EXPECT_NEAR(both->ComputeVolume(), 2 * (4 * M_PI / 3 * 1331 - cap), 20);
}

TEST(MeshVolumeOffset, StopsWhenCancelledAndLeavesEverythingAsItWas) {
    const xPolyDataPtr ball = MakeBall(100);
    vtkNew<vtkImageData> volume;
    // The callback has to reach the job it is itself passed to, so it goes through a pointer that
    // is set once the job exists.
    Job* running = nullptr;
    // Atomic, so that progress may be reported from another thread.
    std::atomic<double> last = 0;
    Job job([&](double done) {
        last = done;
        if (done >= 0.2) running->Cancel();
    });
    running = &job;
    const auto result = xVolumeLibrary::MeshVolumeOffset(ball.get(), volume, 1000, true, 0.f, 150, {}, job);
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().kind, Failure::Kind::Cancelled);
    // The cancel comes at 0.2; little more progress may be reported after it.
    EXPECT_LT(last, 0.5) << "went on working";
    // The output volume was empty and must still be.
    EXPECT_EQ(volume->GetNumberOfPoints(), 0);

    const std::string before = ball->GetHashString(1);
    // The job stays cancelled, so this call has to give up as well, without touching the mesh.
    EXPECT_FALSE(xVolumeLibrary::MeshVolumeOffset(ball.get(), 1, true, 0, false, 100, false, {}, job));
    EXPECT_EQ(ball->GetHashString(1), before);
}

TEST(MeshVolumeOffset, FailsWhereNothingIsLeft) {
    const xPolyDataPtr ball = MakeBall(30);
    // The radius is 10, so nothing is left after 12. The call fails and the ball keeps its
    // triangles.
    EXPECT_FALSE(xVolumeLibrary::MeshVolumeOffset(ball.get(), -12, true, 0, false, 60, false));
    EXPECT_TRUE(ball->HasPolys());
    const xPolyDataPtr empty = MakePolyData();
    EXPECT_FALSE(xVolumeLibrary::MeshVolumeOffset(empty.get(), 1, true, 0, false, 60, false));
}

TEST(MeshVolumeOffset, FillsPlacedVolumes) {
    const xPolyDataPtr ball = MakeBall(60, 10, {5, 0, 0});
    vtkNew<vtkTransform> place;
    place->Translate(5, 0, 0);
    // The turn applies first and the shift after it, so the middle of the volume lands on the
    // ball's centre at (5, 0, 0).
    place->RotateZ(30);
    vtkNew<vtkImageData> volume;
    volume->SetDimensions(41, 41, 41);
    volume->SetOrigin(-20, -20, -20);
    volume->AllocateScalars(VTK_SHORT, 1);
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffset(volume, place, ball.get(), 100, true));
    // The flat triangles lie slightly within the radius of 10, so the depth is just under 10 and
    // the cut gives -9.
    EXPECT_EQ(volume->GetScalarComponentAsDouble(20, 20, 20, 0), -9) << "the centre, cut off to whole numbers";
    // This voxel is 20 from the centre whatever the turn, so it is 10 outside the ball.
    EXPECT_EQ(volume->GetScalarComponentAsDouble(40, 20, 20, 0), 10);

    vtkNew<vtkTransform> box;
    xVolumeLibrary::OffsetOptions shown;
    shown.title = "Offset";
    // The volume may get a place of its own, which comes back in the box; the surface drawn from
    // it has to be moved by that transform before it can be compared.
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffset(ball.get(), volume, 1, true, 0.f, 60, shown, Job::Silent(), box));
    xPolyDataPtr surface = MakePolyData();
    xVolumeLibrary::MeshReconstruct(volume, 1, surface.get());
    surface->TransformPoints(box, false);
    EXPECT_LT(Error(surface.get(), ball.get(), 1), 0.05);
}

TEST(MeshVolumeOffset, WeightsBendTheSurface) {
    const xPolyDataPtr ball = MakeBall(60);
    // The array is one longer than the number of points, as its last entry is the offset that the
    // weights scale.
    vtkNew<vtkFloatArray> weights;  // 0 below, 1 above, then the offset
    weights->SetName("Weights");
    for (const vec3f& p : ball->Points()) weights->InsertNextValue(p.z > 0);
    weights->InsertNextValue(-1);
    ball->GetPointData()->AddArray(weights);
    vtkNew<vtkImageData> volume;
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffset(ball.get(), volume, 2, true, 2.f, 80));
    xPolyDataPtr surface = MakePolyData();
    // The surface is drawn at 0.5. Above, a weight of 1 takes 1 off the distance, so it lies 1.5
    // outside the ball at 11.5; below, the weight is 0 and it lies at -10.5.
    xVolumeLibrary::MeshReconstruct(volume, 0.5f, surface.get());
    double bounds[6];
    surface->GetBounds(bounds);
    EXPECT_NEAR(bounds[5], 11.5, 0.1) << "thicker by the weighted offset";
    EXPECT_NEAR(bounds[4], -10.5, 0.1);
}

TEST(MeshReconstruct, IsClosedWhateverTheVoxelsHold) {
    // A fixed start value makes the noise the same in every run.
    std::mt19937 random(5);
    for (const int most : {3, 1000000}) {  // few different values: many voxels have the very value of the surface
        vtkNew<vtkImageData> noise;
        noise->SetDimensions(27, 19, 33);
        noise->AllocateScalars(VTK_INT, 1);
        for (int i = 0; i < 27 * 19 * 33; ++i) {
            const int x = i % 27, y = i / 27 % 19, z = i / 27 / 19;
            // The outermost voxels get the highest value, so the surface cannot run out of the
            // grid and be open there.
            const bool border = x == 0 || y == 0 || z == 0 || x == 26 || y == 18 || z == 32;
            // Gives whole numbers from -most to most. With 3 there are seven of them, so about
            // every seventh inner voxel is exactly 0.
            static_cast<int*>(noise->GetScalarPointer())[i] = border ? most : int(random() % (2 * most + 1)) - most;
        }
        const xPolyDataPtr surface = MakePolyData();
        xVolumeLibrary::MeshReconstruct(noise, 0, surface.get());
        // Adds 1 for each direction in which a triangle runs along a side and takes 1 off for the
        // opposite one. Closed surfaces come to 0 throughout, even where four triangles meet at a
        // side.
        std::map<std::pair<long long, long long>, int> sides;
        for (const auto& t : surface->Triangles())
            for (int k = 0; k < 3; ++k) {
                ++sides[{t[k], t[(k + 1) % 3]}];
                --sides[{t[(k + 1) % 3], t[k]}];
            }
        // Rules out that an almost empty surface passes the checks below.
        EXPECT_GT(surface->GetNumberOfPoints(), 5000);
        for (const auto& [side, sum] : sides) ASSERT_EQ(sum, 0) << "an open edge";
        EXPECT_GT(surface->ComputeVolume(), 0);
    }
}

TEST(MeshReconstruct, FacesOutwardAndReplacesTheOutput) {
    vtkNew<vtkImageData> label;
    label->SetDimensions(20, 20, 20);
    label->AllocateScalars(VTK_SHORT, 1);
    // The ball is once above and once below the value of the surface. Its volume must come out
    // positive both times.
    for (const short inside : {short(100), short(-100)}) {
        for (int z = 0; z < 20; ++z)
            for (int y = 0; y < 20; ++y)
                for (int x = 0; x < 20; ++x)
                    label->SetScalarComponentFromDouble(x, y, z, 0,
                                                        std::hypot(x - 10, y - 10, z - 10) < 6 ? inside : -inside);
        // Starts with a cube in the output, which must not be added to the new surface.
        const xPolyDataPtr surface = MakeCube();
        xVolumeLibrary::MeshReconstruct(label, 0, surface.get());
        EXPECT_NEAR(surface->ComputeVolume(), 4.0 / 3 * M_PI * 216, 60) << inside;
        // No voxel reaches 1000, so there is no surface and the output has to end up empty.
        xVolumeLibrary::MeshReconstruct(label, 1000, surface.get());
        EXPECT_FALSE(surface->HasPoints()) << "an old surface was left";
    }
}

}  // namespace
