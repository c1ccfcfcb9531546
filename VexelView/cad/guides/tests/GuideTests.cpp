/*
 * Drives the guide design through real windows with clicks and drags, then checks the design, the
 * undo history and the plan's items. Each test registers the parts, creates the Program and opens
 * a window, in this order, and a scan has to be in the plan before the guide tab is opened. Tools
 * are looked up anew through the input mode, since changing steps or undoing can replace them.
 * Long jobs and modal questions are handled by settling the event loop and by timers that press
 * the buttons.
 */
#include <QApplication>
#include <QLabel>
#include <QMenu>
#include <QTimer>
#include <QToolButton>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByAreaWidget.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/TExportToPlannerWidget.h"
#include "VexelView/cad/guides/GuidePage.h"
#include "VexelView/cad/tests/use.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/project/TPlannerProject.h"
#include "VexelView/window/layout/TLayoutManager.h"

namespace {

// Shared by both windows of the last test, so that the saved plan is opened with a volume of the
// same size. At 1.2 per voxel it spans 120 x 120 x 96, just as 60 x 60 x 48 does at 2.
constexpr std::array<int, 3> voxels{100, 100, 80};

void Register() {
    RegisterProject();
    RegisterCadModule();
    RegisterWorkflowPage();
    RegisterGuideDesign();
}

}  // namespace

