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

QString UnusedName(const QString& name) {
    const auto isTaken = [](const QString& one) {
        return std::ranges::any_of(xDocument::GetInstance()->GetVisualObjects(),
                                   [&](const auto& object) { return object->GetName() == one; });
    };
    QString free = name;
    for (int i = 1; isTaken(free); ++i) free = name + ' ' + QString::number(i);
    return free;
}

/// Is seen, even while a simulation shows something else in the object's place.
std::shared_ptr<xMeshLabel> Copy(const xMeshLabel& object) {
    const auto copy = std::make_shared<xMeshLabel>(&object, xDocument::GetInstance()->GetFirstAvailableObjectId(),
                                                   false, RenderInView | RenderInSlices);
    copy->SetName(UnusedName(QObject::tr("TMJ") + ' ' + object.GetName()));
    return copy;
}

/// Gum and markers that lie with the jaw follow it as copies, as other reconstructions have it where it was.
void MoveCompanions(TMJWorkflow& workflow, const std::vector<int>& moved, const teeth::ToothPose& by) {
    xDocument& document = *xDocument::GetInstance();
    std::vector<int> companions, hidden;
    for (const xVisualObject* const object : workflow.GetCompanions()) {
        companions.push_back(object->GetId());
        const auto* const mesh = dynamic_cast<const xMeshLabel*>(object);
        if (!object->GetVisibility() || (mesh && std::ranges::count(moved, object->GetId())))
            hidden.push_back(object->GetId());
        if (!mesh || !std::ranges::count(moved, object->GetId())) continue;
        const auto copy = Copy(*mesh);
        vtkNew<vtkMatrix4x4> way;
        way->DeepCopy(by.Matrix().data());
        copy->AppendMatrix(way, TMatrixAppendMode::After);
        document.AddVisualObject(copy, true);
        companions.push_back(copy->GetId());
    }
    workflow.SetCompanions(companions);
    for (const int id : hidden) document.GetVisualObjectById(id)->SetVisibility(false, false);
}

/// False when it can't be kept.
bool AskToKeepPlace(TMJWorkflow& workflow) {
    const auto* const simulation = FindStepTool<xArticulatorSimulationWidget>();
    if (!simulation) return true;
    constexpr double Still = 0.01;  // mm
    const teeth::ToothPose& place = simulation->GetLowerPlace();
    const ml::vec3d middle(workflow.TakeJaw(xDocument::Mandible).Mesh(Roles::Model)->GetPointsCenter());
    if (ml::distance(place(middle), middle) < Still) return true;
    if (xError::ShowError(QObject::tr("Are you certain you want to retain this mandible position as the new one and "
                                      "save it within the project?"),
                          QObject::tr("Warning"), true, true) != 0)
        return true;
    const QString what = QObject::tr("Mandible Position");
    const std::vector<int> others = FindArticulatedJaws(workflow).lower.others;
    const xUndoStep step(xDocument::GetUndoManager().get(), what);
    if (!Succeeded(workflow.Change(what, {MoveMandible(place)}), what)) return false;
    MoveCompanions(workflow, others, place);
    return true;
}

/// Other reconstructions can begin with it. The plan gets it, too, when it holds the teeth of a setup.
void SaveMandible(const TMJWorkflow& workflow, TMainForm& form) {
    constexpr TCADObjectType LowerJaw{157};
    const xMeshLabel* const jaw = workflow.Find({Roles::Model, 0}, xDocument::Mandible);
    if (!jaw) return;
    xDocument& document = *xDocument::GetInstance();
    const auto copy = Copy(*jaw);
    copy->SetType(LowerJaw);
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Save Mandible Objects"));
    document.AddVisualObject(copy, true);
    if (!DigitalWaxup::FindSetups().empty())
        ToPlan(workflow, form, {{Roles::Model, copy->GetDisplayText()}}, QObject::tr("The lower jaw is in the plan."));
}

bool AskBeforeWay(xReconstruction& any, TMainForm& form, int choice) {
    auto& workflow = dynamic_cast<TMJWorkflow&>(any);
    if (choice != ExitWithoutSaving && !AskToKeepPlace(workflow)) return false;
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
