/*
 * Drives the CAD pages, panels and import dialogs of the planner by pressing their buttons, then
 * looks at the document, the plan and the current tool. Modules and pages are registered first,
 * then come Program and the window, because the window is built with what is registered by then.
 * Dialogs that hold up their caller are served by WhenOpen, which has to be set before the press
 * that opens them. Much of the state is shared through xDocument::GetInstance() and the settings,
 * so tests look objects up anew and put back what would reach the next test.
 */
#include <gtest/gtest.h>

#include <vtkRenderer.h>
#include <vtkTransform.h>

#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QToolButton>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/drawing/xRendererInterface.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/choose/TSelectObjectToEditWidget.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/engine/TeethLibraryOf.h"
#include "VexelCAD/reconstructions/models/EditWorkflow.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/registration/xSTLRegistrationWidget.h"
#include "VexelView/cad/PatientPicture.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"
#include "VexelView/cad/workflows/DesignSources.h"
#include "VexelView/cad/workflows/PlanImport.h"
#include "VexelView/cad/workflows/SourceScans.h"
#include "VexelView/cad/workflows/TAddNewReconstructionWidget.h"
#include "VexelView/cad/workflows/TImageOrientationWidget.h"
#include "VexelView/cad/workflows/TImportFromFileWidget.h"
#include "VexelView/cad/workflows/TImportFromPlannerUpdatedWidget.h"
#include "VexelView/cad/workflows/TImportImageFromFileWidget.h"
#include "VexelView/cad/workflows/TImportImageFromPlannerUpdatedWidget.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/Pages.h"
#include "VexelView/project/TPlannerProject.h"
#include "VexelView/scans/T3DObjectWidget.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"
#include "foundation/files/WriteFile.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"

namespace {

// Looks every 20 ms for a visible top-level window of the type and hands the first one to use,
// once. It works by timer because a modal dialog blocks the code that opened it while its own
// event loop still runs timers. When none is found it sets itself again, without a limit. The cast
// also accepts derived classes, so WhenOpen<QDialog> takes whichever dialog is up.
template <class Dialog>
void WhenOpen(std::function<void(Dialog&)> use) {
    QTimer::singleShot(20, qApp, [use] {
        for (QWidget* const window : QApplication::topLevelWidgets())
            if (auto* const dialog = dynamic_cast<Dialog*>(window); dialog && dialog->isVisible()) return use(*dialog);
        WhenOpen(use);
    });
}

// Opens the CAD project, turns down the question that an empty project asks, and adds the edit
// workflow with a scan for each jaw. The workflow is found by the address of its table and the
// result of the search is used at once, so it must have been registered before. A failure to add
// it is left to the caller, who has to check the result.
Result<xReconstruction*> BeginWithBothJaws(TMainForm& form) {
    WhenOpen<TAddNewReconstructionWidget>([](TAddNewReconstructionWidget& dialog) { dialog.reject(); });
    form.MainTabWidget->getTabButton(TabWidgetTab::CADProject)->click();
    kit::Settle(20000);
    WorkflowCase scans;
    scans.lowerJaw = MakeArch({.triangles = 2000});
    scans.upperJaw = MakeArch({.triangles = 2000});
    return Workflows::Add(
        *std::ranges::find(Workflows::GetAll(), &EditWorkflow::Table, [](const auto& known) { return known.table; }),
        scans);
}

/// A design on two scans, in a window.
struct DesignOnBothJaws {
    // Members are made in the order they stand in: the modules are registered before Program and
    // the window exist, and the workflow comes last because it needs the window. They go in
    // reverse order. The comma expression only serves to run both calls from an initializer.
    const bool registered = (RegisterCadModule(), RegisterWorkflowPage(), true);
    const Program program;
    const OpenWindow window{{1366, 768}, {100, 100, 80}, 1.2};
    const Result<xReconstruction*> work = BeginWithBothJaws(*window);
};

}  // namespace

