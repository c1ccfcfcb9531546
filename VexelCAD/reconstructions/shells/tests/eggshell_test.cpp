/*
 * Runs the abutment workflow for one implant in each jaw to its end, where egg shells are the
 * current guest, and measures the result. The abutments are read from the host designs and the
 * shells from the guest, matched by jaw and tooth. The checks cover closed bodies, wall thickness,
 * room for lining, overlap with the abutment, the screw channel and the depth in the gum.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/provisionals/tests/planned.h"
#include "VexelCAD/reconstructions/shells/EggShell.h"

using namespace CrownWorkflow;

TEST(EggShell, GoesOverAbutmentsAndGumWithWaysToTheScrews) {
    xDocument document("", "", "");
    document.Create({});
    // Must come before GetAll, whose first entry is the workflow under test.
    EggShell::Register();
    // Tilted and shifted, so that mixed up axes or origins would show in the distances below.
    const ml::frame turned = ml::frame::upright({20, -30, 40}, ml::normalized(ml::vec3d(0.5, -0.4, 0.6)));
    const teeth::ToothPose lies{turned.x, turned.y, turned.z, turned.origin};
    xReconstruction& work = **Workflows::Add(Workflows::GetAll().front(), PlanImplants({{15, {}}, {36, {}}}, lies));
    auto& abutments = dynamic_cast<Reconstruction<AbutmentDesign>&>(work);
    while (!work.Ways().empty()) {
        // The setting has to change while this panel is open, before WizardNext acts on it. The
        // comma in the lambda first assigns and then returns an empty Status, which means success.
        if (work.Panel() == "ShellBlockout") {
            const Act<AbutmentDesign> quick = [](AbutmentDesign& design, Job&) -> Status {
                return static_cast<EggShellDesign&>(design).blockout.ApplyTool = false, Status();
            };
            ASSERT_TRUE(abutments.Change("Anticipate Milling", {quick}));
        }
        // Read before the step, so a failure names the step that was left.
        const std::string from = work.Title().toStdString();
        const Status went = work.WizardNext(work.Ways().begin()->first);
        ASSERT_TRUE(went) << from << ": " << went.error().text;
    }
    for (const AbutmentDesign& host : abutments.Take()) {
        const CrownDesign shells = dynamic_cast<Reconstruction<CrownDesign>&>(work.GetCurrent()).TakeJaw(host.jaw);
        for (const auto& [tooth, plan] : host.plans) {
            SCOPED_TRACE(tooth);
            xPolyData *const shell = shells.Mesh(Finished, tooth), *const post =
                                                                       host.Mesh(AbutmentWorkflow::Abutment, tooth);
            ASSERT_TRUE(shell && post);
            for (xPolyData* const body : {shell, post}) {
                EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
                EXPECT_EQ(body->GetNumberOfRegions(), 1);
            }
            const float wall = crowns::FindThinnestWall(shell, shells.Mesh(Bottom, tooth), {}, 0.5f).thickness;
            EXPECT_GT(wall, 0.38);
            EXPECT_LT(wall, 0.52);
            // These distances have no sign: a stump point that pokes through the shell would count
            // as room too. The intersection below covers that for the abutment.
            std::vector<float> room;
            for (const ml::vec3f& p : host.Mesh(AbutmentWorkflow::Stump, tooth)->Points())
                room.push_back(std::sqrt(shell->polygon_tree()->closest(p).distance2));
            EXPECT_GT(std::ranges::min(room), 0.03) << "it sits on the abutment before it is lined";
            EXPECT_GT(std::ranges::max(room), 1) << "it isn't hollow";
            // Combine leaves its result in the first mesh, and the shell is still needed
            // afterwards, hence the copy.
            const xPolyDataPtr common = MakePolyData();
            common->DeepCopy(shell);
            ASSERT_TRUE(xMeshLibrary::Combine(common.get(), post, BooleanIntersection, Job::Silent()));
            EXPECT_FALSE(common->HasPointsPolys()) << "the abutment is in the way";
            const abutments::Frame frame(plan.seat.platform, plan.seat.axis);
            double deepest = 0, nearest = 99;
            // In the frame of the implant, x and y give the distance from its axis and z the
            // height along it. With gum at 2 and a point at 1.4 the shell is 0.6 deep, which
            // passes. Places without gum are skipped.
            for (const ml::vec3f& p : shell->Points()) {
                const ml::vec3d place = frame.In(p);
                nearest = std::min(nearest, std::hypot(place.x, place.y));
                if (const auto gum = abutments::GumHeight(host.Mesh(Roles::Model), frame, place))
                    deepest = std::max(deepest, *gum - place.z);
            }
            // The point nearest to the axis must lie on the wall of the channel. A closed channel
            // would have points closer in, and one that is too wide none as close.
            EXPECT_NEAR(nearest, plan.channel.SlotRadii, 0.05) << "of the way to the screw";
            EXPECT_LT(deepest, 1) << "it presses on the gum beyond its margin";
        }
    }
}
