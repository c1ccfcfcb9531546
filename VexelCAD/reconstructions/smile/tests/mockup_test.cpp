/*
 * Checks mockups on shapes whose right answers can be worked out by hand: which teeth they take
 * from setups, how they are cut at the other jaw and lifted off their own, what the info tells,
 * and whether a smile survives saving and loading. Balls stand for teeth and jaws, with the radius
 * as second argument and the centre as third. Tests that open workflows create a document and
 * register them first; those that run a single function need only a design.
 */
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/smile/SmileDesign.h"

TEST(Mockup, TakesTheTeethOfTheLastSetupOnly) {
    xDocument document{"", "", ""};
    document.Create({});
    SetupWorkflow::Register();
    MockupWorkflow::Register();
    const auto& entries = Workflows::GetAll();
    WorkflowCase material;
    material.lowerJaw = MakeBall(8, 20);
    // Both setups have tooth 36. A mockup that merged them would still hold 35, and one that took
    // the first would lack 37.
    for (const std::vector<int>& teeth : {std::vector{35, 36}, {36, 37}}) {
        // front() here and back() below count on the setup being registered before the mockup.
        const auto setup = Workflows::Add(entries.front(), material);
        ASSERT_TRUE(setup) << setup.error().text;
        const Act<SetupDesign> stand = [&](SetupDesign& design, Job&) -> Status {
            for (const int tooth : teeth) design.Set(SetupWorkflow::Body, tooth, MakeBall(8, 4));
            return {};
        };
        ASSERT_TRUE(dynamic_cast<Reconstruction<SetupDesign>&>(**setup).Change("Teeth", {stand}));
    }
    const auto mockup = Workflows::Add(entries.back(), material);
    ASSERT_TRUE(mockup) << mockup.error().text;
    const SetupDesign design = dynamic_cast<Reconstruction<SetupDesign>&>(**mockup).TakeJaw(xDocument::Mandible);
    EXPECT_FALSE(design.Mesh(MockupWorkflow::SetUp, 35));
    EXPECT_TRUE(design.Mesh(MockupWorkflow::SetUp, 36) && design.Mesh(MockupWorkflow::SetUp, 37));
}

TEST(Mockup, IsCutWhereItReachesIntoTheOtherJaw) {
    SetupDesign design;
    design.up = {0, 0, 1};
    // Two teeth that stand apart, and a bite whose lowest place is 3 mm above their middles.
    const xPolyDataPtr left = MakeBall(30, 4, {-6, 0, 0}), right = MakeBall(30, 4, {6, 0, 0}), both = MakePolyData();
    ml::vtk::poly::concat(std::array<vtkPolyData*, 2>{left.get(), right.get()}, both.get(), false);
    xPolyDataPtr teeth = MakePolyData();
    teeth->DeepCopy(both.get());
    design.Set(MockupWorkflow::Merged, 0, std::move(teeth));
    // Radius 40 around z = 43 reaches down to z = 3 above the right tooth, whose top is at 4.
    // Above the left one, 12 mm aside, the surface is at 43 - sqrt(1600 - 144) = 4.84, so that
    // tooth is out of reach.
    design.Set(SetupWorkflow::OtherJaw, 0, MakeBall(100, 40, {6, 0, 43}));
    const auto jaws = std::make_shared<int>(0);
    const Status done = MockupWorkflow::CutOcclusal(0.1f, 0, jaws)(design, Job::Silent());
    ASSERT_TRUE(done) << done.error().text;
    EXPECT_EQ(*jaws, 1);
    // Looks only at points within 0.5 mm of the tooth's axis. An uncut ball of radius 4 is still
    // sqrt(16 - 0.25) = 3.97 high at that distance, hence the limit of 3.9 for the left tooth.
    const auto highest = [&](float x) {
        float top = -1e9f;
        for (const vec3f& p : design.Mesh(MockupWorkflow::Merged)->Points())
            if (std::hypot(p.x - x, p.y) < 0.5f) top = std::max(top, p.z);
        return top;
    };
    // The lowest place of the bite, 3, less the offset of 0.1.
    EXPECT_NEAR(highest(6), 2.9f, 0.05f);
    EXPECT_GT(highest(-6), 3.9f) << "the other tooth is still there";
}

