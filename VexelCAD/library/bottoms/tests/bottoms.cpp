/*
 * Tests the making of a crown's inside and of the crown around it on stumps whose shape is known
 * from formulas. A test scans a stump, has a bottom made from the scan, and may then pass that on
 * to MergeCrown and FinishCrown, each of which needs the result before it. Rays from places on the
 * ideal stump then measure gaps and walls. Since the formulas hold only in the stump's own frame,
 * meshes made in another pose are moved back before they are measured.
 */
#include <gtest/gtest.h>
#include <vtkTransform.h>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/tests/stump.h"
#include "VexelCAD/library/holes/MergeMeshes.h"

using ml::vec3d;

namespace {

/// Where a patient's tooth is. Formulas hold in the tooth's own frame.
struct Pose {
    const char* name;
    double flip, turn;

    // VTK puts each new step before the earlier ones, so a point is flipped about x first, then
    // turned, and moved last. Angles are in degrees.
    vtkNew<vtkTransform> Transform() const {
        vtkNew<vtkTransform> there;
        there->Translate(20, -12, 7);
        there->RotateWXYZ(turn, 1, 2, 0.5);
        there->RotateX(flip);
        return there;
    }
    void Move(xPolyData* mesh) const { mesh->TransformPoints(Transform(), false); }
    // A vector is only rotated, never shifted, so this is where the tooth's z ends up: (0, 0, -1)
    // for a flip of 180 without a turn.
    vec3f Direction() const {
        const double up[3]{0, 0, 1};
        double out[3];
        Transform()->TransformVector(up, out);
        return vec3f(out);
    }
    void Back(xPolyData* mesh) const { mesh->TransformPoints(Transform(), true); }
};
const Pose Poses[]{
    {"lower jaw", 0, 0}, {"upper jaw", 180, 0}, {"lower jaw, turned", 0, 30}, {"upper jaw, turned", 180, 30}};

struct Range {
    // Starts the wrong way round, so that the first value sets both ends.
    double least = 99, most = -99;
    void Add(double value) {
        least = std::min(least, value);
        most = std::max(most, value);
    }
};

/// How far a surface is from the stump, `s` mm from its margin, all around.
Range Gaps(xPolyData* surface, const Stump& stump, double s) {
    Range gaps;
    const auto tree = surface->polygon_tree();
    const Stump::Place p = stump.At(s);
    for (int k = 0; k < 60; ++k) {
        const double turn = 0.0123 + k * M_PI / 30, x = std::cos(turn), y = std::sin(turn);
        const vec3d at(p.r * x, p.r * y, p.z), out(p.nr * x, p.nr * y, p.nz);
        // Starts 0.2 inside the stump, so that a surface cutting into it is found as well: a hit
        // at 0.23 is a gap of 0.03, one at 0.19 a gap of -0.01.
        const auto hit = tree->first_hit({at - out * 0.2, out});
        // A miss counts as 99, which shows in `most`; `least` alone doesn't reveal it unless all
        // rays miss.
        gaps.Add(hit ? hit.t - 0.2 : 99);
    }
    return gaps;
}

}  // namespace

