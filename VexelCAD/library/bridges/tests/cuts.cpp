/*
 * Tests the cuts that shape a crown: at the other jaw, at its own jaw, between neighbours, between
 * teeth of both jaws and by a plane. The crown is a ball merged with a bottom made for a stump,
 * and the obstacles are mostly balls, so the room left can be worked out from centres and radii.
 * Where a cut has nothing to remove, the tests expect success with an empty mesh inside, which is
 * different from a failure.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/bottoms/tests/stump.h"
#include "VexelCAD/library/bridges/CutOcclusion.h"
#include "VexelCAD/library/bridges/Cuts.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

using ml::vec3d;

namespace {

/// A crown on a stump, as it is while it gets its shape.
struct Crown {
    xPolyDataPtr inside, outside;
    // Hands out plain pointers, so the Crown has to outlive the shape.
    bridges::Shape Get() const { return {outside.get(), inside.get(), {0, 0, 1}}; }

    Crown() {
        // The inside comes first, because the outside is merged with it.
        inside = std::move(*crowns::MakeCrownBottom(Stump().Scan().get(), {0, 0, 1}, {}));
        outside = std::move(*crowns::MergeCrown(MakeBall(40, 5.5f, {0, 0, 3.5f}).get(), inside.get(), {0, 0, 1}));
    }
};

// The bounds hold the least and the greatest value of each axis in turn, so z is at 4 and 5.
std::pair<float, float> Range(xPolyData* mesh, int axis) {
    return {static_cast<float>(mesh->GetBounds()[2 * axis]), static_cast<float>(mesh->GetBounds()[2 * axis + 1])};
}

}  // namespace

TEST(Cuts, LeaveTheSetRoomToTheOtherJaw) {
    const Crown crown;
    // The crown's top is at 9, so the jaw reaches 1 into it.
    const auto above = MakeBall(80, 30, {0, 0, 38});  // its lowest place is at 8
    for (const float distance : {0.2f, -0.2f}) {
        const auto cut = bridges::CutAtSurface(crown.Get(), above.get(), true, distance, 0.1f);
        ASSERT_TRUE(cut) << cut.error().text;
        ASSERT_TRUE(*cut);
        float least = 99;
        for (const vec3f& p : (**cut)->Points()) least = std::min(least, length(p - vec3f{0, 0, 38}) - 30);
        EXPECT_NEAR(least, distance, 0.04);
        const auto finished = crowns::FinishCrown((*cut)->get(), crown.inside.get(), {0, 0, 1}, 0);
        EXPECT_TRUE(finished) << finished.error().text;
    }
    const auto far = MakeBall(80, 30, {0, 0, 50});
    // This jaw ends at 20, far above the crown.
    const auto untouched = bridges::CutAtSurface(crown.Get(), far.get(), true, 0, 0.1f);
    EXPECT_TRUE(untouched && !*untouched);
}

/// The scan of the own jaw holds the neighbour and the prepared tooth itself.
TEST(Cuts, SpareTheCrownsOwnTooth) {
    const Crown crown;
    const auto neighbour = MakeBall(80, 5, {10, 0, 3.5f}), own = Stump().Scan();
    std::vector<vec3f> points(neighbour->Points().begin(), neighbour->Points().end());
    std::vector<ml::triangle_ids> triangles(neighbour->Triangles().begin(), neighbour->Triangles().end());
    // The stump's points come after the neighbour's, so the corners of its triangles move up by
    // that many.
    const auto first = static_cast<long long>(points.size());
    points.insert(points.end(), own->Points().begin(), own->Points().end());
    for (const auto& [a, b, c] : own->Triangles()) triangles.push_back({a + first, b + first, c + first});
    const auto cut = bridges::CutAtSurface(crown.Get(), MakeMesh(points, triangles).get(), false, 0, 0.1f);
    ASSERT_TRUE(cut) << cut.error().text;
    ASSERT_TRUE(*cut);
    float least = 99;  // to what the neighbour covers, seen from above
    // The ground fills all below the neighbour, whose widest place is at 3.5. Under that it acts
    // as an upright cylinder of radius 5, so the distance is taken sideways only.
    for (const vec3f& p : (**cut)->Points())
        if (p.z < 3) least = std::min(least, std::hypot(p.x - 10, p.y) - 5);
    EXPECT_NEAR(least, 0, 0.08);
    // The far side and the top have to stay as they were, though the scan also holds the stump
    // under the crown.
    EXPECT_NEAR(Range((*cut)->get(), 0).first, Range(crown.outside.get(), 0).first, 0.01);
    EXPECT_NEAR(Range((*cut)->get(), 2).second, Range(crown.outside.get(), 2).second, 0.01);
}

TEST(Cuts, PartNeighboursByAGap) {
    const Crown crown;
    // With radii of 5.5 the balls overlap by 1 at the first place. At the second they leave 0.4,
    // which is still less than the gap of 0.6.
    for (const float place : {10.f, 11.4f}) {  // they cross, and stand apart
        const auto pontic = MakeBall(40, 5.5f, {place, 0, 3.5f});
        const auto parted = bridges::CutInterdental(crown.Get(), {pontic.get(), nullptr, {0, 0, 1}}, 0.6f, 0.1f);
        ASSERT_TRUE(parted) << parted.error().text;
        float least = 99;
        for (const vec3f& p : (*parted)[0]->Points())
            least = std::min(least, std::sqrt((*parted)[1]->polygon_tree()->closest(p).distance2));
        EXPECT_NEAR(least, 0.6, 0.03);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed((*parted)[1].get()));
    }
    // Where the wall gets too thin it can grow again.
    const auto near = MakeBall(40, 5.5f, {7.6f, 0, 3.5f});
    bridges::Shape thick = crown.Get();
    thick.thickness = 1;
    const auto thin = bridges::CutInterdental(thick, {near.get(), nullptr, {0, 0, 1}}, 0.6f, 0.1f);
    ASSERT_TRUE(thin) << thin.error().text;
    EXPECT_TRUE(crowns::FinishCrown((*thin)[0].get(), crown.inside.get(), {0, 0, 1}, thick.thickness));

    const Crown other;
    for (xPolyData* const mesh : {other.inside.get(), other.outside.get()}) {
        for (vec3f& p : mesh->Points()) p.x += 5;  // its margin crosses the first one's
        // The points were changed in place, so the mesh has to be told.
        mesh->PointsModified();
    }
    EXPECT_FALSE(bridges::CutInterdental(crown.Get(), other.Get(), 0.6f, 0.1f));
}

TEST(Cuts, PartTeethOfBothJaws) {
    const auto lower = MakeBall(60, 5, {0, 0, 0}), upper = MakeBall(60, 4, {1, 0, 8});  // a millimetre deep
    for (const float gap : {0.2f, -0.2f}) {
        const auto cut = bridges::CutOcclusion(lower.get(), upper.get(), {0, 0, 1}, gap, 0);
        ASSERT_TRUE(cut) << cut.error().text;
        ASSERT_TRUE(*cut);
        const auto& [below, above] = **cut;
        float least = 99;  // between what they show each other
        // Only pairs that lie nearly above each other count, and only near the contact. Otherwise
        // the far sides of the teeth would come into the measure.
        for (const vec3f& p : below->Points())
            for (const vec3f& q : above->Points())
                if (std::hypot(p.x - q.x, p.y - q.y) < 0.1f && p.z > 3 && q.z < 6) least = std::min(least, q.z - p.z);
        EXPECT_NEAR(least, gap, 0.06);
        EXPECT_GT(below->ComputeVolume(), 0.95 * lower->ComputeVolume());
        EXPECT_GT(above->ComputeVolume(), 0.95 * upper->ComputeVolume());
    }
    // Ends 0.05 above the lower tooth. That is less than the gap asked for, yet teeth that don't
    // meet are left alone.
    const auto far = MakeBall(60, 4, {0, 0, 9.05f});
    const auto untouched = bridges::CutOcclusion(lower.get(), far.get(), {0, 0, 1}, 0.2f, 0);
    EXPECT_TRUE(untouched && !*untouched);
}

TEST(Cuts, ByAPlaneLeaveTheInsideItsWall) {
    const Crown crown;
    bridges::Shape shape = crown.Get();
    shape.thickness = 0.4f;
    const float side = Range(crown.outside.get(), 0).second;
    struct Case {
        const char* name;
        bridges::CutPlane plane;
        int axis;
        float end;  // of what is left, along the axis
    };
    // The last plane only touches the crown's top at 9. It is the hollow, given by the fourth
    // value, that takes the height down to about 8.06.
    for (const Case& c : {Case{"above the tooth", {{0, 0, 7.5}, {0, 0, 1}, 8}, 2, 7.5f},
                          Case{"beside it", {{side - 0.5, 0, 3.5}, {1, 0, 0}, 9}, 0, side - 0.5f},
                          Case{"hollowed", {{0, 0, 9}, {0, 0, 1}, 9, 1}, 2, 8.06f}}) {
        SCOPED_TRACE(c.name);
        const auto cut = bridges::CutByPlane(shape, c.plane, 0);
        ASSERT_TRUE(cut) << cut.error().text;
        ASSERT_TRUE(*cut);
        EXPECT_NEAR(Range((*cut)->get(), c.axis).second, c.end, 0.1);
    }
    // Through the tooth: nearly all beyond it goes but the wall.
    const auto through = bridges::CutByPlane(shape, {{0, 0, 3.5}, {1, 0, 0}, 9}, 0);
    ASSERT_TRUE(through && *through) << (through ? "" : through.error().text);
    // FinishCrown is asked for no thickness of its own here, so `thinnest` shows the wall of 0.4
    // that the cut had to leave around the inside.
    const auto finished = crowns::FinishCrown((*through)->get(), crown.inside.get(), {0, 0, 1}, 0);
    ASSERT_TRUE(finished) << finished.error().text;
    EXPECT_GT(finished->thinnest, 0.35f);
    EXPECT_LT(Range((*through)->get(), 0).second, side - 0.6f);

    // This plane lies 3 above the crown's top, so there is nothing to cut.
    const auto beside = bridges::CutByPlane(shape, {{0, 0, 12}, {0, 0, 1}, 8}, 0);
    EXPECT_TRUE(beside && !*beside);
}
