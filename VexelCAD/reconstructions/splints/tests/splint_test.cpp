/*
 * Builds splints and try-in guides from made-up jaws and measures the meshes that come out. The
 * splint tests scan a Patient whose opening and pose are given; most let MakeSplint run the
 * workflow's acts as far as a closed base, then cut it or join teeth to it. The try-in tests do
 * without a head: they fill a TryInDesign by hand and call acts on it. Acts change the design they
 * are given, so their order within a test counts, and results are read back from the design by
 * role.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/splints/SplintWorkflow.h"
#include "VexelCAD/reconstructions/splints/TryInGuide.h"

using ml::vec3d;
using teeth::ToothPose;

namespace {

/// A patient who bites that far open, and may lie turned in space.
struct Patient {
    Patient(double opening, const ToothPose& lies) : head(Options(opening)), lies(lies) {}

    static phantom::HeadOptions Options(double opening) {
        phantom::HeadOptions options;
        options.opening = opening;
        return options;
    }
    // The arch is made in the head's own space and then laid as the patient lies. Truths such as
    // tooth tips must go through `lies`, too, before they are compared with a scan.
    MeshPtr Scan(phantom::Jaw jaw) const {
        xPolyDataPtr scan = MakeArch(head, {.jaw = jaw, .triangles = 40'000});
        for (vec3f& p : scan->Points()) p = vec3f(lies(vec3d(p)));
        scan->PointsModified();
        return MeshPtr(std::move(scan));
    }
    phantom::Head head;
    ToothPose lies;
};

/// Over the teeth of one side, as far as the step "Modelation".
DentureDesign MakeSplint(const Patient& patient, bool upper, float thickness) {
    // The one tooth tells the jaw: FDI 16 stands in the upper, 36 in the lower.
    const WorkflowCase material{
        "splint", {{upper ? 16 : 36, {}}}, patient.Scan(phantom::Jaw::Lower), patient.Scan(phantom::Jaw::Upper)};
    const auto begun = SplintWorkflow::Begin(material);
    // EXPECT and not ASSERT: gtest's ASSERT returns without a value, which a function with a
    // result cannot do.
    EXPECT_TRUE(begun && begun->size() == 1);
    DentureDesign design = begun->front();
    auto ground = BlockOutUndercuts(design.Mesh(Roles::Model), design.up, {.Retention = 0, .Spacing = 0.3f});
    EXPECT_TRUE(ground) << ground.error().text;
    design.Set(Roles::BlockoutSurface, 0, std::move(*ground));
    OutlineNeeds needs;
    needs.Up = design.up;
    needs.Arch = FindArch(design.Mesh(Roles::Model), design.up);
    const vec3d side = patient.lies.Turn({1, 0, 0}), middle(design.Mesh(Roles::Model)->GetPointsCenter());
    // Keeps what lies at least 10 mm to one side of the scan's centre. That side is turned with
    // the patient, so a turned head yields the same one.
    std::erase_if(needs.Arch, [&](const vec3d& p) { return dot(p - middle, side) < 10; });
    const auto outline = ProposeOutline(design.Mesh(Roles::BlockoutSurface), needs);
    EXPECT_TRUE(outline);
    std::vector<vec3f> border(outline->begin(), outline->end());
    TDentureParams shape;
    shape.Thickness = shape.PerimeterThickness = thickness;
    const Status made = DentureWorkflow::MakeBase(design.jaw, shape, border, border)(design, Job::Silent());
    EXPECT_TRUE(made) << made.error().text;
    for (const auto& act : SplintWorkflow::Table.steps.at(SplintWorkflow::Base).ways.front().acts)
        EXPECT_TRUE(act(design, Job::Silent()));
    return design;
}

// closest() gives a squared distance, hence the root. It has no sign, so a point inside the mesh
// seems away from it, too; overlap has to be ruled out with Meet.
float Away(xPolyData& mesh, const vec3f& p) {
    return std::sqrt(mesh.polygon_tree()->closest(p).distance2);
}

}  // namespace

class Splints : public testing::TestWithParam<std::pair<bool, double>> {};

TEST_P(Splints, LieOnOneJawAndCarryTheOther) {
    const auto [upper, turn] = GetParam();
    const Patient patient(4, teeth::Rotation({1, 0.5, 0}, turn, {10, 20, 30}));
    constexpr float Thickness = 5, Gap = 0.05f;
    DentureDesign design = MakeSplint(patient, upper, Thickness);
    const MeshPtr whole = design.Shared(SplintWorkflow::Splint);
    ASSERT_TRUE(whole);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(whole.get()));
    EXPECT_EQ(whole->GetNumberOfRegions(), 1);

    std::vector<double> walls;
    const auto body = whole->polygon_tree();
    for (const phantom::ToothTruth& tooth : patient.head.Truth().teeth) {
        const vec3d tip = patient.lies(vec3d(tooth.tip.data()));
        // The ray starts 1 mm beneath the tip, so a splint right on the tooth would be hit at t =
        // 1, and t = 1.3 means 0.3 mm of room above the tip.
        const auto in = body->first_hit({tip - design.up, design.up});
        // FDI numbers below 30 are upper teeth. Those of the other jaw are left out, and so are
        // those that the splint does not cover.
        if ((tooth.fdi < 30) != upper || !in) continue;
        EXPECT_NEAR(in.t, 1, 0.3) << "from tooth " << tooth.fdi << " to the splint";
        constexpr double Within = 0.1;
        // The second ray starts 0.1 mm past the inner surface, so as not to hit that again, and
        // the 0.1 is added back. With in.t = 1.3 it starts 0.4 mm above the tip; a hit after 4.9
        // mm makes a wall of 5.
        walls.push_back(Within + body->first_hit({tip + design.up * (in.t - 1 + Within), design.up}).t);
    }
    // Without enough walls the loop below would pass with little or nothing measured.
    ASSERT_GT(walls.size(), 2);
    for (const double wall : walls) EXPECT_NEAR(wall, Thickness, 0.4);

    // Off the jaw without touching it.
    const xPolyDataPtr moved = MakePolyData();
    // A copy is moved, as the design's own splint is still to be cut where it lies.
    moved->DeepCopy(whole.get());
    // Tested at 0, 1.2, 2.4 and 3.6 mm along `up`. A splint that reached into an undercut would
    // meet the jaw on the way.
    for (int step = 0; step < 4; ++step) {
        EXPECT_FALSE(Meet(moved.get(), design.Mesh(Roles::Model))) << step;
        for (vec3f& p : moved->Points()) p += vec3f(design.up * 1.2);
        moved->PointsModified();
    }

    const auto cut = std::make_shared<int>(0);
    const Status done = SplintWorkflow::CutOcclusal({design}, Gap, 0, cut)(design, Job::Silent());
    ASSERT_TRUE(done) << done.error().text;
    EXPECT_EQ(*cut, 1);
    xPolyData &splint = *design.Mesh(SplintWorkflow::Splint), &other = *design.Mesh(SetupWorkflow::OtherJaw);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(&splint));
    EXPECT_FALSE(Meet(&splint, &other));
    // The smallest distance is bounded on both sides: above 0.08 mm the splint would not carry the
    // other jaw, below 0.02 mm the cut would have left too little room.
    float nearest = 100;
    for (const vec3f& p : splint.Points()) nearest = std::min(nearest, Away(other, p));
    EXPECT_NEAR(nearest, Gap, 0.03);
}

// The lower jaw lies as it is made, the upper one is turned, which shows whether a step takes a
// fixed axis for `up`.
INSTANTIATE_TEST_SUITE_P(Jaws, Splints, testing::Values(std::pair(false, 0.), std::pair(true, 35.)));

TEST(OrthoticBite, CarriesTheTeethThatWereRaised) {
    const Patient patient(4, {});
    DentureDesign design = MakeSplint(patient, false, 2);
    const double plain = design.Mesh(SplintWorkflow::Splint)->ComputeVolume();
    const auto& teeth = patient.head.Truth().teeth;
    const auto join = [&](int tooth, double raised) {
        const vec3d tip(std::ranges::find(teeth, tooth, &phantom::ToothTruth::fdi)->tip.data());
        // The radius is 3, so the ball's top comes to lie `raised` above the tip: for 4 it spans
        // from 2 mm beneath the tip to 4 mm above it, through a splint of 2 mm.
        design.Set(SetupWorkflow::Body, tooth, MakeBall(40, 3, vec3f(tip + design.up * (raised - 3))));
        return SplintWorkflow::OrthoticTable.steps.at(SplintWorkflow::Base)
            .ways.front()
            .acts.front()(design, Job::Silent());
    };
    ASSERT_TRUE(join(35, 4));
    xPolyData* const whole = design.Mesh(SplintWorkflow::Splint);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(whole));
    EXPECT_GT(whole->ComputeVolume(), plain + 10);
    // The ball reached 2 mm into the tooth, so this holds only if that part was taken away again.
    EXPECT_FALSE(Meet(whole, design.Mesh(Roles::Model)));
    // Raised by 20, the ball spans from 14 to 20 mm above the tip, far off the splint.
    EXPECT_FALSE(join(34, 20)) << "nothing holds it";
}

// With an opening of 0 the other jaw's teeth leave no room for a splint, so cutting has to be
// refused with a text that tells the user what to do.
TEST(Splint, IsNotCutThroughWhereTheBiteIsClosed) {
    DentureDesign design = MakeSplint(Patient(0, {}), false, 2);
    const Status done = SplintWorkflow::CutOcclusal({design}, 0, 0, std::make_shared<int>(0))(design, Job::Silent());
    ASSERT_FALSE(done);
    EXPECT_NE(done.error().text.find("Open the bite"), std::string::npos) << done.error().text;
}

TEST(Splint, IsProposedAroundAllTeethOfAScanWithHoles) {
    const Patient patient(4, {});
    auto begun = SplintWorkflow::Begin(
        {"splint", {{36, {}}}, patient.Scan(phantom::Jaw::Lower), patient.Scan(phantom::Jaw::Upper)});
    ASSERT_TRUE(begun);
    DentureDesign& design = begun->front();
    const auto propose = [&design] {
        design.contour.clear();
        auto ground = BlockOutUndercuts(design.Mesh(Roles::Model), design.up, {.Spacing = 0.3f});
        EXPECT_TRUE(ground) << ground.error().text;
        design.Set(Roles::BlockoutSurface, 0, std::move(*ground));
        EXPECT_TRUE(DentureWorkflow::ProposeContour(design, Job::Silent()));
        return design.contour;
    };
    const std::vector<vec3f> whole = propose();
    // More than 10 points, so that at least points 0 and 10 get a hole below.
    ASSERT_GT(whole.size(), 10u);
    xPolyDataPtr torn = MakePolyData();
    torn->DeepCopy(design.Mesh(Roles::Model));
    std::vector<ml::triangle_ids> kept;
    for (const auto& ids : torn->Triangles())
        if (std::ranges::none_of(whole, [&, i = 0](const vec3f& p) mutable {
                // The predicate is made anew for each triangle, so `i` starts at 0 and points 0,
                // 10, 20 and so on are compared. The holes thus lie right on the line that was
                // proposed first.
                return i++ % 10 == 0 && distance(p, torn->Points()[ids[0]]) < 1.5f;
            }))
            kept.push_back(ids);
    ASSERT_LT(kept.size(), torn->Triangles().size());
    torn->SetPolys(ml::vtk::memory::make_polys(kept));
    design.Set(Roles::Model, 0, std::move(torn));
    const auto width = [](const std::vector<vec3f>& line) {
        const auto [first, last] = std::ranges::minmax(line, {}, &vec3f::x);
        return last.x - first.x;
    };
    // Only tooth 36 was ordered, yet a line this wide spans both sides of the arch. This patient
    // is not turned, so x runs across the jaw.
    EXPECT_GT(width(whole), 45);
    EXPECT_NEAR(width(propose()), width(whole), 3);
}

/// Half of a landmark lies in the guide.
TEST(TryInGuideLandmarks, AreCutOutOfTheGuideOrStandOnIt) {
    // A ball of radius 2 has 33.5 mm³. Its centre lies on the guide's surface, which curves away
    // from it, so the part inside is a little less than half. Cutting it out changes the volume by
    // -15.5, joining it by 33.5 - 15.5 = 18.
    constexpr double Inside = 15.5, Whole = 33.5;  // of a ball of 4 mm on one of 20 mm, in mm³
    for (const bool subtract : {true, false}) {
        TryInDesign design;
        design.Subtract = subtract;
        design.Set(DentureWorkflow::Finished, 0, MakeBall(80, 10));
        const double before = design.Mesh(DentureWorkflow::Finished)->ComputeVolume();
        ASSERT_TRUE(TryInGuide::AddLandmark(design.jaw, 1, {0, 0, 10})(design, Job::Silent()));
        const Status joined = TryInGuide::JoinLandmarks(design, Job::Silent());
        ASSERT_TRUE(joined) << joined.error().text;
        xPolyData* const guide = design.Mesh(DentureWorkflow::Finished);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(guide));
        EXPECT_NEAR(guide->ComputeVolume() - before, subtract ? -Inside : Whole - Inside, 0.8);
        // This ball spans z from 28 to 32, while the guide ends at 10.
        ASSERT_TRUE(TryInGuide::AddLandmark(design.jaw, 2, {0, 0, 30})(design, Job::Silent()));
        EXPECT_FALSE(TryInGuide::JoinLandmarks(design, Job::Silent())) << "beside the guide";
    }
}

TEST(TryInGuideWalls, NeedAllLandmarksInTheirRow) {
    const std::map<int, ml::vec3f> row{
        {17, {-20, 30, 0}}, {13, {-12, 5, 0}}, {11, {-3, 0, 0}}, {23, {12, 5, 0}}, {27, {20, 30, 0}}};
    // Maps each tooth to the place in the row where its marker is put, so {13, 11} sets marker 13
    // where 11 belongs. If the act accepts the markers, the text is empty and the searches below
    // fail.
    const auto refuse = [&row](const std::map<int, int>& places) {
        TryInDesign design;
        design.jaw = xDocument::Maxilla;
        design.up = {0, 0, -1};
        for (const auto& [tooth, place] : places) design.markers.push_back({tooth, row.at(place)});
        const Status made =
            TryInGuide::Table.steps.at(TryInGuide::TeethLandmark).ways.front().acts.front()(design, Job::Silent());
        return made ? std::string() : made.error().text;
    };
    EXPECT_NE(refuse({{13, 13}, {11, 11}, {23, 23}, {27, 27}}).find("Missing: 17"), std::string::npos);
    const std::string swapped = refuse({{17, 17}, {13, 11}, {11, 13}, {23, 23}, {27, 27}});
    EXPECT_NE(swapped.find("13 and 11"), std::string::npos) << swapped;
    // Left and right are exchanged and 11 stays; the outermost pair is the one to be named.
    const std::string mirrored = refuse({{17, 27}, {13, 23}, {11, 11}, {23, 13}, {27, 17}});
    EXPECT_NE(mirrored.find("17 and 27"), std::string::npos) << mirrored;
}

/// A jaw that was moved takes all along that stands on it, but its guide fits where it was scanned.
TEST(TryInGuideWalls, MeetOnceTheLowerJawIsAligned) {
    TryInDesign upper, lower;
    upper.jaw = xDocument::Maxilla;
    upper.up = {0, 0, -1};
    upper.markers = {{17, {-20, 30, 0}}, {13, {-12, 5, 0}}, {11, {-3, 0, 0}}, {23, {12, 5, 0}}, {27, {20, 30, 0}}};
    upper.turnedPlane = {{0, 10, -15}, {0, 10, -14}};
    lower.jaw = xDocument::Mandible;
    lower.up = {0, 0, 1};
    lower.markers = {
        {47, {-19, 31, -30}}, {43, {-11, 6, -30}}, {41, {-3, 1, -30}}, {33, {12, 6, -30}}, {37, {20, 31, -30}}};
    // Its middle lies 3 mm beneath the upper plane's, and it is tilted: at x = 20 it is at z =
    // -20, 5 mm beneath the upper one. Alignment has to turn the jaw as well as shift it.
    lower.turnedPlane = {{0, 10, -18}, {0.1f, 10, -17}};
    const MeshPtr scan(MakeBall(20, 5, {3, 4, -30}));
    // Both designs hold the same mesh, the lower as its own jaw and the upper as the opposing one.
    // `scan` keeps the place before the move, so MoveJaw has to set a new mesh instead of moving
    // these points.
    lower.meshes[{Roles::Model, 0}] = upper.meshes[{SetupWorkflow::OtherJaw, 0}] = scan;
    ASSERT_GT(TryInGuide::FindGap(lower, upper), 3);
    const auto align = TryInGuide::MoveJaw(lower.jaw, TryInGuide::FindAlignment(lower, upper));
    // One act serves both designs; run on the lower one alone, it would leave the upper with an
    // outdated opposing jaw.
    for (TryInDesign* const design : {&lower, &upper}) ASSERT_TRUE(align(*design, Job::Silent()));
    EXPECT_LT(TryInGuide::FindGap(lower, upper), 0.01);
    const auto place = [](const MeshPtr& mesh) { return vec3d(mesh->GetPointsCenter()); };
    const MeshPtr moved = lower.Shared(Roles::Model);
    EXPECT_GT(distance(place(moved), place(scan)), 2);
    EXPECT_LT(distance(place(moved), place(upper.Shared(SetupWorkflow::OtherJaw))), 1e-3);
    // The moved scan stands in for a finished guide, as its centre is known before and after. The
    // step's last act has to undo the move.
    lower.meshes[{DentureWorkflow::Finished, 0}] = moved;
    ASSERT_TRUE(TryInGuide::Table.steps.at(TryInGuide::Modelation).ways.front().acts.back()(lower, Job::Silent()));
    EXPECT_LT(distance(place(lower.Shared(DentureWorkflow::Finished)), place(scan)), 1e-3);
}
