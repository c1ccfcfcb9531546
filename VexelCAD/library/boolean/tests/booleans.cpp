/*
 * Tests Boolean operations on meshes against volumes known from elsewhere: worked out by hand,
 * counted in voxels, or derived from how the operations depend on each other. `VolumeOf` runs one
 * operation and checks that the result is closed, and `ExpectSound` compares five operations
 * through it. Some tests work in a chain, with the body as input and output at once, so that
 * damage from one step would meet the next. Random engines have fixed seeds, so their numbers are
 * the same on each run.
 */
#include <gtest/gtest.h>
#include <vtkFloatArray.h>
#include <vtkPointData.h>

#include <random>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/mesh_boolean.h"
#include "VexelCAD/library/boolean/tests/bodies.h"

namespace {

// Uses EXPECT because ASSERT needs a function that returns nothing. After a failure the volume is
// still returned.
double VolumeOf(TBoolean operation, xPolyData* first, xPolyData* second) {
    const auto result = MakePolyData();
    const auto [done, why] = xMeshLibrary::Boolean(first, second, result.get(), nullptr, operation, false, {}, false,
                                                   true, nullptr, true, 1);
    EXPECT_TRUE(done) << why.toStdString();
    EXPECT_TRUE(IsClosed(result.get()));
    return Volume(result.get());
}

/// What holds for any two closed bodies.
void ExpectSound(xPolyData* first, xPolyData* second) {
    const double a = Volume(first), b = Volume(second), both = VolumeOf(BooleanIntersection, first, second);
    // The tolerance grows with the bodies. Two unit cubes shifted by .5 on each axis share .125,
    // so the union must be 1.875, either difference .875 and the symmetric one 1.75.
    const double rounding = 1e-5 * (a + b);
    EXPECT_NEAR(VolumeOf(BooleanUnion, first, second), a + b - both, rounding);
    EXPECT_NEAR(VolumeOf(BooleanDifference, first, second), a - both, rounding);
    EXPECT_NEAR(VolumeOf(BooleanReverseDifference, first, second), b - both, rounding);
    EXPECT_NEAR(VolumeOf(BooleanSymmetricDifference, first, second), a + b - 2 * both, rounding);
}

}  // namespace

TEST(Boolean, CombinesBodiesThatShareFacesEdgesOrPoints) {
    const auto cube = MakeCube();
    const struct {
        vec3f by;
        float scale;
        // The common volume, 0 where bodies merely touch. The cube scaled by .5 stands inside on
        // the bottom face, so all of its .5 * .5 * .5 = .125 is shared; the one scaled by 3
        // contains the other, which leaves 1.
        double both;
    } cases[]{
        {{0, 0, 0}, 1, 1},       {{.5f, .5f, .5f}, 1, .125}, {{.5f, 0, 0}, 1, .5},
        {{.5f, .5f, 0}, 1, .25}, {{1, 0, 0}, 1, 0},          {{1, .5f, .25f}, 1, 0},
        {{1, 1, 0}, 1, 0},       {{1, 1, 1}, 1, 0},          {{.25f, .25f, 0}, .5f, .125},
        {{-1, -1, -1}, 3, 1},    {{5, 0, 0}, 1, 0},
    };
    for (const auto& [by, scale, both] : cases) {
        SCOPED_TRACE(testing::Message() << by.x << ' ' << by.y << ' ' << by.z << " x " << scale);
        const auto other = Placed(MakeCube(), by, scale);
        EXPECT_NEAR(VolumeOf(BooleanIntersection, cube.get(), other.get()), both, 1e-9);
        ExpectSound(cube.get(), other.get());
    }
}

TEST(Boolean, VolumesAddUpWhereverBodiesLie) {
    std::mt19937 random(3);
    std::uniform_real_distribution<float> place(-7, 7);
    for (int i = 0; i < 40; ++i) {
        SCOPED_TRACE(i);
        const vec3f by(place(random), place(random), place(random));
        // 13 and 17 have no common divisor, so no pair of first arguments comes twice in 40 steps.
        ExpectSound(MakeBall(4 + i % 13, 8, {}, .5f).get(), MakeBall(3 + i % 17, 6, by, i % 3 * .4f).get());
    }
}

