#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"

TEST(Mockup, TakesTheTeethOfTheLastSetupOnly) {
    xDocument document{"", "", ""};
    document.Create({});
    SetupWorkflow::Register();
    MockupWorkflow::Register();
    const auto& entries = Workflows::GetAll();
    WorkflowCase material;
    material.lowerJaw = MakeBall(8, 20);
    for (const std::vector<int>& teeth : {std::vector{35, 36}, {36, 37}}) {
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

TEST(Mockup, TellsOnceWhereTeethThatShareASeatEnd) {
    SetupDesign design;
    design.up = {0, 0, 1};
    const xPolyDataPtr jaw = MakeBall(60, 4);
    auto body = SolidChain(MakeBall(60, 5, {0, 0, 2}), 1, Job::Silent()).Subtract("jaw", jaw.get()).Take();
    ASSERT_TRUE(body) << body.error().text;
    design.Set(MockupWorkflow::Overlay, 0, std::move(*body));
    design.Set(Roles::BlockoutSurface, 0, MakeBall(60, 4));
    for (const int tooth : {35, 36}) design.Set(SetupWorkflow::Body, tooth, MakeBall(8, 1, {tooth - 35.5f, 0, 5}));
    const QByteArray told = MockupWorkflow::MakeInfo(design, "mockup.stl");
    EXPECT_EQ(told.count("<Tooth>"), 2);
    EXPECT_EQ(told.count("<MarginOverpress>"), 1);
}
