/*
 * Checks undercuts, wall thickness, contacts and the milling tool on shapes whose right answers
 * follow from plain geometry. Balls give distances from their radius, and boxes give flat walls
 * and sharp edges. Tolerances allow for the flat triangles of a ball and for the grid of a volume.
 * Values close to a limit, where either answer would do, are left out.
 */
#include <gtest/gtest.h>
#include <vtkTransform.h>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/fit/UndercutDepths.h"
#include "VexelCAD/library/fit/WallThickness.h"
#include "VexelCAD/library/fit/xMillingTool.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"

namespace {

// The wall is as thick as the difference of the radii. Combine() changes its first mesh, which is
// why `ball` is returned.
xPolyDataPtr Shell(float outer, float inner, int rings = 40) {
    xPolyDataPtr ball = MakeBall(rings, outer);
    const xPolyDataPtr hollow = MakeBall(rings, inner);
    EXPECT_TRUE(xMeshLibrary::Combine(ball.get(), hollow.get(), BooleanDifference, Job::Silent()));
    return ball;
}

xPolyDataPtr Box(const vec3f& low, const vec3f& high) {
    xPolyDataPtr box = MakeCube();
    // Relies on the cube having 0 as its lower coordinate on each axis; anything else goes to
    // `high`.
    for (vec3f& p : box->Points())
        for (int k = 0; k < 3; ++k) p[k] = p[k] == 0 ? low[k] : high[k];
    // The points were written directly, so the mesh has to be told.
    box->PointsModified();
    return box;
}

}  // namespace

TEST(UndercutDepths, AreMeasuredAcrossTheWayOut) {
    const auto ball = MakeBall(60, 10);
    const std::vector<float> depths = xMeshLibrary::UndercutDepths(ball.get(), {0, 0, 1});
    for (std::size_t i = 0; i < depths.size(); ++i) {
        const vec3f& p = ball->Points()[i];
        if (std::abs(p.z) < 1) continue;  // the edge runs between its points
        // The upper half is free. Below, depth is the level distance to the equator: 4 for a point
        // 6 from the axis.
        ASSERT_NEAR(depths[i], p.z > 0 ? 0 : 10 - std::hypot(p.x, p.y), 0.1);
    }
    // With all points marked as inside, the way out is down, and now the lower half is free.
    const std::vector<unsigned char> inside(depths.size(), 1);
    const std::vector<float> other = xMeshLibrary::UndercutDepths(ball.get(), {0, 0, 1}, inside);
    for (std::size_t i = 0; i < other.size(); ++i) EXPECT_TRUE(ball->Points()[i].z > -1 || other[i] == 0);
}

TEST(WallThickness, IsTheWayToTheOtherSide) {
    const auto shell = Shell(10, 9), block = MakeBall(20, 20);
    // A narrow cone keeps slanted rays short: at 15 degrees from the axis the way through this
    // wall is about 1.04 instead of 1.
    const auto walls = xMeshLibrary::WallThickness(shell.get(), {.cone = 30});
    ASSERT_TRUE(walls);
    ASSERT_EQ(walls->size(), shell->Points().size());
    for (const float t : *walls) ASSERT_NEAR(t, 1, 0.08);
    // Even the outermost rays, 45 degrees off the axis, would need 28.3 to cross this ball, more
    // than the limit of 15.
    const auto thick = xMeshLibrary::WallThickness(block.get());
    ASSERT_TRUE(thick);
    for (const float t : *thick) ASSERT_EQ(t, 15) << "no ray arrives";
    Job job;
    job.Cancel();
    EXPECT_FALSE(xMeshLibrary::WallThickness(shell.get(), {}, job));
}

