/*
 * Takes a hybrid of eight teeth on three diverging implants to its different ends: one body, a bar
 * with an overdenture, thimbles with crowns, and an abutment beside other crowns. The suite
 * prepares one design up to the screw accesses, and each test goes on from its own copy or begins
 * anew with other kinds of teeth. One Go runs the acts of the step table directly on a design; the
 * other drives a reconstruction by the labels of its ways. The results are then checked for closed
 * surfaces, open screw channels, self-intersections and clearance.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/bars/Overdenture.h"
#include "VexelCAD/reconstructions/crowns/ImplantClashes.h"
#include "VexelCAD/reconstructions/hybrids/HybridWaxup.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using ml::vec3d;

namespace {

// Registers an implant at each true position of the head. The kinds of the teeth and the model
// must be set before, since the first decide which library entry is taken and the second is
// dereferenced.
void Place(HybridDesign& design, const phantom::Head& head) {
    const xImplantsDatabase libraries({"Resources/cad_implant_libraries"});
    const auto leaves = libraries.GetImplantLibraries()[0].Leaves();
    for (const phantom::ImplantTruth& truth : head.Truth().implants) {
        // The first entry whose stockAbutment agrees with the kind of the tooth, so that stock
        // kinds and others each get a fitting one.
        const auto leaf = std::ranges::find_if(leaves, [&](const auto& one) {
            return one->stockAbutment == HybridTeeth::IsStock(design.KindOf(truth.fdi));
        });
        ASSERT_NE(leaf, leaves.end());
        const auto implant = std::make_shared<xImplantLibraryEntry>(**leaf);
        ASSERT_TRUE(implant->LoadMeshes());
        const vec3d x(truth.flat.data()), z(truth.axis.data());
        xMarkerRegistration& found = design.implants[truth.fdi];
        found.implant = implant;
        // The axes are the flat's direction, the cross product of the implant's axis with it, and
        // the axis itself; the platform comes last as the place.
        found.transform = {x, cross(z, x), z, vec3d(truth.platform.data())};
        ScanBodies::Remember(found, *design.Mesh(Roles::Model));
    }
}

// Does without a reconstruction: finds the way in the table, runs its acts in order and moves the
// step itself. A null step stands for the margin of the split bar, which is named by its number.
void Go(HybridDesign& design, std::initializer_list<const SharedStep*> steps) {
    const auto& table = HybridWaxup::Table();
    for (const SharedStep* const step : steps) {
        const int to = step ? *Steps::Find(table, *step) : HybridWaxup::SplitBarMargin;
        const auto& ways = table.steps.at(design.step).ways;
        // Several ways may lead to the same step. The one taken must have its condition met by the
        // design as it is now, or have none.
        const auto way = std::ranges::find_if(
            ways, [&](const auto& one) { return one.to == to && (!one.when || one.when(design)); });
        ASSERT_NE(way, ways.end()) << to;
        for (const auto& act : way->acts) {
            const Status done = act(design, Job::Silent());
            ASSERT_TRUE(done) << "to " << to << ": " << done.error().text;
        }
        // Moves on only after all acts have succeeded; the next round reads its ways from here.
        design.step = to;
    }
}

// Asks for the ways again before each label, since they depend on where the guest stands by then.
// The first one with that label is taken.
void Go(xReconstruction& guest, std::initializer_list<const char*> labels) {
    for (const char* const label : labels) {
        const auto ways = guest.Ways();
        const auto way = std::ranges::find_if(ways, [&](const auto& one) { return one.second == label; });
        ASSERT_NE(way, ways.end()) << guest.Title().toStdString() << ": " << label;
        const Status went = guest.WizardNext(way->first);
        ASSERT_TRUE(went) << guest.Title().toStdString() << ": " << went.error().text;
    }
}

/// Eight teeth on three implants that diverge, the last one beyond them, with their waxup.
class Hybrid : public testing::Test {
protected:
    static const phantom::Head& Patient() {
        static const phantom::Head head([] {
            phantom::HeadOptions options;
            options.missing = Row;
            options.implants = Carried;
            return options;
        }());
        return head;
    }
    /// With a waxup, the implants not found yet.
    static HybridDesign Begin(const std::vector<ToothKind>& kinds) {
        // All teeth start as pontics; those on implants then get their kind by position, so
        // kinds[1] goes to 43. There must be at least as many kinds as teeth in Carried.
        HybridDesign design;
        for (const int tooth : Row) design.teeth[tooth].type = Tooth::Type::Pontic;
        for (std::size_t i = 0; i < Carried.size(); ++i)
            EXPECT_TRUE(HybridTeeth::Set({Carried[i]}, kinds[i])(design, Job::Silent()));
        design.Set(Roles::Model, 0, MakeArch(Patient(), {.triangles = 50'000}));
        const phantom::Mesh wax = Patient().Waxup({.teeth = Row, .triangles = 30'000});
        std::vector<vec3f> points;
        std::vector<ml::triangle_ids> triangles;
        for (const auto& p : wax.points) points.emplace_back(p[0], p[1], p[2]);
        for (const auto& t : wax.triangles) triangles.push_back({t[0], t[1], t[2]});
        design.Set(WaxupWorkflow::Waxup, 0, MakeMesh(points, triangles));
        return design;
    }
    /// Up to the screws.
    static void SetUpTestSuite() {
        // The 3 is a count: a number doesn't convert to a ToothKind, so this makes a vector with
        // the same kind three times.
        HybridDesign design = Begin({3, ToothKind::ScanBodyScrew});
        ASSERT_NO_FATAL_FAILURE(Go(design, {&Steps::ScanBodies}));
        Place(design, Patient());
        ASSERT_NO_FATAL_FAILURE(
            Go(design, {&Steps::WaxupEdit, &Steps::BottomMargins, &Steps::Modelation, &Steps::ScrewAccesses}));
        // Reached only if all steps went well. Otherwise the design stays empty and SetUp stops
        // each test at its check of the step.
        AtScrews = design;
    }
    static void TearDownTestSuite() { AtScrews = {}; }
    void SetUp() override { ASSERT_EQ(design.step, Steps::Find(HybridWaxup::Table(), Steps::ScrewAccesses)); }
    /// One closed piece, through which each screw has its way.
    static void Check(xPolyData* body) {
        ASSERT_TRUE(body);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
        EXPECT_EQ(body->GetNumberOfRegions(), 1);
        EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(body));
        for (const phantom::ImplantTruth& truth : Patient().Truth().implants) {
            const vec3d platform(truth.platform.data()), axis(truth.axis.data());
            // The ray starts one axis length below the platform and follows the axis upwards. A
            // hit would mean that material closes the screw's way.
            EXPECT_FALSE(body->polygon_tree()->first_hit({platform - axis, axis}, 0, 30)) << truth.fdi;
        }
    }
    /// Implants that don't let the body in together are named, unless they are parallel or only one can't turn.
    static void CheckClashes(const CrownDesign& design) {
        // The widest angle between two of the true axes, in radians. Rounding can bring the dot
        // product just above 1, where acos gives no number, hence the limit. It is turned into
        // degrees for the comparison with the clashes.
        double truth = 0, most = 0;
        for (const auto& one : Patient().Truth().implants)
            for (const auto& other : Patient().Truth().implants)
                truth = std::max(truth, std::acos(std::min(1., dot(vec3d(one.axis.data()), vec3d(other.axis.data())))));
        std::set<int> named;
        for (const ImplantClash& clash : FindImplantClashes(design)) {
            named.insert({clash.tooth, clash.other});
            most = std::max(most, clash.angle);
        }
        EXPECT_EQ(named, std::set(Carried.begin(), Carried.end()));
        EXPECT_NEAR(most, truth * 180 / M_PI, 0.01);

        // Two copies that must show no clash: in one, all implants take the first one's transform;
        // in the other, only the first keeps its rotation lock. New pointers are put into the
        // copies, so the design itself stays as it was.
        CrownDesign parallel = design, round = design;
        const auto turning = std::make_shared<xImplantLibraryEntry>(*design.implants.at(Carried[0]).implant);
        turning->isWithRotationLock = false;
        for (const int tooth : Carried) {
            parallel.implants.at(tooth).transform = design.implants.at(Carried[0]).transform;
            if (tooth != Carried[0]) round.implants.at(tooth).implant = turning;
        }
        EXPECT_TRUE(FindImplantClashes(parallel).empty());
        EXPECT_TRUE(FindImplantClashes(round).empty());
    }

    // The order matters: kinds are matched to Carried by position, and the bar and the overdenture
    // are looked up under the first tooth of Row.
    inline static const std::vector<int> Row{33, 32, 31, 41, 42, 43, 44, 45}, Carried{33, 43, 44};
    inline static HybridDesign AtScrews;
    HybridDesign design = AtScrews;
};

}  // namespace

TEST_F(Hybrid, IsOneBodyOnDivergingImplants) {
    ASSERT_NO_FATAL_FAILURE(Go(design, {&Steps::Anatomical}));
    EXPECT_EQ(design.remarks.toStdString(), "");
    EXPECT_EQ(design.TeethOf(design.BodyOf(33)), Row);
    Check(design.Mesh(CrownWorkflow::Finished, design.BodyOf(33)));
    CheckClashes(design);
}

// The design goes to the margin of the split bar, whose guest makes the bar and then leads on to
// the overdenture. The bar is taken out before that, so that the finished denture can be measured
// against it.
TEST_F(Hybrid, SplitsIntoABarAndWhatGoesOverIt) {
    xDocument document{"", "", ""};
    document.Create({});
    ASSERT_NO_FATAL_FAILURE(Go(design, {nullptr}));
    const auto guest = HybridWaxup::Table().steps.at(design.step).guest({std::make_shared<HybridDesign>(design)});
    ASSERT_NO_FATAL_FAILURE(Go(*guest, {"Next Step", "Next Step", "Finish Bar"}));
    // The bar is kept to the end of the test, because the body below is a plain pointer to one of
    // its meshes.
    const BarDesign bar = BarWorkflow::TakeJaw(*guest, design.jaw);
    xPolyData* const body = bar.Mesh(BarRoles::Merged, Row.front());
    Check(body);
    CheckClashes(bar);

    ASSERT_NO_FATAL_FAILURE(Go(*guest, {"Overdenture", "Next Step", "Next Step"}));
    QString asked;
    // The callback refers to a local string, so it is put in place for this one step and cleared
    // right after.
    xReconstruction::Ask = [&](const QString& question) { return asked = question, true; };
    ASSERT_NO_FATAL_FAILURE(Go(*guest, {"Next Step"}));
    xReconstruction::Ask = {};
    EXPECT_TRUE(asked.contains("43")) << "its screw ends in the top of the waxup: " << asked.toStdString();
    const auto worn = guest->GetCurrent().Take().front();
    xPolyData* const over = worn->Mesh(Overdenture::Body, Row.front());
    ASSERT_TRUE(over);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(over));
    const double waxup = design.Mesh(WaxupWorkflow::Waxup)->ComputeVolume();
    // At least a fifth of the waxup's volume must be left, so a thin remnant would not pass as a
    // denture.
    EXPECT_GT(over->ComputeVolume(), 0.2 * waxup);
    EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(over));
    // The gap that is set is there wherever the denture is on its way.
    const auto& settings = static_cast<const OverdentureDesign&>(*worn);
    // Allows 0.03 less than the offset that is set: with an offset of 0.1, points may come as near
    // as 0.07. The search below takes the limit squared.
    const float least = settings.blockout.Offset - 0.03f;
    const auto surface = over->polygon_tree();
    for (const double lifted : {0., 0.2, 0.5, 1., 2., 4.})
        for (std::size_t i = 0; i < body->Points().size(); i += 20) {
            // Lifting the denture is the same as lowering the bar, so the bar's points are moved
            // down and the denture's search tree can be used for all heights. Every twentieth
            // point is tried.
            const vec3d place = vec3d(body->Points()[i]) - settings.up * lifted;
            ASSERT_FALSE(surface->closest(vec3f(place), least * least)) << "too near, lifted by " << lifted;
            // Distance alone would miss a point deep inside the denture. A ray from a point
            // outside a closed surface crosses it an even number of times, so an odd count means
            // within.
            ASSERT_EQ(surface->hits({place, {0.3, 0.5, 0.8}}).size() % 2, 0u) << "within it, lifted by " << lifted;
        }
}

// Only asks that the acts on the way to each of these steps succeed; the shapes are not looked at.
TEST_F(Hybrid, CarriesCrownsOnThimbles) {
    ASSERT_NO_FATAL_FAILURE(Go(design, {&Steps::Thimbles, &Steps::ThimbleBridge, &Steps::CrownsOnThimbles}));
}

TEST_F(Hybrid, HasAnAbutmentBesideOtherCrowns) {
    xDocument document{"", "", ""};
    document.Create({});
    Restorations::Register();
    // Begins anew instead of using the suite's design, because the kinds differ: a screw on 33, an
    // abutment on 43 and a stock crown on 44. The implants must be found again too, as their
    // library entries depend on the kind.
    design = Begin({ToothKind::ScanBodyScrew, ToothKind::ScanBodyAbutment, ToothKind::StockCrown});
    ASSERT_NO_FATAL_FAILURE(Go(design, {&Steps::ScanBodies}));
    ASSERT_NO_FATAL_FAILURE(Place(design, Patient()));
    ASSERT_NO_FATAL_FAILURE(Go(design, {&Steps::WaxupEdit, &Steps::InsideParts, &Steps::BottomMargins,
                                        &Steps::Modelation, &Steps::ScrewAccesses}));
    ASSERT_TRUE(WaxupAbutments::Shape(WaxupAbutments::Anatomical)(design, Job::Silent()));
    for (const int tooth : Carried)
        EXPECT_EQ(design.Mesh(WaxupAbutments::Abutment, tooth) != nullptr, tooth == 43) << tooth;
    // The guest gets a copy, so the design here keeps the directions that the finished crowns are
    // compared with below.
    const auto guest = WaxupAbutments::Open({std::make_shared<HybridDesign>(design)});
    ASSERT_NO_FATAL_FAILURE(Go(*guest, {"Next Step", "Fully Anatomical"}));
    const auto made = guest->Take().front();
    const auto& crowns = static_cast<const CrownDesign&>(*made);
    for (const int tooth : {33, 44})
        EXPECT_EQ(crowns.DirectionOf(tooth), design.DirectionOf(tooth)) << tooth << " stands as before";
    xPolyData* const body = crowns.Mesh(CrownWorkflow::Finished, crowns.BodyOf(33));
    ASSERT_TRUE(body);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
    EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(body));
}

// The kinds follow each other on the same design, so the cemented one has to come last: it drops
// the implant, and a kind after it would find none to keep.
TEST_F(Hybrid, KeepsItsImplantUnderAnotherKindOfCrown) {
    for (const auto& [kind, keeps] : {std::pair(ToothKind::ScanBodyAbutment, true),
                                      {ToothKind::ScanBodyScrew, true},
                                      {ToothKind::Cemented, false}}) {
        ASSERT_TRUE(HybridTeeth::Set({33}, kind)(design, Job::Silent()));
        EXPECT_EQ(design.implants.Registered(33) != nullptr, keeps) << static_cast<int>(kind);
    }
}
