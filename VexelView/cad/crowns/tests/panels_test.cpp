/*
 * Runs crown panels and their tools against ball meshes put into a design by hand, and checks what
 * ends up in the reconstruction. The two tests that show something start from Stage, which sets up
 * the document with a space view in a window; the one about step numbers needs a bare document
 * only. In each, a CrownDesign goes into a CrownReconstruction through Begin, and then the panel,
 * the mouse or the wizard acts on it. The reconstruction has to go before the document is
 * destroyed, which the order of declarations and inner blocks sees to.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QPushButton>
#include <QTimer>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/reconstructions/restorations/Row.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/crowns/BottomsPanel.h"
#include "VexelView/cad/crowns/CrownPanels.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/crowns/ShapePanels.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "testing/kit/screen.h"

namespace {

/// A window with the space view.
struct Stage {
    Stage() {
        RegisterCrownPanels();
        document.SetMode(TMode::CAD_RECONSTRUCTION);
        document.Create([&] {
            // The layout is handed over to Create as a unique_ptr, so views is a borrowed pointer
            // that must not be used after Destroy.
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            views = made.get();
            return made;
        });
        (new QVBoxLayout(&window))->addWidget(views->GetWidget());
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
    }
    ~Stage() { document.Destroy(); }

    // Declared before the document, so the window is still there when ~Stage and the document's
    // own destructor run.
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* views = nullptr;
};

constexpr int tooth = 35;

const WorkflowTable& Table() {
    // Built once, at first use. A test that needs other steps changes a copy, as the others share
    // this one.
    static const WorkflowTable table = [] {
        WorkflowTable own = Restorations::Table(Restorations::Crowns);
        own.kind = &DesignKind::Of<CrownDesign>();
        return own;
    }();
    return table;
}

/// The tooth has its margin.
CrownDesign At(const SharedStep& step) {
    CrownDesign design;
    design.jaw = xDocument::Mandible;
    // The step must be in the table: the result of Find is dereferenced unchecked.
    design.step = *Steps::Find(Table(), step);
    design.teeth[tooth] = {};
    design.margins[tooth] = {.tooth = tooth, .points = {{4, 0, 0}, {0, 4, 0}, {-4, 0, 0}}, .direction = {0, 0, 1}};
    return design;
}

}  // namespace

// Removing the panel must be enough to save a stroke that nobody has confirmed.
TEST(CrownPanels, KeepWhatIsBeingDrawnWhenTheStepEnds) {
    Stage stage;
    CrownDesign design = At(Steps::InsideParts);
    design.Set(CrownWorkflow::Prepared, tooth, MakeBall(30, 9));
    design.Set(CrownWorkflow::Bottom, tooth, MakeBall(60));
    {
        CrownReconstruction work(Table());
        work.Begin({design});
        auto panel = std::make_unique<BottomsPanel>(work, nullptr);
        kit::Show(stage.window, {800, 700});
        xDocument::GetDocumentState()->SceneRepaint(true);
        xDocument::GetInputMode()->SetTool(xCrownBridgeCrownBottomsWidget::Kind,
                                           ToolFor(work.Find({CrownWorkflow::Bottom, tooth})));
        auto* const tool = dynamic_cast<xCrownBridgeCrownBottomsWidget*>(xDocument::GetInputMode()->GetToolWidget());
        ASSERT_TRUE(tool);
        // Begins with an empty drawing, so whatever is marked afterwards counts as a change.
        tool->Begin(xCrownBridgeCrownBottomsWidget::Draws::Area, tooth, {}, {});
        QWidget& view = *stage.views->GetViewWidget(TViewMode::View3D);
        kit::Drag(view, view.rect().center(), view.rect().center() + QPoint(40, 0));
        // Shows that the drag has painted something. Otherwise a failure below could come from the
        // mouse and not from the panel.
        ASSERT_TRUE(tool->TakeChange());
        panel.reset();
        EXPECT_FALSE(work.TakeJaw(xDocument::Mandible).GapOf(tooth).customArea.empty());
    }
}

TEST(CrownPanels, AskForAWallAroundTheScrew) {
    Stage stage;
    CrownDesign design = At(Steps::Modelation);
    design.Set(CrownWorkflow::Merged, tooth, MakeBall(60, 5));
    xPolyDataPtr way = MakeBall(40, 1.2f);
    // The ball of radius 1.2 becomes a long rod about x = 3.2, which reaches x = 4.4 inside a
    // crown of radius 5. A wall of 1 mm around it then ends at 5.4, beyond the crown.
    for (vec3f& p : way->Points()) p = {p.x + 3.2f, p.y, p.z * 20};
    way->PointsModified();
    design.Set(CrownWorkflow::ScrewAccess, tooth, std::move(way));
    WorkflowTable table = Table();
    table.steps.at(*Steps::Find(table, Steps::InsideParts))
        .makes.insert(CrownWorkflow::ScrewAccess);  // as over implants
    CrownReconstruction work(table);
    work.Begin({design});
    ModelationPanel panel(work, &stage.window);
    kit::Show(stage.window, {800, 700});
    // Fetches the mesh anew at each call, so it measures what the last answer has left.
    const auto widest = [&] {
        float most = 0;
        for (const vec3f& p : work.TakeJaw(xDocument::Mandible).Mesh(CrownWorkflow::Merged, tooth)->Points())
            most = std::max(most, p.x);
        return most;
    };
    // The refusal comes first because it must leave the crown at 5; after the consent the crown is
    // already wider.
    for (const auto& [answer, expected] : {std::pair{"btnNo", 5.f}, {"btnYes", 5.4f}}) {
        // MayGoOn blocks in a modal window. The timer is set before that call and fires in the
        // window's own event loop, where it fills in the thickness and presses the answer.
        QTimer::singleShot(0, [answer = answer] {
            QWidget* const asked = QApplication::activeModalWidget();
            ASSERT_TRUE(asked);
            asked->findChild<TDoubleSpinboxSlider*>()->setValue(1);
            kit::Settle();
            kit::Save(*asked, "crown-tube-protection");
            asked->findChild<QPushButton*>(answer)->click();
        });
        EXPECT_TRUE(panel.MayGoOn());
        EXPECT_NEAR(widest(), expected, 0.05f);
    }
    // Without its crown there is nothing to work on.
    stage.document.DeleteVisualObject(work.Find({CrownWorkflow::Merged, tooth}), true);
    panel.findChild<QToolButton*>("btnAnalyze")->click();
    kit::Settle();
    EXPECT_EQ(xDocument::GetInputMode()->GetTool(), TTool::None);
}

TEST(CrownPanels, FindTheirStepsUnderAnyNumber) {
    xDocument document{"", "", ""};
    document.Create({});
    {
        // The numbers 0, 4 and 5 leave a gap, so code that counts steps instead of looking them up
        // would fail here.
        WorkflowTable table =
            MakeTable({0,
                       "CrownBridgeReconstruction",
                       "Crowns",
                       "OpposingReconstructionsMap",
                       &DesignKind::Of<CrownDesign>(),
                       0,
                       {{&Steps::Modelation, 0}, {&Steps::Connectors, 4}, {&Steps::ConnectedBridge, 5}}});
        table.steps.at(0).panel = "ShellModelation";
        for (auto& [number, step] : table.steps)
            for (auto& way : step.ways) way.acts.clear(), way.when = {};
        CrownDesign design;
        design.step = 0;
        design.teeth[35] = {};
        CrownReconstruction work(table);
        work.Begin({design});
        // Connectors are in the table as number 4, but the work still stands at 0, and a step
        // ahead is not found.
        EXPECT_FALSE(FindStep(work, "CrownConnectors"));
        ASSERT_TRUE(work.WizardNext(0) && work.WizardNext(0));
        EXPECT_EQ(FindModelation(work), 0);
        EXPECT_EQ(FindStep(work, "CrownConnectors"), 4);
        // No step of this table has that panel, so going on does not help.
        EXPECT_FALSE(FindStep(work, "CrownShrink"));
    }
    document.Destroy();
}
