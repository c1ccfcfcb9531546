/*
 * Takes a custom abutment on a phantom head through its workflow, for two teeth in turn. Then it
 * checks the margin against gum and base, and the body and stump with a notch on each of four
 * sides.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/abutments/Notch.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/steps/tests/OnImplant.h"

using namespace AbutmentWorkflow;
using ml::vec3d;

/// Over a base that the gum hardly covers: at 46 it falls off towards the cheek, at 24 it is thin.
TEST(CustomAbutments, FillTheirGumAndCoverTheirBases) {
    for (const auto& [tooth, width] : {std::pair{46, 6.4f}, {24, 6.2f}}) {
        SCOPED_TRACE(tooth);
        phantom::HeadOptions options;
        options.implants = {tooth};
        AbutmentDesign design;
        BeginOnImplant(design, phantom::Head(options), 1);
        ASSERT_NO_FATAL_FAILURE(GoThrough(design, Table, {EmergenceProfiles, Abutments, Finished}));
        abutments::Plan plan = design.plans.at(tooth);
        const abutments::Ring margin = abutments::Sample(plan.profile.controls.back());
        EXPECT_LT(abutments::FindBareMargin(design.Mesh(Roles::Model), plan.seat, margin), 0.05);
        const abutments::Frame frame(plan.seat.platform, plan.seat.axis);
        // How far the margin reaches to either side of the axis, along the frame's y. The sum of
        // both is the width that is asked for.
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
        // Read again, as the first copy doesn't have what ShapePosts did to the design.
        plan = design.plans.at(tooth);
        // One entry in the plan for the one notch that is handed over each time.
        plan.notches.resize(1);
        xPolyData* const base = design.Mesh(Base, tooth);
        const double whole = abutments::MakeAbutment(plan, base).value()->ComputeVolume();
        for (const vec3d& way : {frame.x, frame.y, -frame.x, -frame.y}) {
            const xPolyDataPtr notch = abutments::MakeNotch(plan, {}, ml::vec3f(way));
            const auto body = abutments::MakeAbutment(plan, base, Job::Silent(), {notch.get()});
            ASSERT_TRUE(body) << body.error().text;
            EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body->get()));
            // Measured against the body without a notch, so one that misses the body fails here.
            EXPECT_LT((*body)->ComputeVolume(), whole - 0.2);
            const auto stump = abutments::MakeStump(plan, base, {notch.get()});
            ASSERT_TRUE(stump) << stump.error().text;
            // The surface of the stump, made with the notch. Points of the base higher than 1.5
            // along the axis have to be more than 0.15 away from it, which is the wall that must
            // be left.
            const ml::rtree::triangles seat((*stump)->Points(), (*stump)->Triangles());
            for (const ml::vec3f& p : base->Points())
                if (frame.In(p).z > 1.5) {
                    ASSERT_GT(seat.closest(p).distance2, 0.15f * 0.15f);
                }
        }
    }
}
