// The context menu of scans, models and guides.
#include <QApplication>
#include <QDir>
#include <QInputDialog>

#include "VexelView/items/ExportFrame.h"
#include "VexelView/items/LookMenu.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/scene/PlanStep.h"
#include "foundation/files/WriteFile.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xError.h"
#include "plan/Kinds.h"

namespace {

// The texts are looked up in the context "TImplant", although the menu belongs to TSurface.
// Translations are found by context and source text together, so another context here would leave
// these texts untranslated.
QString Text(const char* text) {
    return QCoreApplication::translate("TImplant", text);
}

void Inform(const QString& text) {
    xError::ShowError(text, Text("Information"), false, QApplication::activeWindow());
}

// The raw display text is empty for an object that was never given its own text; its name, which
// is its kind, stands in.
QString Label(const TSurface& mesh) {
    return mesh.GetRawDisplayText().isEmpty() ? mesh.GetName() : mesh.GetRawDisplayText();
}

void ChangeText(TSurface& mesh) {
    const auto text = mesh.Host().ChooseText(Text("Rename Object"), Label(mesh));
    // A cancelled dialog gives no value. That, an empty text and an unchanged one all end here,
    // before a step of the plan is begun.
    if (!text || text->isEmpty() || *text == Label(mesh)) return;
    const PlanStep step(mesh, Text("Rename Object"));
    // A text equal to the name is stored as empty, so Label falls back to the name and follows a
    // later change of type. A "Model" renamed to "Model" thus keeps no text of its own.
    mesh.SetDisplayText(*text == mesh.GetName() ? QString() : *text);
}

void ChangeType(TSurface& mesh, const QString& type) {
    PlannerHost& host = mesh.Host();
    if (type == "Anatomy" && host.Items3D()->FindItem(type)) {
        xError::ShowError(Text("Anatomy object already exists."), Text("Warning"), false, QApplication::activeWindow());
        return;
    }
    // Created before the name changes and alive until the function ends, so the whole change lies
    // within the step.
    const PlanStep step(mesh, Text("Change Type"));  // sleeves keep clear of the anatomy
    mesh.SetName(type);
    mesh.SetType(_STL_OBJECT);
}

void Duplicate(TSurface& mesh) {
    PlannerHost& host = mesh.Host();
    TObject3DCollection& items = *host.Items3D();
    // There is only one anatomy.
    const bool anatomy = mesh.GetName() == "Anatomy";
    const QString kind = anatomy ? "Other" : mesh.GetName(), label = Label(mesh) + (anatomy ? "" : "_copy");
    // A text is taken when an object of the same kind shows it. If the text is the kind itself, an
    // object of that kind is enough, because one without its own text goes by its name.
    const auto taken = [&](const QString& name) {
        return items.FindItem(kind, name, _STL_OBJECT) || (name == kind && items.FindItem(kind, _STL_OBJECT));
    };
    QString wanted = label;
    // Numbers are added to the label, not to the last attempt: after "Model_copy" come
    // "Model_copy_1" and "Model_copy_2", not "Model_copy_1_2".
    for (int n = 1; taken(wanted); ++n) wanted = label + "_" + QString::number(n);
    // Asks until the text is neither blank nor taken; cancelling is the only way out without a
    // copy. The dialog opens again with what was typed last.
    while (true) {
        const auto text = host.ChooseText(Text("Duplicate Object"), wanted);
        if (!text) return;
        wanted = *text;
        if (wanted.trimmed().isEmpty()) continue;
        if (!taken(wanted)) break;
        xError::ShowError(Text("Object with the written name and the selected type is already present in the planner."),
                          Text("Error"), false, QApplication::activeWindow());
    }
    auto* const copy = static_cast<TSurface*>(items.AddObject(std::make_unique<TSurface>(host)));
    // The state of the original is loaded first; kind and text are set afterwards, so they replace
    // whatever the state brought along.
    copy->LoadUndoRedoState(*mesh.SaveUndoState(0));
    copy->SetName(kind);
    copy->SetDisplayText(wanted);
    PlanStep::Created(*copy, Text("Duplicate Object"));
}

void Export(const TSurface& mesh) {
    const TPolyObjectVTK* const body = mesh.GetPolyObjectVTK();
    // The volume is needed further down to bring the mesh into the patient's frame. MayLeave may
    // ask the user, so it is called last, when there is something to export.
    if (!body || !mesh.Host().Volume() || !sources::MayLeave(mesh.Host(), {&mesh})) return;
    const std::optional<ExportFrame> frame = ExportFrame::Chosen(mesh.Host());
    if (!frame) return;
    const QDir folder = ReadStringSetting({}, "Export_STL_Folder", QDir::homePath());
    const QString path = mesh.Host().ChooseSaveFile(Text("Export STL File"),
                                                    folder.filePath(mesh.GetDisplayText() + ".stl"), "STL(*.stl)");
    if (path.isEmpty()) return;
    // Remembered before writing, so the folder is kept even when the file can't be written.
    WriteStringSetting({}, "Export_STL_Folder", QFileInfo(path).absolutePath());
    const TRawData& volume = *mesh.Host().Volume();
    if (const Status done = WriteFile(path, frame->Place(body->InPatient(volume)).ToStl()); !done)
        mesh.Host().ReportError(QString::fromStdString(done.error().text));
}

void ChangeNote(TSurface& mesh) {
    bool accepted = false;
    const QString note =
        QInputDialog::getMultiLineText(QApplication::activeWindow(), Text("Notes"), {}, mesh.GetNote(), &accepted);
    // Cancelling, or accepting the same text, leaves the plan unmodified.
    if (!accepted || note == mesh.GetNote()) return;
    mesh.SetNote(note);
    mesh.SetModified(true);
    mesh.Host().OnItemChange(&mesh, false);
}

void CalculateVolume(const TSurface& mesh) {
    if (!mesh.GetPolyObjectVTK()) return;
    QApplication::setOverrideCursor(Qt::WaitCursor);
    bool closed = true;
    // Volume also sets `closed`, which chooses the message below. Six significant digits are
    // shown: 1234.5678 becomes 1234.57, and 1234567 becomes 1.23457e+06.
    const QString volume = QString::number(mesh.GetPolyObjectVTK()->Mesh().Volume(closed), 'g', 6) + Text(" mm³");
    QApplication::restoreOverrideCursor();
    Inform(closed ? Text("Volume") + ": " + volume
                  : Text("Approximate volume") + ": " + volume + "\n\n" +
                        Text("Note: close the object to get the exact volume."));
}

void ToggleMoving(TSurface& mesh) {
    auto& plan = static_cast<TItem3DCollection&>(*mesh.Host().Items3D());
    // Both branches are called for their effect: an object in the selection leaves it, any other
    // joins it.
    plan.IsInSelection(&mesh) ? plan.RemoveFromSelection(mesh) : plan.AddToSelection(mesh);
    mesh.Host().OnItemChange(nullptr, false);
}

void ToggleWireframe(const TSurface& mesh) {
    TPolyObjectVTK* const body = mesh.GetPolyObjectVTK();
    if (!body) return;
    body->SetWireframe(!body->IsWireframe());
    mesh.Host().SetIsSceneChanged();
    mesh.Host().Draw();
    // The count appears only when the wireframe has been switched on, after the scene was drawn
    // anew.
    if (body->IsWireframe()) Inform(Text("Number of triangles:") + QString::number(body->Mesh().Triangles().size()));
}

}  // namespace

