/*
 * Takes provisionals on artificial jaws with planned implants through their ways and measures the
 * bodies that come out. Two tests run the acts of the table directly on a design, without a
 * document, and put in by hand what other workflows would add, such as the bar. The last one goes
 * through the registered workflow and its guest by the labels of the ways, as a user would. Sizes
 * are in mm, and distances to a screw are taken from its axis.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/provisionals/Placing.h"
#include "VexelCAD/reconstructions/provisionals/ProvisionalWorkflow.h"
#include "VexelCAD/reconstructions/provisionals/tests/planned.h"

using namespace ProvisionalWorkflow;

namespace {

/// Two implants of a plan, with a gap between them, and the teeth in wax.
WorkflowCase Plan(bool upper) {
    // A tooth with default values isn't a pontic and gets an implant, so the outer two carry the
    // one between them.
    return upper ? PlanImplants({{15, {}}, {16, {Tooth::Type::Pontic}}, {17, {}}})
                 : PlanImplants({{35, {}}, {36, {Tooth::Type::Pontic}}, {37, {}}});
}

/// Does what the steps on that way do.
Status Go(ProvisionalDesign& design, int to) {
    // Takes the first way that leads to the wanted step, whether or not it would be offered. The
    // first act that fails ends it, and the design then keeps its old step, though not necessarily
    // its old contents.
    for (const auto& way : Table().steps.at(design.step).ways)
        if (way.to == to) {
            for (const auto& act : way.acts)
                if (Status done = act(design, Job::Silent()); !done) return done;
            design.step = to;
            return {};
        }
    return Fail(Failure::Kind::BadInput, "no way leads there");
}

ProvisionalDesign Start(const WorkflowCase& plan) {
    ProvisionalDesign design;
    // Begin returns plain crown designs. Only that part is assigned, so the fields of the
    // provisional itself, such as the cuts, have their defaults.
    static_cast<CrownDesign&>(design) = Begin(plan)->front();
    design.step = MarginLines;
    return design;
}

/// One body that comes off the bar, with a way to each screw.
void Check(const ProvisionalDesign& design, const WorkflowCase& plan) {
    xPolyData* const bridge = design.Mesh(Bridge, design.Restored().front());
    ASSERT_TRUE(bridge);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bridge));
    EXPECT_EQ(bridge->GetNumberOfRegions(), 1);
    // Its channels lie on the axes, and between it and the bar is the gap.
    const auto tree = bridge->polygon_tree();
    for (const auto& [tooth, implant] : plan.implants) {
        const ml::vec3d platform = implant.GetOrigin(), axis = implant.GetAxis();
        const double radius = design.channels.at(tooth).channel.SlotRadii;
        int walls = 0;
        for (const ml::vec3f& p : bridge->Points()) {
            const ml::vec3d way = ml::vec3d(p) - platform;
            // What remains of the way from the platform once its part along the axis is taken off
            // is the distance from the axis. With a channel of radius 1.2, a point at less than
            // 1.15 blocks the screw, and one between 1.15 and 1.25 counts as wall of the channel.
            // Enough of these prove that there is a channel, and not just no wax nearby.
            const double aside = length(way - axis * dot(way, axis));
            EXPECT_GT(aside, radius - 0.05) << "in the way of the screw of " << tooth;
            walls += std::abs(aside - radius) < 0.05;
        }
        EXPECT_GT(walls, 100);
    }
    int near = 0;
    // Squares are compared: a point of the bar counts when the bridge is less than 0.3 away.
    for (const ml::vec3f& p : design.Mesh(Bar)->Points()) near += tree->closest(p).distance2 < 0.3f * 0.3f;
    EXPECT_GT(near, 50) << "it isn't made for this bar";
    const xPolyDataPtr common = MakePolyData();
    common->DeepCopy(bridge);
    ASSERT_TRUE(xMeshLibrary::Combine(common.get(), design.Mesh(Bar), BooleanIntersection, Job::Silent()));
    // Bodies that don't meet leave an empty mesh, which counts as volume 0. A little overlap is
    // allowed for the rounding of the meshes.
    EXPECT_LT(common->HasPointsPolys() ? common->ComputeVolume() : 0, 0.05) << "the bar is in the way";
}

}  // namespace

TEST(Provisional, StandsOnPlannedImplantsWithoutABar) {
    for (const bool upper : {false, true}) {
        SCOPED_TRACE(upper ? "upper" : "lower");
        const WorkflowCase plan = Plan(upper);
        ProvisionalDesign design = Start(plan);
        const auto& [tooth, implant] = *plan.implants.begin();
        const ml::vec3d platform = implant.GetOrigin(), axis = implant.GetAxis();
        // Has to come before the next step, in which the post gets its radius from this margin.
        ASSERT_TRUE(SetMargin(tooth, {2.5f, 3})(design, Job::Silent()));
        const Status went = Go(design, SpacerSlotConstruction);
        ASSERT_TRUE(went) << went.error().text;
        TSpacerParams spacer = design.posts.at(tooth).spacer;
        spacer.BottomOffset = 0.7f;
        ASSERT_TRUE(SetSpacer(spacer, tooth)(design, Job::Silent()));
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(design.Mesh(Spacer, tooth))) << "it is printed as it is";
        ASSERT_TRUE(Go(design, ProvisionalWorkflow::WaxupBridge));
        // The margin is now the rim of the cap: the circle was set at height 3 and the spacer
        // begins 0.7 above it, so 3.7 is expected, while the radius is still 2.5.
        for (const ml::vec3f& p : design.margins.at(tooth).points) {
            const double up = dot(ml::vec3d(p) - platform, axis);
            EXPECT_NEAR(up, 3 + 0.7, 0.01);
            EXPECT_NEAR(length(ml::vec3d(p) - platform - axis * up), 2.5, 0.01);
        }
    }
}

TEST(Provisional, IsOneBodyOverItsBar) {
    for (const bool upper : {false, true}) {
        SCOPED_TRACE(upper ? "upper" : "lower");
        const WorkflowCase plan = Plan(upper);
        ProvisionalDesign design = Start(plan);
        const auto go = [&](int step) {
            const Status went = Go(design, step);
            EXPECT_TRUE(went) << "to " << step << ": " << went.error().text;
            return went.has_value();
        };
        ASSERT_TRUE(go(PillarConstruction));
        // In place of the workflow that lays the bar: a beam from pillar to pillar.
        const std::vector<int> row = design.Crowned();
        std::vector<xPolyData*> pillars;
        for (const int tooth : row) pillars.push_back(design.Mesh(Pillar, tooth));
        // The ends of the beam lie on the axes of both pillars, 1.5 above the middles of their
        // margins.
        const ml::vec3f a = FrameOf(design, row[0]).Out({0, 0, 1.5}), b = FrameOf(design, row[1]).Out({0, 0, 1.5});
        pillars.push_back(nullptr);
        // The z axis of this frame points from one pillar to the other, so the height of the bore
        // becomes the length of the beam.
        const ml::frame along = ml::frame::upright(ml::vec3d(a), ml::normalized(ml::vec3d(b - a)));
        const xPolyDataPtr beam = bars::MakeBore(
            {.PillarOffset = 0, .PillarHeight = distance(a, b), .PillarInnerRadii = 1, .PillarOuterRadii = 2}, along, 0,
            0);
        // The list holds bare pointers. The beam stays owned by its variable, which has to live
        // until the union is made.
        pillars.back() = beam.get();
        auto bar = UniteAll(pillars, Job::Silent());
        ASSERT_TRUE(bar) << bar.error().text;
        design.Set(Bar, 0, std::move(*bar));
        // Set by hand, because no way was taken that lays a bar. From here on the ways of the
        // table are used again.
        design.step = CutOptions;
        ASSERT_TRUE(go(ProvisionalWorkflow::Blockout));
        const Status blocked = MakeBlockout({.ApplyTool = false})(design, Job::Silent());
        ASSERT_TRUE(blocked) << blocked.error().text;
        ASSERT_TRUE(go(WaxupVolume));
        const Status waxed = MakeVolume(0.2f)(design, Job::Silent());
        ASSERT_TRUE(waxed) << waxed.error().text;
        ASSERT_TRUE(go(Modelation) && go(FreeFormModeling));
        Check(design, plan);
        const double whole = design.Mesh(Bridge, design.Restored().front())->ComputeVolume();
        EXPECT_GT(whole, 0.5 * plan.prosthesis->ComputeVolume());

        // Cutting back is tried on the lower jaw only, so the remarks below can name tooth 35.
        if (upper) continue;
        // Back to where the ways part, to take the other one with the same bar and wax. The
        // reduced bridge has to pass the same checks and lose more than a tenth of its volume.
        design.step = Modelation;
        ASSERT_TRUE(go(ProvisionalWorkflow::Shrink) && go(ShrunkBridge));
        Check(design, plan);
        EXPECT_LT(design.Mesh(Bridge, design.Restored().front())->ComputeVolume(), 0.9 * whole)
            << "nothing was cut back";
        EXPECT_FALSE(design.remarks.contains("35: The wall")) << design.remarks.toStdString();
        // A screw that leans out of the wax has only a thin wall around it there.
        constexpr float Beside = 3.5f;
        abutments::Plan& channel = design.channels.at(row[0]);
        // The cross product is square to both beam and axis, so the screw moves 3.5 sideways out
        // of the row and keeps its direction.
        channel.seat.platform += ml::normalized(cross(b - a, channel.seat.axis)) * Beside;
        // The volume was made around the old place of the channel and has to be made again before
        // the bridge is cut from it. The 0.2 passed here is the thickness that the remark names.
        ASSERT_TRUE(MakeVolume(0.2f)(design, Job::Silent()));
        design.step = Modelation;
        ASSERT_TRUE(go(FreeFormModeling));
        EXPECT_TRUE(design.remarks.contains("35: The wall around its screw is only 0.2 mm thick"))
            << design.remarks.toStdString();
    }
}

TEST(Provisional, GrowsAroundImplantsBesideTheMiddlesOfItsCrowns) {
    xDocument document("", "", "");
    document.Create({});
    ProvisionalWorkflow::Register();
    int asked = 0;
    // Counts the questions that name tooth 35. The count itself is the answer, so it is nonzero
    // from the first such question on.
    xReconstruction::Ask = [&](const QString& question) { return asked += question.contains(": 35"); };
    // The implants miss the middles of their crowns by 2 to one side and then to the other, and
    // each case takes a different way through the bridge.
    for (const auto& [throughGum, beside] : {std::pair(false, -2.), {true, 2.}}) {
        SCOPED_TRACE(throughGum);
        // Relies on the workflow registered above being the last in the list.
        xReconstruction& work =
            **Workflows::Add(Workflows::GetAll().back(), PlanImplants({{35, {}}, {37, {}}}, {}, {beside, 0, 0}));
        const auto go = [&](const char* way) {
            const auto ways = work.Ways();
            const auto found = std::ranges::find(ways, way, [](const auto& one) { return one.second; });
            // A label that isn't offered is passed on as -1.
            const Status went = work.WizardNext(found == ways.end() ? -1 : found->first);
            EXPECT_TRUE(went) << way << ": " << went.error().text;
        };
        go("Without Bar Creation");
        go("Next Step");
        go(throughGum ? "Emergence Profile" : "Waxup Edit");
        go("Next Step");
        go("Fully Anatomical");
        // The current reconstruction is the bridge that was opened as a guest, so its design is
        // read and not that of the provisional.
        const CrownDesign made = dynamic_cast<Reconstruction<CrownDesign>&>(work.GetCurrent()).Take().front();
        for (const int tooth : made.Crowned()) {
            xPolyData* const body = made.Mesh(CrownWorkflow::Finished, made.BodyOf(tooth));
            ASSERT_TRUE(body);
            EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
            EXPECT_GT(crowns::FindThinnestWall(body, made.Mesh(CrownWorkflow::Bottom, tooth)).thickness, 0.35) << tooth;
        }
    }
    // The count runs on over both cases.
    EXPECT_EQ(asked, 2);
    // The function is static and refers to a local count, so it has to be taken away before the
    // test ends.
    xReconstruction::Ask = {};
}