TEST(PictureImport, TakesEachPictureFromItsSide) {
    QTemporaryDir folder;
    QWidget window;
    kit::Show(window, {1366, 768});
    QStringList files{folder.filePath("broken.png")};
    ASSERT_TRUE(WriteFile(files.front(), "no picture"));
    for (const char* const name : {"front.png", "left.png", "other.png"}) {
        QImage picture(300, 200, QImage::Format_RGB32);
        // The list already holds the broken file, so its size runs 1, 2, 3 and the blue part is
        // 50, 100 and 150. No two pictures are alike.
        picture.fill(QColor(200, 150, 50 * files.size()));
        files << folder.filePath(name);
        ASSERT_TRUE(picture.save(files.back()));
    }
    WhenOpen<TImportImageFromPlannerUpdatedWidget>([](TImportImageFromPlannerUpdatedWidget& dialog) {
        const auto tiles = dialog.findChildren<QToolButton*>("btnPicture");
        // Four files were given, but the broken one gets no tile. Tile 0 therefore stands for
        // files[1] and tile 1 for files[2].
        ASSERT_EQ(tiles.size(), 3);
        tiles[0]->click();
        tiles[1]->click();
        // Only the second picture is given a side by hand. The first is expected to come out as
        // the front picture without a press, and the third isn't chosen at all, so two are
        // returned.
        dialog.findChildren<TImageOrientationWidget*>()[1]->findChild<QToolButton*>("btnLeft")->click();
        kit::Save(dialog, "workflow-plan-pictures");
        dialog.findChild<QPushButton*>("okButton")->click();
    });
    const auto saved = TImportImageFromPlannerUpdatedWidget(files, &window).showDialog();
    ASSERT_EQ(saved.size(), 2u);
    EXPECT_TRUE(saved[0].file == files[1] && saved[0].type == TCADObjectType::FrontPicture);
    EXPECT_TRUE(saved[1].file == files[2] && saved[1].type == TCADObjectType::LeftPicture);

    WhenOpen<TImportImageFromFileWidget>([&files](TImportImageFromFileWidget& dialog) {
        dialog.findChild<QToolButton*>("btnTop")->click();
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText(files[1]);
        kit::Settle(400);
        kit::Save(dialog, "workflow-pictures");
        dialog.findChild<QPushButton*>("btnOkRepeat")->click();
    });
    const auto taken = TImportImageFromFileWidget::Ask(&window);
    ASSERT_EQ(taken.pictures.size(), 1u);
    // The button that was pressed is the one for taking another picture. The answer carries that
    // wish in again, beside the picture itself.
    EXPECT_TRUE(taken.again && taken.pictures[0].type == TCADObjectType::TopPicture);
    EXPECT_EQ(taken.pictures[0].file, files[1]);
}

TEST(PlanImport, MakesAWaxupOfTheTeethOfEachJaw) {
    RegisterCadModule();
    RegisterWorkflowPage();
    const Program program;
    const OpenWindow window({1366, 768}, {100, 100, 80}, 1.2);
    // Two lower teeth with an upper one between them, so the grouping by jaw can't rest on their
    // order. The triangle counts differ as well: 4000 for 35, 3000 for 25 and 4200 for 37.
    for (const int tooth : {35, 25, 37})
        planmesh::Add(*window, *MakeArch({.triangles = 500 + 100 * tooth}), ToothText(tooth), Qt::white)
            ->SetType(_TOOTH_OBJECT);
    WhenOpen<TAddNewReconstructionWidget>([](TAddNewReconstructionWidget& dialog) { dialog.reject(); });
    window->MainTabWidget->getTabButton(TabWidgetTab::CADProject)->click();
    kit::Settle(20000);
    PlanImport::TeethAsWaxup(*window, *xDocument::GetInstance());
    std::vector<std::pair<QString, bool>> waxups;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        waxups.emplace_back(object->GetName(), object->GetMaxilla());
    // The teeth of one jaw become one object, named after them, and the flag tells the upper jaw.
    // The lower waxup comes first, which the front() below relies on.
    EXPECT_EQ(waxups, (std::vector<std::pair<QString, bool>>{{"35 - 37 - Waxup", false}, {"25 - Waxup", true}}));
    vtkNew<vtkTransform> straight;
    straight->RotateX(20);
    // The waxup is turned after the import, to show that its teeth are still found when it no
    // longer lies where they do.
    xDocument::GetInstance()->GetVisualObjects().front()->SetTransform(straight);
    SourceScans scans(*window, *xDocument::GetInstance());
    QComboBox list;
    scans.Fill(list, SourceScans::Waxup);
    QStringList originals;
    for (const TSurface* const tooth : scans.GetOriginals(list.currentData().toInt())) originals << tooth->GetName();
    EXPECT_EQ(originals, QStringList({"35", "37"})) << "a crown made of the waxup is outdated when they change";
}

TEST(SourceScans, OfferADigitalWaxupForItsJaw) {
    const DesignOnBothJaws design;
    xDocument& document = *xDocument::GetInstance();
    SetupDesign upper;
    upper.jaw = xDocument::Maxilla;
    // Only the upper jaw gets a waxup, so the list for the other kind has to stay without a
    // choice.
    upper.Set(DigitalWaxup::Waxup, 0, MakeArch({.triangles = 500}));
    auto made = std::make_unique<Reconstruction<SetupDesign>>(DigitalWaxup::Table);
    made->SetId(document.GetFirstAvailableReconstructionId());
    // The document takes over the workflow and hands back a pointer to its base class. The cast is
    // right because exactly this type was made above. The id is set before the workflow is handed
    // over, and Begin runs once it belongs to the document.
    static_cast<Reconstruction<SetupDesign>*>(document.AddReconstruction(std::move(made), false))
        ->Begin(std::vector{upper});
    const SourceScans scans(*design.window, document);
    for (const auto kind : {SourceScans::Waxup, SourceScans::UpperWaxup}) {
        QComboBox list;
        scans.Fill(list, kind);
        // A negative number is the entry for no object, so this holds for UpperWaxup alone.
        EXPECT_EQ(list.currentData().toInt() >= 0, kind == SourceScans::UpperWaxup);
    }
}