/// Boxes on a grid share faces, edges and corners at every step.
TEST(Boolean, BuildsWhatVoxelsSay) {
    constexpr int Size = 6;
    std::mt19937 random(7);
    for (const float unit : {1.f, .1f, 3.3f}) {
        std::array<bool, Size * Size * Size> voxels{};
        // The same start as `body`: one filled cell at the corner of the grid.
        voxels[0] = true;
        const auto body = Placed(MakeCube(), {}, unit);
        for (int step = 0; step < 50; ++step) {
            SCOPED_TRACE(testing::Message() << "unit " << unit << ", step " << step);
            std::array<int, 3> low, high;
            for (int i = 0; i < 3; ++i) {
                // `low` is 0 to 4 and `high` at least one more and at most 6, so a box is never
                // empty and stays on the grid. A `low` of 4, for example, gives 5 or 6.
                low[i] = static_cast<int>(random() % (Size - 1));
                high[i] = low[i] + 1 + static_cast<int>(random() % (Size - low[i]));
            }
            const bool add = step % 2 == 0;
            const auto box = MakeCube();
            // A coordinate of 0 moves to the lower wall, any other to the upper one. That
            // overwrites the cube, so each step makes a new one.
            for (vec3f& p : box->Points())
                for (int i = 0; i < 3; ++i) p[i] = unit * static_cast<float>(p[i] == 0 ? low[i] : high[i]);
            for (int i = 0; i < Size * Size * Size; ++i) {
                // Index 100 is cell 4, 4, 2: 100 % 6 = 4, 16 % 6 = 4 and 16 / 6 = 2. The box
                // covers the cells from `low` up to but without `high`, just as its walls do.
                const std::array at{i % Size, i / Size % Size, i / Size / Size};
                bool in = true;
                for (int k = 0; k < 3; ++k) in = in && low[k] <= at[k] && at[k] < high[k];
                if (in) voxels[i] = add;
            }
            const auto [done, why] =
                xMeshLibrary::Boolean(body.get(), box.get(), body.get(), nullptr,
                                      add ? BooleanUnion : BooleanDifference, false, {}, false, true, nullptr, true, 1);
            ASSERT_TRUE(done) << why.toStdString();
            ASSERT_TRUE(IsClosed(body.get()));
            const auto filled = static_cast<double>(std::count(voxels.begin(), voxels.end(), true));
            // Dividing by the cube of `unit` gives a number of cells, so one tolerance suits all
            // three sizes.
            ASSERT_NEAR(Volume(body.get()) / std::pow(unit, 3), filled, 1e-3);
        }
    }
}

TEST(Boolean, TakesAMeshThatOverlapsItselfForOneBody) {
    const auto block = Placed(MakeCube(), {}, 10);
    const auto pins = Joined(Placed(MakeCube(), {2, 2, 5}, 6), Placed(MakeCube(), {6, 6, 5}, 3));
    // The block ends at z = 10, so the large pin has 5 * 36 inside and the small one 3 * 9. They
    // overlap in 2 * 2 * 3 = 12, which must count once: 180 + 27 - 12 = 195.
    const double inside = 5 * 36 + 3 * 9 - 3 * 4;
    EXPECT_NEAR(VolumeOf(BooleanIntersection, block.get(), pins.get()), inside, 1e-3);
    EXPECT_NEAR(VolumeOf(BooleanDifference, block.get(), pins.get()), 1000 - inside, 1e-3);
    EXPECT_NEAR(VolumeOf(BooleanReverseDifference, block.get(), pins.get()), 216 + 27 - 12 - inside, 1e-3);
    // An open surface loses one piece of area, too.
    const auto sheet = MakeMesh({{0, 0, 7}, {10, 0, 7}, {10, 10, 7}, {0, 10, 7}}, {{0, 1, 2}, {0, 2, 3}});
    const auto rest = MakePolyData();
    xMeshLibrary::Boolean(sheet.get(), pins.get(), rest.get(), nullptr, BooleanIntersection, false, {}, true, true,
                          nullptr, true, 1);
    // At z = 7 the sheet meets both pins, with 36 and 9, and the 2 * 2 they share counts once.
    EXPECT_NEAR(rest->ComputeArea(), 36 + 9 - 4, 1e-4);
}

/// A plane cuts a body and closes it; a scan it only cuts. What points carry goes with them.
TEST(Boolean, CutsWithAnOpenSurface) {
    const auto plane =
        Placed(MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 2, 3}}), {-20, -20, 1}, 40);
    for (const bool open : {false, true}) {
        SCOPED_TRACE(open);
        const auto ball = MakeBall(20);
        if (open) ball->SetPolys(ml::vtk::memory::make_polys(ball->Triangles().subspan(0, 684)));
        vtkNew<vtkFloatArray> texture;
        texture->SetName("Texture");
        texture->SetNumberOfComponents(2);
        for (const vec3f& p : ball->Points()) texture->InsertNextTuple2(p.x, p.z);
        ball->GetPointData()->SetTCoords(texture);
        const auto above = MakePolyData();
        const auto [done, why] = xMeshLibrary::Boolean(ball.get(), plane.get(), above.get(), nullptr,
                                                       BooleanCutWithSurface, false, {}, false, true, nullptr, true, 1);
        ASSERT_TRUE(done) << why.toStdString();
        // The cut surface closes a closed ball, while one with triangles left out must stay open.
        EXPECT_EQ(IsClosed(above.get()), !open);
        ASSERT_TRUE(above->GetPointData()->GetTCoords());
        // Keeps the loop below from passing on an empty result.
        EXPECT_GT(above->GetNumberOfPoints(), 100);
        for (int i = 0; i < above->GetNumberOfPoints(); ++i) {
            EXPECT_GE(above->Points()[i].z, 1 - 1e-5);
            // The first component was set to x. Since x changes evenly along an edge, points that
            // the cut adds must carry their own x as well.
            EXPECT_NEAR(above->GetPointData()->GetTCoords()->GetComponent(i, 0), above->Points()[i].x, 1e-4);
        }
    }
}

