#include "VexelView/cad/splints/TMJPanel.h"

#include <QDialog>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/splints/TMJDiagnosis.h"
#include "VexelCAD/tools/articulator/xArticulatorSimulationWidget.h"
#include "VexelView/cad/articulator/ArticulatorPanel.h"
#include "VexelView/cad/articulator/JawsInStep.h"
#include "VexelView/cad/articulator/KeepPlace.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace TMJDiagnosis;
using TMJWorkflow = Reconstruction<SetupDesign>;

namespace {

/// Nothing when cancelled.
std::optional<std::vector<int>> AskForTeeth(const std::vector<int>& known, QWidget* parent) {
    QDialog dialog(parent);
    dialog.setObjectName("TeethSelectionWidget");
    dialog.setWindowTitle(QObject::tr("Select Teeth"));
    auto* const column = new QVBoxLayout(&dialog);
    auto* const chart = new TSelectTeethWidget(false, &dialog);
    chart->SetSelection(known);
    column->addWidget(chart);
    column->addLayout(AnswerButtons(dialog));
    if (dialog.exec() != QDialog::Accepted) return {};
    return chart->GetSelection();
}

/// With what lies on it. Other reconstructions can begin with them. The plan gets the jaw, too, when it holds the teeth
/// of a setup.
void SaveMandible(const TMJWorkflow& workflow, TMainForm& form) {
    const xMeshLabel* const jaw = workflow.Find({Roles::Model, 0}, xDocument::Mandible);
    if (!jaw) return;
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Save Mandible Objects"));
    const auto copy = AddJointCopy(*jaw);
    for (const int id : FindArticulatedJaws(workflow).lower.others)
        if (const xMeshLabel* const other = xDocument::GetInstance()->GetMeshLabelById(id);
            other && !IsJointCopy(*other) && std::ranges::count(workflow.GetCompanions(), other))
            AddJointCopy(*other);
    if (!DigitalWaxup::FindSetups().empty())
        ToPlan(workflow, form, {{Roles::Model, copy->GetDisplayText()}}, QObject::tr("The lower jaw is in the plan."));
}

bool AskBeforeWay(xReconstruction& any, TMainForm& form, int choice) {
    auto& workflow = dynamic_cast<TMJWorkflow&>(any);
    const auto* const simulation = FindStepTool<xArticulatorSimulationWidget>();
    if (choice != ExitWithoutSaving && simulation && !AskToKeepPlace(workflow, simulation->GetLowerPlace()))
        return false;
    TWorkflowPage* const page = TWorkflowPage::FindOpen(form);
    switch (choice) {
        case WithSmileSetup:
        case SaveMandibleObjects:
            SaveMandible(workflow, form);
            [[fallthrough]];
        case ExitWithoutSaving:
            if (page && choice == WithSmileSetup)
                page->AddReconstruction("RD_DIGITAL_SMILE_DESIGN");
            else if (page)
                page->LeaveWorkflow();
            return false;
        default:
            break;
    }
    std::vector<int> known;
    for (const auto& [tooth, kind] : workflow.TakeJaw(xDocument::Mandible).teeth) known.push_back(tooth);
    const auto chosen = AskForTeeth(known, &form);
    if (!chosen) return false;
    const QString what = QObject::tr("Select Teeth");
    return Succeeded(workflow.Change(what, {ChooseTeeth(*chosen)}), what);
}

}  // namespace

void RegisterTMJPanel() {
    WorkflowPanels::Register("TMJDiagnosis",
                             [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
                                 if (!workflow.GetArticulator()) LookFromFront(40);
                                 QWidget* const panel = MakeArticulatorPanel(workflow, form, parent);
                                 // The jaws are small beside the articulator.
                                 QObject::connect(panel, &QObject::destroyed, [] {
                                     if (auto* const views = xDocument::GetViewLayout().get())
                                         views->SceneReset(1, TViewMode::View3D);
                                 });
                                 return panel;
                             });
    WorkflowPanels::RegisterQuestion(Table.element, AskBeforeWay);
}
