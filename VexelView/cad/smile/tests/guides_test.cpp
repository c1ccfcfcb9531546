/*
 * Checks that a guide hidden in the list is hidden in the design, and that its neighbour stays
 * visible. A flat picture, a lip line and guides are made by hand, so that no tool or matching is
 * needed before the guide panel is opened.
 */
#include <QListWidget>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/smile/LipCut.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/smile/SmileDesign.h"
#include "VexelView/cad/smile/SmileDesignPanels.h"
#include "VexelView/cad/tests/ScannedWindow.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

TEST(SmileGuides, AreHiddenOneByOne) {
    const ScannedWindow scanned;
    const OpenWindow& window = scanned.window;
    Press(*window, "btnFilter");
    RegisterSmileDesignPanels();
    MockupWorkflow::Register();
    const xPolyDataPtr plane =
        MakeMesh({{-60, -60, -40}, {60, -60, -40}, {-60, -60, 40}, {60, -60, 40}}, {{0, 1, 3}, {0, 3, 2}});
    const auto picture = std::make_shared<xMeshLabel>("Front", TCADObjectType::FrontPicture, 900, plane.get());
    // Marked as matched by hand, in place of the matching step.
    picture->SetMatched(true);
    xDocument::GetInstance()->AddVisualObject(picture, false);
    WorkflowCase material;
    material.lowerJaw = MakeArch({.triangles = 20'000});
    // The number under which the picture was made above; this is how the workflow finds it.
    material.companions = {900};
    const auto mockup = std::ranges::find(Workflows::GetAll(), &MockupWorkflow::Table, &WorkflowEntry::table);
    const auto added = Workflows::Add(*mockup, material);
    ASSERT_TRUE(added) << added.error().text;
    auto& design = dynamic_cast<xSmileDesignReconstruction&>((*added)->GetCurrent());
    ASSERT_TRUE(design.SetLipLine(900, {{-20, -60, 0}, {20, -60, 0}, {0, -60, 15}}));
    ASSERT_TRUE(design.SetGuides(
        "Guides", 900,
        smile::CreateSmileDesignHelperPrimitives({{0, -60, 5}, {1, 0, 0}, {0, 0, 1}, {60, 60, 40, 40}}, {})));
    // Both steps have to succeed before the panel is opened.
    ASSERT_TRUE(design.WizardNext(0) && design.WizardNext(0));
    const std::unique_ptr<QWidget> panel(WorkflowPanels::Open("SmileTemplate", design, *window, nullptr));
    panel->resize(300, 600);
    panel->show();
    kit::Settle();
    auto* const list = panel->findChild<QListWidget*>("lstGuides");
    // More than one row is needed, as the second is changed and the first compared.
    ASSERT_TRUE(list && list->count() > 3);
    // Sends itemChanged just as a click would, which is the way into the design.
    list->item(1)->setCheckState(Qt::Unchecked);
    kit::Settle();
    EXPECT_FALSE(design.GetSmile().guides.at(1).visible);
    EXPECT_TRUE(design.GetSmile().guides.at(0).visible);
    kit::Save(*window, "smile-guides");
}
