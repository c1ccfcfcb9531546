/*
 * Makes the place where a simulation shows the lower jaw the lasting one for a diagnosis of the
 * jaw joint. After the user agrees, the mandible is moved in the plan, and companions that lie
 * with it are copied, moved and put in place of the originals, which stay in the project but are
 * hidden. Copies carry a common name prefix, by which they are recognised later.
 */
#include "VexelView/cad/articulator/KeepPlace.h"

#include <vtkMatrix4x4.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/splints/TMJDiagnosis.h"
#include "VexelView/cad/articulator/JawsInStep.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

static QString Prefix() {
    // AddJointCopy writes this text and IsJointCopy looks for it, so both have to take it from
    // here.
    return QObject::tr("TMJ") + ' ';
}

static QString UnusedName(const QString& name) {
    const auto isTaken = [](const QString& one) {
        return std::ranges::any_of(xDocument::GetInstance()->GetVisualObjects(),
                                   [&](const auto& object) { return object->GetName() == one; });
    };
    QString free = name;
    // Counts up until no object of the project has the name: if "TMJ Gum" and "TMJ Gum 1" are
    // taken, "TMJ Gum 2" is the result.
    for (int i = 1; isTaken(free); ++i) free = name + ' ' + QString::number(i);
    return free;
}

bool IsJointDiagnosis(const xReconstruction& workflow) {
    return workflow.GetCurrent().GetElementName() == TMJDiagnosis::Table.element;
}

bool IsJointCopy(const xMeshLabel& object) {
    return object.GetName().startsWith(Prefix());
}

std::shared_ptr<xMeshLabel> AddJointCopy(const xMeshLabel& object, const teeth::ToothPose& moved) {
    // What a project knows as parts of a lower jaw: scan, waxup, gum and marker.
    static const std::map<TCADObjectType, TCADObjectType> lower{{TCADObjectType::Model, TCADObjectType{157}},
                                                                {TCADObjectType{12}, TCADObjectType{159}},
                                                                {TCADObjectType{15}, TCADObjectType{161}},
                                                                {TCADObjectType{66}, TCADObjectType{163}}};
    xDocument& document = *xDocument::GetInstance();
    // Is seen, even while a simulation shows something else in the object's place.
    const auto copy = std::make_shared<xMeshLabel>(&object, document.GetFirstAvailableObjectId(), false,
                                                   RenderInView | RenderInSlices);
    copy->SetName(UnusedName(Prefix() + object.GetName()));
    // A type that isn't in the table is kept as it was copied.
    if (const auto known = lower.find(object.GetType()); known != lower.end()) copy->SetType(known->second);
    vtkNew<vtkMatrix4x4> way;
    way->DeepCopy(moved.Matrix().data());
    copy->AppendMatrix(way, TMatrixAppendMode::After);
    document.AddVisualObject(copy, true);
    return copy;
}

/// Gum and markers that lie with the jaw; other reconstructions have it where it was.
static void MoveCompanions(xReconstruction& workflow, const std::vector<int>& moved, const teeth::ToothPose& by) {
    std::vector<int> companions, hidden;
    for (const xVisualObject* const object : workflow.GetCompanions()) {
        companions.push_back(object->GetId());
        const auto* const mesh = dynamic_cast<const xMeshLabel*>(object);
        const bool moves = mesh && std::ranges::count(moved, object->GetId());
        // Objects that were hidden already are noted as well, so that they end up hidden after the
        // new list is set. The original of a moved one stays a companion beside its copy.
        if (!object->GetVisibility() || moves) hidden.push_back(object->GetId());
        if (moves) companions.push_back(AddJointCopy(*mesh, by)->GetId());
    }
    workflow.SetCompanions(companions);
    for (const int id : hidden) xDocument::GetInstance()->GetVisualObjectById(id)->SetVisibility(false, false);
}

bool AskToKeepPlace(xReconstruction& diagnosis, const teeth::ToothPose& place) {
    // The cast is to a reference and throws for a workflow without a setup design, so this is for
    // diagnoses alone.
    auto& workflow = dynamic_cast<Reconstruction<SetupDesign>&>(diagnosis);
    constexpr double Still = 0.01;  // mm
    const ml::vec3d middle(workflow.TakeJaw(xDocument::Mandible).Mesh(Roles::Model)->GetPointsCenter());
    // A jaw whose middle shifts by less than 0.01 mm counts as unmoved: a shift of 0.004 mm is
    // passed over without a question.
    if (ml::distance(place(middle), middle) < Still) return true;
    // Declining isn't a failure: the caller goes on, and the plan keeps its old place.
    if (xError::ShowError(QObject::tr("Are you certain you want to retain this mandible position as the new one and "
                                      "save it within the project?"),
                          QObject::tr("Warning"), true, true) != 0)
        return true;
    const QString what = QObject::tr("Mandible Position");
    // Taken before the change, because companions are assigned by their distance to the lower
    // scan, and that scan is about to move.
    const std::vector<int> others = FindArticulatedJaws(workflow).lower.others;
    // Lives until the function returns, so the plan's change and the copies of the companions fall
    // into one undo step.
    const xUndoStep step(xDocument::GetUndoManager().get(), what);
    if (!Succeeded(workflow.Change(what, {TMJDiagnosis::MoveMandible(place)}), what)) return false;
    MoveCompanions(workflow, others, place);
    return true;
}
