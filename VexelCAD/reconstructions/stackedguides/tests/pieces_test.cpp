#include <gtest/gtest.h>

#include "VexelCAD/library/bars/Revolve.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyBars.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

using namespace StackedGuideWorkflow;
using ml::vec3d;

namespace {

StackedSite Site(bool isPin, const vec3d& top) {
    StackedSite site;
    site.name = isPin ? "Pin" : "46";
    site.isPin = isPin;
    site.sleeve = {top, {0, 0, -1}, {1, 0, 0}, 5, 5};
    site.holeDiameter = 2.2f;
    return site;
}

xPolyDataPtr Block(const vec3d& min, const vec3d& max) {
    return MakeBoxes({{min, max}}, {vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}});
}

xPolyDataPtr Rod(double radius, double low, double high) {
    return bars::Revolve({{0, low}, {radius, low}, {radius, high}, {0, high}}, {{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}});
}

}  // namespace

TEST(StackedPieces, PinSlidesThroughItsParametricHole) {
    StackedGuideDesign design;
    design.sites[101] = Site(true, {});
    design.sites[101].parametric = true;
    const Held held = HeldBy(design, true);
    ASSERT_EQ(held.holes.size(), 1u);
    double radius = 0;
    for (const ml::vec3f& p : held.holes.front()->Points()) radius = std::max(radius, std::hypot<double>(p.x, p.y));
    EXPECT_NEAR(2 * radius, 2.2 + 0.12, 0.01);
}

TEST(StackedPieces, RaisedTextLeavesHolesOpen) {
    for (const auto& [piece, hole, number] : {std::tuple(BoneModel, Hole, 46), {Prosthesis, Pillars, 0}}) {
        StackedGuideDesign design;
        design.sites[46] = Site(false, {});
        design.Set(hole, number, Rod(1.5, -20, 20));
        auto body = SolidChain(Block({-10, -10, -5}, {10, 10, 5}), 1, Job::Silent())
                        .Subtract("Hole", design.Mesh(hole, number))
                        .Take();
        ASSERT_TRUE(body) << body.error().text;
        const double before = (*body)->ComputeVolume();
        design.Set(piece, 0, std::move(*body));
        design.Set(Letters, 1, Block({-4, -0.5, 4.7}, {4, 0.5, 6}));
        design.texts = {{1, piece.type, false}};
        const Status written = AttachTexts(design, Job::Silent());
        ASSERT_TRUE(written) << written.error().text;
        xPolyData* const whole = design.Mesh(piece);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(whole));
        EXPECT_NEAR(whole->ComputeVolume() - before, 5, 0.2) << "of letters beside the hole";
        for (const double x : {-1.4, 0.1, 1.4})
            EXPECT_FALSE(whole->polygon_tree()->first_hit({vec3d(x, 0.05, -15), vec3d(0, 0, 1)}, 0, 40)) << x;
    }
}

/// Within a wall around it, over a base that is far beneath.
TEST(StackedPieces, SingleSleeveIsJoinedToTheGuide) {
    for (const double gap : {4., -2.}) {  // between the column and the wall
        StackedGuideDesign design;
        design.up = {0, 0, 1};
        design.sites[46] = Site(false, {0, 0, 8});
        design.sites[46].shape.Diameter = 8;
        design.Set(Bore, 46, Rod(2.6, -20, 30));
        ASSERT_TRUE(SetPlane({{20, 20, 0}, {-20, 20, 0}, {-20, -20, 0}, {20, -20, 0}})(design, Job::Silent()));
        const double inner = 4 + gap;
        auto wall = SolidChain(Block({-14, -14, 0.1}, {14, 14, 5}), 1, Job::Silent())
                        .Subtract("Inside", Block({-inner, -inner, -9}, {inner, inner, 9}).get())
                        .Take();
        ASSERT_TRUE(wall) << wall.error().text;
        design.Set(Platform, 0, std::move(*wall));
        design.Set(Base, 0, Block({-14, -14, -9}, {14, 14, -8}));
        design.Set(Clearance, 0, Block({-14, -14, -30}, {14, 14, -10}));
        ASSERT_TRUE(InitializeBars(design, Job::Silent()));
        EXPECT_EQ(design.Mesh(Bar, 101) != nullptr, gap > 0);
        const Status joined = AttachBars(design, Job::Silent());
        ASSERT_TRUE(joined) << joined.error().text;
        EXPECT_EQ(design.Mesh(Platform)->GetNumberOfRegions(), 1);
    }
}

TEST(StackedPieces, PinsKeepTheirNumbersWhenAnotherOneGoes) {
    StackedPlan plan;
    StackedSites known;
    for (const auto& [number, name] : {std::pair(103, "A"), {104, "B"}, {105, "C"}}) {
        known[number] = Site(true, {});
        known[number].name = name;
        if (number == 103) continue;
        plan.sites[number - 2] = known[number];
        plan.bodies[{Bore, number - 2 + NextBore}] = Block({}, {1, 1, number - 100.});
    }
    plan.sites[104] = Site(true, {});
    const StackedPlan same = plan.NumberedLike(known);
    EXPECT_EQ(same.sites.at(104).name, "B");
    EXPECT_EQ(same.sites.at(105).name, "C");
    EXPECT_EQ(same.sites.at(106).name, "Pin");
    EXPECT_NEAR(same.bodies.at({Bore, 105 + NextBore})->ComputeVolume(), 5, 1e-3);
}

/// Lengths still fit the same sleeve; another one begins with its own.
TEST(StackedPieces, SettingsOfSupportsOutliveAMovedPlan) {
    StackedGuideDesign design;
    design.sites[46] = Site(false, {});
    ASSERT_TRUE(InitializeImplantSupports(design, Job::Silent()));
    StackedSite chosen = design.sites[46];
    chosen.shape.Diameter = 7;
    chosen.shape.Notches = 3;
    ASSERT_TRUE(SetSupport(46, chosen, false)(design, Job::Silent()));
    for (const double diameter : {5., 9.}) {
        const auto plan = std::make_shared<StackedPlan>();
        plan->sites[46] = Site(false, {1, 2, 3});
        plan->sites[46].sleeve.Diameter = diameter;
        ASSERT_TRUE(FollowPlan(plan)(design, Job::Silent()));
        ASSERT_TRUE(InitializeImplantSupports(design, Job::Silent()));
        const StackedSite& now = design.sites.at(46);
        EXPECT_EQ(now.sleeve.Origin.x, 1);
        EXPECT_EQ(now.shape.Diameter, diameter == 5 ? 7 : 9);
        EXPECT_EQ(now.shape.Notches, diameter == 5 ? 3 : 6);
    }
}
