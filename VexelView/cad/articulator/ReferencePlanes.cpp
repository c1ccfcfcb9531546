/*
 * Keeps the project's reference planes: finds, shows, names, adds, duplicates and removes them.
 * There is no list of its own; each call searches the document anew through Find, so undo and redo
 * can't leave it out of date. Adding and removing each run within an undo step. Users are asked
 * for a name first, and Add then takes that name as it is.
 */
#include "VexelView/cad/articulator/ReferencePlanes.h"

#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using SetupWorkflow::ReferencePlane;

static constexpr double Opacity = 0.75;

static bool IsTaken(const QString& name) {
    // Compares with the planes that Find gives, so another kind of object may have the same name.
    return std::ranges::any_of(referenceplanes::Find(),
                               [&](const xMeshLabel* plane) { return plane->GetName() == name; });
}

static QString ProposeName() {
    const QString usual = QObject::tr("Reference Plane");
    QString name = usual;
    // The plain name is tried first, then "Reference Plane (1)", "Reference Plane (2)" and so on
    // until one is free.
    for (int n = 1; IsTaken(name); ++n) name = QString("%1 (%2)").arg(usual).arg(n);
    return name;
}

static void AddObject(const std::shared_ptr<xMeshLabel>& plane, const QString& what) {
    plane->SetOpacity(Opacity, false);
    const xUndoStep step(xDocument::GetUndoManager().get(), what);
    xDocument::GetInstance()->AddVisualObject(plane, true);
}

static void Remove(std::vector<xVisualObject*> planes, const QString& what) {
    const xUndoStep step(xDocument::GetUndoManager().get(), what);
    xDocument::GetInstance()->DeleteVisualObjects(planes, true);
}

std::vector<xMeshLabel*> referenceplanes::Find() {
    std::vector<xMeshLabel*> planes;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (auto* const plane = dynamic_cast<xMeshLabel*>(object.get());
            plane && plane->GetType() == ReferencePlane.type && !GetReconstructionOf(*plane))
            planes.push_back(plane);
    // DuplicateLast and RemoveLast take the back of this list, so the plane with the highest id
    // counts as the last.
    std::ranges::sort(planes, {}, &xMeshLabel::GetId);
    return planes;
}

void referenceplanes::Show(bool on) {
    for (xMeshLabel* const plane : Find()) plane->SetVisibility(on, false);
}

std::optional<QString> referenceplanes::AskForName(QWidget* parent) {
    QString name = ProposeName();
    for (;;) {
        bool accepted = false;
        name = GetInputText(parent, QObject::tr("Add New Reference Plane"), QObject::tr("Reference Plane Name:"),
                            QLineEdit::Normal, name, &accepted);
        if (!accepted) return {};
        // Leaves the loop with a name that is neither empty nor taken. After a refusal the dialog
        // opens again: a taken name stays in the field to be edited, an empty one is replaced by a
        // new proposal.
        if (!name.isEmpty() && !IsTaken(name)) return name;
        xError::ShowError(name.isEmpty() ? QObject::tr("Invalid name!")
                                         : QObject::tr("Reference plane with the given name already exists!"),
                          QObject::tr("Error"));
        if (name.isEmpty()) name = ProposeName();
    }
}

void referenceplanes::Add(const QString& name, const std::vector<ml::vec3d>& places) {
    const QString what = QObject::tr("Add Reference Plane");
    const auto mesh = SetupWorkflow::MakeReferencePlane(places);
    // The mesh is made before the undo step begins, so places that give no plane leave neither an
    // object nor a step behind.
    if (!Succeeded(mesh, what)) return;
    AddObject(std::make_shared<xMeshLabel>(name, ReferencePlane.type,
                                           xDocument::GetInstance()->GetFirstAvailableObjectId(), mesh->get()),
              what);
}

void referenceplanes::DuplicateLast() {
    const auto planes = Find();
    if (planes.empty()) return;
    const auto copy =
        std::make_shared<xMeshLabel>(planes.back(), xDocument::GetInstance()->GetFirstAvailableObjectId());
    // The copy isn't in the document yet, so the proposed name is checked against the existing
    // planes alone.
    copy->SetName(ProposeName());
    AddObject(copy, QObject::tr("Duplicate Reference Plane"));
}

void referenceplanes::RemoveLast() {
    if (const auto planes = Find(); !planes.empty())
        Remove({planes.back()}, QObject::tr("Remove Last Reference Plane"));
}

void referenceplanes::RemoveAll() {
    const auto planes = Find();
    // The list is built anew from the iterators because Remove takes pointers to the base class.
    Remove({planes.begin(), planes.end()}, QObject::tr("Remove All Reference Planes"));
}
