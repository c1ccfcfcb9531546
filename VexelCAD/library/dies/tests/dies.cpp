/*
 * Builds real meshes with the functions for dies, fixations, analog holes, gingiva slots and
 * support pins, and measures volumes, bounds, wall distances and overlaps. The tests around a
 * stump share one prepared jaw, which is built at first use and then just read. The others start
 * from balls, boxes or lines whose volume can be worked out by hand. Fit is judged by
 * intersection: parts that should slide past each other share next to no volume, and where they
 * should hold, the same parts share some once one is shifted.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/dies/AnalogHole.h"
#include "VexelCAD/library/dies/GingivaSlot.h"
#include "VexelCAD/library/dies/SupportPin.h"
#include "VexelCAD/library/dies/xStumpDie.h"
#include "VexelCAD/library/dies/xStumpFixation.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/library/volume/tests/arch.h"

using ml::vec3d;

namespace {

// Works on a deep copy, so the mesh passed in stays where it is. PointsModified follows the loop
// because the points are written directly, behind the mesh's back. With a zero way it is a plain
// copy.
xPolyDataPtr Moved(xPolyData* mesh, const vec3d& way) {
    xPolyDataPtr moved = MakePolyData();
    moved->DeepCopy(mesh);
    for (vec3f& p : moved->Points()) p += vec3f(way);
    moved->PointsModified();
    return moved;
}

// Combine leaves its result in its first mesh, so a copy of `one` goes in. Bodies that lie apart
// leave no polygons, which counts as 0 without asking for a volume.
double SharedVolume(xPolyData* one, xPolyData* other) {
    const xPolyDataPtr shared = Moved(one, {});
    const Status done = xMeshLibrary::Combine(shared.get(), other, BooleanIntersection, Job::Silent());
    EXPECT_TRUE(done) << done.error().text;
    return shared->HasPointsPolys() ? shared->ComputeVolume() : 0;
}

struct Prepared {
    std::vector<vec3f> margin;
    xModelBuilder::ModelShape shape;
    xModelBuilder::ModelBase base;
    ModelFloor floor;
};

// The static local is filled once by the lambda, so tests get the same jaw in whatever order they
// run and must not change it.
const Prepared& Stump35() {
    static const Prepared prepared = [] {
        phantom::HeadOptions options;
        options.stumps = {35};
        const phantom::Head head(options);
        Prepared made;
        for (const auto& p : head.Truth().margins.front().line) made.margin.emplace_back(p.data());
        made.shape.Up = {0, 0, 1};
        auto base = xModelBuilder::CreateBase(MakeArch(head, {.triangles = 15'000}).get(), {}, made.shape);
        EXPECT_TRUE(base) << base.error().text;
        made.base = std::move(*base);
        // Read from made.base, since the line above has already moved the contents out of `base`.
        made.floor = {made.base.Up, made.base.Floor};
        return made;
    }();
    return prepared;
}

}  // namespace

// Cuts the die from the jaw's base, finishes the model with the matching socket, and then treats
// both as printed parts: each closed and in one piece, free to slide, and apart by the gap.
TEST(StumpDie, ComesOutOfItsSocketAndSitsWithItsGap) {
    const Prepared& jaw = Stump35();
    constexpr float gap = 0.15f;
    TStumpDieParams slanting{.ReductionOffset = 0.6f}, grooved{.MarginExtrusion = 0.3f,
                                                               .DitchWidth = 0.7f,
                                                               .DitchDeepness = 0.35f,
                                                               .WithConcavity = true,
                                                               .WithDiePin = true};
    const vec3d tilted = normalized(vec3d(0.15, 0.05, 1));
    for (const auto& [name, params, out] : {std::tuple{"plain", TStumpDieParams(), jaw.floor.up},
                                            {"slanting, tilted", slanting, tilted},
                                            {"on a pin, tilted", {.ReductionOffset = 0.6f, .WithDiePin = true}, tilted},
                                            {"grooved", grooved, jaw.floor.up}}) {
        SCOPED_TRACE(name);
        const auto die = xStumpDie::Make(jaw.margin, out, jaw.floor, params);
        ASSERT_TRUE(die) << die.error().text;
        const auto part = die->GetStumpDieMesh(jaw.base.Body.get());
        ASSERT_TRUE(part) << part.error().text;
        xModelBuilder::ModelShape shape = jaw.shape;
        // Of the four cases just "plain" gets a shell: the others have a concavity or a reduction
        // offset of 0.6.
        shape.Shell = !params.WithConcavity && params.ReductionOffset == 0;
        const xPolyDataPtr socket = die->GetSocketMesh(gap);
        const auto model =
            xModelBuilder::FinishModel(jaw.base, {{.Name = "35", .Body = socket.get(), .IsThrough = true}}, shape);
        ASSERT_TRUE(model) << model.error().text;
        for (xPolyData* const body : {part->get(), model->get()}) {
            EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
            EXPECT_EQ(body->GetNumberOfRegions(), 1);
        }
        EXPECT_GT((*part)->ComputeVolume(), 200);
        // Lifts the die along its own way out, which isn't the floor's in the tilted cases. The
        // seat itself, 0, is tested too. The limit of 1e-4 leaves room for rounding in the
        // intersection.
        for (const double lifted : {0., 0.4, 3., 9.})
            EXPECT_LT(SharedVolume(Moved(part->get(), die->GetDirection() * lifted).get(), model->get()), 1e-4)
                << lifted << " mm above its seat";

        // Half way down there are plain walls on either side.
        const auto inner = (*part)->polygon_tree(), outer = (*model)->polygon_tree();
        // The bottom frame has its z along the way out, so this is a point on the die's axis, 5 mm
        // above its bottom.
        const vec3d middle(die->GetBottomFrame().Out({0, 0, 5}));
        for (int i = 0; i < 12; ++i) {
            // The cross product is at right angles to the way out, so each ray meets the wall
            // squarely. The angle is i in radians, which never repeats a direction over the 12
            // steps.
            const vec3d side = normalized(cross(die->GetDirection(), vec3d(std::cos(i), std::sin(i), 0.1)));
            const auto hit = inner->first_hit({middle, side});
            ASSERT_TRUE(hit);
            // The tree returns a squared distance. GetSocketMesh adds 0.005 to the gap, so about
            // 0.155 is measured where 0.15 is asked for, well within 0.01.
            EXPECT_NEAR(std::sqrt(outer->closest(vec3f(hit.point)).distance2), gap, 0.01);
        }
    }
}

// Covers an empty margin, a shape that is too tall, and a way out that can't be used. The last is
// no failure: Make falls back to the floor's direction.
TEST(StumpDie, TellsWhyItCantBeMade) {
    const Prepared& jaw = Stump35();
    EXPECT_FALSE(xStumpDie::Make({}, jaw.floor.up, jaw.floor, {}));
    TStumpDieParams tall{.PinHeight = 10, .WithDiePin = true};
    // The floor lies 5 mm below the first margin point, but the seat of a pin 10 high lies 0.1 +
    // 10 = 10.1 above the floor. That is about 5 mm above the margin, so Make refuses.
    const ModelFloor near{jaw.floor.up, jaw.margin.front().z - 5.};
    const auto die = xStumpDie::Make(jaw.margin, jaw.floor.up, near, tall);
    ASSERT_FALSE(die);
    EXPECT_NE(die.error().text.find("no room"), std::string::npos) << die.error().text;
    // This way lies flat, at right angles to up. Make then takes floor.up unchanged, which is why
    // the directions can be compared exactly.
    const auto turned = xStumpDie::Make(jaw.margin, {1, 0, 0}, jaw.floor, {});
    ASSERT_TRUE(turned) << turned.error().text;
    EXPECT_EQ(turned->GetDirection(), jaw.floor.up);
}

// Both lines are the same ellipse, but the hooked one leaves it after point 40, at 80 degrees, for
// two points and comes back. The radius there is about 3.04, so the spur sticks out some 0.6 mm,
// far more than the 0.05 allowed between the outlines.
TEST(StumpDie, HasNoSpurWhereItsLineTurnsBack) {
    std::vector<vec3f> line, hooked;
    for (int i = 0; i < 180; ++i) {
        const double angle = 2 * M_PI * i / 180;
        line.emplace_back(vec3d(4 * std::cos(angle), 3 * std::sin(angle), 0));
        hooked.push_back(line.back());
        if (i == 40)
            for (const float far : {1.2f, 1.21f}) hooked.push_back(line.back() * far);
    }
    const abutments::Frame frame{{}, {0, 0, 1}};
    const auto plain = Outline::Around(line, frame), made = Outline::Around(hooked, frame);
    ASSERT_TRUE(plain && made);
    for (std::size_t i = 0; i < plain->Radii().size(); ++i) EXPECT_NEAR(made->Radii()[i], plain->Radii()[i], 0.05) << i;
}

TEST(StumpDie, StandsAsAReplicaWithItsNameInTheFoot) {
    const Prepared& jaw = Stump35();
    const TStumpDieParams params{.SocketOffset = 1, .SocketHeight = 6};
    const auto die = xStumpDie::Make(jaw.margin, jaw.floor.up, jaw.floor, params);
    ASSERT_TRUE(die) << die.error().text;
    const auto part = die->GetStumpDieMesh(jaw.base.Body.get());
    ASSERT_TRUE(part) << part.error().text;
    const auto letter = MakeBoxes({{{-1, -0.5, -0.5}, {1, 0.5, 0.5}}}, {vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}});
    const auto blank = die->GetStumpDieReplicaMesh(part->get(), nullptr),
               named = die->GetStumpDieReplicaMesh(part->get(), letter.get());
    ASSERT_TRUE(blank && named);
    EXPECT_EQ((*named)->GetNumberOfRegions(), 1);
    // Index 4 of the bounds is the lowest z. The foot reaches SocketHeight, here 6, below the
    // bottom of the die.
    EXPECT_NEAR((*part)->GetBounds()[4] - (*named)->GetBounds()[4], 6, 0.01);
    EXPECT_NEAR((*blank)->ComputeVolume() - (*named)->ComputeVolume(), 2 * 1 * 0.5, 0.2);
    // A name 80 mm long needs a ring of more than 80 / 0.9 = 89 mm around, so laying it out fails.
    const auto wide = MakeBoxes({{{-40, -0.5, -0.5}, {40, 0.5, 0.5}}}, {vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}});
    EXPECT_FALSE(die->GetStumpDieReplicaMesh(part->get(), wide.get()));
}

// The hole is made 0.1 wider than the clip, both in the die's bottom frame. In place they must not
// overlap; with the clip 0.6 lower they must.
TEST(StumpFixation, HoldsADieFromBelow) {
    const Prepared& jaw = Stump35();
    const auto die = xStumpDie::Make(jaw.margin, jaw.floor.up, jaw.floor, {.WithFixation = true});
    ASSERT_TRUE(die) << die.error().text;
    const abutments::Frame bottom = die->GetBottomFrame();
    const xPolyDataPtr clip = xStumpFixation::MakeClip(bottom, 2, xStumpFixation::Large),
                       hole = xStumpFixation::MakeHole(bottom, 2, xStumpFixation::Large, 0.1);
    const auto solid = die->GetStumpDieMesh(jaw.base.Body.get());
    ASSERT_TRUE(solid) << solid.error().text;
    const auto part = SolidChain(Moved(solid->get(), {}), 1, Job::Silent()).Subtract("35", hole.get()).Take();
    ASSERT_TRUE(part) << part.error().text;
    EXPECT_LT(SharedVolume(clip.get(), part->get()), 1e-4);
    // Pulled, the head catches in the neck.
    EXPECT_GT(SharedVolume(Moved(clip.get(), vec3d(0, 0, -0.6)).get(), part->get()), 0.1);
}

// The ball reaches from -7 to -1. The expected volume is a column of radius 3.1, 10 + 3 high, on
// half a ball of radius 3, about 449 mm³; the tolerance of 25 covers the facets and the gap around
// the lower half.
TEST(AnalogHole, LetsTheAnalogInFromAbove) {
    const auto analog = MakeBall(40, 3, {0, 0, -4});
    const auto hole = MakeAnalogHole(analog.get(), 0.1, 10);
    ASSERT_TRUE(hole);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(hole.get()));
    EXPECT_NEAR(hole->ComputeVolume(), M_PI * (3.1 * 3.1 * (10 + 3) + 2. / 3 * 27), 25);
    const auto wall = hole->polygon_tree();
    for (const vec3f& p : analog->Points()) EXPECT_GT(wall->closest(p).distance2, 0.05 * 0.05);
    // The last argument takes the bottom that much deeper: 20 mm here.
    EXPECT_NEAR(MakeAnalogHole(analog.get(), 0.1, 10, 20)->GetBounds()[4], hole->GetBounds()[4] - 20, 1e-4);
}

TEST(GingivaSlot, FollowsALineThatBendsAroundTeeth) {
    // A horseshoe 3 mm wide, whose middle lies beside it.
    std::vector<vec3f> line;
    // Runs over half a circle in 40 steps. The outer arc goes from 0 to 180 degrees and the inner
    // one back, so the two join into one closed line without crossing.
    const auto arc = [&](double radius, int from, int way) {
        for (int i = 0; i <= 40; ++i) {
            const double angle = M_PI * (from + way * i) / 40;
            line.emplace_back(vec3d(radius * std::cos(angle), radius * std::sin(angle), 0));
        }
    };
    arc(13, 0, 1);
    arc(10, 40, -1);
    // Half the ring between the radii 13 and 10, about 108 mm². The height of 22 below is the
    // depth of 2 under the line and 20 above it.
    const double width = M_PI / 2 * (13 * 13 - 10 * 10);
    const auto slot = MakeGingivaSlot(line, {0, 0, 1}, 2, 0), piece = MakeGingivaSlot(line, {0, 0, 1}, 2, 0.1);
    ASSERT_TRUE(slot && piece);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(slot->get()));
    EXPECT_NEAR((*slot)->ComputeVolume(), width * 22, 5);
    EXPECT_LT((*piece)->ComputeVolume(), width * 21);
    for (const vec3f& p : (*piece)->Points()) {
        // Points near the top are left out: the gap is asked for at the walls and the bottom.
        if (p.z >= 19) continue;
        EXPECT_GT((*slot)->polygon_tree()->closest(p).distance2, 0.099 * 0.099);
    }
    // Moving in by 2 from both sides leaves nothing of a strip 3 mm wide.
    EXPECT_FALSE(MakeGingivaSlot(line, {0, 0, 1}, 2, 2));

    // Cones stand only where they keep clear of the edge.
    const TGingivaSlotParams cones{.Primitives = true, .Spacing = 1, .Height = 2, .BottomRadius = 1, .TopRadius = 0.5f};
    const auto held = MakeGingivaSlot(line, {0, 0, 1}, 2, 0.1, cones),
               hole = MakeGingivaSlot(line, {0, 0, 1}, 2, 0, cones);
    ASSERT_TRUE(held && hole);
    EXPECT_EQ((*hole)->GetNumberOfRegions(), 1);
    // The bottom lies at -2 and the cones reach 2 further down, to -4. With the gap of 0.1 they
    // end at -3.9.
    EXPECT_NEAR((*hole)->GetBounds()[4], -4, 0.01);
    EXPECT_NEAR((*held)->GetBounds()[4], -3.9, 0.01);
}

// The line is a square of 10 by 10 with a point at each millimetre, and the moves given at its
// corners are spread over these 40 points. They shift the bottom but not the line above.
TEST(GingivaSlot, NarrowsToABottomThatWasLedAside) {
    const std::vector<vec3f> corners{{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}},
        moves{{0, 0, 0}, {-1, 0, 0}, {-1, 0, 0}, {0, 0, 0}};
    std::vector<vec3f> line;
    for (int i = 0; i < 40; ++i)
        line.push_back(corners[i / 10] + (corners[(i / 10 + 1) % 4] - corners[i / 10]) * (i % 10 / 10.f));
    const auto moved = SpreadMoves(line, corners, moves);
    const auto slot = MakeGingivaSlot(line, {0, 0, 1}, 2, 0, {}, moved),
               piece = MakeGingivaSlot(line, {0, 0, 1}, 2, 0.1, {}, moved);
    ASSERT_TRUE(slot && piece);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(slot->get()));
    // The bottom loses 1 mm on one side and is 9 * 10 = 90 mm². Averaged with the 100 at the line
    // this gives 95 over the depth of 2, and 100 over the 20 above.
    EXPECT_NEAR((*slot)->ComputeVolume(), 95 * 2 + 100 * 20, 1);
    for (const vec3f& p : (*piece)->Points()) {
        if (p.z >= 19) continue;
        // Lower than the 0.099 of the upright slot, as one wall leans 1 mm over 2: 0.1 sideways is
        // just 0.1 * 2 / √5, about 0.089, across it.
        EXPECT_GT((*slot)->polygon_tree()->closest(p).distance2, 0.085 * 0.085);
    }
    // Raised on one side, with cones that follow it there.
    const auto raised = SpreadMoves(line, corners, std::vector<vec3f>{{0, 0, 0}, {0, 0, 1}, {0, 0, 1}, {0, 0, 0}});
    const auto bent = MakeGingivaSlot(line, {0, 0, 1}, 2, 0, {}, raised);
    ASSERT_TRUE(bent);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bent->get()));
    // The depth runs from 2 on one side to 1 on the other, 1.5 on average, plus the 20 above.
    EXPECT_NEAR((*bent)->ComputeVolume(), 100 * 21.5, 3);
    const auto held = MakeGingivaSlot(line, {0, 0, 1}, 2, 0, {.Primitives = true, .Height = 1}, raised);
    ASSERT_TRUE(held);
    EXPECT_EQ((*held)->GetNumberOfRegions(), 1);
    std::vector<vec3f> crossed(line.size());
    // Takes one side of the bottom from y = -5 to 15, past the opposite side at 5. The outline
    // then crosses itself and must be refused.
    for (int i = 0; i < 10; ++i) crossed[i].y = 20;
    EXPECT_FALSE(MakeGingivaSlot(line, {0, 0, 1}, 2, 0, {}, crossed));
}

// The balls leave 2 mm between them, from -1 to 1. Peg and hole have 0.05 of room, so they are
// apart in place but collide when the peg moves 0.3 sideways. Each half must also reach into its
// own model, or it would hold nothing.
TEST(SupportPin, HoldsBothJawsAndComesApart) {
    const auto lower = MakeBall(30, 20, {0, 0, -21}), upper = MakeBall(30, 20, {0, 0, 21});
    const auto pins = PlaceSupportPins(lower.get(), upper.get(), {});
    ASSERT_EQ(pins.size(), 4);
    for (const SupportPin& pin : pins) {
        const auto peg = MakeSupportPin(pin, upper.get(), true), hole = MakeSupportPin(pin, lower.get(), false);
        ASSERT_TRUE(peg && hole);
        EXPECT_LT(SharedVolume(peg->get(), hole->get()), 1e-4);
        EXPECT_GT(SharedVolume(Moved(peg->get(), {0.3, 0, 0}).get(), hole->get()), 0.1);
        EXPECT_GT(SharedVolume(peg->get(), upper.get()), 1);
        EXPECT_GT(SharedVolume(hole->get(), lower.get()), 1);
    }
}