TEST(DesignSources, HoldForWhatIsMadeOfAnotherDesign) {
    const DesignOnBothJaws design;
    TMainForm& form = *design.window;
    xReconstruction& first = **design.work;
    TSurface* const scan = planmesh::Add(form, *MakeArch({.triangles = 500}), "Anatomy", Qt::white);
    // The first design is made of the scan, and the second one below is made of the first. A
    // change of the scan has to be told for the second through that chain.
    designsources::Begin(first, {scan}, form);
    WorkflowCase jaw;
    jaw.lowerJaw = MakeArch({.triangles = 500});
    const Result<xReconstruction*> second = Workflows::Add(
        *std::ranges::find(Workflows::GetAll(), &EditWorkflow::Table, [](const auto& known) { return known.table; }),
        jaw);
    ASSERT_TRUE(second);
    // The sources are taken from the link at each call, because every Begin below records them
    // anew.
    const auto changes = [&] { return designsources::Changes(**second, PlanLink::Of(**second).sources, form); };
    designsources::Begin(**second, {}, form, {&first});
    EXPECT_EQ(changes(), QStringList());
    // The second design was begun without sources of its own, so this change can reach it only by
    // way of the first.
    scan->Move({{1, 0, 0}});
    EXPECT_EQ(changes(), QStringList("Anatomy"));
    // Beginning again with the scan as it lies now brings the second design's own record up to
    // date. The first still holds the scan's old place, and so the change remains.
    designsources::Begin(**second, {scan}, form, {&first});
    EXPECT_EQ(changes(), QStringList("Anatomy")) << "the first one has the scan as it was";

    const auto moveImages = [&] {
        // The matrix is row by row, so the 6 in the fourth place is a shift along x. The surface
        // counts in data spacings and needs the shift divided by that: with a spacing of 1.2 it
        // moves by 5. Images and scan then keep their places to each other, which must not count
        // as a change.
        StudyPlace::Of(*form.Volume()).Move({1, 0, 0, 6, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1});
        scan->Move({{6 / form.Volume()->GetDataSpacing(), 0, 0}});
        designsources::Begin(**second, {scan}, form, {&first});
    };
    // The scan's earlier move by 1 is still unknown to the first design, and moving the images
    // along with it doesn't hide that.
    moveImages();
    EXPECT_EQ(changes(), QStringList("Anatomy"));
    // Now the first design takes the scan as it lies. When images and scan move together after
    // that, the two designs hold records from different places of the study, and still nothing has
    // changed.
    designsources::Begin(first, {scan}, form);
    moveImages();
    EXPECT_EQ(changes(), QStringList());
}

TEST(SourceScans, KnowTheJawsOfATurnedPatient) {
    const DesignOnBothJaws opened;
    vtkNew<vtkTransform> turn;
    turn->RotateWXYZ(30, 0.6, 0.8, 0);
    for (const bool upper : {false, true}) {
        const xPolyDataPtr scan =
            MakeArch({.jaw = upper ? phantom::Jaw::Upper : phantom::Jaw::Lower, .triangles = 20000});
        // Both scans get the same 30 degrees about a slanted axis, so neither lies square to the
        // axes of the images.
        scan->TransformPoints(turn, false);
        planmesh::Add(*opened.window, *scan, upper ? "Upper" : "Lower", Qt::white);
    }
    const SourceScans scans(*opened.window, *xDocument::GetInstance());
    QComboBox lower, upper;
    scans.Fill(lower, SourceScans::LowerJaw);
    scans.Fill(upper, SourceScans::UpperJaw);
    // Fill is expected to choose the fitting scan by itself, as nothing here picks an entry.
    EXPECT_EQ(lower.currentText(), "Lower");
    EXPECT_EQ(upper.currentText(), "Upper");
}

/// Two ways lead on. One of them fails.
const auto forked =
    Workflow<Design>(902, "ForkReconstruction", "Fork")
        .step(0, "Fork", "")
        .next(0, 1, "Left")
        .next(1, 1, "Right", {[](Design&, Job&) { return Status(Fail(Failure::Kind::NoResult, "No.")); }})
        .step(1, "End", "");

