/*
 * Checks how marks set with SetMarkers replace each other and how one jaw's marks guide the other.
 * Acts run directly on a bare SetupDesign with a silent job. The first test goes on through the
 * acts of the Markers step to see which teeth get bodies. In the second each call builds on the
 * design that the last one left, so their order matters.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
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
    // Each call hands over a list of one, so 35 replaces 36 instead of joining it.
    mark(36);
    mark(35);
    for (const auto& act : Table.steps.at(Markers).ways.front().acts) {
        const Status done = act(design, Job::Silent());
        ASSERT_TRUE(done) << done.error().text;
    }
    EXPECT_TRUE(design.Mesh(Body, 35));
    EXPECT_FALSE(design.Mesh(Body, 36));
}

TEST(TeethSetup, AJawWithoutMarkersFollowsItsAntagonists) {
    // The other jaw's ridge lies flat above the marked teeth.
    SetupDesign design;
    design.jaw = xDocument::Maxilla;
    design.up = {0, 0, -1};
    design.teeth = {{15, {}}, {16, {}}};
    // Both triangles are wound to face -z, which is up for this jaw.
    xPolyDataPtr ridge = MakeMesh(std::vector<ml::vec3f>{{-60, -60, 8}, {60, -60, 8}, {60, 60, 8}, {-60, 60, 8}},
                                  std::vector<ml::triangle_ids>{{0, 2, 1}, {0, 3, 2}});
    design.meshes[{Roles::Model, 0}] = MeshPtr(std::move(ridge));
    const TeethMarks lower{.markers = {{45, {-20, 10, 2}}, {46, {-24, 18, 2}}}};
    ASSERT_TRUE(SetMarkers(xDocument::Mandible, lower)(design, Job::Silent()));
    // 45 and 46 bite on 15 and 16: a mark keeps its x and y and moves from z = 2 to the ridge at z
    // = 8.
    const std::vector<ToothMarker> wanted{{15, {-20, 10, 8}}, {16, {-24, 18, 8}}};
    EXPECT_EQ(design.guides, wanted);
    ASSERT_TRUE(SetMarkers(xDocument::Maxilla, {.markers = {{16, {0, 0, 8}}}})(design, Job::Silent()));
    ASSERT_TRUE(SetMarkers(xDocument::Mandible, lower)(design, Job::Silent()));
    EXPECT_TRUE(design.guides.empty()) << "the user's own markers count more";

    // With a few own markers the arch is known; afterwards the user may bend it.
    TeethMarks own{.markers = {{16, {-24, 18, 8}}, {11, {0, 0, 8}}}, .guides = wanted};
    // The list grows from pass to pass: with 16, 11 and 26 the guides handed over are dropped,
    // with 25 as a fourth they stay.
    for (const bool bent : {false, true}) {
        own.markers.push_back({bent ? 25 : 26, {24, 18, 8}});
        ASSERT_TRUE(SetMarkers(xDocument::Maxilla, own)(design, Job::Silent()));
        EXPECT_EQ(design.guides.empty(), !bent);
    }
}