// The first word of each command must match a verb in popupTriggered, or be known to lookmenu or
// the base class. In CD mode only the commands of the base class remain.
QList<ContextCommand> TSurface::SetupPopup(IxPlannerView* view) const {
    QList<ContextCommand> commands = TItem3D::SetupPopup(view);
    if (Host().IsCDMode()) return commands;
    commands << lookmenu::Commands() << ContextCommand{"wireframe_object", Text("Toggle Wireframe")}
             << ContextCommand{"rename_object", Text("Rename")};
    if (!isTrackedObject()) {
        // The command carries the kind untranslated, as ChangeType needs it for the name; only the
        // label is translated.
        for (const QString& kind : plan::NamesOf(plan::Offered))
            commands << ContextCommand{
                "change_object_type " + kind, Text(kind.toUtf8()), true, {}, Text("Change Type")};
    }
    // Null when the collection is of another class; moving together and matching are then not
    // offered.
    const auto* const plan = dynamic_cast<const TItem3DCollection*>(Host().Items3D());
    if (plan && !isTrackedObject() && GetType() != _TOOTH_OBJECT)
        commands << ContextCommand{"move_together", Text("Move in the views, together with others"), true,
                                   plan->IsInSelection(this)};
    if (plan && plan->MatchObject) commands << ContextCommand{"match_object", Text("Matching"), !isTrackedObject()};
    return commands << ContextCommand{"duplicate_object", Text("Duplicate")}
                    << ContextCommand{"export_file", Text("Export File")}
                    << ContextCommand{"edit_object_note", Text("Edit Notes")}
                    << ContextCommand{"calculate_volume", Text("Calculate Volume")};
}

TObject3D::PopupResult TSurface::popupTriggered(const QString& command) {
    // Only the first space divides: "change_object_type Upper jaw" gives the verb
    // "change_object_type" and the object "Upper jaw". The cast for "match_object" below is
    // unchecked and relies on SetupPopup offering that command only for a TItem3DCollection.
    const QString verb = command.section(' ', 0, 0), object = command.section(' ', 1);
    if (verb == "wireframe_object")
        ToggleWireframe(*this);
    else if (verb == "rename_object")
        ChangeText(*this);
    else if (verb == "change_object_type")
        ChangeType(*this, object);
    else if (verb == "move_together")
        ToggleMoving(*this);
    else if (verb == "match_object")
        static_cast<TItem3DCollection*>(Host().Items3D())->MatchObject(*this);
    else if (verb == "duplicate_object")
        Duplicate(*this);
    else if (verb == "export_file")
        Export(*this);
    else if (verb == "edit_object_note")
        ChangeNote(*this);
    else if (verb == "calculate_volume")
        CalculateVolume(*this);
    else if (!lookmenu::Run(*this, verb, object))
        return TItem3D::popupTriggered(command);
    return PopupResult::Nothing;
}
