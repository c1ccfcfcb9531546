/*
 * Runs the waxup workflows step by step on synthetic heads, without a window, and measures the
 * meshes that come out. A Bench holds a workflow table and one design; Go performs the acts of the
 * way from the current step to the next, so a test reads as a list of step numbers that the table
 * has to connect. Where a workflow branches, a second Bench is built from the first one's design
 * and the results are checked side by side. The checks ask for closed meshes in one piece, walls
 * of a least thickness, volumes within bounds and crown edges close to the gum.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/abutments/EmergenceProfile.h"
#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/waxups/ShellWorkflow.h"
#include "VexelCAD/reconstructions/waxups/SpacerBridge.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"
#include "VexelCAD/reconstructions/waxups/WaxupShrink.h"
#include "VexelCAD/reconstructions/waxups/WaxupThimbles.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using namespace Restorations;

namespace {

// Built on the first call and shared from then on by the benches that name no patient of their
// own. It is const, so one test can't leave a changed head to the next.
const phantom::Head& Patient() {
    static const phantom::Head head = MakePrepared({35, 37});
    return head;
}

/// A waxed bridge from 35 to 37 with its margins traced, in a workflow without window and document.
class Bench {
public:
    Bench(const WorkflowTable& table, const phantom::WaxupOptions& wax) : Bench(Patient(), table, wax, 100'000) {}
    Bench(const phantom::Head& patient, const WorkflowTable& table, const phantom::WaxupOptions& wax,
          int triangles = 150'000)
        : m_table(&table) {
        // Both jaws start as null. The one that holds the teeth is filled in below, the other
        // stays null.
        WorkflowCase material{"waxup", {}, nullptr, nullptr, ToMesh(patient.Waxup(wax))};
        // A tooth whose number ends in 6 hangs between the crowns: of 35, 36 and 37 only 36
        // becomes a pontic, of 15, 16 and 17 only 16.
        for (const int tooth : wax.teeth)
            material.teeth[tooth] = {tooth % 10 == 6 ? Tooth::Type::Pontic : Tooth::Type::Crown};
        // The first tooth decides for the whole bridge: 15 is below 30 and takes the upper jaw, 35
        // the lower one. The list must therefore keep to one jaw.
        const bool isUpper = wax.teeth.front() < 30;
        (isUpper ? material.upperJaw : material.lowerJaw) =
            MakeArch(patient, {.jaw = isUpper ? phantom::Jaw::Upper : phantom::Jaw::Lower, .triangles = triangles});
        auto start = WaxupWorkflow::Begin(material);
        CrownDesign& design = *m_design;
        // Overwrites the CrownDesign part alone. What WaxupBridgeDesign adds, such as the
        // channels, keeps its defaults until the steps fill it.
        static_cast<CrownDesign&>(design) = start->front();
        const auto detection = xMarginLineDetection::Make(design.Mesh(Roles::Model));
        for (const phantom::MarginTruth& truth : patient.Truth().margins) {
            xMarginLine& line = design.margins[truth.fdi];
            line.tooth = truth.fdi;
            // Four points spread evenly over the known margin serve as seeds: of a line with 200
            // points these are 0, 50, 100 and 150. The line between them is traced on the model,
            // so the design gets a detected margin and not the exact one.
            for (std::size_t i = 0; i < 4; ++i) line.seeds.emplace_back(truth.line[truth.line.size() * i / 4].data());
            line.points = *detection->Trace(line.seeds);
        }
    }
    // Looks up the way from the current step to `to` and runs its acts in their order. The first
    // one that fails ends the walk: the step stays as it was, but what earlier acts changed in the
    // design remains. No guest is opened here, so a step that needs one depends on the test to set
    // design.guest.
    Status Go(int to) {
        CrownDesign& design = *m_design;
        for (const auto& way : m_table->steps.at(design.step).ways)
            if (way.to == to) {
                for (const auto& act : way.acts)
                    if (Status done = act(design, Job::Silent()); !done) return done;
                design.step = to;
                return {};
            }
        return Fail(Failure::Kind::BadInput, "no way leads there");
    }
    // Goes on from a copy of a design, and D stays the real type behind m_design. Channels casts
    // without a check, so it may be used only on a bench whose design is a WaxupBridgeDesign.
    template <class D>
    Bench(const WorkflowTable& table, const D& start) : m_table(&table), m_design(std::make_shared<D>(start)) {
        // Go looks its step up with at(), which throws for an unknown one. A design that brings a
        // step this table lacks thus begins at the table's first.
        if (!table.steps.count(start.step)) m_design->step = table.steps.begin()->first;
    }
    CrownDesign& design() const { return *m_design; }

private:
    const WorkflowTable* m_table;
    // The default serves the constructors that take wax options; the template one replaces it.
    // Copying a Bench copies just this pointer, and both would then work on one design. To branch
    // off, build a new Bench from the design instead.
    std::shared_ptr<CrownDesign> m_design = std::make_shared<WaxupBridgeDesign>();
};

const WaxupBridgeDesign& Channels(const Bench& bench) {
    return static_cast<const WaxupBridgeDesign&>(bench.design());
}

/// The largest between the crown's edge and the gum.
float FindGap(const CrownDesign& design, int tooth) {
    // The longest border of the inner surface counts as the crown's edge, shorter ones are left
    // out. For each of its points the nearest spot on the model is searched; distance2 is squared,
    // hence the root: 0.04 means a gap of 0.2.
    const auto gum = design.Mesh(Roles::Model)->polygon_tree();
    const crowns::sheet inside(design.Mesh(Bottom, tooth));
    float gap = 0;
    for (const ml::vec3f& p : inside.At(crowns::LongestBorder(inside)))
        gap = std::max(gap, std::sqrt(gum->closest(p).distance2));
    return gap;
}

}  // namespace

// The channel of 37 is closed on the way, that of 35 stays. Cutting back must then thin the bridge
// but spare two places: the joint between 35 and 36, and the wall around the remaining screw.
TEST(Waxup, KeepsItsJointsAndItsScrewsWhenItIsCutBack) {
    enum Step : int { Inside = 2, Modelled = 5, Screws = 6, Shrinking = 13, Cut = 14 };
    Bench bench(Table(WaxedOnBases), {.teeth = {35, 36, 37}, .open = true});
    for (const int step : {Inside, Modelled, Screws, Shrinking, Cut}) {
        const Status went = bench.Go(step);
        ASSERT_TRUE(went) << "to " << step << ": " << went.error().text;
        if (step != Screws) continue;
        // Hands 37 its own channel back with false, which closes it. This has to happen before
        // Shrinking, so that the bridge is cut back with 37 already closed.
        const Status closed =
            WaxupBridge::SetChannel(37, Channels(bench).channels.at(37).channel, false)(bench.design(), Job::Silent());
        ASSERT_TRUE(closed) << closed.error().text;
    }
    const CrownDesign& design = bench.design();
    EXPECT_EQ(MakeConstructionInfo(design, 35, "bridge.stl").count("WithoutAbutment"), 1) << "37 stays closed";
    xPolyData *const bridge = design.Mesh(Finished, 35), *const taken = design.Mesh(WaxupWorkflow::Reduction, 35);
    ASSERT_TRUE(bridge && taken) << design.remarks.toStdString();
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bridge));
    EXPECT_EQ(bridge->GetNumberOfRegions(), 1);
    // Both halves of what joins 35 and 36 are as thick as they were.
    const ml::vec3d a(design.Mesh(Crown, 35)->GetPointsCenter()), b(design.Mesh(Crown, 36)->GetPointsCenter());
    // Cuts the body with planes across the line between both crown centres, from 35 % to about 65
    // % of the way in steps of 2 %, and returns the smallest area found.
    const auto thinnest = [&](xPolyData* body) {
        double least = 1e9;
        for (double part = 0.35; part < 0.65; part += 0.02)
            least = std::min(least, bridges::SectionArea(body, a + (b - a) * part, ml::normalized(b - a)));
        return least;
    };
    // A tenth may get lost: a joint of 10 mm² in the waxup has to keep more than 9.
    EXPECT_GT(thinnest(bridge), 0.9 * thinnest(design.Mesh(WaxupWorkflow::Waxup)));
    // The wall around the screw reaches the old surface, from which the rest is 0.8 mm away.
    const auto& [platform, axis, radius] = Channels(bench).channels.at(35).seat;
    // Height above the platform, along the axis, of the highest point whose distance from the axis
    // lies between `from` and `to`. The projection is right only for an axis of unit length. With
    // no point in the ring the result is -99.
    const auto height = [&](xPolyData* body, float from, float to) {
        float highest = -99;
        for (const ml::vec3f& p : body->Points()) {
            const ml::vec3f way = p - platform;
            const float up = dot(way, axis), aside = length(way - axis * up);
            if (aside > from && aside < to) highest = std::max(highest, up);
        }
        return highest;
    };
    const float channel = Channels(bench).channels.at(35).channel.SlotRadii;
    xPolyData* const whole = design.Mesh(ShrinkBase, 35);
    // With a channel radius of, say, 1.2, this ring goes from 1.2 to 1.45 and must keep the height
    // of the uncut crown within 0.15. The next one goes from 1.6 to 1.9 and must lie more than 0.3
    // lower, which shows that the cut did take place.
    EXPECT_NEAR(height(bridge, channel, channel + 0.25f), height(whole, channel, channel + 0.25f), 0.15);
    EXPECT_LT(height(bridge, channel + 0.4f, channel + 0.7f), height(whole, channel + 0.4f, channel + 0.7f) - 0.3f);
}

TEST(Waxup, IsDesignedOnTheWay) {
    xDocument document{"", "", ""};
    document.Create({});
    Bench bench(Table(Waxed), {.teeth = {35, 36, 37}});
    CrownDesign& design = bench.design();
    // The bench comes with a waxup, so it is taken out again before the first step. The bridge
    // then has to come from the teeth that are set up in the guest.
    design.meshes.erase({WaxupWorkflow::Waxup, 0});
    ASSERT_TRUE(bench.Go(1));
    // The guest gets a copy of the design, so its work doesn't reach the bench before design.guest
    // is set below.
    const auto guest = Table(Waxed).steps.at(1).guest({std::make_shared<CrownDesign>(design)});
    const Act<SetupDesign> quickly = [](SetupDesign& one, Job&) -> Status {
        return one.blockout.ApplyTool = false, Status();
    };
    ASSERT_TRUE(dynamic_cast<Reconstruction<SetupDesign>&>(*guest).Change("Blockout", {quickly}));
    for (const int way : {1, 0, 0}) {  // with the teeth that stand there already
        const Status went = guest->WizardNext(way);
        ASSERT_TRUE(went) << guest->Title().toStdString() << ": " << went.error().text;
    }
    // A raw pointer, so the guest has to outlive the steps below. Go opens no guests; without this
    // line the steps would find none.
    design.guest = guest.get();
    for (const int step : {2, 3, 4}) {
        const Status went = bench.Go(step);
        ASSERT_TRUE(went) << "to " << step << ": " << went.error().text;
    }
    xPolyData* const bridge = design.Mesh(Finished, 35);
    ASSERT_TRUE(bridge) << design.remarks.toStdString();
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bridge));
    EXPECT_EQ(bridge->GetNumberOfRegions(), 1);
}

// Goes through two workflows in a row: abutments on their bases first, then a bridge on those
// abutments. The second is finished twice from the same modelled state, once whole and once cut
// back, to compare the volumes.
TEST(Waxup, StandsOnAbutmentsThatAreGluedOntoTheirBases) {
    Bench bench(Table(WaxedOnBases), {.teeth = {35, 36, 37}});
    for (const int step : {2, 5, 6, 9}) {
        const Status went = bench.Go(step);
        ASSERT_TRUE(went) << "to " << step << ": " << went.error().text;
    }
    const auto volume = [&](int tooth) {
        return bench.design().Mesh(WaxupAbutments::Abutment, tooth)->ComputeVolume();
    };
    const double before = volume(37);
    // Subtract is false, so this adds a ridge. Its full box would be 0.3 × 2 × 2 = 1.2 in volume;
    // the check after step 11 for 0.1 more asks only that a part of it stands out of the abutment.
    const auto ridge =
        WaxupAbutments::AddNotch(37, {.Thickness = 0.3f, .Width = 2, .Height = 2, .Subtract = false}, {0, 1, 0});
    // An entry without a body. It must be gone once step 10 and the ridge have run, so that the
    // ridge's own entry is the one that remains.
    static_cast<WaxupBridgeDesign&>(bench.design()).channels.at(37).notches = {{}};
    ASSERT_TRUE(bench.Go(10) && ridge(bench.design(), Job::Silent()));
    EXPECT_EQ(Channels(bench).channels.at(37).notches.size(), 1u) << "one that was left behind has no body";
    const Status cut = bench.Go(11);
    ASSERT_TRUE(cut) << cut.error().text;
    EXPECT_GT(volume(37), before + 0.1);
    EXPECT_TRUE(bench.Go(12)) << "nobody has changed the abutments";
    for (const int tooth : {35, 37}) {
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bench.design().Mesh(WaxupAbutments::Abutment, tooth)));
        EXPECT_GT(volume(tooth), 20);
    }
    bench.design().material.MaterialName = "Zirconia";
    // BeginCrowns reads the old design before the assignment replaces it, as the right side is
    // evaluated first. From here on `volume` would look into the new design, because it holds
    // `bench` by reference.
    bench = Bench(Table(WaxedOnAbutments), *WaxupAbutments::BeginCrowns(Channels(bench)));
    EXPECT_EQ(bench.design().material.MaterialName, "Zirconia");
    // Returns the volume besides checking the walls, so that both variants can be compared in one
    // line.
    const auto check = [](const CrownDesign& design) {
        xPolyData* const bridge = design.Mesh(Finished, 35);
        for (const int tooth : {35, 37})
            EXPECT_GT(crowns::FindThinnestWall(bridge, design.Mesh(Bottom, tooth)).thickness, 0.35) << tooth;
        EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(bridge));
        return bridge->ComputeVolume();
    };
    const Status modelled = bench.Go(2);
    ASSERT_TRUE(modelled) << modelled.error().text;
    // Copied after step 2, so both variants start from the same modelled bridge: `bench` goes to 3
    // and stays whole, `other` takes 4 and 5 and is cut back.
    Bench other(Table(WaxedOnAbutments), Channels(bench));
    const Status whole = bench.Go(3);
    ASSERT_TRUE(whole) << whole.error().text;
    for (const int step : {4, 5}) {
        const Status went = other.Go(step);
        ASSERT_TRUE(went) << "to " << step << ": " << went.error().text;
    }
    EXPECT_LT(check(other.design()), 0.95 * check(bench.design())) << "it was cut back";
}

// Makes thimbles on the stumps 15 and 17, joined by one bridge over the missing 16, and then a
// crown for each of the three teeth in the guest of step 25.
TEST(Waxup, BecomesThimblesInOnePieceWithACrownOnEach) {
    xDocument document{"", "", ""};
    document.Create({});
    const std::vector<int> teeth{15, 16, 17};
    phantom::HeadOptions options;
    options.stumps = {teeth[0], teeth[2]};
    options.missing.push_back(teeth[1]);
    const phantom::Head patient(options);
    Bench bench(patient, Table(WaxedOnBases), {.teeth = teeth, .triangles = 25'000});
    for (const int step : {2, 5, 6, 22, 24, 25}) {
        const Status went = bench.Go(step);
        ASSERT_TRUE(went) << "to " << step << ": " << went.error().text;
        if (step != 22) continue;
        // The offset has a length of about 0.18, which leans a unit direction along z by about 10
        // degrees. It gives 17 a direction of its own at step 22, before 24 and 25 are reached.
        const ml::vec3f leaning = ml::normalized(bench.design().DirectionOf(17) + ml::vec3f(0.1f, 0.15f, 0));
        const Status turned = WaxupThimbles::Redirect(17, leaning)(bench.design(), Job::Silent());
        ASSERT_TRUE(turned) << turned.error().text;
    }
    const CrownDesign& design = bench.design();
    xPolyData* const bridge = design.Mesh(Finished, teeth[0]);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bridge));
    EXPECT_EQ(bridge->GetNumberOfRegions(), 1);
    EXPECT_EQ(design.remarks, "");
    EXPECT_EQ(MakeConstructionInfo(design, teeth[0], "bridge.stl").count("<ThimbleBottom>"), 3);
    for (const int tooth : {teeth[0], teeth[2]})
        EXPECT_GT(crowns::FindThinnestWall(bridge, design.Mesh(Bottom, tooth)).thickness, 0.39) << tooth;
    Restorations::Register();
    // Opened on a copy of the finished bridge, hence only after the loop has reached step 25.
    const auto guest = Table(WaxedOnBases).steps.at(25).guest({std::make_shared<WaxupBridgeDesign>(Channels(bench))});
    for (const int choice : {0, 1}) {
        const Status went = guest->WizardNext(choice);
        ASSERT_TRUE(went) << guest->Title().toStdString() << ": " << went.error().text;
    }
    const CrownDesign crowns = dynamic_cast<Reconstruction<CrownDesign>&>(*guest).TakeJaw(design.jaw);
    for (const int tooth : teeth) {
        SCOPED_TRACE(tooth);
        xPolyData *const crown = crowns.Mesh(Finished, tooth), *const inside = crowns.Mesh(Bottom, tooth);
        ASSERT_TRUE(crown) << crowns.remarks.toStdString();
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(crown));
        EXPECT_GT(crowns::FindThinnestWall(crown, inside).thickness, 0.25);
        // The crown has to slide along its own direction onto the bridge: what stands in the way
        // of its inner surface must be less deep than TightSeat.
        EXPECT_LT(crowns::FindObstacle(inside, bridge, crowns.DirectionOf(tooth)).depth, crowns::TightSeat);
    }
}

// The implant's place comes from the phantom's known truth, not from a search in the scan. After
// three variants of the crown, the workflow is begun once more with scan bodies and gum in
// separate scans.
TEST(Waxup, IsGluedOntoSpacersOverImplants) {
    phantom::HeadOptions options;
    options.implants = {46};
    const phantom::Head head(options);
    SpacerBridgeDesign start;
    static_cast<CrownDesign&>(start) =
        WaxupWorkflow::Begin(
            {"waxup", {{46, {}}}, MakeArch(head, {.triangles = 100'000}), nullptr, ToMesh(head.Waxup({.teeth = {46}}))})
            ->front();
    start.step = 12;
    const phantom::ImplantTruth& truth = head.Truth().implants.front();
    xMarkerRegistration& found = start.implants[46];
    found.implant = std::make_shared<xImplantLibraryEntry>();
    // Builds a right-handed frame with the implant's axis as z. For an axis of (0, 0, 1), side is
    // (1, 0, 0) and the third vector (0, 1, 0), so nothing is turned. The axis must not be
    // parallel to y, or the cross product is null and has no direction.
    const ml::vec3d axis(truth.axis.data()), side = ml::normalized(ml::cross({0, 1, 0}, axis));
    found.transform = {side, ml::cross(axis, side), axis, ml::vec3d(truth.platform.data())};
    ScanBodies::Remember(found, *start.Mesh(Roles::Model));
    Bench bench(Table(WaxedOnSpacers), start);
    // ASSERT_TRUE needs a function that returns void, so this lambda has no result; a failure ends
    // the lambda, not the test.
    const auto go = [](Bench& work, std::initializer_list<int> steps) {
        for (const int step : steps) {
            const Status went = work.Go(step);
            ASSERT_TRUE(went) << "to " << step << ": " << went.error().text;
        }
    };
    go(bench, {0, 1});
    // Three variants share steps 0 and 1. `direct` goes straight to 4, 5 and 6; `bench` takes 3
    // and 5, where `cut` branches off to 7 and 8 while `bench` ends in 6. Each copy has to be
    // taken before its source walks on.
    Bench direct(Table(WaxedOnSpacers), static_cast<const SpacerBridgeDesign&>(bench.design()));
    go(direct, {4, 5});
    ASSERT_TRUE(ResetMerge()(direct.design(), Job::Silent()));
    go(direct, {6});
    EXPECT_TRUE(direct.design().Mesh(ScrewAccess, 46)) << "nobody gets at the screw";
    go(bench, {3, 5});
    Bench cut(Table(WaxedOnSpacers), static_cast<const SpacerBridgeDesign&>(bench.design()));
    go(bench, {6});
    go(cut, {7, 8});
    for (const Bench* const made : {&direct, &bench, &cut}) {
        xPolyData *const crown = made->design().Mesh(Finished, 46), *const inside = made->design().Mesh(Bottom, 46);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(crown));
        EXPECT_GT(crowns::FindThinnestWall(crown, inside).thickness, 0.39);
        // `direct` has skipped step 3, and its edge may stay up to 2 away from the gum; the other
        // two must come within 0.2.
        EXPECT_LT(FindGap(made->design(), 46), made == &direct ? 2 : 0.2) << "between the crown's edge and the gum";
    }

    // The scan bodies may be in a scan of their own. Then the gum comes from the other one.
    SpacerBridgeDesign apart = start;
    WorkflowCase scans;
    scans.lowerMarkers = start.meshes.at({Roles::Model, 0});
    // `jaw` keeps this mesh alive for the count below, since BeginOnMarkers puts the scan with the
    // markers in its place as the model.
    const MeshPtr jaw = apart.meshes[{Roles::Model, 0}] = MakeArch(phantom::Head(), {.triangles = 50'000});
    ScanBodies::BeginOnMarkers(apart, scans);
    EXPECT_EQ(apart.Mesh(Roles::Model), scans.lowerMarkers.get());
    Bench second(Table(WaxedOnSpacers), apart);
    go(second, {0});
    const double points = jaw->GetNumberOfPoints();  // some go where the spacer stands
    // A count close to that of the jaw's scan shows that step 0 has put the gum back as the model.
    // Of 25,000 points, 1,250 may be missing or added.
    EXPECT_NEAR(second.design().Mesh(Roles::Model)->GetNumberOfPoints(), points, 0.05 * points);
    EXPECT_TRUE(second.design().Mesh(Prepared, 46));
}

/// In place of the scan body of 46: a titanium base with an edge, under the gum, and a chimney.
Bench BeginOnBase() {
    constexpr int Tooth = 46, Around = 120;
    constexpr double Edge = 2.2, Deep = 0.8;
    phantom::HeadOptions options;
    options.implants = {Tooth};
    const phantom::Head head(options);
    const phantom::ImplantTruth& truth = head.Truth().implants.front();
    const abutments::Seat seat{ml::vec3f(truth.platform.data()), ml::vec3f(truth.axis.data())};
    const xPolyDataPtr scan = MakeArch(head, {.triangles = 150'000});
    // Edge + 0.3 is 2.5, wider than the widest ring of the base below, 2.35.
    const abutments::Ring gum = *abutments::FindMargin(scan.get(), seat, Edge + 0.3f, 0);
    // The origin lies 0.8 below the middle of the gum's ring, so the heights below count from the
    // edge of the base and not from the gum.
    const abutments::Frame frame(abutments::Middle(gum) - seat.axis * float(Deep), seat.axis);
    abutments::Rings rings;
    // Radius and height of the rings from bottom to top. The wall narrows from 2.35 to 2.2, steps
    // in to 1.8 just above the edge, and the chimney ends at 4.6, which is 4.6 - 0.8 = 3.8 above
    // the gum's middle. Keep the order: the margin below refers to the third ring by its index.
    for (const auto& [radius, height] :
         {std::pair(Edge + 0.15, -0.6), {Edge, -0.2}, {Edge, 0.}, {1.8, 0.02}, {1.7, 0.1}, {1.6, 4.5}, {1.3, 4.6}}) {
        abutments::Ring& ring = rings.emplace_back();
        // The rings share their count and angles, one point every 3 degrees, so point i of a ring
        // lies over point i of the one below.
        for (int i = 0; i < Around; ++i) {
            const double angle = 2 * std::numbers::pi * i / Around;
            ring.push_back(frame.Out({radius * std::cos(angle), radius * std::sin(angle), height}));
        }
    }
    const ml::vec3f top = abutments::Middle(rings.back());
    const xPolyDataPtr open = *abutments::OpenGum(scan.get(), seat, gum);
    xPolyDataPtr jaw = MakePolyData();
    // The gum was opened along its ring first, so that the base shows through it. The surface made
    // here is a temporary that lives until the merge has returned.
    xMeshLibrary::MergePolys({open.get(), abutments::MakeSurface(rings, nullptr, &top).get()}, jaw.get(), true, false);
    WaxupBridgeDesign start;
    static_cast<CrownDesign&>(start) =
        WaxupWorkflow::Begin({"waxup", {{Tooth, {}}}, std::move(jaw), nullptr, ToMesh(head.Waxup({.teeth = {Tooth}}))})
            ->front();
    // The third ring, radius 2.2 at height 0, is the edge itself. It is known exactly and needs no
    // tracing.
    start.margins[Tooth] = {.tooth = Tooth, .points = rings[2]};
    return {Table(WaxedOnBases), start};
}

// Here the margin lies below the gum, so the abutment has to pass through the narrow opening and
// widen no further than needed. The crown made on it in the second workflow must still end close
// to the gum.
TEST(Waxup, GoesThroughTheGumFromABaseBelowIt) {
    Bench bench = BeginOnBase();
    const auto go = [&](std::initializer_list<int> steps) {
        for (const int step : steps) {
            const Status went = bench.Go(step);
            ASSERT_TRUE(went) << "to " << step << ": " << went.error().text;
        }
    };
    go({2, 4, 5, 6, 9, 10, 11});
    xPolyData* const abutment = bench.design().Mesh(WaxupAbutments::Abutment, 46);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(abutment));
    EXPECT_LT(abutment->ComputeVolume(), 100) << "it is as wide as the crown";
    bench = Bench(Table(WaxedOnAbutments), *WaxupAbutments::BeginCrowns(Channels(bench)));
    go({2, 4, 5});
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bench.design().Mesh(Finished, 46)));
    EXPECT_LT(FindGap(bench.design(), 46), 0.3);
}

TEST(Waxup, IsTheJawsOwnWhereBothGetOne) {
    // 500 triangles are enough, as the checks below compare pointers and don't look at the shapes.
    const auto scan = [] { return MeshPtr(MakeArch({.triangles = 500})); };
    WorkflowCase both{"both", {{36, {}}, {16, {}}}, scan(), scan(), scan()};
    EXPECT_FALSE(WaxupWorkflow::Begin(both)) << "one for two jaws";
    both.upperProsthesis = scan();
    const auto designs = WaxupWorkflow::Begin(both);
    ASSERT_TRUE(designs && designs->size() == 2);
    // The same pointer, not just an equal mesh: the first design has to share `prosthesis`, the
    // last one `upperProsthesis`.
    EXPECT_EQ(designs->front().Shared(WaxupWorkflow::Waxup), both.prosthesis);
    EXPECT_EQ(designs->back().Shared(WaxupWorkflow::Waxup), both.upperProsthesis);
}

TEST(Waxup, IsMadeForTheUpperJaw) {
    phantom::HeadOptions options;
    options.missing = {16, 18, 28};
    options.stumps = {15, 17};
    const phantom::Head head(options);
    // The teeth 15 to 17 make the bench choose the upper arch. A second one then walks on with a
    // copy of its design, so this one can stay const.
    const Bench start(head, Table(Waxed), {.teeth = {15, 16, 17}});
    Bench bench(Table(Waxed), Channels(start));
    for (const int step : {2, 3, 4}) {
        const Status went = bench.Go(step);
        ASSERT_TRUE(went) << "to " << step << ": " << went.error().text;
    }
    xPolyData* const bridge = bench.design().Mesh(Finished, 15);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bridge));
    EXPECT_EQ(bridge->GetNumberOfRegions(), 1);
    // The stumps take their room out of the waxup, but more than 60 % of its volume has to remain.
    EXPECT_GT(bridge->ComputeVolume(), 0.6 * bench.design().Mesh(WaxupWorkflow::Waxup)->ComputeVolume());
}

/// Finished.
Bench MakeShell(const std::vector<int>& teeth) {
    const Bench solid(Table(Waxed), {.teeth = teeth});
    ShellDesign start;
    // Takes over the crowns, meshes and margins of the solid bridge; what ShellDesign adds keeps
    // its defaults.
    static_cast<CrownDesign&>(start) = solid.design();
    start.step = 4;
    Bench bench(Table(WaxedShells), start);
    // The order follows the ways of the table, not the numbers: from 5 it goes back to 0.
    for (const int step : {5, 0, 1}) {
        const Status went = bench.Go(step);
        // EXPECT and not ASSERT, because this function returns a Bench and ASSERT works only in
        // one that returns void.
        EXPECT_TRUE(went) << "to " << step << ": " << went.error().text;
    }
    return bench;
}

TEST(Waxup, BecomesAShellThatIsLinedInTheMouth) {
    const Bench single = MakeShell({35}), bench = MakeShell({35, 36, 37});
    xPolyData *const shell = bench.design().Mesh(Finished, 35), *const crown = single.design().Mesh(Finished, 35);
    ASSERT_TRUE(shell && crown);
    EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(crown));
    EXPECT_NEAR(crowns::FindThinnestWall(crown, single.design().Mesh(Bottom, 35), {}, 0.5f).thickness, 0.5, 0.02);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(shell));
    EXPECT_EQ(shell->GetNumberOfRegions(), 1);
    const double pontic = bench.design().Mesh(Whole, 36)->ComputeVolume();
    // The bridge contains the whole pontic as well as both shells, so it must have more volume
    // than 36 alone. The last check sets the upper bound: less than 90 % of the waxup, as the
    // crowns are hollow.
    EXPECT_GT(shell->ComputeVolume(), pontic);
    for (const int tooth : {35, 37})
        EXPECT_NEAR(crowns::FindThinnestWall(shell, bench.design().Mesh(Bottom, tooth), {}, 0.5f).thickness, 0.5, 0.02)
            << tooth;
    EXPECT_LT(shell->ComputeVolume(), 0.9 * bench.design().Mesh(WaxupWorkflow::Waxup)->ComputeVolume());
}
