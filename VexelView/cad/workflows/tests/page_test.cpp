#include <gtest/gtest.h>

#include <QComboBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QTimer>
#include <QToolButton>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelView/cad/workflows/TAddNewReconstructionWidget.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/project/TPlannerProject.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

template <class Dialog>
void WhenOpen(std::function<void(Dialog&)> use) {
    QTimer::singleShot(20, qApp, [use] {
        for (QWidget* const window : QApplication::topLevelWidgets())
            if (auto* const dialog = dynamic_cast<Dialog*>(window); dialog && dialog->isVisible()) return use(*dialog);
        WhenOpen(use);
    });
}

}  // namespace

TEST(WorkflowPage, LeadsFromTheScanToTheModelInThePlan) {
    RegisterProject();
    RegisterCadModule();
    RegisterWorkflowPage();
    const Program program;
    const OpenWindow window({1366, 768}, {100, 100, 80}, 1.2);
    TMainForm& form = *window;
    planmesh::Add(form, *MakeArch({.triangles = 3000}), "Anatomy", QColor(230, 220, 200));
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
        EXPECT_EQ(dialog.findChild<QComboBox*>("cmbLowerJaw")->currentIndex(), 1);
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
    xDocument::GetUndoManager()->Undo();
    kit::Settle();
    EXPECT_TRUE(work.Take()[0].shell);
    ASSERT_TRUE(work.Change("Shell", {solid}));

    press("nextButton");
    EXPECT_EQ(title(), "Add Text");
    kit::Save(form, "workflow-text");

    press("prevButton");
    EXPECT_EQ(title(), "Boundary Extrude");
    press("nextButton");
    press("nextButton");
    const auto surfaces = planmesh::All(form);
    ASSERT_EQ(surfaces.size(), 2u);
    EXPECT_EQ(surfaces.back()->GetName(), "Model");
    EXPECT_FALSE(surfaces.front()->IsVisible()) << "the scan, which lies in the model";
    kit::Save(form, "workflow-setup");
}
