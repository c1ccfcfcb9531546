/*
 * Takes a bar on two implants through its whole workflow on an artificial jaw without teeth, and
 * measures the result. The implants get their true poses directly, so that errors of finding them
 * can't blur the measures. After that come the clearance from the gum, the merged body with its
 * screw holes, and a blockout over jaw and bar as a denture needs it. FindOffset tells how far a
 * hole is off its axis.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/bars/BarOnScanAbutments.h"
#include "VexelCAD/reconstructions/bars/BarVerification.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/steps/Implants.h"

namespace {

/// From a place to the middle of the round hole that the body has there across the axis.
double FindOffset(xPolyData* body, const ml::vec3d& place, const ml::vec3d& axis) {
    constexpr int Ways = 180;
    const ml::frame frame = ml::frame::upright(place, axis);
    const auto surface = body->polygon_tree();
    ml::vec3d sum;
    for (int i = 0; i < Ways; ++i) {
        const double angle = 2 * std::numbers::pi * (i + 0.5) / Ways;
        const ml::vec3d way = frame.x * std::cos(angle) + frame.y * std::sin(angle);
        // From a place beside the middle of a round hole the ways differ by direction. In the sum
        // the radius cancels out between opposite rays, and half the offset remains on average:
        // 0.04 mm beside it the mean is 0.02, which the return doubles.
        const auto hit = surface->first_hit({place, way}, 0, 3);
        // A gap in the wall within 3 mm gives a value that fails the check for the offset.
        if (!hit) return 99;
        sum += way * hit.t;
    }
    return 2 * length(sum) / Ways;
}

}  // namespace

TEST(Bar, BecomesOneBodyWithItsAbutmentsAndLeavesScrewsTheirWay) {
    phantom::HeadOptions options;
    options.edentulous = true;
    options.implants = {34, 36};
    const phantom::Head head(options);
    const auto& implants = head.Truth().implants;
    xDocument document("", "", "");
    document.Create({});
    BarOnScanAbutments::Register();
    // Takes the last workflow in the list, so it counts on the registration just before.
    const auto begun = Workflows::Add(Workflows::GetAll().back(),
                                      {"bar", {{34, {}}, {36, {}}}, MakeArch(head, {.triangles = 60'000}), nullptr});
    ASSERT_TRUE(begun) << begun.error().text;
    xReconstruction& workflow = **begun;
    const Act<Design> place = [&](Design& design, Job&) -> Status {
        for (const phantom::ImplantTruth& truth : implants) {
            xMarkerRegistration& found = design.implants[truth.fdi];
            found.implant = std::make_shared<xImplantLibraryEntry>();
            const ml::frame pose = ml::frame::upright(ml::vec3d(truth.platform.data()), ml::vec3d(truth.axis.data()));
            found.transform = {pose.x, pose.y, pose.z, pose.origin};
            ScanBodies::Remember(found, *design.Mesh(Roles::Model));
        }
        return {};
    };
    ASSERT_TRUE(workflow.Change("Scan Bodies", {Workflow<Design>::Any(place)}));
    for (int step = 0; step < 5; ++step) {
        // After three steps the bar is laid, but not yet merged, so its distance from the gum can
        // still be measured.
        if (step == 3) {
            const auto clear = BarWorkflow::FindClearance(BarWorkflow::TakeJaw(workflow.GetCurrent(), 0));
            ASSERT_TRUE(clear);
            EXPECT_GE(*clear, 0.97f);
        }
        const Status went = workflow.WizardNext(0);
        ASSERT_TRUE(went) << workflow.Title().toStdString() << ": " << went.error().text;
    }

    const BarDesign design = BarWorkflow::TakeJaw(workflow.GetCurrent(), 0);
    // Asks for the body at 36 alone and checks both screws on it, which also shows that the two
    // abutments have become one piece.
    xPolyData* const body = design.Mesh(BarRoles::Merged, 36);
    ASSERT_TRUE(body);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
    for (const phantom::ImplantTruth& truth : implants) {
        const ml::vec3d platform(truth.platform.data()), axis(truth.axis.data());
        // The ray runs from 1 mm below the platform to 29 mm above it and may not meet anything.
        EXPECT_FALSE(body->polygon_tree()->first_hit({platform - axis, axis}, 0, 30)) << "the screw has no way";
        for (const double height : {1., 5., 7.})  // in the abutment, and in the bar above it
            EXPECT_LT(FindOffset(body, platform + axis * height, axis), 0.05) << truth.fdi << " at " << height;
    }

    const auto measures = MeasureBar(design);
    ASSERT_TRUE(measures);
    EXPECT_GT(measures->height.least, 2);
    EXPECT_GT(measures->width.least, 2);

    // A denture can be made over it.
    const MeshPtr jaw = BarWorkflow::MakeJawWithBar(design);
    ASSERT_TRUE(jaw);
    const auto blocked = BlockOutUndercuts(jaw.get(), ml::vec3d(design.up), {});
    ASSERT_TRUE(blocked) << blocked.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(blocked->get()));
    const ml::vec3d up(design.up);
    const auto surface = (*blocked)->polygon_tree();
    for (std::size_t i = 0; i < body->Points().size(); i += 100) {
        // Starts 20 mm above a point of the bar, so a hit at 19.8 has 0.2 mm of cover. Up to 0.1
        // mm below the point is tolerated.
        const auto hit = surface->first_hit({ml::vec3d(body->Points()[i]) + up * 20., up * -1.}, 0, 40);
        ASSERT_TRUE(hit);
        EXPECT_LT(hit.t, 20.1) << "the bar sticks out of it";
    }
    for (const phantom::ImplantTruth& truth : implants) {
        const ml::vec3d axis(truth.axis.data());
        const auto hit = surface->first_hit({ml::vec3d(truth.platform.data()) + axis * 30., axis * -1.}, 0, 30);
        // Looks down from 30 mm above the platform. A hit before 23 mm lies more than 7 mm above
        // the platform, so the blockout closes over the screw's way there.
        EXPECT_TRUE(hit && hit.t < 30 - 7) << "it would reach into the way of the screw";
    }
}