/// An edited copy of a scan has most triangles in common with it.
TEST(Boolean, CountsCommonSurfaceOnce) {
    for (const bool open : {false, true}) {
        SCOPED_TRACE(open);
        const auto scan = MakeBall(20), edited = MakeBall(20);
        for (const auto& mesh : {scan.get(), edited.get()})
            if (open) mesh->SetPolys(ml::vtk::memory::make_polys(mesh->Triangles().subspan(0, 38 * 36)));
        // One point moves outwards and one inwards. The union takes the copy's surface at the
        // first and the scan's at the second, each with as many triangles as it replaces, so the
        // number stays that of the scan.
        edited->Points()[300] = edited->Points()[300] * 1.2f;
        edited->Points()[500] = edited->Points()[500] * .8f;
        const auto both = MakePolyData();
        xMeshLibrary::Boolean(scan.get(), edited.get(), both.get(), nullptr, BooleanUnion, false, {}, false, true,
                              nullptr, true, 1);
        EXPECT_EQ(both->GetNumberOfPolys(), scan->GetNumberOfPolys());
    }
}

TEST(Boolean, SaysWhatIsWrongAndLeavesAllAsItWas) {
    const auto cube = MakeCube();
    const auto lost = MakeCube();
    lost->Points()[3].y = std::nanf("");
    const auto far = MakeCube();
    // Finite, unlike the NaN above, but its square is beyond the range of a float.
    far->Points()[3].y = 1e38f;
    for (xPolyData* const bad : {lost.get(), far.get()}) {
        // Has triangles of its own, so a failed call that emptied or replaced the output would
        // show.
        const auto output = MakeBall(5);
        const auto before = output->GetNumberOfPolys();
        const auto [done, why] = xMeshLibrary::Boolean(cube.get(), bad, output.get(), nullptr, BooleanUnion, false, {},
                                                       false, true, nullptr, true, 1);
        EXPECT_FALSE(done);
        EXPECT_FALSE(why.isEmpty());
        EXPECT_EQ(output->GetNumberOfPolys(), before);
    }
    Job job;
    job.Cancel();
    // Called directly, as this returns the kind of failure, while the calls above give just a flag
    // and a text.
    const auto cancelled = ml::vtk::boolean(cube.get(), Placed(MakeCube(), {.5f, .5f, .5f}).get(),
                                            ml::csg::boolean_operation_type::boolean_union, job);
    ASSERT_FALSE(cancelled);
    EXPECT_EQ(cancelled.error().kind, Failure::Kind::Cancelled);
}

/// Later cuts run along the walls of earlier ones, which are rounded. Sleeves overlap each other.
TEST(Boolean, LeavesNothingBehindWhenCutsAndFillingsAreRepeated) {
    const auto body = MakeBall(30);
    std::vector<xPolyDataPtr> sleeves;
    for (int i = 0; i < 4; ++i)
        sleeves.push_back(MakeBall(12 + i, 3, {5 * std::cos(i * .7f), 5 * std::sin(i * .7f), 7}));
    std::mt19937 random(4);
    for (int i = 0; i < 24; ++i) {
        SCOPED_TRACE(i);
        const auto& sleeve = sleeves[random() % sleeves.size()];
        const TBoolean step = random() % 3 == 0 ? BooleanUnion : BooleanDifference;
        vtkIdType triangles = 0;
        // Each step runs twice. The second pass has nothing left to change, so its limit is the
        // first one's number of triangles instead of 6000.
        for (const bool again : {false, true}) {
            const auto [done, why] = xMeshLibrary::Boolean(body.get(), sleeve.get(), body.get(), nullptr, step, false,
                                                           {}, false, true, nullptr, true, 1);
            ASSERT_TRUE(done) << why.toStdString();
            ASSERT_TRUE(IsClosed(body.get()));
            // A crumb cut loose, or a shell left behind, would count as another region.
            EXPECT_EQ(body->GetNumberOfRegions(), 1);
            EXPECT_LE(body->GetNumberOfPolys(), again ? triangles : 6000);
            triangles = body->GetNumberOfPolys();
        }
    }
}

TEST(Boolean, StaysClosedThroughAChain) {
    const auto body = MakeBall(30);
    std::mt19937 random(5);
    std::uniform_real_distribution<float> place(-1, 1);
    for (int i = 0; i < 50; ++i) {
        SCOPED_TRACE(i);
        // Puts each ball's centre at distance 9 from the origin, whatever the length of the random
        // vector.
        const vec3f by = normalized(vec3f(place(random), place(random), place(random))) * 9;
        // Steps divisible by 3 add the ball and the others remove it: 17 and 33 of the 50.
        const auto [done, why] =
            xMeshLibrary::Boolean(body.get(), MakeBall(9, 2, by).get(), body.get(), nullptr,
                                  i % 3 ? BooleanDifference : BooleanUnion, false, {}, false, true, nullptr, true, 1);
        ASSERT_TRUE(done) << why.toStdString();
        ASSERT_TRUE(IsClosed(body.get()));
    }
}
