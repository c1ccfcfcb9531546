#pragma once

#include <gtest/gtest.h>

#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/engine/Workflow.h"
#include "VexelCAD/reconstructions/steps/Implants.h"

/// Gives a design the scan of the head's first implant, with its scan body found, without window and document.
/// `size`: the generic implant's place in its library.
inline void BeginOnImplant(Design& design, const phantom::Head& head, int size = 0) {
    const phantom::ImplantTruth& truth = head.Truth().implants.at(0);
    design.jaw = truth.fdi < 30;
    design.teeth[truth.fdi];
    design.Set(Roles::Model, 0,
               MakeArch(head, {.jaw = design.jaw ? phantom::Jaw::Upper : phantom::Jaw::Lower, .triangles = 150'000}));
    const xImplantsDatabase libraries({"Resources/cad_implant_libraries"});
    const auto implant =
        std::make_shared<xImplantLibraryEntry>(*libraries.GetImplantLibraries().at(0).Leaves().at(size));
    EXPECT_TRUE(implant->LoadMeshes());
    const ml::vec3d x(truth.flat.data()), z(truth.axis.data());
    xMarkerRegistration& found = design.implants[truth.fdi];
    found.implant = implant;
    found.transform = {x, cross(z, x), z, ml::vec3d(truth.platform.data())};
    ScanBodies::Remember(found, *design.Mesh(Roles::Model));
}

/// Does all that lies on the ways from step to step.
inline void GoThrough(Design& design, const WorkflowTable& table, std::initializer_list<int> steps) {
    for (const int to : steps) {
        const auto& ways = table.steps.at(design.step).ways;
        const auto way = std::ranges::find(ways, to, &WorkflowTable::Way::to);
        ASSERT_NE(way, ways.end()) << to;
        for (const auto& act : way->acts) {
            const Status done = act(design, Job::Silent());
            ASSERT_TRUE(done) << "to " << to << ": " << done.error().text;
        }
        design.step = to;
    }
}