TEST(PlacedMeshes, FollowADragUntilTheyTouch) {
    const auto still = MakeBall(40), crown = MakeBall(30, 4, {}, .1f);
    const xMeshLibrary::xMeshContacts contacts(still.get());
    // Radii of 10 and 4 cross between 6 and 14. At 0 and 4 the crown is wholly inside, at 14.5 and
    // 20 wholly outside, and neither counts as a collision.
    for (const float x : {0.f, 4.f, 7.f, 13.f, 14.5f, 20.f}) {
        SCOPED_TRACE(x);
        vtkNew<vtkTransform> place;
        place->Translate(x, 0, 0);
        // The rotation applies before the shift, so the crown turns about its own centre; it tries
        // the whole matrix without moving the ball's surface.
        place->RotateWXYZ(30 * x, 1, 2, 3);
        const bool touch = x >= 7 && x <= 13;
        EXPECT_EQ(xMeshLibrary::AreColliding(crown.get(), place->GetMatrix(), still.get()), touch);
        EXPECT_EQ(xMeshLibrary::CountIntersectingPolygonPairs(crown.get(), place->GetMatrix(), still.get()) > 0, touch);
        const auto distances = contacts.Measure(crown.get(), place->GetMatrix(), 2);
        for (std::size_t i = 0; i < distances.size(); ++i) {
            vec3f p = crown->Points()[i];
            double at[3]{p.x, p.y, p.z};
            place->TransformPoint(at, at);
            const double away = std::hypot(at[0], at[1], at[2]) - 10;
            // The reach is 2. Between 1.9 and 2.1 the flat triangles may put a point on either
            // side of it, so nothing is expected there.
            if (std::abs(away) < 1.9) {
                ASSERT_NEAR(distances[i], away, 0.04);
            } else if (std::abs(away) > 2.1) {
                ASSERT_EQ(distances[i], xMeshLibrary::xMeshContacts::Far);
            }
        }
    }
}

TEST(PlacedMeshes, TellHowDeepABodyDips) {
    const auto still = MakeBall(40), crown = MakeBall(30, 4);
    vtkNew<vtkTransform> place;
    place->Translate(10, 0, 0);
    // The reach is only 1, yet points inside must have their full depth: the one nearest to the
    // centre lies 4 deep.
    const auto depths = xMeshLibrary::xMeshContacts(still.get()).Measure(crown.get(), place->GetMatrix(), 1, true);
    for (std::size_t i = 0; i < depths.size(); ++i) {
        const float away = length(crown->Points()[i] + vec3f(10, 0, 0)) - 10;
        if (away < 0.9f) {
            ASSERT_NEAR(depths[i], away, 0.06);
        } else if (away > 1.1f) {
            ASSERT_EQ(depths[i], xMeshLibrary::xMeshContacts::Far);
        }
    }
    // An open surface has nothing behind its border.
    const auto slope = MakeMesh({{0, 0, 0}, {10, 0, 0}, {0, 10, 10}}, {{0, 1, 2}});
    const auto places = MakeMesh({{2, 6, 0}, {9, 9, 1}, {2, 0, 6}}, {{0, 1, 2}});
    const auto beside = xMeshLibrary::xMeshContacts(slope.get()).Measure(places.get(), nullptr, 1, true);
    // The foot of this point is (2, 3, 3), inside the triangle, and the point is behind it, so it
    // has a depth although that is beyond the reach.
    EXPECT_NEAR(beside[0], -std::sqrt(18), 1e-4);
    // Behind the plane as well, but its foot (9, 5, 5) lies past the slanted edge, so the nearest
    // place is on the border.
    EXPECT_EQ(beside[1], xMeshLibrary::xMeshContacts::Far);
    // In front of the surface, where `deep` gives nothing beyond the reach.
    EXPECT_EQ(beside[2], xMeshLibrary::xMeshContacts::Far);
}

TEST(PlacedMeshes, ArentTurnedRoundByAFoldInANoisyScan) {
    const auto scan = MakeBall(40);
    const vec3f way = normalized(vec3f(1, 1, 1));
    const auto points = scan->Points();
    // The point farthest out along `way`, so that the fold lies right below the places measured.
    const auto folded = std::ranges::max_element(points, {}, [&](const vec3f& p) { return dot(p, way); });
    *folded += way * 0.3f + normalized(cross(way, vec3f(0, 0, 1))) * 2.f;  // beyond the next triangle
    scan->PointsModified();
    const auto places = MakeMesh({way * 14.f, way * 11.f, way * 5.f}, {{0, 1, 2}});
    const auto away = xMeshLibrary::xMeshContacts(scan.get()).Measure(places.get(), nullptr, 2, true);
    // At 14 from the centre each coordinate is about 8.1, still within the bounds of the ball, so
    // the side must be found from the surface and not from the box.
    EXPECT_EQ(away[0], xMeshLibrary::xMeshContacts::Far);
    EXPECT_GT(away[1], 0);
    // The fold lies on the way out from here too, and must not make an inner point seem outside.
    EXPECT_NEAR(away[2], -5, 0.2);
}