TEST(CrownBottom, LeavesTheCementGapAndBecomesASolid) {
    const Stump stump;
    for (const Pose& pose : Poses) {
        SCOPED_TRACE(pose.name);
        const auto scan = stump.Scan(0.08), tooth = MakeBall(60, 5.5, {0, 0, 3});
        pose.Move(scan.get());
        pose.Move(tooth.get());
        const auto direction = crowns::FindInsertionDirection(scan.get(), pose.Direction());
        // ASSERT leaves the whole test, not just this pose, so the steps below can use the result
        // without asking again.
        ASSERT_TRUE(direction);
        EXPECT_GT(dot(*direction, pose.Direction()), std::cos(0.2 * M_PI / 180));
        const auto bottom = crowns::MakeCrownBottom(scan.get(), *direction, {});
        ASSERT_TRUE(bottom) << bottom.error().text;
        const auto outside = crowns::MergeCrown(tooth.get(), bottom->get(), *direction);
        ASSERT_TRUE(outside) << outside.error().text;
        const auto crown = crowns::FinishCrown(outside->get(), bottom->get(), *direction, 0.4f);
        ASSERT_TRUE(crown) << crown.error().text;
        const auto shell = crowns::MakeMinimalThickness(bottom->get(), *direction, 0.4f);
        ASSERT_TRUE(shell) << shell.error().text;
        xPolyData* const body = crown->body.get();
        // Has to come after the last step that takes `direction`, which belongs to the pose, and
        // before Gaps and the margin circle, which belong to the stump's own frame.
        pose.Back(body);
        pose.Back(shell->get());

        for (double s = 0.02; s < stump.Length() - 0.05; s += 0.1) {
            const Range gap = Gaps(body, stump, s);
            // The gap is tight near the margin and opens further up: -0.003 to 0.01 at s = 0.92,
            // anything from -0.003 to 0.04 at 1.22, where it changes, and 0.02 to 0.04 from 1.52
            // on. The small negative limit leaves room for the error of the meshes.
            EXPECT_GT(gap.least, s < 1.5 ? -0.003 : 0.02) << s;
            EXPECT_LT(gap.most, s < 1 ? 0.01 : 0.04) << s;
            if (s > 1.6) {
                // The 0.4 asked for, on top of a cement gap of 0.03.
                EXPECT_NEAR(Gaps(shell->get(), stump, s).least, 0.43, 0.02) << s;
            }
        }
        const auto tree = body->polygon_tree();
        for (int k = 0; k < 100; ++k) {
            const double turn = k * M_PI / 50;
            const vec3f margin(vec3d(4 * std::cos(turn), 4 * std::sin(turn), 0));
            // A squared distance, so the limit is 0.01 mm.
            EXPECT_LT(tree->closest(margin).distance2, 1e-4) << "the crown ends at the margin";
        }
        EXPECT_TRUE(ml::topology::is_closed(body->Triangles(), *body->point_poly_connectivity()));
        EXPECT_EQ(body->GetNumberOfRegions(), 1);
        EXPECT_GT(body->ComputeVolume(), 0);
        EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(body));
        EXPECT_GE(crown->thinnest, 0.399f);
    }
}

/// Walls that lean outwards: the crown leaves room for the widest place all the way down.
TEST(CrownBottom, ComesOffAStumpWithUndercuts) {
    const Stump stump{.taper = -4, .height = 4};
    const auto scan = stump.Scan();
    for (const float allowed : {0.f, 0.1f}) {
        SCOPED_TRACE(allowed);
        const auto bottom = crowns::MakeCrownBottom(
            scan.get(), {0, 0, 1}, {.ApplyTool = false, .AllowUndercuts = allowed > 0, .UndercutUpTo = allowed});
        ASSERT_TRUE(bottom) << bottom.error().text;
        // The widest place of the stump has to pass all that lies below it.
        double widest = 0;
        for (double s = 1.5; s < stump.Length(); s += 0.01) widest = std::max(widest, stump.At(s).r);
        Range room;
        for (double z = 0.35; z < 4; z += 0.1)
            for (int k = 0; k < 20; ++k) {
                const double turn = k * M_PI / 10;
                // A level ray of unit direction from the axis, so hit.t is the radius of the
                // bottom at this height and can be compared with `widest`.
                const auto hit = (*bottom)->polygon_tree()->first_hit({{0, 0, z}, {std::cos(turn), std::sin(turn), 0}});
                ASSERT_TRUE(hit);
                room.Add(hit.t - widest);
            }
        // Only the narrowest place counts, as the bottom may be wider elsewhere. Without undercuts
        // it has to be between -0.005 and 0.035 wider than the stump, with 0.1 allowed between
        // -0.105 and -0.065.
        EXPECT_GT(room.least, -allowed - 0.005);
        EXPECT_LT(room.least, -allowed + 0.035) << "and no more than the cement gap";
    }
}

