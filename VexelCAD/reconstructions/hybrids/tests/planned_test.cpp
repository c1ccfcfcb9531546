/*
 * Starts a bridge from a case that brings its own planned tooth, takes the way that uses it, and
 * checks that the crown has exactly the planned points. The tooth is then made a pontic, which
 * must lead to a merged crown in a single step.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/hybrids/Hybrid.h"
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"

TEST(LibraryBridge, TakesTheTeethOfThePlanAsTheyStand) {
    xDocument document{"", "", ""};
    document.Create({});
    // Comes before the search below, which takes the last of the registered workflows.
    Hybrid::Register();
    phantom::HeadOptions options;
    options.missing = {36};
    const phantom::Head patient(options);
    const ml::vec3f place(ml::vec3d(patient.Truth().gaps.front().crest.data()));
    // Stands six above the crest of the gap, a place the crown must still have at the end.
    const MeshPtr planned = MakeBall(12, 4, place + ml::vec3f(0, 0, 6));
    const auto work = Workflows::Add(Workflows::GetAll().back(), {.name = {},
                                                                  .teeth = {{36, {}}},
                                                                  .lowerJaw = MakeArch(patient, {.triangles = 50'000}),
                                                                  .upperJaw = {},
                                                                  .standing = {{36, planned}}});
    ASSERT_TRUE(work) << work.error().text;
    for (const char* const label : {"Teeth From Planner", "Next Step"}) {
        const auto ways = (*work)->Ways();
        const auto way = std::ranges::find(ways, label, [](const auto& one) { return one.second; });
        ASSERT_NE(way, ways.end()) << label;
        const Status went = (*work)->WizardNext(way->first);
        ASSERT_TRUE(went) << label << ": " << went.error().text;
    }
    const auto design = (*work)->Take().front();
    xPolyData* const crown = design->Mesh(CrownWorkflow::Crown, 36);
    ASSERT_TRUE(crown) << design->step;
    // Point by point and without tolerance, so a tooth that was moved, scaled or meshed anew would
    // fail.
    EXPECT_TRUE(std::ranges::equal(crown->Points(), planned->Points()));

    // Nothing has to be traced for a pontic.
    const auto set = HybridTeeth::Set({36}, ToothKind::Pontic);
    ASSERT_TRUE((*work)->Change("", {Workflow<CrownDesign>::Any(set)}));
    const auto ways = (*work)->Ways();
    // With a single way left, the first entry is the one to take, whatever its label.
    ASSERT_EQ(ways.size(), 1u);
    ASSERT_TRUE((*work)->WizardNext(ways.begin()->first));
    EXPECT_TRUE((*work)->Take().front()->Mesh(CrownWorkflow::Merged, 36));
}
