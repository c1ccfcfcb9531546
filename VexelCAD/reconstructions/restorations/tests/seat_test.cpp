/*
 * Runs the workflows on implants and measures what they make: the gap between crown and base, the
 * evenness of thimbles, the line where a crown is split, the shape of abutments, the room over
 * locators, and the scans with or without their markers. Begin makes a simulated jaw with one
 * implant, Go takes its design through numbered steps of a table, and the tests then call single
 * acts on the same design. The acts build on what earlier ones left there, so their order matters.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/bars/Spacer.h"
#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/ml/median.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/reconstructions/scanabutments/ScanAbutmentWorkflow.h"
#include "VexelCAD/reconstructions/steps/MarkerRemoval.h"
#include "VexelCAD/reconstructions/steps/tests/OnImplant.h"
#include "VexelCAD/reconstructions/waxups/EmergenceMargins.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupLimits.h"
#include "VexelCAD/reconstructions/waxups/WaxupThimbles.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using ml::vec3d;

namespace {

/// A jaw with its scan bodies found, in a workflow without window and document.
ScanAbutmentDesign Begin(int tooth) {
    phantom::HeadOptions options;
    options.implants = {tooth};
    options.missing.push_back(tooth);
    const phantom::Head head(options);
    ScanAbutmentDesign design;
    design.Set(WaxupWorkflow::Waxup, 0, ToMesh(head.Waxup({.teeth = {tooth}})));
    BeginOnImplant(design, head);
    return design;
}

// The numbers belong to the table that is passed: the margins are step 2 on implants, but step 1
// in the waxed workflow. So a test's enum fits only its own table.
void Go(CrownDesign& design, std::initializer_list<int> steps,
        const WorkflowTable& table = Restorations::Table(Restorations::OnImplants)) {
    GoThrough(design, table, steps);
}

/// Between the implant's base and the crown on it, all around.
std::vector<double> FindGaps(const CrownDesign& design, int tooth) {
    // One ray runs from the implant's axis out to the crown, the other from 15 outside in to the
    // base, and both hits are fractions of 15. With the crown at 2.1 and the base at 2.0 they are
    // 0.14 and 0.8667, and 15 * (0.14 + 0.8667 - 1) gives 0.1. A negative gap means that the base
    // cuts into the crown. Six heights with 32 angles give at most 192 gaps; a direction where a
    // ray misses is left out.
    constexpr double Far = 15;
    const teeth::ToothPose& pose = *design.implants.at(tooth).transform;
    const auto crown = design.Mesh(Finished, tooth)->polygon_tree(),
               base = design.Mesh(Roles::Support, tooth)->polygon_tree();
    std::vector<double> gaps;
    for (double up = 1; up < 4; up += 0.5)
        for (double angle = 0; angle < 2 * M_PI; angle += 0.2) {
            const vec3d middle = pose({0, 0, up}), way = pose.Turn({std::cos(angle), std::sin(angle), 0});
            const auto wall = crown->first_hit({middle, way * Far}, 0, 1);
            const auto post = base->first_hit({middle + way * Far, way * -Far}, 0, 1);
            if (wall && post) gaps.push_back(Far * (wall.t + post.t - 1));
        }
    return gaps;
}

}  // namespace

TEST(ScanAbutments, CarryCrownsThatFitAlsoAfterATurn) {
    enum Step : int { Placement = 1, Margins = 2, Profiles = 4, Modelled = 5, Screws = 6, Anatomical = 7 };
    for (const int tooth : {36, 24}) {
        SCOPED_TRACE(tooth);
        ScanAbutmentDesign design = Begin(tooth);
        // An ASSERT in a helper leaves only the helper. ASSERT_NO_FATAL_FAILURE ends the test as
        // well, so no later step runs on a half-made design.
        ASSERT_NO_FATAL_FAILURE(Go(design, {Placement, Margins, Profiles, Modelled}));
        // Only this tooth is turned, after its crown is modelled and before the screw accesses.
        // TurnSupports has to come after Rotate to bring the supports along; 24 shows the fit
        // without a turn.
        if (tooth == 36) {
            ASSERT_TRUE(ScanBodies::Rotate(tooth, 40)(design, Job::Silent()));
            const Status followed = ScanAbutmentWorkflow::TurnSupports(design, Job::Silent());
            ASSERT_TRUE(followed) << followed.error().text;
        }
        ASSERT_NO_FATAL_FAILURE(Go(design, {Screws, Anatomical}));
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(design.Mesh(Finished, tooth)));
        std::vector<double> gaps = FindGaps(design, tooth);
        ASSERT_GT(gaps.size(), 150u);
        EXPECT_GT(std::ranges::min(gaps), -0.01) << "the base doesn't get in";
        EXPECT_LT(ml::median(gaps), 0.1);
        EXPECT_LT(std::ranges::max(gaps), 0.4) << "the flat holds nothing";
    }
}

TEST(ScanAbutments, CarryThimblesWithEvenEdges) {
    enum Step : int { Margins = 1, Modelled = 4, Screws = 5, Thimbles = 21, Bridge = 26, Crowns = 27 };
    for (const int tooth : {36, 16}) {
        SCOPED_TRACE(tooth);
        ScanAbutmentDesign design = Begin(tooth);
        ASSERT_NO_FATAL_FAILURE(Go(design, {Margins, Modelled, Screws, Thimbles, Bridge, Crowns},
                                   Restorations::Table(Restorations::WaxedOnImplants)));
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(design.Mesh(Finished, tooth)));
        // Its points stand in rings, of which one is the edge towards the gum, and another one that of the top.
        const auto points = design.Mesh(WaxupThimbles::Thimble, tooth)->Points();
        float roughest = 0;
        // Compares each point with the middle of its two neighbours in the ring, which wrap round.
        // With 100 columns, point 299 is in the ring that starts at 200, and its neighbours are
        // 298 and 200. The last point of the mesh is left out.
        for (std::size_t i = 0; i + 1 < points.size(); ++i) {
            constexpr std::size_t Around = abutments::Columns;
            const std::size_t ring = i / Around * Around, at = i % Around;
            const ml::vec3f between =
                (points[ring + (at + 1) % Around] + points[ring + (at + Around - 1) % Around]) / 2.f;
            roughest = std::max(roughest, ml::distance(points[i], between));
        }
        EXPECT_LT(roughest, 0.05);
    }
}

TEST(ScanAbutments, HaveTheLowerPartOfTheirCrownsWhereTheseAreSplit) {
    enum Step : int { Placement = 1, Margins = 2, Modelled = 5, Screws = 6 };
    enum CrownStep : int { InsideParts = 1, OnAbutment = 2, Whole = 3 };
    constexpr double Above = 1.5;  // from the base's edge to the line
    for (const int tooth : {36, 24}) {
        SCOPED_TRACE(tooth);
        ScanAbutmentDesign design = Begin(tooth);
        ASSERT_NO_FATAL_FAILURE(Go(design, {Placement, Margins, Modelled, Screws}));
        EXPECT_FALSE(EmergenceMargins::Need(design, Job::Silent()));
        const vec3d up(design.DirectionOf(tooth)), x = ml::normalized(cross(up, vec3d(0, 1, 0))), y = cross(up, x);
        // All points of the line lie in one plane across the axis, 1.5 above the middle of the
        // margin, so a point's height over the line is its height over `middle`.
        const vec3d middle = vec3d(abutments::Middle(design.margins.at(tooth).points)) + up * Above;
        xMarginLine line{.tooth = tooth, .manual = true};
        for (double angle = 0; angle < 2 * M_PI; angle += 0.02) {
            const vec3d way = x * std::cos(angle) + y * std::sin(angle);
            // The ray comes from 15 outside, so that it meets the crown's outside first and not
            // its inner walls. A hit at 0.7 lies 15 * 0.3 = 4.5 from the axis.
            const auto hit =
                design.Mesh(Merged, tooth)->polygon_tree()->first_hit({middle + way * 15., way * -15.}, 0, 1);
            if (hit) line.points.emplace_back(middle + way * (15 * (1 - hit.t)));
        }
        const auto change = [&](const Act<CrownDesign>& act) {
            const Status done = act(design, Job::Silent());
            ASSERT_TRUE(done) << done.error().text;
        };
        ASSERT_NO_FATAL_FAILURE(change(EmergenceMargins::Trace(line)));
        ASSERT_NO_FATAL_FAILURE(change(EmergenceMargins::Need));
        ASSERT_NO_FATAL_FAILURE(change(WaxupAbutments::Shape({})));
        xPolyData* const abutment = design.Mesh(WaxupAbutments::Abutment, tooth);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(abutment));
        float farthest = 0;
        for (const ml::vec3f& p : line.points)
            farthest = std::max(farthest, std::sqrt(abutment->polygon_tree()->closest(p).distance2));
        EXPECT_LT(farthest, 0.25) << "it doesn't reach the line";

        // The crowns get a design of their own, so `design` keeps the abutment and the line and
        // can be shaped once more below.
        const auto crown = WaxupAbutments::BeginCrowns(design);
        crown->step = InsideParts;
        ASSERT_NO_FATAL_FAILURE(Go(*crown, {OnAbutment, Whole}, Restorations::Table(Restorations::WaxedOnAbutments)));
        xPolyData* const body = crown->Mesh(Finished, tooth);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
        const auto height = [&](const ml::vec3f& p) { return dot(vec3d(p) - middle, up); };
        EXPECT_GT(height(std::ranges::min(body->Points(), {}, height)), -0.6) << "it goes on below the line";

        ASSERT_NO_FATAL_FAILURE(change(WaxupAbutments::Shape(WaxupAbutments::Anatomical)));
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(design.Mesh(WaxupAbutments::Abutment, tooth)));
    }
}

TEST(ScanAbutments, CarryAbutmentsThatFollowTheirCrowns) {
    enum Step : int { Margins = 1, Modelled = 4, Screws = 5 };
    for (const int tooth : {36, 24}) {
        SCOPED_TRACE(tooth);
        ScanAbutmentDesign design = Begin(tooth);
        ASSERT_NO_FATAL_FAILURE(
            Go(design, {Margins, Modelled, Screws}, Restorations::Table(Restorations::WaxedOnImplants)));
        const Status shaped = WaxupAbutments::Shape(WaxupAbutments::Anatomical)(design, Job::Silent());
        ASSERT_TRUE(shaped) << shaped.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(design.Mesh(WaxupAbutments::Abutment, tooth)));
        const auto crown = design.Mesh(Merged, tooth)->polygon_tree();
        const vec3d edge(abutments::Middle(design.margins.at(tooth).points)), up(design.DirectionOf(tooth));
        std::vector<double> rooms;
        for (const ml::vec3f& p : design.Mesh(WaxupAbutments::Top, tooth)->Points())
            if (dot(vec3d(p) - edge, up) > 2) rooms.push_back(std::sqrt(crown->closest(p).distance2));
        ASSERT_GT(rooms.size(), 100u);
        EXPECT_NEAR(ml::median(rooms), WaxupAbutments::Anatomical.ShrinkValue, 0.25);
        EXPECT_GT(std::ranges::min(rooms), 0.3) << "the crown is too thin there";

        // A copy of the library's entry, so that its limits can change without touching one that
        // others may share. The other limits set here are opened wide, so the height of the post
        // decides: up to 30 passes and up to 1 fails. The design points to this same copy, so the
        // changes in the loop reach it.
        const auto maker = std::make_shared<xImplantLibraryEntry>(*design.implants.at(tooth).implant);
        maker->gingivalMarginDiameterLimit = maker->gingivalMarginHeightLimit = maker->heightAbutmentLimit = {{0, 30}};
        maker->angulationAbutmentLimit = maker->abutmentExtrusionMaxAngulation = {{0, 180}};
        design.implants.at(tooth).implant = maker;
        for (const float highest : {30.f, 1.f}) {
            maker->heightAbutmentPostLimit = {{0, highest}};
            EXPECT_EQ(WaxupLimits::NeedAbutments(design, Job::Silent()).has_value(), highest > 1) << highest;
        }
    }
}

TEST(ScanAbutments, KeepAbutmentsAsTheUserShapesThem) {
    enum Step : int { Margins = 1, Modelled = 4, Screws = 5 };
    constexpr int tooth = 36;
    constexpr float Higher = 1;
    ScanAbutmentDesign design = Begin(tooth);
    ASSERT_NO_FATAL_FAILURE(
        Go(design, {Margins, Modelled, Screws}, Restorations::Table(Restorations::WaxedOnImplants)));
    const auto change = [&](const Act<CrownDesign>& act) {
        const Status done = act(design, Job::Silent());
        ASSERT_TRUE(done) << done.error().text;
    };
    const ml::vec3f up = design.DirectionOf(tooth);
    const auto top = [&] {
        const auto height = [&](const ml::vec3f& p) { return dot(p, up); };
        return height(std::ranges::max(design.Mesh(WaxupAbutments::Abutment, tooth)->Points(), {}, height));
    };
    ASSERT_NO_FATAL_FAILURE(change(WaxupAbutments::Shape({})));
    const float before = top();
    abutments::Plan plan = design.channels.at(tooth);
    // The first two rings stay where they are, and the rest of the post rises by 1 along the axis.
    for (std::size_t ring = 2; ring < plan.post.size(); ++ring)
        for (ml::vec3f& p : plan.post[ring]) p += up * Higher;
    ASSERT_NO_FATAL_FAILURE(change(WaxupAbutments::Reshape(tooth, plan)));
    EXPECT_NEAR(top(), before + Higher, 0.1);
    // Hands the design its own plan back. The top must not rise a second time, nor fall to where
    // it was before the lift.
    ASSERT_NO_FATAL_FAILURE(change(WaxupAbutments::Reshape(tooth, design.channels.at(tooth))));
    EXPECT_NEAR(top(), before + Higher, 0.1) << "made anew for another reason";

    ASSERT_NO_FATAL_FAILURE(change(WaxupAbutments::Shape(WaxupAbutments::Anatomical)));
    plan = design.channels.at(tooth);
    plan.params.FlatTop = true;
    plan.flatTops = {WaxupAbutments::StartFlatTop(design, tooth)};
    const float flat = top() - 0.5f;  // over its base, which stays covered
    // Shifts the plane along the axis by what its origin lacks to the wanted height: with the
    // origin at 7 and `flat` at 9 it moves by 2 and ends at 9.
    plan.flatTops[0].origin += up * (flat - dot(plan.flatTops[0].origin, up));
    ASSERT_NO_FATAL_FAILURE(change(WaxupAbutments::Reshape(tooth, plan)));
    EXPECT_NEAR(top(), flat, 0.1);
}

TEST(Spacers, HaveRoomForLocators) {
    ScanAbutmentDesign design = Begin(36);
    const auto implant = std::make_shared<xImplantLibraryEntry>(*design.implants.at(36).implant);
    constexpr float Wide = 3.2f, High = 9;
    const MeshPtr locator(bars::MakeSpacer({.BottomExtRadii = Wide, .BottomIntRadii = Wide, .Height = High}, {}));
    implant->SetMesh(ImplantPart::Abutment, locator);
    design.implants.at(36).implant = implant;
    const Status made = SpacerBridge::MakeSpacers(design, Job::Silent());
    ASSERT_TRUE(made) << made.error().text;
    const auto cap = design.Mesh(Prepared, 36)->polygon_tree();
    const vec3d axis = design.implants.at(36).GetAxis(), foot(abutments::Middle(design.margins.at(36).points));
    for (const ml::vec3f& p : design.Mesh(SpacerBridge::Locator, 36)->Points()) {
        // Points under the margin's middle need no cap over them. From the others a ray along the
        // axis has to meet the cap within 20.
        if (dot(vec3d(p) - foot, axis) < 0) continue;
        EXPECT_TRUE(cap->first_hit({vec3d(p), axis}, 0, 20)) << "it stands out";
    }
    const float radius = design.spacerRadius;
    ASSERT_TRUE(SpacerBridge::SetSpacers(2, 2, 5)(design, Job::Silent()));
    EXPECT_LT(design.spacerRadius, radius) << "the user knows better";

    constexpr float Edge = 2;  // above the gum, where the user clicks it
    // Heights are counted from `foot`, the margin's middle before the click, so they don't move
    // along with the margin. After SetSpacers runs again the edge must still be at 2.
    const auto above = [&](const vec3d& p) { return dot(p - foot, axis); };
    const vec3d side = ml::normalized(cross(axis, vec3d(1, 0, 0)));
    const Status lined =
        SpacerBridge::SetMargin(36, ml::vec3f(foot + axis * Edge + side * Wide))(design, Job::Silent());
    ASSERT_TRUE(lined) << lined.error().text;
    EXPECT_NEAR(above(vec3d(abutments::Middle(design.margins.at(36).points))), Edge, 0.01);
    ASSERT_TRUE(SpacerBridge::SetSpacers(2, 2, 5)(design, Job::Silent()));
    EXPECT_NEAR(above(vec3d(abutments::Middle(design.margins.at(36).points))), Edge, 0.01) << "it wanders";
}

TEST(ScanAbutments, AreGoneFromTheOtherJawsScan) {
    const ScanAbutmentDesign upper = Begin(24);
    ScanAbutmentDesign lower;
    // Both designs share one mesh, so the markers have to go from a new mesh in `lower`; the check
    // of `upper` below shows that the shared one is as before. `lower` points to `upper`, which
    // has to outlive it.
    lower.meshes[{Antagonist, 0}] = upper.Shared(Roles::Model);
    lower.opposite = &upper;
    const Status gone = ScanBodies::RemoveMarkersFromAntagonist(lower, Job::Silent());
    ASSERT_TRUE(gone) << gone.error().text;
    const teeth::ToothPose& pose = *upper.implants.at(24).transform;
    const auto hits = [&](const Design& design, const Role& role) {
        // The ray runs down the implant's axis from 30 to 6 above its origin, so it meets a marker
        // that stands up and not what lies lower.
        return bool(design.Mesh(role)->polygon_tree()->first_hit({pose({0, 0, 30}), pose.Turn({0, 0, -24})}, 0, 1));
    };
    EXPECT_TRUE(hits(upper, Roles::Model)) << "the user's scan stays as it is";
    EXPECT_FALSE(hits(lower, Antagonist));
}

TEST(ScanAbutments, StayInTheScanIfTheUserWants) {
    std::optional<float> answer;
    ScanBodies::OnRemoveMarkersFromModel = [&](const QString&, float) { return answer; };
    // The first round answers with nothing, the second with 0.4. Each begins with a new design, as
    // an agreed question is kept in it.
    for (const auto& clear : {std::optional<float>(), std::optional(0.4f)}) {
        answer = clear;
        ScanAbutmentDesign upper = Begin(24);
        const MeshPtr scan = upper.Shared(Roles::Model);
        // The first call only fails with its question. Once that is asked and put into `agreed`,
        // the second one goes through, and changes the scan only if there was an answer. The
        // pointers are compared, so a scan that stays is the very same mesh.
        const Status asked = ScanBodies::RemoveMarkers(upper, Job::Silent());
        ASSERT_FALSE(asked);
        ASSERT_TRUE(ScanBodies::AskAboutMarkers("Maxilla: " + QString::fromStdString(asked.error().text)));
        upper.agreed.insert(upper.question);
        ASSERT_TRUE(ScanBodies::RemoveMarkers(upper, Job::Silent()));
        EXPECT_EQ(upper.Shared(Roles::Model) == scan, !clear);
    }
    ScanBodies::OnRemoveMarkersFromModel = {};
}