TEST(CrownBottom, SaysWhyThereIsNone) {
    const auto scan = Stump().Scan(), wide = Stump{.taper = -20}.Scan(), closed = MakeBall(20), none = MakePolyData();
    struct Case {
        const char* reason;
        xPolyData* prepared;
        vec3f direction;
    };
    // Each reason is a part of the error text that has to turn up, so rewording a message there
    // means changing it here too. The pointers are borrowed from the meshes above, which outlive
    // the loop.
    for (const Case& c : {Case{"overhangs", wide.get(), {0, 0, 1}}, Case{"no margin", closed.get(), {0, 0, 1}},
                          Case{"into the tooth", scan.get(), {0, 0, -1}}, Case{"overhangs", scan.get(), {1, 0, 0.2f}},
                          Case{"isn't set", scan.get(), {}}, Case{"no prepared tooth", none.get(), {0, 0, 1}}}) {
        const auto bottom = crowns::MakeCrownBottom(c.prepared, c.direction, {});
        ASSERT_FALSE(bottom) << c.reason;
        EXPECT_NE(bottom.error().text.find(c.reason), std::string::npos) << bottom.error().text;
    }
    Job job;
    // Cancelled before the work starts, and told by its kind rather than its text.
    job.Cancel();
    const auto bottom = crowns::MakeCrownBottom(scan.get(), {0, 0, 1}, {}, job);
    ASSERT_FALSE(bottom);
    EXPECT_EQ(bottom.error().kind, Failure::Kind::Cancelled);
}

TEST(CrownBottom, TellsHowFarTheToothHoldsIt) {
    const auto scan = Stump().Scan();
    const auto bottom = crowns::MakeCrownBottom(scan.get(), {0, 0, 1}, {});
    ASSERT_TRUE(bottom) << bottom.error().text;
    EXPECT_EQ(crowns::FindObstacle(bottom->get(), scan.get(), {0, 0, 1}).depth, 0);
    const vec3f leaning = normalized(vec3f(0.8f, 0, 1));
    EXPECT_NEAR(crowns::FindObstacle(bottom->get(), scan.get(), leaning).depth, 2.15f, 0.1f);
}

/// Teeth from the library can be smaller than what is left of the patient's.
TEST(CrownBottom, GrowsWhereTheCrownWouldBeTooThin) {
    const Stump stump;
    const auto scan = stump.Scan(), tooth = MakeBall(60, 4.6f, {0, 0, 1.4f});
    const vec3f up(0, 0, 1);
    const auto bottom = crowns::MakeCrownBottom(scan.get(), up, {});
    ASSERT_TRUE(bottom);
    const auto outside = crowns::MergeCrown(tooth.get(), bottom->get(), up);
    ASSERT_TRUE(outside) << outside.error().text;
    // Takes the same `outside` as the call below, so the minimal thickness alone decides between
    // failure and success.
    const auto thin = crowns::FinishCrown(outside->get(), bottom->get(), up, 0);
    ASSERT_FALSE(thin) << "the stump sticks out";
    const auto crown = crowns::FinishCrown(outside->get(), bottom->get(), up, 0.4f);
    ASSERT_TRUE(crown) << crown.error().text;
    EXPECT_GE(crown->thinnest, 0.399f);
    for (double s = 1.5; s < stump.Length() - 0.05; s += 0.1) {
        const Stump::Place p = stump.At(s);
        for (int k = 0; k < 30; ++k) {
            const double turn = k * M_PI / 15, x = std::cos(turn), y = std::sin(turn);
            const vec3d out(p.nr * x, p.nr * y, p.nz);
            // The ray leaves the stump through the crown's wall: the first hit is its inside, the
            // last its outside, and the difference the thickness. With fewer than two hits there
            // is nothing to compare.
            const auto hits = crown->body->polygon_tree()->hits({{p.r * x, p.r * y, p.z}, out});
            ASSERT_GE(hits.size(), 2u);
            EXPECT_GT(hits.back().t - hits.front().t, 0.38) << s;
        }
    }
}