/// A blade on a stump, thinner than the tool: the inside of the crown gets wider there, and nowhere else.
TEST(MillingTool, MakesRoomWhereTheSurfaceIsSharperThanTheTool) {
    // The blade is 0.2 thick and stands 2 above the stump, so a tool of diameter 1 can't follow
    // its shape.
    const auto stump = Box({-2, -2, 0}, {2, 2, 3}), blade = Box({-.1f, -2, 2}, {.1f, 2, 5});
    ASSERT_TRUE(xMeshLibrary::Combine(stump.get(), blade.get(), BooleanUnion, Job::Silent()));
    vtkNew<vtkImageData> volume;
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffset(stump.get(), volume, 0, true, 1.f, 100));
    for (const float roundness : {1.f, 0.3f}) {
        SCOPED_TRACE(roundness);
        vtkNew<vtkImageData> milled;
        // MakeRoom() works on the volume it is given, so each roundness starts from a fresh copy.
        milled->DeepCopy(volume);
        const xMillingTool tool{.Diameter = 1, .Roundness = roundness, .Axis = {0, 0, -1}};
        ASSERT_TRUE(tool.MakeRoom(milled, nullptr, stump.get(), 0));
        const xPolyDataPtr room = MakePolyData();
        xVolumeLibrary::MeshReconstruct(milled, 0, room.get(), xVolumeLibrary::Inside::Below);
        // The ray starts in the middle plane of the stump, so its length is half the width of the
        // room at that height.
        const auto at = [&](const vec3f& p) { return room->polygon_tree()->first_hit({ml::vec3d(p), {1, 0, 0}}).t; };
        // The blade alone would need 0.1; the radius of the tool makes it 0.5.
        EXPECT_NEAR(at({0, 0, 4}), .5, .07) << "as wide as the tool";
        EXPECT_NEAR(at({0, 0, 1}), 2, .07) << "the walls stay";
        double bounds[6];
        room->GetBounds(bounds);
        EXPECT_LT(bounds[5], 5.3) << "hardly higher than the blade";
        EXPECT_LT(bounds[1], 2.23) << "round only along its edges";
        const xMeshLibrary::xMeshContacts walls(room.get());
        const auto away = walls.Measure(stump.get(), nullptr, 1);
        for (std::size_t i = 0; i < away.size(); ++i) {
            if (stump->Points()[i].z == 0) continue;  // looks towards the shaft
            // Negative distances lie inside the room. A point standing out by more than the reach
            // would be Far and fail as well.
            EXPECT_LT(away[i], .05) << "the stump has room";
        }
    }
}

/// Close to an edge the normals of a fine mesh don't tell of it.
TEST(MillingTool, RollsAroundEdges) {
    const auto coarse = Box({-2, -2, 0}, {2, 2, 3}), stump = MakePolyData();
    // The edges stay sharp, but the triangles become small, so the tool has to find an edge from
    // points that lie some way off it.
    ASSERT_TRUE(xMeshLibrary::AdaptiveSubdivide(coarse.get(), stump.get(), 0.15f));
    vtkNew<vtkImageData> volume;
    ASSERT_TRUE(xVolumeLibrary::MeshVolumeOffset(stump.get(), volume, 0, true, 1.f, 60));
    const xMillingTool tool{.Diameter = 1, .Axis = {0, 0, -1}};
    ASSERT_TRUE(tool.MakeRoom(volume, nullptr, stump.get(), 0));
    const xPolyDataPtr room = MakePolyData();
    xVolumeLibrary::MeshReconstruct(volume, 0, room.get(), xVolumeLibrary::Inside::Below);
    // A ball through an edge stands out from both sides by this.
    const double least = 0.5 * (1 - std::sqrt(0.5));
    double most = 0;
    // The rays start at height 2 and the top of the stump is at 3, so what exceeds 1 is the extra
    // room. The steps towards the edge at x = 2 look for its highest place.
    for (double x = 1; x < 2; x += 0.05)
        most = std::max(most, room->polygon_tree()->first_hit({{x, 0, 2}, {0, 0, 1}}).t - 1);
    EXPECT_NEAR(most, least, 0.03);
}
