/*
 * Copies a mesh of the CAD document into the plan as a surface with a chosen name and type.
 * AddEntries decides whether an object gets the menu entry; the entry leads to Export, which shows
 * the dialog, converts the mesh and adds it. The dialog proposes a type and has a question ready
 * for when that type is taken. An object of the same type that was in the plan before is deleted
 * once the new one has been made.
 */
#include "VexelView/cad/TExportToPlannerWidget.h"

#include <QComboBox>
#include <QLineEdit>
#include <QMenu>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/cad/ObjectInPlan.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/xError.h"
#include "plan/Kinds.h"

namespace {

void Export(TMainForm& form, const xMeshLabel& object) {
    const auto answer = TExportToPlannerWidget(form, object).showDialog();
    if (!answer) return;
    // The conversion can fail, and nothing in the plan has been touched by then.
    const auto mesh = ObjectInPlan(object);
    if (!mesh) return;
    // Looked up before the new surface is added, since afterwards the same type could also lead to
    // the new one.
    TObject3D* const before = form.Item3DCollection->FindItem(answer->type);
    const bool isMade = planmesh::Add(form, **mesh, answer->type, planmesh::ColorOf(answer->type), [&](TSurface& made) {
        made.SetDisplayText(answer->name);
        made.Record.Cam5File = object.GetCam5File().toUtf8().toBase64();
        if (const xReconstructionBase* const own = GetReconstructionOf(object))
            made.Record.Sources = PlanLink::Of(*own).sources;
    });
    // If adding fails, the old object stays where it is.
    if (!isMade) return;
    if (before) {
        // Lives to the end of this block, so that the deletion falls within the step.
        const PlanStep step(*before, QObject::tr("Delete Object"));
        form.Item3DCollection->DeleteItem(before);
    }
    form.OnChangeItemCount();
    form.ShowInfo(QObject::tr("%1 is in the plan.").arg(answer->name));
    xDocument::GetUndoManager()->OnDataRemoved();  // the plan has shown its own undo
}

}  // namespace

TExportToPlannerWidget::TExportToPlannerWidget(TMainForm& form, const xVisualObject& object)
    : NameAndTypeDialog(tr("Export To Planner"), object.GetDisplayText(), &form), m_form(form) {
    setObjectName("ExportToPlannerWidget");
    for (const QString& kind : plan::NamesOf(plan::Offered)) cmbObjectType->addItem(kind);
    const plan::Kind usual =
        plan::KindOfCad(static_cast<int>(object.GetType()), object.GetMaxilla() == form.IsMaxillaOrientation());
    const QString proposed = usual == plan::Kind::Other ? QString() : plan::InfoOf(usual).name;
    // An object named like one of the offered kinds gets that kind; otherwise the usual one for
    // its CAD type is proposed. `findText` gives -1 when nothing matches, which `max` turns into
    // 0, the first entry.
    const int named = cmbObjectType->findText(object.GetDisplayText());
    cmbObjectType->setCurrentIndex(std::max(0, named >= 0 ? named : cmbObjectType->findText(proposed)));
}

QString TExportToPlannerWidget::AskToReplace() const {
    // An empty text means that the chosen type is still free in the plan.
    if (!m_form.Item3DCollection->FindItem(cmbObjectType->currentText())) return {};
    return tr(
        "The exported object type is already present in the planner.\nDo you want to overwrite the "
        "existing object type?");
}

std::optional<TExportToPlannerWidget::Answer> TExportToPlannerWidget::showDialog() {
    // Cancelling gives no value, and Export then stops before doing anything.
    if (!Ask()) return std::nullopt;
    return Answer{cmbObjectType->currentText(), leName->text()};
}

void TExportToPlannerWidget::AddEntries(QMenu& menu, const xVisualObject& object) {
    auto* const form = dynamic_cast<TMainForm*>(frmmainform.data());
    xDocument* const document = xDocument::GetInstance();
    // The entry needs a plan with a loaded volume that has images; without one the menu stays as
    // it is.
    if (!form || !form->Volume() || !form->Volume()->HasImages()) return;
    // Changes of the plan's own surfaces go back by themselves. So does a guide, once it is finished and can be used.
    const TMode mode = document->GetMode();
    if (mode == TMode::CAD_EDIT_STL || (mode == TMode::CAD_SURGICAL_GUIDE && object.GetType() == TCADObjectType::Guide))
        return;
    const xMeshLabel* const mesh = document->GetMeshLabelById(object.GetId());
    // Pictures are left out, and so are meshes without points or polygons, which would give no
    // surface.
    if (!mesh || IsPicture(mesh->GetType()) || !mesh->GetMesh()->HasPointsPolys()) return;
    // Only the id is captured and the object is looked up again when the entry is chosen, as it
    // may have been removed by then. With the form as receiver, the connection ends when the form
    // is destroyed.
    QObject::connect(menu.addAction(tr("Export To Planner")), &QAction::triggered, form, [form, id = object.GetId()] {
        if (const xMeshLabel* const chosen = xDocument::GetInstance()->GetMeshLabelById(id)) Export(*form, *chosen);
    });
}