TEST(WorkflowPage, CanServeOneWorkflowAlone) {
    RegisterPages();
    RegisterCadModule();
    RegisterWorkflowPage();
    // The maker ignores the case it is given and returns one default design, which is enough to
    // walk through the steps.
    Workflows::Register<Design>(
        forked, "", "", [](const WorkflowCase&) -> Result<std::vector<Design>> { return std::vector<Design>(1); });
    bool ready = false;
    RegisterPlannerPart("one workflow", 63, [&ready](TMainForm& form) {
        const auto begin = [&ready]() -> Result<WorkflowCase> {
            // The first try to open the page has to fail, and ready lets the later ones through.
            // The flag is held by reference, so setting it in the test is seen here.
            if (!ready) return Fail(Failure::Kind::NotFound, "No scan.");
            return WorkflowCase();
        };
        TWorkflowPage::Add(form,
                           {.layout = _WIZARD_CAD_ANALOG_MODEL,
                            .tab = TabWidgetTab::GuideDesign,
                            .title = "Fork",
                            .cadMode = TMode::CAD_MODEL},
                           {forked.element, begin});
    });
    const Program program;
    const OpenWindow window({1366, 768}, {100, 100, 80}, 1.2);
    const auto open = [&] {
        window->MainTabWidget->getTabButton(TabWidgetTab::GuideDesign)->click();
        kit::Settle(20000);
    };
    // Runs act and tells whether a dialog came up within 20 seconds. The wait is set before act,
    // since the dialog may open inside it and hold it up. The dialog is accepted at once so that
    // act can return.
    const auto explains = [](const std::function<void()>& act) {
        bool told = false;
        WhenOpen<QDialog>([&told](QDialog& message) {
            message.accept();
            told = true;
        });
        act();
        return QTest::qWaitFor([&told] { return told; }, 20000);
    };
    EXPECT_TRUE(explains(open));
    EXPECT_EQ(window->GetLayoutType(), _WIZARD_IMPORT_DATA) << "it can't begin without a scan";
    ready = true;
    open();
    ASSERT_EQ(window->GetLayoutType(), _WIZARD_CAD_ANALOG_MODEL);
    // Looked up at each call, because there is no workflow before the page has begun one. Then
    // at(0) would throw.
    const auto workflow = [] { return xDocument::GetInstance()->GetReconstructions().at(0).get(); };
    EXPECT_EQ(workflow()->GetWizardStep(), 0);
    const auto choose = [&](int way) {
        EXPECT_EQ(window->findChild<QToolButton*>("nextButton")->text(), "Proceed with");
        window->LayoutManager->WizardNext();
        QMenu* menu = nullptr;
        ASSERT_TRUE(QTest::qWaitFor([&] { return (menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())); }));
        // Entry 0 is the usual way, entry 1 the separator and entry 2 the other way, so way 1 is
        // found at 2.
        menu->actions()[way ? 2 : 0]->trigger();  // the usual way stands apart
        // Triggering an action from code doesn't close the menu as a click by the user would.
        menu->close();
    };
    // The way on the right has an act that fails. Its message must be shown and the workflow must
    // stay at step 0.
    EXPECT_TRUE(explains([&] { choose(1); }));
    EXPECT_EQ(workflow()->GetWizardStep(), 0);
    choose(0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return workflow()->GetWizardStep() == 1; }, 20000));
    // Leaving for another layout must not end the workflow. It also sets the layout that the way
    // back has to lead to.
    window->LayoutManager->SetLayoutType(_IMPLANT_LAYOUT);
    open();
    EXPECT_EQ(workflow()->GetWizardStep(), 1) << "taken up where it was left";
    // The first step back goes from step 1 to step 0. The second leaves the workflow for the
    // layout from which it was opened.
    window->LayoutManager->WizardBack();
    window->LayoutManager->WizardBack();
    kit::Settle();
    EXPECT_EQ(window->GetLayoutType(), _IMPLANT_LAYOUT);

    // The CAD project offers it, and leads there.
    WhenOpen<TAddNewReconstructionWidget>(
        [](TAddNewReconstructionWidget& dialog) { dialog.findChild<QToolButton*>("ForkReconstruction")->click(); });
    window->MainTabWidget->getTabButton(TabWidgetTab::CADProject)->click();
    EXPECT_TRUE(QTest::qWaitFor([&] { return window->GetLayoutType() == _WIZARD_CAD_ANALOG_MODEL; }, 20000));
    // The part above refers to ready, which ends with this test. An empty one is put under the
    // same name and number, so that windows of later tests don't run it.
    RegisterPlannerPart("one workflow", 63, [](TMainForm&) {});
}

TEST(ToothMap, NamesEveryToothAsTheChartsDo) {
    const Program program;
    for (const int american : {0, 1}) {
        WriteIntegerSetting("MainSettings", "UseUSToothMap", american);
        // Each name goes to its FDI number and back under the same setting, and has to come out
        // unchanged. This covers both jaws in both ways of naming.
        for (const QStringList& jaw : {TTeethUtil::getMaxillaTeethNames(), TTeethUtil::getMandibleTeethNames()})
            for (const QString& name : jaw) EXPECT_EQ(ToothText(TTeethUtil::ToFdi(name)), name);
    }
    // The loop ended with the American names switched on, where FDI 36 is 19.
    EXPECT_EQ(ToothText(36), "19");
    // The setting outlives the test, and others here expect FDI names such as "35 - 37 - Waxup".
    WriteIntegerSetting("MainSettings", "UseUSToothMap", 0);
}

