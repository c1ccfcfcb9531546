#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

using namespace SetupWorkflow;

TEST(TeethSetup, PlacesNoToothWhoseMarkerIsGone) {
    SetupDesign design;
    design.jaw = xDocument::Mandible;
    design.up = {0, 0, 1};
    design.meshes[{Roles::Model, 0}] = MeshPtr(MakePolyData());
    const auto mark = [&](int tooth) {
        const Status done = SetMarkers(design.jaw, {.markers = {{tooth, {20, 10, 5}}}})(design, Job::Silent());
        EXPECT_TRUE(done);
    };
    mark(36);
    mark(35);
    for (const auto& act : Table.steps.at(Markers).ways.front().acts) {
        const Status done = act(design, Job::Silent());
        ASSERT_TRUE(done) << done.error().text;
    }
    EXPECT_TRUE(design.Mesh(Body, 35));
    EXPECT_FALSE(design.Mesh(Body, 36));
}
