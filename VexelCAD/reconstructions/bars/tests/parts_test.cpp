/*
 * Runs steps of the bar and overdenture workflows on small meshes made in the tests, and measures
 * the results with rays, vertex distances, volumes and closedness. Most bar tests start from one
 * box-shaped bar, add parts to it, and then have Go run the acts that lead from one step to the
 * next. The overdenture tests fill a design by hand and call the last act of the first way out of
 * the Blockout step directly. Acts give back a Status, so an expected refusal is checked in the
 * same way as a success.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/bars/Pillar.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/reconstructions/bars/BarParts.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/bars/Overdenture.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// No shift and no turn: a part placed with it has its axis along z and its origin at the top of
// the bar, z = 0.
const ml::frame Upright{{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

/// 30 mm long, 5 wide and 6 high, with its top at 0.
BarDesign StraightBar() {
    BarDesign design;
    design.teeth = {{34, {}}, {44, {}}};
    // The lower four corners come first, then the upper four in the same order, each ring
    // counter-clockwise seen from above.
    const xPolyDataPtr block = MakeBlock({vec3f(-15, -2.5f, -6),
                                          {15, -2.5f, -6},
                                          {15, 2.5f, -6},
                                          {-15, 2.5f, -6},
                                          {-15, -2.5f, 0},
                                          {15, -2.5f, 0},
                                          {15, 2.5f, 0},
                                          {-15, 2.5f, 0}});
    // A plain box has vertices at its eight corners only, so its faces are divided before anything
    // is cut into them. EXPECT is used because GoogleTest's ASSERT macros can't stand in a
    // function that returns a value.
    xPolyDataPtr fine = MakePolyData();
    EXPECT_TRUE(xMeshLibrary::AdaptiveSubdivide(block.get(), fine.get(), 0.5f));
    // One mesh is the whole bar. It is kept under the first of its two teeth, and the tests read
    // it back from there.
    design.Set(BarRoles::Merged, 34, std::move(fine));
    return design;
}

/// With a thread that reaches into the bar.
BarParts::NewPart Locator() {
    ml::frame below = Upright;
    // The spacer starts at z = -3 and is 5 high, so it ends at 2: 3 mm are in the bar and 2 mm
    // stand above it.
    below.origin.z = -3;
    TSpacerParams shape{.BottomExtRadii = 1, .BottomIntRadii = 1, .Height = 5, .TopRadii = 1, .TopRoundness = 0};
    return {BarPart::Kind::Locator, "Generic", {{BarParts::Locator, MeshPtr(bars::MakeSpacer(shape, below))}}};
}

// Runs the acts of the way between two steps in their order and stops at the first that fails,
// whose Status it returns. Later acts rely on what earlier ones left in the design. The way's own
// condition isn't asked, and if no way leads to the wanted step nothing runs and the result is a
// success.
Status Go(BarDesign& design, int from, int to) {
    for (const WorkflowTable::Way& way : BarWorkflow::Table().steps.at(from).ways)
        if (way.to == to)
            for (const auto& act : way.acts)
                if (Status done = act(design, Job::Silent()); !done) return done;
    return {};
}

}  // namespace

TEST(BarParts, GetPocketsAndHolesAlongTheirAxes) {
    BarDesign design = StraightBar();
    // Leans about 6.4 degrees from z, so a pocket or hole cut straight down would miss the limits
    // below.
    const vec3d axis = normalized(vec3d(0.1, 0.05, 1));
    const ml::frame place = ml::frame::upright({4, 0, -1}, axis);
    ASSERT_TRUE(BarParts::Add(Locator(), place)(design, Job::Silent()));
    ASSERT_EQ(BarParts::Standing(design), std::vector{1});

    // The user moves it on.
    const MeshPtr moved(MakePolyData());
    // Meshes in a design are shared, so a changed copy takes the place of the old one. The part
    // was added at x = 4 and its points go 2 further, so the cuts are expected around x = 6.
    moved->DeepCopy(design.Mesh(BarParts::Locator, 1));
    for (vec3f& p : moved->Points()) p.x += 2;
    design.meshes[{BarParts::Locator, 1}] = moved;

    ASSERT_TRUE(Go(design, BarParts::Locators, BarParts::Slots));
    // This way does the cutting. It has to follow the mesh as it stands now, not the place that
    // was given to Add.
    const Status cut = Go(design, BarParts::Slots, BarParts::LocatorMarginLines);
    ASSERT_TRUE(cut) << cut.error().text;
    xPolyData* const bar = design.Mesh(BarRoles::Merged, 34);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bar));
    // The floor of the pocket and the wall of the hole below it.
    int floor = 0, wall = 0;
    for (const vec3f& p : bar->Points()) {
        // Splits the vertex's offset from the locator's moved origin into a height along the
        // tilted axis and a distance from that axis. A point 2 mm up the axis gets height 2 and
        // radius 0.
        const vec3d way = vec3d(p) - vec3d(6, 0, -1);
        const double height = dot(way, axis), radius = length(way - axis * height);
        // The ring around the hole. A vertex left over from the bar's top would have a height near
        // 1 here and fail the check, so the pocket has to be wider than this ring.
        if (radius > 1.2 && radius < 2 && height > -0.5) {
            EXPECT_NEAR(height, 0, 0.03);
            ++floor;
        }
        // Keeps 0.2 mm away from the pocket's floor at 0 and from the thread's lower end at -3, so
        // only the side of the hole is measured. Its radius is that of the spacer, 1.
        if (radius < 1.2 && height < -0.2 && height > -2.8) {
            EXPECT_NEAR(radius, 1, 0.01);
            ++wall;
        }
    }
    // Without these counts the checks above would also pass if no vertex lay in either zone.
    EXPECT_GT(floor, 10);
    EXPECT_GT(wall, 10);

    EXPECT_FALSE(Go(design, BarParts::LocatorMarginLines, BarParts::Spacers)) << "it has no margin line yet";
    // The point is 1 mm up the axis from the locator's origin and 1 mm aside, which is on the
    // spacer's side. The cross product is normalized because it gets shorter as the axis leans
    // towards x.
    ASSERT_TRUE(BarParts::SetMargin(1, vec3f(vec3d(6, 0, -1) + axis + normalized(cross(axis, {1, 0, 0}))))(
        design, Job::Silent()));
    ASSERT_TRUE(Go(design, BarParts::LocatorMarginLines, BarParts::Spacers));
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(design.Mesh(BarParts::Spacer, 1)));
    EXPECT_TRUE(design.Mesh(BarParts::LocatorChannel, 1));
    // Turning the channel off has to take away the mesh that is there already, not just keep a new
    // one from being made.
    ASSERT_TRUE(BarParts::ShapeChannels({.Enabled = false}, 1)(design, Job::Silent()));
    EXPECT_FALSE(design.Mesh(BarParts::LocatorChannel, 1));
}

TEST(Overdenture, IsOpenAboveItsLocators) {
    OverdentureDesign design;
    design.teeth = {{34, {}}};
    design.up = {0, 0, 1};
    design.Set(WaxupWorkflow::Waxup, 0, MakeBall(60, 8));
    // A ball of radius 6 around z = -6 has its top at z = 0, so the denture has material between
    // there and the wax at 8.
    design.Set(Roles::BlockoutSurface, 0, MakeBall(40, 6, {0, 0, -6}));
    design.Set(BarRoles::LocatorChannel, 1, bars::MakeBore({.PillarHeight = 20}, Upright, 3, 0));
    // The act that makes the body is the last one of this way. It is called alone, so the test
    // itself has to provide every mesh it needs.
    const auto& act = Overdenture::Table().steps.at(Overdenture::Blockout).ways.front().acts.back();
    const Status made = act(design, Job::Silent());
    ASSERT_TRUE(made) << made.error().text;
    xPolyData* const body = design.Mesh(Overdenture::Body, 34);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
    // Each ray falls from z = 20 and ends at z = 0. Those at 0 and 1.6 mm must pass through and
    // those at 1.9 and 4 must hit, so the edge of the opening lies between 1.6 and 1.9 mm from the
    // axis.
    for (const double aside : {0., 1.6, 1.9, 4.})
        EXPECT_EQ(bool(body->polygon_tree()->first_hit({vec3d(aside, 0, 20), vec3d(0, 0, -1)}, 0, 20)), aside > 1.75)
            << aside;
}

TEST(Overdenture, HasAWayForTheScrewsThatHoldIt) {
    // A screw whose head is wider than its thread, in a bar of which the top is at 0.
    const auto cylinder = [](float radius, float height) {
        return TSpacerParams{.BottomExtRadii = radius,
                             .BottomIntRadii = radius,
                             .Height = height,
                             .TopRadii = radius,
                             .TopRoundness = 0};
    };
    // The thread has radius 0.8 and goes from -3 to 3, the head has radius 1.2 and goes from 2 to
    // 3. They overlap instead of merely touching, and the union has a ledge under the head at z =
    // 2.
    ml::frame head = Upright, thread = Upright;
    head.origin.z = 2;
    thread.origin.z = -3;
    auto screw = SolidChain(bars::MakeSpacer(cylinder(0.8f, 6), thread), 1, Job::Silent())
                     .Unite("Screw", bars::MakeSpacer(cylinder(1.2f, 1), head).get())
                     .Take();
    ASSERT_TRUE(screw) << screw.error().text;
    BarDesign bar = StraightBar();
    ASSERT_TRUE(BarParts::Add({BarPart::Kind::Screw, "Generic", {{BarParts::Screw, MeshPtr(std::move(*screw))}}},
                              Upright)(bar, Job::Silent()));
    // Going on to the overdenture step leaves the ScrewWay mesh in the bar's design, from where
    // the denture gets it below.
    ASSERT_TRUE(Go(bar, BarWorkflow::FreeFormModeling, BarWorkflow::OverdentureStep));
    // A copy of this state is kept for the second half, which gives the same screw a seat.
    BarDesign seated = bar;

    OverdentureDesign design;
    design.teeth = {{34, {}}};
    design.up = {0, 0, 1};
    design.Set(WaxupWorkflow::Waxup, 0, MakeBall(60, 8));
    design.Set(Roles::BlockoutSurface, 0, MakeBall(40, 6, {0, 0, -6}));
    design.meshes[{BarRoles::ScrewWay, 1}] = bar.Shared(BarRoles::ScrewWay, 1);
    const auto& act = Overdenture::Table().steps.at(Overdenture::Blockout).ways.front().acts.back();
    const Status made = act(design, Job::Silent());
    ASSERT_TRUE(made) << made.error().text;
    xPolyData* const body = design.Mesh(Overdenture::Body, 34);
    // Pairs of distance from the axis and height of the surface there. At 0 and 0.7 the way for
    // the thread is open, at 1.05 there is the ledge just under the head at 2, and at 1.6 the wax
    // itself: the root of 8² - 1.6² is about 7.8.
    for (const auto& [aside, top] : {std::pair(0., 0.), {0.7, 0.}, {1.05, 1.9}, {1.6, 7.8}}) {
        const auto hit = body->polygon_tree()->first_hit({vec3d(aside, 0, 20), vec3d(0, 0, -1)}, 0, 20);
        // A ray that meets nothing before z = 0 counts as height 0, which is what the open places
        // expect.
        EXPECT_NEAR(hit ? 20 - hit.t : 0, top, 0.15) << aside << " mm from the axis; the head rests on the denture";
    }

    // A seat becomes part of the denture, also beside the wax.
    ASSERT_TRUE(Go(seated, BarParts::ScrewSeats, BarParts::ParametricScrewSeats));
    // The step is entered again after the seat was made, so that the way and the seat taken over
    // below come from the same state of the bar.
    ASSERT_TRUE(Go(seated, BarWorkflow::FreeFormModeling, BarWorkflow::OverdentureStep));
    for (const Role& role : {BarRoles::ScrewWay, BarRoles::ParametricScrewSeat})
        design.meshes[{role, 1}] = seated.Shared(role, 1);
    // This smaller ball reaches from x = -0.8 to 2.8. Beyond its edge on the minus side, a ray can
    // only meet the seat.
    design.Set(WaxupWorkflow::Waxup, 0, MakeBall(60, 1.8f, {1, 0, 1.5f}));
    const Status held = act(design, Job::Silent());
    ASSERT_TRUE(held) << held.error().text;
    const auto seat = design.Mesh(Overdenture::Body, 34)->polygon_tree();
    EXPECT_FALSE(seat->first_hit({vec3d(0, 0, 20), vec3d(0, 0, -1)}, 0, 20));
    // Just outside the screw's head, where the wall of the seat stands.
    const float wall = seated.parts.at(1).seat.HeadDiameter / 2 + 0.15f;
    EXPECT_TRUE(seat->first_hit({vec3d(-wall, 0, 20), vec3d(0, 0, -1)}, 0, 20)) << "the wax isn't there";
}

TEST(Overdenture, GrowsWhereItIsTooThinWhenThatIsWanted) {
    // Both runs use the same shapes, so a difference in thickness can only come from the flag.
    for (const bool wanted : {false, true}) {
        OverdentureDesign design;
        design.teeth = {{34, {}}};
        design.up = {0, 0, 1};
        design.anticipatesThickness = wanted;
        // No extra gap, so the wall is as thick as the distance between the two balls.
        design.blockout.Offset = 0;
        design.blockout.MinimalThickness = 1;
        design.Set(BarRoles::Bar, 0, MakeBall(60, 3, {0, 0, 4.6f}));
        design.Set(WaxupWorkflow::Waxup, 0, MakeBall(60, 8));
        // Its top is at 10 - 2.4 = 7.6 and the wax ends at 8, so about 0.4 mm is left, less than
        // the minimum of 1.
        design.Set(Roles::BlockoutSurface, 0, MakeBall(60, 10, {0, 0, -2.4f}));
        const auto& act = Overdenture::Table().steps.at(Overdenture::Blockout).ways.front().acts.back();
        const Status made = act(design, Job::Silent());
        ASSERT_TRUE(made) << made.error().text;
        xPolyData* const body = design.Mesh(Overdenture::Body, 34);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
        const auto walls = body->polygon_tree()->hits({vec3d(0.5, 0.3, 0), vec3d(0, 0, 1)});
        // Two hits mean one wall, with nothing else in the ray's way. The difference is taken
        // without its sign, so the order of the hits doesn't matter.
        ASSERT_EQ(walls.size(), 2u);
        EXPECT_NEAR(std::abs(walls[1].t - walls[0].t), wanted ? 1 : 0.4, 0.1);
    }
}

TEST(BarParts, KeepDenturesClearOfCapsWithTheLibrarysSupports) {
    BarDesign design = StraightBar();
    design.Set(Roles::Model, 0, MakeBall(8, 2, {0, 0, -12}));
    design.Set(WaxupWorkflow::Waxup, 0, MakeBall(8, 2));
    // Asks the condition of the way from Slots to the overdenture, as it is for the design at the
    // moment of the call. Go passes over such conditions, so it couldn't show this.
    const auto isOffered = [&] {
        const auto& ways = BarWorkflow::Table().steps.at(BarParts::Slots).ways;
        return std::ranges::any_of(
            ways, [&](const auto& way) { return way.to == BarWorkflow::OverdentureStep && way.when(design); });
    };
    ASSERT_TRUE(BarParts::Add(Locator(), Upright)(design, Job::Silent()));
    EXPECT_FALSE(isOffered()) << "its cap would have no room";
    // The locator without a support has to go first, or it would still block the way.
    ASSERT_TRUE(BarParts::Remove(1)(design, Job::Silent()));

    constexpr float High = 9;
    BarParts::NewPart supported = Locator();
    // A ball of radius 1 around z = 8 has its top at High. The locator ends at 2 and so does the
    // wax, so a jaw that is 9 high has to include the support.
    supported.bodies[BarParts::CapSupport] = MeshPtr(MakeBall(8, 1, {0, 0, High - 1}));
    ASSERT_TRUE(BarParts::Add(supported, Upright)(design, Job::Silent()));
    EXPECT_TRUE(isOffered());
    const MeshPtr jaw = BarWorkflow::MakeJawWithBar(design);
    ASSERT_TRUE(jaw);
    // The sixth bound is the largest z.
    EXPECT_NEAR(jaw->GetBounds()[5], High, 0.05);
}

TEST(BarParts, HoldDenturesOfBothJawsAlike) {
    BarDesign lower = StraightBar(), upper = StraightBar();
    ASSERT_TRUE(BarParts::Add(Locator(), Upright)(lower, Job::Silent()));
    // A plain pointer: the locator that upper gets later is seen through it without setting it
    // again.
    lower.opposite = &upper;
    // The refused attempt must leave lower usable, since the same way is tried again below.
    const Status alone = Go(lower, BarParts::Locators, BarParts::Slots);
    ASSERT_FALSE(alone);
    // The exact text is compared, so whoever changes the message has to change it here too.
    EXPECT_EQ(alone.error().text, "Locators have to be defined on both arches.");
    ASSERT_TRUE(BarParts::Add(Locator(), Upright)(upper, Job::Silent()));
    EXPECT_TRUE(Go(lower, BarParts::Locators, BarParts::Slots));
}

TEST(BarParts, DontCutTheBarApart) {
    BarDesign design = StraightBar();
    ml::frame low = Upright;
    // 1 mm below the underside of the bar at -6. With a height of 10 the slot reaches from -7 to
    // 3, through the whole height of the bar.
    low.origin = {0, 0, -7};
    ASSERT_TRUE(BarParts::Add(Locator(), low)(design, Job::Silent()));
    ASSERT_TRUE(Go(design, BarParts::Locators, BarParts::Slots));
    ASSERT_TRUE(BarParts::ShapeSlots({.Height = 10}, {})(design, Job::Silent()));
    const double before = design.Mesh(BarRoles::Merged, 34)->ComputeVolume();
    const Status cut = Go(design, BarParts::Slots, BarParts::LocatorMarginLines);
    ASSERT_FALSE(cut);
    EXPECT_EQ(cut.error().text, "Locator 1: it would cut the bar into pieces.");
    // Compared without a tolerance: after a refusal the bar must be the very same mesh, not one
    // that was cut and mended.
    EXPECT_EQ(design.Mesh(BarRoles::Merged, 34)->ComputeVolume(), before);
}

TEST(Bars, KeepTheirHollowsAndWhatStandsBesideTheirTeeth) {
    BarDesign design;
    for (const auto& [tooth, x] : {std::pair(34, -20.f), {44, 20.f}}) {
        // Looking the tooth up is enough to create its entry in the map.
        design.teeth[tooth];
        // Four points 1 mm around the tooth's place on the x axis, which tell SetBodies where each
        // tooth is.
        design.margins[tooth].points = {{x, 1, 0}, {x, -1, 0}, {x, 0, 1}, {x, 0, -1}};
    }
    const xPolyDataPtr left = MakeBall(8, 5, {-20, 0, 0}), hollow = MakeBall(8, 2, {-20, 0, 0}),
                       right = MakeBall(8, 5, {20, 0, 0}), beside = MakeBall(8, 2, {30, 0, 0});
    // With its faces turned inwards the small ball is a cavity in the left one, not a body of its
    // own.
    hollow->ReversePolys();
    xPolyDataPtr all = MakePolyData();
    xMeshLibrary::MergePolys({left.get(), hollow.get(), right.get(), beside.get()}, all.get(), true, false);
    // Has to divide the four surfaces between two teeth. The cavity belongs to the ball around it,
    // and the ball at x = 30 to tooth 44 at 20, though a gap of 3 mm parts them.
    BarWorkflow::SetBodies(design, BarRoles::Merged, std::move(all));
    const double large = left->ComputeVolume(), small = hollow->ComputeVolume();
    ASSERT_TRUE(design.Mesh(BarRoles::Merged, 34) && design.Mesh(BarRoles::Merged, 44));
    // Tooth 34 loses the volume of the cavity. Tooth 44 gains as much, since the ball beside it
    // has the same size.
    EXPECT_NEAR(design.Mesh(BarRoles::Merged, 34)->ComputeVolume(), large - small, 0.1);
    EXPECT_NEAR(design.Mesh(BarRoles::Merged, 44)->ComputeVolume(), large + small, 0.1);
}