TEST(ToolPage, BeginsWithTheMandibleAndEndsItsTool) {
    RegisterCadModule();
    RegisterWorkflowPage();
    using Chosen = std::pair<int, int>;
    // Keeps each call of choose as jaw and row. The order matters as well, since the panel has to
    // make the first choice by itself when it opens.
    std::vector<Chosen> chosen;
    const auto scan = [](const xReconstruction& workflow, int jaw) { return workflow.Find({Roles::Model, 0}, jaw); };
    RegisterToolPage("Undercuts", {.tool = xVolumeUndercutWidget::Kind,
                                   .object = scan,
                                   .rows =
                                       [](const xReconstruction&, int) {
                                           return std::vector<QString>{"A", "B"};
                                       },
                                   .choose = [&chosen](xReconstruction&, int jaw, int row,
                                                       xToolBase&) { chosen.emplace_back(jaw, row); }});
    // A page whose object is null has nothing to work on. It should show the text and leave the
    // tool alone.
    RegisterToolPage("Nothing", {.tool = xVolumeUndercutWidget::Kind,
                                 .object = [](const xReconstruction&, int) -> xVisualObject* { return nullptr; },
                                 .nothing = "No scan."});
    const Program program;
    const OpenWindow window({1366, 768}, {100, 100, 80}, 1.2);
    const auto work = BeginWithBothJaws(*window);
    ASSERT_TRUE(work);
    const auto open = [&](const char* name) {
        // Without a parent the panel belongs to the caller, and the pointer deletes it.
        return std::unique_ptr<QWidget>(WorkflowPanels::Open(name, **work, *window, nullptr));
    };
    const auto tool = [] { return xDocument::GetInputMode()->GetTool(); };
    auto panel = open("Undercuts");
    EXPECT_EQ(tool(), xVolumeUndercutWidget::Kind);
    panel->findChild<QToolButton*>("btnMaxilla")->click();
    panel->findChild<QListWidget*>()->setCurrentRow(1);
    // The first pair comes from opening, the second from the button for the upper jaw, which keeps
    // to row 0, and the third from the row chosen in the list.
    EXPECT_EQ(chosen,
              (std::vector<Chosen>{{xDocument::Mandible, 0}, {xDocument::Maxilla, 0}, {xDocument::Maxilla, 1}}));
    // Deleting the panel is what ends its tool.
    panel.reset();
    EXPECT_EQ(tool(), TTool::None);
    panel = open("Nothing");
    EXPECT_EQ(panel->findChild<QLabel*>("lblNothing")->text(), "No scan.");
    EXPECT_EQ(tool(), TTool::None);
    window->LayoutManager->WizardNext();
    kit::Settle(20000);
    // The panel still held above has no parent in the window, so this search can only find the
    // button of the step that was just opened.
    auto* const upper = window->findChild<QToolButton*>("btnMaxilla");
    ASSERT_TRUE(upper && upper->isVisible());
    upper->click();
    // What a tool cuts off is edited there, too.
    xMeshLabel* const scanned = (*work)->Find({Roles::Model, 0}, xDocument::Maxilla);
    // The new part has to join the workflow of the scan it was cut from, and the list has to
    // follow without being opened again.
    const xMeshLabel* const piece = AddPart(scanned, scanned->GetMesh(), "Cut");
    kit::Settle();
    auto* const pieces = window->findChild<QListWidget*>("lstObjects");
    ASSERT_EQ(pieces->count(), 2);
    EXPECT_TRUE((*work)->ContainsObject(piece->GetId()));
    pieces->setCurrentRow(1);
    kit::Settle();
    EXPECT_TRUE(window->findChild<QWidget*>("ModelEditPanel"));
    kit::Save(*window, "workflow-stl-edit");
}

TEST(WorkflowPage, ShowsThePatientsPicturesAndKeepsToTheLibraryOfEachDesign) {
    const DesignOnBothJaws opened;
    const auto& window = opened.window;
    const auto& work = opened.work;
    ASSERT_TRUE(work);
    xDocument& document = *xDocument::GetInstance();
    const auto picture = std::make_shared<xMeshLabel>("Smile", TCADObjectType::FrontPicture,
                                                      document.GetFirstAvailableObjectId(), MakeBall(8, 4).get());
    picture->SetMatched(true);
    document.AddVisualObject(picture, false);
    // A design may name a library that isn't there. Going on is expected to replace it with the
    // usual one, which the last lines compare. This needs at least one library on the machine.
    SetTeethLibraryGUID(**work, "not installed");
    window->LayoutManager->WizardNext();
    kit::Settle();
    auto* const pictures = window->findChild<QComboBox*>("cmbPicture");
    ASSERT_TRUE(pictures && pictures->isVisible());
    // The picture comes second in the list, after the entry at 0.
    EXPECT_EQ(pictures->findText("Smile"), 1);
    kit::Save(*window, "workflow-picture");
    // Added when the list has already been filled. Showing it by its id must work all the same,
    // and the list must not answer by choosing an entry of its own.
    const auto later = std::make_shared<xMeshLabel>("Later", TCADObjectType::FrontPicture,
                                                    document.GetFirstAvailableObjectId(), MakeBall(8, 4).get());
    document.AddVisualObject(later, false);
    PatientPicture::Get()->Show(later->GetId(), nullptr);
    EXPECT_EQ(PatientPicture::Get()->GetShown(), later->GetId()) << "the list, which doesn't have it, chose another";
    vtkNew<vtkTransform> matchedAgain;
    matchedAgain->Translate(500, 0, 0);
    later->SetTransform(matchedAgain);
    // Shown again under the same id but at a new place, so it isn't enough for the view to notice
    // that the id is the same.
    PatientPicture::Get()->Show(later->GetId(), nullptr);
    double seen[6];
    const xView* const space = xDocument::GetViewLayout()->GetView(TViewMode::View3D);
    space->GetRenderer(TRenderingLayer::Scene)->GetVtkRenderer()->ComputeVisiblePropBounds(seen);
    // The bounds run xmin, xmax, ymin and so on, so seen[1] is the greatest x. Only a picture
    // moved by 500 reaches past 400.
    EXPECT_GT(seen[1], 400) << "it is shown at its old place";
    const xTeethDatabase libraries(xTeethDatabase::Folders());
    ASSERT_TRUE(libraries.GetUsualLibrary());
    EXPECT_EQ(GetTeethLibraryGUID(**work), libraries.GetUsualLibrary()->guid);
}

