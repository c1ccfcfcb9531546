#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/hybrids/HybridWaxup.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using ml::vec3d;

namespace {

void Place(Design& design, const phantom::Head& head) {
    const xImplantsDatabase libraries({"Resources/cad_implant_libraries"});
    const auto implant = std::make_shared<xImplantLibraryEntry>(*libraries.GetImplantLibraries()[0].Leaves().front());
    ASSERT_TRUE(implant->LoadMeshes());
    for (const phantom::ImplantTruth& truth : head.Truth().implants) {
        const vec3d x(truth.flat.data()), z(truth.axis.data());
        xMarkerRegistration& found = design.implants[truth.fdi];
        found.implant = implant;
        found.transform = {x, cross(z, x), z, vec3d(truth.platform.data())};
        ScanBodies::Remember(found, *design.Mesh(Roles::Model));
    }
}

void Go(HybridDesign& design, std::initializer_list<int> steps) {
    const auto& table = HybridWaxup::Table();
    for (const int to : steps) {
        const auto& ways = table.steps.at(design.step).ways;
        const auto way = std::ranges::find_if(
            ways, [&](const auto& one) { return one.to == to && (!one.when || one.when(design)); });
        ASSERT_NE(way, ways.end()) << to;
        for (const auto& act : way->acts) {
            const Status done = act(design, Job::Silent());
            ASSERT_TRUE(done) << "to " << to << ": " << done.error().text;
        }
        design.step = to;
    }
}

/// Eleven teeth on four implants, the last one beyond them, with their waxup.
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
    /// Up to the screws.
    void SetUp() override {
        for (const int tooth : Row) design.teeth[tooth].type = Tooth::Type::Pontic;
        ASSERT_TRUE(HybridTeeth::Set(Carried, ToothKind::ScanBodyScrew)(design, Job::Silent()));
        design.Set(Roles::Model, 0, MakeArch(Patient(), {.triangles = 100'000}));
        const phantom::Mesh wax = Patient().Waxup({.teeth = Row, .triangles = 80'000});
        std::vector<vec3f> points;
        std::vector<ml::triangle_ids> triangles;
        for (const auto& p : wax.points) points.emplace_back(p[0], p[1], p[2]);
        for (const auto& t : wax.triangles) triangles.push_back({t[0], t[1], t[2]});
        design.Set(WaxupWorkflow::Waxup, 0, MakeMesh(points, triangles));
        ASSERT_NO_FATAL_FAILURE(Go(design, {HybridWaxup::RegisterScanAbutments}));
        Place(design, Patient());
        ASSERT_NO_FATAL_FAILURE(Go(design, {HybridWaxup::WaxupEdit, HybridWaxup::SupportBottoms,
                                            HybridWaxup::Modelation, HybridWaxup::ScrewAccesses}));
    }
    /// One closed piece, through which each screw has its way.
    static void Check(xPolyData* body) {
        ASSERT_TRUE(body);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
        EXPECT_EQ(body->GetNumberOfRegions(), 1);
        for (const phantom::ImplantTruth& truth : Patient().Truth().implants) {
            const vec3d platform(truth.platform.data()), axis(truth.axis.data());
            EXPECT_FALSE(body->polygon_tree()->first_hit({platform - axis, axis}, 0, 30)) << truth.fdi;
        }
    }

    inline static const std::vector<int> Row{35, 34, 33, 32, 31, 41, 42, 43, 44, 45, 46}, Carried{35, 33, 43, 45};
    HybridDesign design;
};

}  // namespace

TEST_F(Hybrid, IsOneBodyOnFourImplants) {
    ASSERT_NO_FATAL_FAILURE(Go(design, {HybridWaxup::ScrewAccessBridgeFromMergedCrowns}));
    EXPECT_EQ(design.remarks.toStdString(), "");
    EXPECT_EQ(design.TeethOf(design.BodyOf(35)), Row);
    Check(design.Mesh(CrownWorkflow::Finished, design.BodyOf(35)));
}

TEST_F(Hybrid, SplitsIntoABarAndWhatGoesOverIt) {
    xDocument document{"", "", ""};
    document.Create({});
    ASSERT_NO_FATAL_FAILURE(Go(design, {HybridWaxup::SplitBarMargin}));
    const auto guest = HybridWaxup::Table().steps.at(design.step).guest({std::make_shared<HybridDesign>(design)});
    for (int step = 0; step < 3; ++step) {
        const Status went = guest->WizardNext(0);
        ASSERT_TRUE(went) << guest->Title().toStdString() << ": " << went.error().text;
    }
    const BarDesign bar = BarWorkflow::TakeJaw(*guest, design.jaw);
    xPolyData* const body = bar.Mesh(BarRoles::Merged, 35);
    Check(body);

    design.guest = guest.get();
    ASSERT_NO_FATAL_FAILURE(Go(design, {HybridWaxup::ScannedStructure}));
    xPolyData* const over = design.Mesh(CrownWorkflow::Finished, 35);
    ASSERT_TRUE(over);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(over));
    const double waxup = design.Mesh(WaxupWorkflow::Waxup)->ComputeVolume();
    EXPECT_GT(over->ComputeVolume(), 0.2 * waxup);
    const auto surface = over->polygon_tree();
    for (std::size_t i = 0; i < body->Points().size(); i += 50) {
        const auto near = surface->closest(body->Points()[i]);
        EXPECT_GT(near.distance2, 0.02f * 0.02f) << "it doesn't go onto the bar";
    }
}