TEST(Mockup, LiftsStandingTeethOffTheirOwn) {
    xDocument document{"", "", ""};
    document.Create({});
    MockupWorkflow::Register();
    const phantom::Head head;
    const auto host = std::make_shared<Design>();
    host->jaw = xDocument::Mandible;
    host->meshes[{Roles::Model, 0}] = MakeArch(head, {.triangles = 40'000});
    std::map<int, MeshPtr> standing;
    for (const phantom::ToothTruth& tooth : head.Truth().teeth) {
        if (tooth.fdi != 34 && tooth.fdi != 35) continue;
        // Called for its effect: operator[] gives the host an entry for the tooth.
        host->teeth[tooth.fdi];
        const ml::vec3d top = ml::vec3d(tooth.cervix.data()) + ml::vec3d(tooth.axis.data()) * tooth.crownHeight;
        // The centre is the tip of the crown, so the ball reaches down over the tooth and has to
        // be hollowed out to stand off the model.
        standing[tooth.fdi] = MakeBall(40, 4.5f, vec3f(top));
    }
    const auto mockup = MockupWorkflow::OpenOfStanding({host}, standing);
    auto& work = dynamic_cast<Reconstruction<SetupDesign>&>(*mockup);
    const Act<SetupDesign> quick = [](SetupDesign& design, Job&) -> Status {
        // The comma sets the flag and then yields an empty Status, which counts as success.
        return design.blockout.ApplyTool = false, Status();
    };
    ASSERT_TRUE(work.Change("Anticipate Milling", {quick}));
    for (int step = 0; step < 2; ++step) {
        const Status went = work.WizardNext(0);
        ASSERT_TRUE(went) << went.error().text;
    }
    const SetupDesign design = work.TakeJaw(xDocument::Mandible);
    xPolyData* const body = design.Mesh(MockupWorkflow::Overlay);
    ASSERT_TRUE(body);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
    // The two balls must have become one body, not two that lie side by side.
    EXPECT_EQ(body->GetNumberOfRegions(), 1);
    const auto own = design.Mesh(Roles::Model)->polygon_tree();
    float nearest = 9;
    // The tree gives squared distances, hence the root. The 9 is just a start that is larger than
    // the expected result.
    for (const vec3f& p : body->Points()) nearest = std::min(nearest, std::sqrt(own->closest(p).distance2));
    EXPECT_NEAR(nearest, design.blockout.Offset, 0.05);
}

TEST(Mockup, TellsOnceWhereTeethThatShareASeatEnd) {
    SetupDesign design;
    design.up = {0, 0, 1};
    const xPolyDataPtr jaw = MakeBall(60, 4);
    // Radius 5 around z = 2 less radius 4 around the origin leaves a cap with one hollow, the seat
    // that both teeth share.
    auto body = SolidChain(MakeBall(60, 5, {0, 0, 2}), 1, Job::Silent()).Subtract("jaw", jaw.get()).Take();
    ASSERT_TRUE(body) << body.error().text;
    design.Set(MockupWorkflow::Overlay, 0, std::move(*body));
    design.Set(Roles::BlockoutSurface, 0, MakeBall(60, 4));
    // The centres are at x = -0.5 and 0.5 with a radius of 1, so the teeth overlap inside the cap.
    for (const int tooth : {35, 36}) design.Set(SetupWorkflow::Body, tooth, MakeBall(8, 1, {tooth - 35.5f, 0, 5}));
    const QByteArray told = MockupWorkflow::MakeInfo(design, "mockup.stl");
    EXPECT_EQ(told.count("<Tooth>"), 2);
    EXPECT_EQ(told.count("<MarginOverpress>"), 1);
}

TEST(Mockup, BeginsWithTheSmileOfThePictureAndKeepsIt) {
    xDocument document{"", "", ""};
    document.Create({});
    MockupWorkflow::Register();
    // Found by its table, so its position among the registered workflows doesn't matter.
    const auto mockup = std::ranges::find(Workflows::GetAll(), &MockupWorkflow::Table, &WorkflowEntry::table);
    const xPolyDataPtr sheet = MakeMesh({{0, 0, 0}, {90, 0, 0}, {0, 0, 60}, {90, 0, 60}}, {{0, 1, 3}, {0, 3, 2}});
    constexpr int Picture = 70;
    document.AddVisualObject(std::make_shared<xMeshLabel>("Face", TCADObjectType::FrontPicture, Picture, sheet.get()),
                             false);
    WorkflowCase material;
    material.lowerJaw = MakeBall(8, 20);
    // The picture of the face as a companion is what puts the smile in place of the first step;
    // without it smileOf would give null.
    material.companions = {Picture};
    const auto added = Workflows::Add(*mockup, material);
    ASSERT_TRUE(added) << added.error().text;
    const auto smileOf = [](xReconstruction& workflow) {
        return dynamic_cast<xSmileDesignReconstruction*>(&workflow.GetCurrent());
    };
    ASSERT_TRUE(smileOf(**added));
    const std::vector<vec3f> lips{{20, 0, 20}, {70, 0, 20}, {45, 0, 40}};
    // The sheet is 90 by 60 with its middle at (45, 0, 30), which leaves 45 to either side and 30
    // above and below.
    auto guides = smile::CreateSmileDesignHelperPrimitives({{45, 0, 30}, {1, 0, 0}, {0, 0, 1}, {45, 45, 30, 30}}, {});
    guides.front().visible = false;
    ASSERT_TRUE(smileOf(**added)->SetLipLine(Picture, lips));
    ASSERT_TRUE(smileOf(**added)->SetGuides("Guides", Picture, guides));

    const QTemporaryDir folder;
    ASSERT_TRUE(document.SaveProject(folder.path(), "smile", false));
    ASSERT_TRUE(document.LoadProject(folder.path(), "smile", false));
    // Taken from the document anew, since `added` dates from before the loading.
    auto& again = dynamic_cast<xReconstruction&>(*document.GetReconstructions().at(0));
    const xSmileDesignReconstruction* const known = xSmileDesignReconstruction::FindFor(Picture);
    ASSERT_TRUE(known && known == smileOf(again));
    EXPECT_EQ(known->GetSmile().lips.at(Picture), lips);
    // GetSmile returns a copy, and the reference into it holds until the end of this statement.
    // The cast to the base gives both sides the same type.
    EXPECT_EQ(static_cast<const std::vector<xSmileDesignHelperPrimitive>&>(known->GetSmile().guides), guides);
    EXPECT_EQ(known->GetCompanions().size(), 1u);
    // Three steps lead through the smile and out of it, to the Blockout that the title below
    // names.
    for (int step = 0; step < 3; ++step) ASSERT_TRUE(again.WizardNext(0));
    EXPECT_EQ(again.Title(), "Blockout");
    EXPECT_EQ(xSmileDesignReconstruction::FindFor(Picture), known) << "later steps see it, too";
}