TEST(BlockoutPanel, FillsBothJawsAlikeUnlessTheyBeganWithOtherValues) {
    const DesignOnBothJaws opened;
    const auto& work = opened.work;
    ASSERT_TRUE(work);
    using Offsets = std::map<int, float>;
    // The lower jaw keeps the default offset. The round with 0.1 is the one where both jaws begin
    // alike, which holds as long as that default is 0.1. With 0.3 they differ from the start.
    for (const float other : {0.1f, 0.3f}) {
        Offsets filled;
        const auto get = [other](int jaw) {
            TBlockoutParams values;
            if (jaw == xDocument::Maxilla) values.Offset = other;
            return values;
        };
        // Notes the offset that each jaw is filled with and returns an act that changes nothing,
        // so only the panel's own decisions are tested.
        const auto set = [&filled](int jaw, const TBlockoutParams& params, BlockoutPanel::Surface) {
            filled[jaw] = params.Offset;
            return Workflow<Design>::Any([](Design&, Job&) { return Status(); });
        };
        BlockoutPanel panel(**work, {get, set}, nullptr);
        kit::Show(panel, {340, 640});
        auto* const offset = panel.findChild<TDoubleSpinboxSlider*>("BlockoutOffset");
        offset->setValue(0.5);
        if (other == 0.1f) {
            EXPECT_TRUE(panel.MayGoOn());
            // The user changed only the lower jaw, but as both began alike the 0.5 goes to both
            // and a single press leads on.
            EXPECT_EQ(filled, (Offsets{{xDocument::Mandible, 0.5f}, {xDocument::Maxilla, 0.5f}}));
            continue;
        }
        // With different beginnings, the first press fills only the lower jaw with 0.5, turns to
        // the upper one and shows its 0.3. The panel refuses to go on, so that the user sees those
        // values. The second press fills the upper jaw with 0.3 and lets him pass.
        EXPECT_FALSE(panel.MayGoOn());
        EXPECT_TRUE(panel.findChild<QToolButton*>("btnMaxilla")->isChecked());
        EXPECT_NEAR(offset->getValue(), other, 1e-6);
        EXPECT_EQ(filled, (Offsets{{xDocument::Mandible, 0.5f}}));
        EXPECT_TRUE(panel.MayGoOn());
        EXPECT_EQ(filled, (Offsets{{xDocument::Mandible, 0.5f}, {xDocument::Maxilla, other}}));
    }
}