/// Such as the way to a screw: what it leaves of the inside is no thin wall.
TEST(CrownBottom, HasAllItsWallsBesideAHole) {
    const auto scan = Stump().Scan(), tooth = MakeBall(60, 4.6f, {0, 0, 1.4f}), hole = MakeCube();
    const vec3f up(0, 0, 1);
    const auto bottom = crowns::MakeCrownBottom(scan.get(), up, {});
    ASSERT_TRUE(bottom);
    const auto outside = crowns::MergeCrown(tooth.get(), bottom->get(), up);
    ASSERT_TRUE(outside) << outside.error().text;
    const auto crown = crowns::FinishCrown(outside->get(), bottom->get(), up, 0.4f);
    ASSERT_TRUE(crown) << crown.error().text;
    // Coordinates from 0 to 1 become 2.5 to 7.5 in x, -1 to 1 in y and 3 to 12 in z, so the box
    // cuts in from one side only.
    for (vec3f& p : hole->Points()) p = {2.5f + 5 * p.x, 2 * p.y - 1, 3 + 9 * p.z};
    hole->PointsModified();
    ASSERT_TRUE(xMeshLibrary::Combine(crown->body.get(), hole.get(), BooleanDifference, Job::Silent()));
    EXPECT_GT(crowns::FindThinnestWall(crown->body.get(), bottom->get()).thickness, 0.38f);
}

TEST(CrownBottom, KeepsTheTightBandOnSteepWalls) {
    const Stump stump{.taper = 1};
    const auto scan = stump.Scan(0.08);
    for (const bool extended : {false, true}) {
        const auto bottom =
            crowns::MakeCrownBottom(scan.get(), {0, 0, 1}, {.ApplyTool = false, .ExtendUndercuts = extended});
        ASSERT_TRUE(bottom) << bottom.error().text;
        // One line for both cases: the gap at 0.95 has to stay within 0.015 by default and to
        // exceed it somewhere when undercuts are extended.
        EXPECT_EQ(Gaps(bottom->get(), stump, 0.95).most > 0.015, extended);
        EXPECT_GT(Gaps(bottom->get(), stump, 2).least, 0.028);
    }
}

TEST(CrownBottom, FollowsWhatTheUserDrew) {
    const Stump stump;
    const auto scan = stump.Scan(0.08);
    const auto curve = crowns::FindTightCurve(scan.get(), 2);
    ASSERT_TRUE(curve) << curve.error().text;
    const Stump::Place end = stump.At(2);
    // The distance to the expected place in the plane of radius and height, which is the same for
    // all turns about z.
    for (const vec3f& p : *curve) EXPECT_NEAR(std::hypot(std::hypot(p.x, p.y) - end.r, p.z - end.z), 0, 0.05);
    EXPECT_FALSE(crowns::FindTightCurve(scan.get(), 20));

    GapDrawing drawn{*curve, {}};
    for (const vec3f& p : scan->Points())
        if (p.z > 5) drawn.customArea.push_back(p);
    const auto bottom = crowns::MakeCrownBottom(scan.get(), {0, 0, 1}, {.CustomOffset = 0.1f, .ApplyTool = false},
                                                Job::Silent(), drawn);
    ASSERT_TRUE(bottom) << bottom.error().text;
    // The drawn curve ends the tight part at 2, so 1.9 is still tight. At 3 the usual 0.03 holds,
    // and near the top, within the drawn area, the custom 0.1.
    EXPECT_LT(Gaps(bottom->get(), stump, 1.9).most, 0.01);
    const Range between = Gaps(bottom->get(), stump, 3), top = Gaps(bottom->get(), stump, stump.Length() - 1);
    EXPECT_NEAR(between.least, 0.03, 0.002);
    EXPECT_NEAR(between.most, 0.03, 0.002);
    EXPECT_NEAR(top.least, 0.1, 0.002);
}

TEST(CrownBottom, OfABridgeComesOffWithoutUndercutsOnALargeAndASmallTooth) {
    const auto large = Stump{.margin = 6, .height = 6}.Scan(0.2), small = Stump{.margin = 3}.Scan(0.2);
    const Pose left{"", 5.5, 0}, right{"", -5.5, 0};
    left.Move(large.get());
    right.Move(small.get());
    const xPolyDataPtr both = MakePolyData();
    xMeshLibrary::MergePolys({large.get(), small.get()}, both.get(), true, false);
    const auto way = crowns::FindInsertionDirection(both.get(), left.Direction());
    ASSERT_TRUE(way);
    // The axes are 11 degrees apart, so the middle is 5.5 from each. A way that followed the large
    // tooth, which has more surface, would be up to 11 off the small one and fail; 6.3 leaves 0.8
    // to spare.
    for (const Pose& pose : {left, right}) EXPECT_GT(dot(*way, pose.Direction()), std::cos(6.3 * M_PI / 180));
}