// The real check is the end of the scope: the window is destroyed while the guide page is still
// open, and that must not crash. The expectation only makes sure that the page was loaded at all.
TEST(Guide, IsLeftWithTheWindow) {
    Register();
    const Program program;
    const OpenWindow window({1000, 700}, {60, 60, 48}, 2);
    ASSERT_TRUE(planmesh::Add(*window, *MakeArch({.triangles = 5'000}), "Anatomy", Qt::white));
    window->MainTabWidget->getTabButton(TabWidgetTab::GuideDesign)->click();
    kit::Settle();
    EXPECT_TRUE(window->Cad->IsLoaded());
}

TEST(Guide, KeepsADraggedInsertDirectionAsOneStep) {
    Register();
    const Program program;
    const OpenWindow window({1366, 768}, {60, 60, 48}, 2);
    ASSERT_TRUE(planmesh::Add(*window, *MakeArch({.triangles = 5'000}), "Anatomy", Qt::white));
    Open(*window, TabWidgetTab::GuideDesign);
    // A function instead of a pointer, because undo makes the panel start its tool anew.
    const auto arrow = [] { return dynamic_cast<xVolumeUndercutWidget*>(xDocument::GetInputMode()->GetToolWidget()); };
    // Reads the direction from the design, not from the tool, to tell whether the drag got that
    // far.
    const auto kept = [&] {
        return dynamic_cast<Reconstruction<GuideDesign>&>(
                   *xVexelCADPlanner::Of(*window)->GetDocument().GetReconstructions().at(0))
            .Take()
            .front()
            .direction;
    };
    ASSERT_TRUE(arrow());
    const ml::vec3d before = kept();
    auto& view = dynamic_cast<xViewWidget&>(*xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    ml::vec3d middle;
    arrow()->GetModel()->GetCenter(middle.data(), true);
    // The arrow is gripped in front of the model, at 1.5 times its radius from the center: for a
    // radius of 40 that is 60 along the insert direction.
    const ml::vec3d at = view.WorldToDisplay(middle + before * (1.5 * arrow()->GetModel()->GetRadius()));
    // Display coordinates count device pixels from the bottom, Qt's count logical pixels from the
    // top. With a ratio of 2 and a height of 600, a y of 200 becomes 600 - 1 - 100 = 499.
    const QPoint from(at.x / view.GetPixelRatio(), view.height() - 1 - at.y / view.GetPixelRatio());
    kit::Drag(view, from, from + QPoint(60, 40));
    kit::Settle();
    EXPECT_GT(distance(arrow()->GetDirection(), before), 0.1);
    EXPECT_LT(distance(kept(), arrow()->GetDirection()), 1e-5);
    ASSERT_TRUE(xDocument::GetUndoManager()->Undo());
    kit::Settle();
    // The design gets its stored value back exactly, while the tool's own direction is compared
    // with a tolerance.
    EXPECT_EQ(kept(), before);
    ASSERT_TRUE(arrow());
    EXPECT_LT(distance(arrow()->GetDirection(), before), 1e-5);
    // A single undo used up the history. So the whole drag was one step, and taking the scan when
    // the page opened left none.
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
}

TEST(Guide, IsFinishedInPiecesOnlyWhenTheUserAgrees) {
    Register();
    const Program program;
    const OpenWindow window({1366, 768}, {60, 60, 48}, 2);
    ASSERT_TRUE(planmesh::Add(*window, *MakeArch({.triangles = 5'000}), "Anatomy", Qt::white));
    Open(*window, TabWidgetTab::GuideDesign);
    Press(*window, "nextButton");
    auto& guide = dynamic_cast<Reconstruction<GuideDesign>&>(
        *xVexelCADPlanner::Of(*window)->GetDocument().GetReconstructions().at(0));
    // Puts a guide of two balls into the design, directly and without the panels. Their centers
    // are 20 apart, so the merged mesh stays in two pieces, the number that the question has to
    // name.
    const Act<GuideDesign> apart = [](GuideDesign& design, Job&) -> Status {
        const xPolyDataPtr one = MakeBall(16, 5), other = MakeBall(16, 5, {20, 0, 0});
        xPolyDataPtr both = MakePolyData();
        xMeshLibrary::MergePolys({one.get(), other.get()}, both.get(), false, false);
        design.Set(GuideWorkflow::Guide, 0, std::move(both));
        design.meshes.erase({GuideWorkflow::Undercut, 0});  // as on a prosthesis
        return {};
    };
    ASSERT_TRUE(guide.Change("Surgical Guide", {apart}));
    QMenu menu;
    TExportToPlannerWidget::AddEntries(menu, *guide.Find({GuideWorkflow::Guide, 0}));
    EXPECT_TRUE(menu.isEmpty()) << "an unfinished guide could be printed";
    // The model adds its entry to the same menu, which shows that the menu was empty because of
    // the guide and not because nothing is ever added.
    TExportToPlannerWidget::AddEntries(menu, *guide.Find({Roles::Model, 0}));
    EXPECT_EQ(menu.actions().size(), 1);
    const int id = PlanNumber(guide);
    // Presses the next button, answers the question with the given button and tells whether the
    // plan then holds a guide with this design's number.
    const auto finish = [&](const QString& answer) {
        QString asked;
        QTimer timer;
        // The press doesn't return while the question is open, so the answer has to come from a
        // timer, which also runs in the dialog's own event loop. Ticks without a dialog do
        // nothing.
        timer.callOnTimeout([&] {
            QWidget* const question = QApplication::activeModalWidget();
            if (!question) return;
            for (QAbstractButton* const button : question->findChildren<QAbstractButton*>()) {
                if (button->text() != answer) continue;
                // The text is collected only once the wanted button is found, right before the
                // click closes the dialog.
                for (const QLabel* const label : question->findChildren<QLabel*>()) asked += label->text();
                kit::Save(*question, "guide-in-pieces");
                return button->click();
            }
        });
        timer.start(50);
        Press(*window, "nextButton");
        // Fails too when no question came up, since the text is then empty.
        EXPECT_TRUE(asked.contains("The guide has 2 separate pieces.")) << asked.toStdString();
        return !window->Item3DCollection->FindCADItems(27, id).empty();
    };
    EXPECT_FALSE(finish("Back"));
    EXPECT_EQ(window->GetLayoutType(), _WIZARD_CAD_GUIDE_DESIGN);
    for (QAbstractButton* const button : window->MainTabWidget->findChildren<QAbstractButton*>())
        if (button->text() == "Sculpt Tool") button->click();
    // Without a running tool here, the check for None below would prove nothing.
    ASSERT_EQ(xDocument::GetInputMode()->GetTool(), xMeshCutByAreaWidget::Kind);
    // Going back keeps the user on the page, but the tool that was running has to end all the
    // same.
    EXPECT_FALSE(finish("Back"));
    EXPECT_EQ(xDocument::GetInputMode()->GetTool(), TTool::None) << "it would call a panel that is gone";
    EXPECT_TRUE(finish("Finalize"));
}

TEST(Guide, IsDesignedInTheWindowAndBecomesPartOfThePlan) {
    Register();
    const Program program;
    const OpenWindow window;
    AddCurve(*window);
    auto& items = static_cast<TItem3DCollection&>(*window->Item3DCollection);
    const phantom::Head head;
    // In the FDI numbering 36 is a lower left molar, so this implant belongs to the jaw that the
    // guide is made for.
    const auto gap = std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
    const ml::vec3d crest(gap->crest.data()), up(gap->axis.data());
    TImplant* const implant = items.AddImplantAtPoint(window->Volume()->Convertmm_3D({{crest.x, crest.y, crest.z}}));
    implant->CreateImplantAt3DPoint(window->Volume()->Convertmm_3D({{crest.x, crest.y, crest.z}}),
                                    {{up.x, up.y, up.z}});
    TImplantInfo info = implant->GetImplantInfo();
    info.guid = "six sides";
    info.connectionSides = 6;
    implant->SetImplantInfo(info);
    TSleeveInfo sleeve;
    // The sleeve's wall is (6 - 5) / 2 = 0.5 thick, and its outer radius is 3, which matters for
    // the rays in the check below.
    sleeve.dExternal = 6;
    sleeve.dInternal = 5;
    sleeve.lSleeve = 5;
    sleeve.distanceFromImplant = 4;
    implant->SetSleeveParameters(sleeve);
    // The upper jaw's implant waits for its own guide, and has no sleeve yet.
    const auto above = std::ranges::find(head.Truth().gaps, 24, &phantom::GapTruth::fdi);
    // Tooth 24 is an upper left premolar. The guide for the lower jaw must leave this implant out,
    // which its name shows: it is compared with the first implant's name alone.
    const ml::vec3d there(above->crest.data()), down(above->axis.data());
    const VolumePoint place = window->Volume()->Convertmm_3D({{there.x, there.y, there.z}});
    items.AddImplantAtPoint(place)->CreateImplantAt3DPoint(place, {{down.x, down.y, down.z}});
    const auto scan = MakeArch({.triangles = 40'000});
    ASSERT_TRUE(planmesh::Add(*window, *scan, "Anatomy", QColor(230, 220, 200)));

    const auto press = [&](TabWidgetTab tab) {
        window->MainTabWidget->getTabButton(tab)->click();
        kit::Settle();
    };
    // Waits longer than `press`, because leaving a step can start a job that computes meshes.
    const auto next = [&] {
        window->MainTabWidget->findChild<QToolButton*>("nextButton")->click();
        kit::Settle(20000);
    };
    press(TabWidgetTab::GuideDesign);
    ASSERT_EQ(window->GetLayoutType(), _WIZARD_CAD_GUIDE_DESIGN);
    kit::Save(*window, "guide-undercut");
    next();
    auto* const tool = dynamic_cast<xDrawSurgicalGuideWidget*>(xDocument::GetInputMode()->GetToolWidget());
    ASSERT_TRUE(tool);
    std::vector<ml::vec3d> region;
    const auto tree = tool->GetSurface()->GetMesh()->polygon_tree();
    for (int i = 0; i < 12; ++i) {
        // Twelve points, 30 degrees apart, on a circle of radius 11 around the crest, each dropped
        // onto the surface from a height of 1000. For i = 3 the angle is 90 degrees and the ray
        // goes down at (crest.x, crest.y + 11). A ray that misses adds no point.
        const double angle = i * M_PI / 6;
        const auto hit =
            tree->first_hit({{crest.x + 11 * std::cos(angle), crest.y + 11 * std::sin(angle), 1000}, {0, 0, -1}});
        if (hit) region.emplace_back(hit.point);
    }
    tool->GetArea().GetCurve().SetControlPoints(region, true);
    kit::Settle();
    kit::Save(*window, "guide-region");
    const auto use = [&](const char* text) {
        for (QAbstractButton* const button : window->MainTabWidget->findChildren<QAbstractButton*>())
            if (button->text() == text) button->click();
        kit::Settle(20000);
    };
    use("Create Guide");
    kit::Save(*window, "guide-created");
    const int id = PlanNumber(
        dynamic_cast<xReconstruction&>(*xVexelCADPlanner::Of(*window)->GetDocument().GetReconstructions().at(0)));
    next();
    EXPECT_EQ(window->GetLayoutType(), _WIZARD_REPORTS_EXPORT);
    kit::Save(*window, "guide-finished");

    // Finds items by type and by the design's number. Both checks use the same number, so an
    // edited guide that was added beside the old one, or under another number, would fail the
    // second check.
    const auto inPlan = [&](int type) {
        std::vector<TSurface*> found;
        for (TObject3D* const object : window->Item3DCollection->FindCADItems(type, id))
            found.push_back(dynamic_cast<TSurface*>(object));
        return found;
    };
    constexpr int guideType = 27, undercutType = 25, indexType = 233;
    // Runs once after the design and once after the edit, which differ only in the sleeve index.
    const auto check = [&](bool indexed) {
        // A failed ASSERT leaves only this lambda, and the test goes on. It also guards the access
        // to the first item below.
        ASSERT_EQ(inPlan(guideType).size(), 1u);
        EXPECT_EQ(inPlan(guideType)[0]->GetDisplayText(), implant->GetDisplayText() + " (Surgical Guide)");
        ASSERT_EQ(inPlan(undercutType).size(), 1u);
        EXPECT_FALSE(inPlan(undercutType)[0]->IsVisible());
        EXPECT_EQ(inPlan(indexType).size(), indexed ? 1u : 0u);
        // Brought back to the patient's coordinates, in which the scan, the crest and the axis are
        // given.
        const auto guide = planmesh::InPatient(*inPlan(guideType)[0], *window->Volume());
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(guide.get()));
        EXPECT_FALSE(Meet(guide.get(), scan.get()));
        // The drill passes along the implant's axis, beside it is the guide.
        const auto body = guide->polygon_tree();
        // Perpendicular to the axis, which must not run along Y, or the cross product would be
        // zero. An axis of (0, 0, 1) gives (-1, 0, 0).
        const ml::vec3d side = normalized(cross(up, {0, 1, 0}));
        EXPECT_TRUE(body->hits({crest + up * 30., -up}, 0, 50).empty());
        // Both rays start 30 above the crest and run 50 down. This one is 4 off the axis, 1 beyond
        // the sleeve's outer radius, so it has to meet the guide's own material.
        EXPECT_FALSE(body->hits({crest + side * 4. + up * 30., -up}, 0, 50).empty());
    };
    check(false);

    // It is edited, and takes the place of what it was.
    QTimer answer;
    // Opening the design again asks a modal question within SetLayoutType, so the timer must be
    // running before that call.
    answer.callOnTimeout([] {
        if (QWidget* const question = QApplication::activeModalWidget())
            for (QAbstractButton* const button : question->findChildren<QAbstractButton*>())
                if (button->text() == "Edit existing Guide") return button->click();
    });
    answer.start(50);
    window->LayoutManager->SetLayoutType(_WIZARD_CAD_GUIDE_DESIGN);
    kit::Settle(20000);
    answer.stop();
    use("Add Sleeve Index");
    kit::Save(*window, "guide-edited");
    next();
    check(true);
}

TEST(Design, IsThereAgainWhenThePlanIsOpened) {
    Register();
    const Program program;
    const QTemporaryDir folder;
    // Type and mesh hash identify the objects by content, so they can be compared after the first
    // window and its objects are gone.
    const auto objects = [](TMainForm& form) {
        std::vector<std::pair<TCADObjectType, unsigned long long>> found;
        for (const auto& object : xVexelCADPlanner::Of(form)->GetDocument().GetVisualObjects())
            found.emplace_back(object->GetType(), object->GetMesh()->GetHash(0));
        return found;
    };
    const auto tool = [] {
        return dynamic_cast<xDrawSurgicalGuideWidget*>(xDocument::GetInputMode()->GetToolWidget());
    };
    // Declared outside the block, as both have to outlive the first window.
    std::vector<std::pair<TCADObjectType, unsigned long long>> designed;
    std::vector<ml::vec3d> region;
    {
        const OpenWindow window({1366, 768}, voxels, 1.2);
        window->SetProject(folder.path() + '/', {});
        ASSERT_TRUE(planmesh::Add(*window, *MakeArch({.triangles = 20'000}), "Anatomy", Qt::white));
        Open(*window, TabWidgetTab::GuideDesign);
        Press(*window, "nextButton");
        ASSERT_TRUE(tool());
        const auto points = tool()->GetSurface()->GetMesh()->Points();
        // Three points are the fewest that make a contour. Taken from the mesh itself, they lie on
        // the surface.
        for (const std::size_t i : {0, 400, 900}) region.emplace_back(points[i]);
        tool()->GetArea().GetCurve().SetControlPoints(region, true);
        designed = objects(*window);
        // Guards the comparison after loading, since two empty lists would be equal too.
        EXPECT_EQ(designed.size(), 2u);
        window->LayoutManager->SetLayoutType(_WIZARD_IMPORT_DATA);
        kit::Settle();
        EXPECT_TRUE(window->Project->ShouldProjectBeSaved());
        ASSERT_TRUE(window->SaveProjectFile("plan"));
        // Saving clears the flag, so the checks in the second window tell whether loading or
        // looking sets it again.
        EXPECT_FALSE(window->Project->ShouldProjectBeSaved());
    }
    const OpenWindow window({1366, 768}, voxels, 1.2);
    ASSERT_TRUE(window->Project->LoadProjectFile(folder.filePath("plan.pr"), {}));
    EXPECT_FALSE(window->Project->ShouldProjectBeSaved());
    Open(*window, TabWidgetTab::GuideDesign);
    EXPECT_EQ(objects(*window), designed) << "and at the step where it was left";
    kit::Save(*window, "design-opened");
    ASSERT_TRUE(tool());
    EXPECT_EQ(tool()->GetArea().GetCurve().GetControlPoints(), region);
    EXPECT_FALSE(window->Project->ShouldProjectBeSaved()) << "it was only looked at";
    Press(*window, "prevButton");
    // The step before already has its undercut, so no region tool may be left running there.
    EXPECT_FALSE(tool());
    // The region stays when the surface is made anew.
    auto& guide = dynamic_cast<Reconstruction<GuideDesign>&>(
        *xVexelCADPlanner::Of(*window)->GetDocument().GetReconstructions().at(0));
    // Changes the offset and makes the undercut in one act, so that the region step finds another
    // surface than the one the points were set on.
    const Act<GuideDesign> wider = [](GuideDesign& design, Job& job) {
        design.Offset = 0.3f;
        return GuideWorkflow::MakeUndercut(design, job);
    };
    ASSERT_TRUE(guide.Change("Undercut", {wider}));
    Press(*window, "nextButton");
    ASSERT_TRUE(tool());
    // Only the number of points is compared, because their places may shift with the new surface.
    EXPECT_EQ(tool()->GetArea().GetCurve().GetControlPoints().size(), region.size());
}
