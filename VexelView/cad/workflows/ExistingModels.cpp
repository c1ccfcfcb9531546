/*
 * Lets the user choose between a new model and one that exists. The one to edit becomes the
 * document's selection and is then brought in line with the planned implants, or the user is told
 * why it isn't. Cancelling either dialog leaves the document as it was.
 */
#include "VexelView/cad/workflows/ExistingModels.h"

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelView/cad/workflows/TSelectActiveReconstructionWidget.h"
#include "foundation/widgets/xError.h"

ModelChoice AskAboutModels(xDocument& document, QWidget* parent) {
    std::vector<xReconstructionBase*> models;
    for (const auto& known : document.GetReconstructions())
        if (known->GetElementName() == ModelWorkflow::Table.element) models.push_back(known.get());
    if (models.empty()) return ModelChoice::CreateNew;
    // The places of the options below, which must keep this order: 0 is "Create New", 1 is "Edit
    // Existing". Other answers, such as 2, count as cancelled.
    enum { New, Existing };
    const QString title = QObject::tr("Create Model");
    const int answer =
        xError::AskQuestion(QObject::tr("A model already exists."), title,
                            QList<xError::QuestionOption>{{QObject::tr("Create New"), "ik_projectNew"},
                                                          {QObject::tr("Edit Existing"), "ik_editObject"},
                                                          {QObject::tr("Cancel"), "TB_04_a"}},
                            parent);
    if (answer == New) return ModelChoice::CreateNew;
    if (answer != Existing) return ModelChoice::Cancel;
    // A single model is taken without a further question. The list offers models alone, by the
    // same test as above.
    xReconstructionBase* const chosen =
        models.size() == 1
            ? models.front()
            : TSelectActiveReconstructionWidget::Ask(document, QObject::tr("Select Model to edit"), parent,
                                                     [](const xReconstructionBase& known) {
                                                         return known.GetElementName() == ModelWorkflow::Table.element;
                                                     });
    if (!chosen) return ModelChoice::Cancel;
    xReconstructionsSelection selection;
    selection.Add(chosen);
    // Done ahead of the checks, so the model is selected whatever they tell.
    document.SetReconstructionsSelection(selection, nullptr, true);
    // If the cast yields null, both checks are skipped and the model is edited as it is.
    auto* const workflow = dynamic_cast<Reconstruction<ModelDesign>*>(chosen);
    // An index into the steps of the model's table, so it has to change with their order.
    constexpr int Shaping = 1;
    // Turned images are tested first, and FollowPlan isn't called then. Otherwise it has to stand
    // before the comparison of steps, because it must run at any step. At step 1 its changes bring
    // no message, as the user is still where the model is shaped; at step 2 he is sent back.
    if (workflow && PlanLink::Of(*workflow).transform != studyframe::GetPlan())
        xError::ShowError(
            QObject::tr("The images were turned since this model was made. It stays as it is. Create a new "
                        "one to follow the planned implants."),
            title);
    else if (workflow && ModelWorkflow::FollowPlan(*workflow) && workflow->GetWizardStep() > Shaping)
        xError::ShowError(QObject::tr("The planned implants have changed since this model was made. Go back to \"%1\" "
                                      "to make it anew.")
                              .arg(QObject::tr(ModelWorkflow::Table.steps.at(Shaping).title)),
                          title);
    return ModelChoice::EditExisting;
}
