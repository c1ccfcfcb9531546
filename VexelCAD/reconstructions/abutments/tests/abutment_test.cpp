#include <gtest/gtest.h>

#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/abutments/Notch.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/steps/Implants.h"

using namespace AbutmentWorkflow;
using ml::vec3d;

namespace {

/// A jaw with its scan body found, in a workflow without window and document.
AbutmentDesign Begin(int tooth) {
    phantom::HeadOptions options;
    options.implants = {tooth};
    const phantom::Head head(options);
    AbutmentDesign design;
    design.jaw = tooth < 30;
    design.teeth[tooth];
    const auto jaw = tooth < 30 ? phantom::Jaw::Upper : phantom::Jaw::Lower;
    design.Set(Roles::Model, 0, MakeArch(head, {.jaw = jaw, .triangles = 150'000}));
    const xImplantsDatabase libraries({"Resources/cad_implant_libraries"});
    const auto implant = std::make_shared<xImplantLibraryEntry>(*libraries.GetImplantLibraries().at(0).Leaves().at(1));
    EXPECT_TRUE(implant->LoadMeshes());
    const phantom::ImplantTruth& truth = head.Truth().implants.at(0);
    const vec3d x(truth.flat.data()), z(truth.axis.data());
    xMarkerRegistration& found = design.implants[tooth];
    found.implant = implant;
    found.transform = {x, cross(z, x), z, vec3d(truth.platform.data())};
    ScanBodies::Remember(found, *design.Mesh(Roles::Model));
    return design;
}

void Go(AbutmentDesign& design, std::initializer_list<int> steps) {
    for (const int to : steps) {
        const auto& ways = Table.steps.at(design.step).ways;
        const auto way = std::ranges::find(ways, to, &WorkflowTable::Way::to);
        ASSERT_NE(way, ways.end()) << to;
        for (const auto& act : way->acts) {
            const Status done = act(design, Job::Silent());
            ASSERT_TRUE(done) << "to " << to << ": " << done.error().text;
        }
        design.step = to;
    }
}

}  // namespace

/// Over a base that the gum hardly covers: at 46 it falls off towards the cheek, at 24 it is thin.
TEST(CustomAbutments, FillTheirGumAndCoverTheirBases) {
    for (const auto& [tooth, width] : {std::pair{46, 6.4f}, {24, 6.2f}}) {
        SCOPED_TRACE(tooth);
        AbutmentDesign design = Begin(tooth);
        ASSERT_NO_FATAL_FAILURE(Go(design, {EmergenceProfiles, Abutments, Finished}));
        abutments::Plan plan = design.plans.at(tooth);
        const abutments::Ring margin = abutments::Sample(plan.profile.controls.back());
        EXPECT_LT(abutments::FindBareMargin(design.Mesh(Roles::Model), plan.seat, margin), 0.05);
        const abutments::Frame frame(plan.seat.platform, plan.seat.axis);
        float before = 0, behind = 0;
        for (const ml::vec3f& p : margin) {
            before = std::max(before, static_cast<float>(frame.In(p).y));
            behind = std::max(behind, static_cast<float>(-frame.In(p).y));
            EXPECT_LT(design.Mesh(Gingiva)->polygon_tree()->closest(p).distance2, 0.15f * 0.15f) << "a gap in the gum";
        }
        EXPECT_GT(before + behind, width);

        // A narrow post and notches on all sides leave the base its wall.
        TAbutmentParams narrow;
        narrow.ShrinkValue = 1;
        ASSERT_TRUE(ShapePosts(narrow, tooth)(design, Job::Silent()));
        plan = design.plans.at(tooth);
        plan.notches.resize(1);
        xPolyData* const base = design.Mesh(Base, tooth);
        const double whole = abutments::MakeAbutment(plan, base).value()->ComputeVolume();
        for (const vec3d& way : {frame.x, frame.y, -frame.x, -frame.y}) {
            const xPolyDataPtr notch = abutments::MakeNotch(plan, {}, ml::vec3f(way));
            const auto body = abutments::MakeAbutment(plan, base, Job::Silent(), {notch.get()});
            ASSERT_TRUE(body) << body.error().text;
            EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body->get()));
            EXPECT_LT((*body)->ComputeVolume(), whole - 0.2);
            const auto stump = abutments::MakeStump(plan, base, {notch.get()});
            ASSERT_TRUE(stump) << stump.error().text;
            const ml::rtree::triangles seat((*stump)->Points(), (*stump)->Triangles());
            for (const ml::vec3f& p : base->Points())
                if (frame.In(p).z > 1.5) {
                    ASSERT_GT(seat.closest(p).distance2, 0.15f * 0.15f);
                }
        }
    }
}
