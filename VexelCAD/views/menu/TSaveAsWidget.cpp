/*
 * Turns the chosen objects into one new mesh label under a name and type that the user picks.
 * SaveAs first drops what may not be exported, then asks, then copies a single label or joins the
 * meshes of several objects. AddSaved puts the result into the document in place of its namesake,
 * as one undo step.
 */
#include "VexelCAD/views/menu/TSaveAsWidget.h"

#include <QComboBox>
#include <QLineEdit>
#include <map>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/views/menu/ExportObjects.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

/// Lower jaws, waxups, gums, markers and denture models before the upper ones; an overview; anything.
constexpr int Types[]{157, 156, 159, 158, 161, 160, 163, 162, 228, 229, 240, int(TCADObjectType::Generic)};

// Needs at least one object, since the maximum of an empty map can't be read. On a tie the lowest
// type number wins, because the map is sorted and the first maximum is taken: one object each of
// 157 and 156 gives 156.
TCADObjectType MostCommonType(const objectcommands::Objects& objects) {
    std::map<TCADObjectType, int> counts;
    for (const xVisualObject* const object : objects) ++counts[object->GetType()];
    return std::ranges::max_element(counts, {}, [](const auto& count) { return count.second; })->first;
}

/// In the world, without what several surfaces don't share.
Result<xPolyDataPtr> Join(const objectcommands::Objects& objects) {
    std::vector<xPolyDataPtr> meshes;
    for (const xVisualObject* const object : objects) {
        auto mesh = object->GetMeshForExport(xVisualObject::TExportToFileTransform::World);
        // The first mesh that can't be had ends the joining, and its error goes to the caller.
        if (!mesh) return mesh;
        meshes.push_back(std::move(*mesh));
    }
    xPolyDataPtr joined = MakePolyData();
    xMeshLibrary::MergePolys(meshes, joined, true, false);
    return Result<xPolyDataPtr>(std::move(joined));
}

}  // namespace

TSaveAsWidget::TSaveAsWidget(const QString& name, TCADObjectType type, QWidget* parent)
    : NameAndTypeDialog(tr("Save As"), name, parent) {
    setObjectName("SaveAsWidget");
    for (const int one : Types) cmbObjectType->addItem(xDocument::GetObjectTypes().value(one), one);
    // The last entry is Generic, so a type that isn't in the list falls back to it.
    const int known = cmbObjectType->findData(static_cast<int>(type));
    cmbObjectType->setCurrentIndex(known < 0 ? cmbObjectType->count() - 1 : known);
}

// An empty text means that nothing has to be replaced. Only an object with both the same name and
// the same type counts.
QString TSaveAsWidget::AskToReplace() const {
    const TCADObjectType type{cmbObjectType->currentData().toInt()};
    if (!xDocument::GetInstance()->GetVisualObjectByNameObjectType(leName->text(), type, true)) return {};
    return tr(
        "Object with the written name and the selected type is already present in the planner.\n"
        "Do you want to overwrite the existing object?");
}

std::optional<TSaveAsWidget::Answer> TSaveAsWidget::showDialog() {
    if (!Ask()) return std::nullopt;
    return Answer{leName->text(), TCADObjectType(cmbObjectType->currentData().toInt())};
}

void objectcommands::SaveAs(Objects objects, QWidget* parent) {
    // Comes before everything else, since the steps below rely on a first object.
    std::erase_if(objects, [](const xVisualObject* object) { return !ExportObjects::IsPossible(*object); });
    if (objects.empty()) {
        xError::ShowError(QObject::tr("Protected object(s) cannot be saved!"), QObject::tr("Error"));
        return;
    }
    QString name = objects.front()->GetDisplayText();
    if (objects.size() > 1) name += " - " + QObject::tr("Merged");
    const auto answer = TSaveAsWidget(name, MostCommonType(objects), parent->window()).showDialog();
    // Asked before the meshes are joined, so cancelling costs no work and changes nothing.
    if (!answer) return;

    const int id = xDocument::GetInstance()->GetFirstAvailableObjectId();
    const auto* const source = dynamic_cast<const xMeshLabel*>(objects.front());
    std::shared_ptr<xMeshLabel> made;
    // Only a single mesh label is copied directly; a single object of another kind goes through
    // Join as several do.
    if (source && objects.size() == 1) {
        made = std::make_shared<xMeshLabel>(source, id);
    } else {
        const auto mesh =
            RunWithProgress(QObject::tr("Save As"), [&](Job&) { return Join(objects); }, {.cancelable = false});
        if (!Succeeded(mesh, QObject::tr("Save As"))) return;
        made = std::make_shared<xMeshLabel>(answer->name, answer->type, id, mesh->get());
        // A joined mesh has no colour of its own to keep, so it takes that of the first object.
        made->SetColor(objects.front()->GetColor(), false);
    }
    made->SetDisplayText({});
    // Set on both paths, because the copy was made from its source without the answer.
    made->SetName(answer->name);
    made->SetType(answer->type);
    AddSaved(made);
}

// The name and type must be set before, as they decide which object is replaced.
void objectcommands::AddSaved(const std::shared_ptr<xMeshLabel>& made) {
    xDocument& document = *xDocument::GetInstance();
    made->SetObjectEditingFlags(15);
    made->SetOpacity(1, false);
    made->SetVisibility(true, false);
    {
        // Removing and adding share this step, so one undo takes back both. The block ends it
        // before the repaint.
        const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Save As"));
        // Looked up before the new object is added, or the search could find that one.
        if (auto* const old = document.GetVisualObjectByNameObjectType(made->GetName(), made->GetType(), true))
            document.DeleteVisualObject(old, true);
        document.AddVisualObject(made, true);
    }
    xDocument::GetDocumentState()->SceneRepaint();
}
