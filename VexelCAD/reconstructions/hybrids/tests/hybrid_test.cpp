#include <gtest/gtest.h>

#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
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

}  // namespace

TEST(Hybrid, IsOneBodyOnFourImplantsWithAWayToEachScrew) {
    using namespace HybridWaxup;
    const std::vector<int> row{35, 34, 33, 32, 31, 41, 42, 43, 44, 45}, carried{35, 33, 43, 45};
    phantom::HeadOptions options;
    options.missing = row;
    options.implants = carried;
    const phantom::Head head(options);
    HybridDesign design;
    for (const int tooth : row) design.teeth[tooth].type = Tooth::Type::Pontic;
    ASSERT_TRUE(HybridTeeth::Set(carried, ToothKind::ScanBodyScrew)(design, Job::Silent()));
    design.Set(Roles::Model, 0, MakeArch(head, {.triangles = 150'000}));
    const phantom::Mesh wax = head.Waxup({.teeth = row, .triangles = 120'000});
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : wax.points) points.emplace_back(p[0], p[1], p[2]);
    for (const auto& t : wax.triangles) triangles.push_back({t[0], t[1], t[2]});
    design.Set(WaxupWorkflow::Waxup, 0, MakeMesh(points, triangles));

    ASSERT_NO_FATAL_FAILURE(Go(design, {RegisterScanAbutments}));
    Place(design, head);
    ASSERT_NO_FATAL_FAILURE(
        Go(design, {WaxupEdit, SupportBottoms, Modelation, ScrewAccesses, ScrewAccessBridgeFromMergedCrowns}));
    EXPECT_EQ(design.remarks.toStdString(), "");
    xPolyData* const body = design.Mesh(CrownWorkflow::Finished, design.BodyOf(35));
    ASSERT_TRUE(body);
    EXPECT_EQ(design.TeethOf(design.BodyOf(35)), row);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
    EXPECT_EQ(body->GetNumberOfRegions(), 1);
    for (const phantom::ImplantTruth& truth : head.Truth().implants) {
        const vec3d platform(truth.platform.data()), axis(truth.axis.data());
        EXPECT_FALSE(body->polygon_tree()->first_hit({platform - axis, axis}, 0, 30)) << truth.fdi;
    }
}