TEST(WorkflowPage, LeadsFromTheScanToTheModelInThePlan) {
    RegisterProject();
    RegisterCadModule();
    RegisterWorkflowPage();
    const Program program;
    const OpenWindow window({1366, 768}, {100, 100, 80}, 1.2);
    TMainForm& form = *window;
    planmesh::Add(form, *MakeArch({.triangles = 3000}), "Anatomy", QColor(230, 220, 200));
    // Presses a button of the window by its name, which must be there and enabled, and then gives
    // the window time to finish the step. A failed check leaves only this lambda, so the test goes
    // on.
    const auto press = [&](const char* name) {
        auto* const button = form.findChild<QToolButton*>(name);
        ASSERT_TRUE(button && button->isEnabled()) << name;
        button->click();
        kit::Settle(20000);
    };
    const auto title = [&] {
        return form.findChild<QWidget*>("workflowStep")->findChild<QLabel*>("lblTitle")->text().toStdString();
    };

    // An empty project asks at once what to begin.
    WhenOpen<TAddNewReconstructionWidget>([](TAddNewReconstructionWidget& dialog) {
        dialog.findChild<QToolButton*>("ModelReconstruction")->click();
        kit::Settle(300);
        // The plan's only surface is expected to be chosen for the lower jaw already.
        EXPECT_EQ(dialog.findChild<QComboBox*>("cmbLowerJaw")->currentData(), 0);
        kit::Save(dialog, "workflow-add");
        dialog.findChild<QPushButton*>("okButton")->click();
    });
    form.MainTabWidget->getTabButton(TabWidgetTab::CADProject)->click();
    kit::Settle(20000);
    EXPECT_EQ(title(), "Model Edit");
    kit::Save(form, "workflow-edit");
    press("nextButton");
    EXPECT_EQ(title(), "Boundary Extrude");
    kit::Save(form, "workflow-shape");

    // A value is a step of undo, which the panel follows.
    auto& work = dynamic_cast<Reconstruction<ModelDesign>&>(*xDocument::GetInstance()->GetActiveReconstruction());
    const Act<ModelDesign> solid = [](ModelDesign& d, Job&) -> Status { return d.shell = false, Status(); };
    ASSERT_TRUE(work.Change("Shell", {solid}));
    // One undo has to bring the shell back. The change is then made once more, so the workflow
    // goes on with a solid model.
    xDocument::GetUndoManager()->Undo();
    kit::Settle();
    EXPECT_TRUE(work.Take()[0].shell);
    ASSERT_TRUE(work.Change("Shell", {solid}));

    press("nextButton");
    EXPECT_EQ(title(), "Add Text");
    kit::Save(form, "workflow-text");
    // Hidden objects are asked for too. Exactly one of the two may be hidden.
    const auto objects = work.GetReconstructionObjects(true);
    EXPECT_EQ(objects.size(), 2u);
    EXPECT_TRUE(objects[0].hidden != objects[1].hidden) << "the blank is only there to work with";

    press("prevButton");
    EXPECT_EQ(title(), "Boundary Extrude");
    // One press leads back to the text step and the next one ends the workflow, which puts the
    // model into the plan beside the scan.
    press("nextButton");
    press("nextButton");
    const auto surfaces = planmesh::All(form);
    ASSERT_EQ(surfaces.size(), 2u);
    EXPECT_EQ(surfaces.back()->GetName(), "Model");
    EXPECT_FALSE(surfaces.front()->IsVisible()) << "the scan, which lies in the model";
    kit::Save(form, "workflow-setup");

    // Without its model it can't end again, and the plan keeps what it has.
    press("nextButton");
    xDocument::GetInstance()->DeleteVisualObject(work.Find({Roles::Model, 0}), false);
    bool told = false;
    WhenOpen<QDialog>([&told](QDialog& message) {
        told = true;
        message.accept();
    });
    press("nextButton");
    EXPECT_TRUE(told);
    // The pointers are compared, so even an equal model put in place of the old one would be
    // noticed.
    EXPECT_EQ(planmesh::All(form), surfaces);

    press("prevButton");
    kit::Save(form, "workflow-project");
    WhenOpen<TImportFromPlannerUpdatedWidget>([](TImportFromPlannerUpdatedWidget& dialog) {
        QTest::mouseClick(dialog.findChild<T3DObjectWidget*>(), Qt::LeftButton);
        kit::Save(dialog, "workflow-plan-one");
        dialog.findChild<QPushButton*>("okButton")->click();
    });
    EXPECT_EQ(TImportFromPlannerUpdatedWidget::AskForOne(form, "Select", surfaces), surfaces.front());
    WhenOpen<TImportFromPlannerUpdatedWidget>([](TImportFromPlannerUpdatedWidget& dialog) {
        for (T3DObjectWidget* const tile : dialog.findChildren<T3DObjectWidget*>())
            QTest::mouseClick(tile, Qt::LeftButton);
        kit::Save(dialog, "workflow-plan-objects");
        dialog.findChild<QPushButton*>("okButton")->click();
    });
    press("btnImportFromPlanner");
    ASSERT_EQ(xDocument::GetInstance()->GetUnarrangedVisualObjects().size(), 2u);
    EXPECT_EQ(xDocument::GetInstance()->GetUnarrangedVisualObjects().front()->GetType(), TCADObjectType(157));

    // What one matches and edits there stands in place of the list, until he goes back.
    press("btnMatching");
    kit::Save(form, "workflow-matching");
    EXPECT_EQ(xDocument::GetInputMode()->GetTool(), xSTLRegistrationWidget::Kind);
    press("prevButton");
    EXPECT_EQ(xDocument::GetInputMode()->GetTool(), TTool::None);
    WhenOpen<TSelectObjectToEditWidget>([](TSelectObjectToEditWidget& dialog) {
        kit::Settle(300);
        kit::Save(dialog, "workflow-choose");
        dialog.findChild<QPushButton*>("okButton")->click();
    });
    press("btnEditObject");
    EXPECT_TRUE(form.findChild<QWidget*>("ModelEditPanel"));
    const auto countShown = [] {
        return std::ranges::count_if(xDocument::GetInstance()->GetVisualObjects(),
                                     [](const auto& object) { return object->GetVisibility(); });
    };
    // While one object is edited the others are hidden. Leaving the step has to show them again,
    // which is checked below.
    EXPECT_EQ(countShown(), 1);
    kit::Save(form, "workflow-edit-object");
    WhenOpen<QDialog>([](QDialog& question) { question.findChild<QPushButton*>("okButton")->click(); });
    press("nextButton");
    EXPECT_FALSE(form.findChild<QWidget*>("ModelEditPanel"));
    EXPECT_GT(countShown(), 1);
    // Nothing was changed while editing, so this single undo takes back the import, with both
    // objects at once.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_TRUE(xDocument::GetInstance()->GetUnarrangedVisualObjects().empty());

    // A scan from a file lies as another object does, which has been moved.
    QTemporaryDir folder;
    const QString file = folder.filePath("lower.stl");
    // The file holds plain coordinates without a transform. The 5 expected of the imported scan
    // can therefore only come from the object that is moved here.
    ASSERT_TRUE(WriteFile(file, xFileUtils::LoadSTLToStreamData(MakeArch({.triangles = 3000}).get())));
    vtkNew<vtkTransform> aside;
    aside->Translate(5, 0, 0);
    xVisualObject& scan = *xDocument::GetInstance()->GetVisualObjects().front();
    scan.SetTransform(aside);
    press("prevButton");

    // Without objects enough of his own he may take the plan's teeth.
    planmesh::Add(form, *MakeArch({.triangles = 1000}), "36", Qt::white)->SetType(_TOOTH_OBJECT);
    WhenOpen<QDialog>([](QDialog& question) {
        kit::Save(question, "workflow-nothing-to-match");
        // The way is found by its text. Without it the question is rejected, so that the test
        // fails below and doesn't hang in an open dialog.
        for (QAbstractButton* const way : question.findChildren<QAbstractButton*>())
            if (way->text() == "Import Teeth As Waxup") return way->click();
        question.reject();
    });
    press("btnMatching");
    ASSERT_EQ(xDocument::GetInstance()->GetUnarrangedVisualObjects().size(), 1u);
    EXPECT_EQ(xDocument::GetInstance()->GetUnarrangedVisualObjects().front()->GetType(), TCADObjectType(75));
    // Takes the waxup away again, as the import that follows counts on finding its scan alone in
    // the list.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());

    WhenOpen<TImportFromFileWidget>([&](TImportFromFileWidget& dialog) {
        auto& browser = *dialog.findChild<QFileDialog*>();
        browser.setDirectory(folder.path());
        kit::Settle(300);
        browser.findChild<QLineEdit*>("fileNameEdit")->setText(file);
        // Text set from code doesn't pick a file in the browser, so its signal is sent by hand.
        emit browser.currentChanged(file);
        dialog.findChild<QToolButton*>("btnSameAs")->click();
        kit::Settle(1000);
        kit::Save(dialog, "workflow-import");
        dialog.findChild<QPushButton*>("btnOk")->click();
    });
    press("btnImportFromFile");
    const auto imported = xDocument::GetInstance()->GetUnarrangedVisualObjects();
    ASSERT_EQ(imported.size(), 1u);
    EXPECT_EQ(imported[0]->GetType(), TCADObjectType(157));
    EXPECT_EQ(imported[0]->GetTransform()->GetPosition()[0], 5);

    // Files beside two more scans tell where those lie to each other, wherever the user has the first one. The second
    // one comes in the same go, and is matched next.
    for (const auto& [name, x] : {std::pair("second", 10), {"third", 20}}) {
        ASSERT_TRUE(QFile::copy(file, folder.filePath(QString(name) + ".stl")));
        ASSERT_TRUE(WriteFile(folder.filePath(QString(name) + ".pos"),
                              "<a><tras><t0>" + QByteArray::number(x) + "</t0></tras></a>"));
    }
    // Fills in one import dialog and leaves it by the given button. like is the id of the object
    // whose place is taken over, and a negative one leaves that choice alone.
    const auto take = [&](TImportFromFileWidget& dialog, const char* name, int like, const char* button) {
        const QString path = folder.filePath(name);
        dialog.findChild<QFileDialog*>()->setDirectory(folder.path());
        kit::Settle(300);
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText(path);
        if (like >= 0) {
            dialog.findChild<QToolButton*>("btnSameAs")->click();
            auto* const others = dialog.findChild<QComboBox*>("cmbSameAs");
            others->setCurrentIndex(others->findData(like));
        }
        dialog.findChild<QPushButton*>(button)->click();
    };
    const auto last = [] { return xDocument::GetInstance()->GetUnarrangedVisualObjects().back(); };
    WhenOpen<TImportFromFileWidget>([&](TImportFromFileWidget& dialog) {
        take(dialog, "second.stl", imported[0]->GetId(), "btnOkRepeat");
        // Each further wait is set only after take has closed the dialog before it. Set earlier,
        // it would fire during the pause in take and find the old dialog still open.
        WhenOpen<TImportFromFileWidget>([&](TImportFromFileWidget& again) {
            // The first scan lies at 5 and has no file beside it, so the second one lands at 10 +
            // 5 = 15.
            EXPECT_EQ(last()->GetTransform()->GetPosition()[0], 10 + 5);
            take(again, "third.stl", last()->GetId(), "btnOkRepeat");
            WhenOpen<TImportFromFileWidget>([&](TImportFromFileWidget& more) {
                // The third is laid to the second, which is at 15 though its file says 10. The
                // difference of the files is 10, which gives 25 and not 20 + 15.
                EXPECT_EQ(last()->GetTransform()->GetPosition()[0], 20 + 5);
                // Pressed before the file is taken, so the matching tool is what opens once the
                // last dialog is left.
                more.findChild<QToolButton*>("btnMatching")->click();
                take(more, "lower.stl", -1, "btnOk");
            });
        });
    });
    press("btnImportFromFile");
    // The first import, the second and third scans, and lower.stl taken once more.
    EXPECT_EQ(xDocument::GetInstance()->GetUnarrangedVisualObjects().size(), 4u);
    EXPECT_EQ(xDocument::GetInputMode()->GetTool(), xSTLRegistrationWidget::Kind);
}
