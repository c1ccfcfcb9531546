#include "VexelView/cad/TExportToPlannerWidget.h"

#include <QComboBox>
#include <QLineEdit>
#include <QMenu>

#include "VexelCAD/document/drawing/TextureColors.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/xError.h"

namespace {

/// With the types of the CAD module that go there by default, while the lower jaw is planned.
const std::pair<const char*, std::vector<int>> types[] = {
    {"Marker Scan", {53, 66, 162, 163, 173, 174}},
    {"Anatomy", {0, 47, 157, 168}},
    {"Antagonist", {1, 48, 156, 167}},
    {"Waxup-Prosthesis", {12, 49, 59, 60, 67, 74, 75, 76, 105, 119, 120, 159, 170}},
    {"Antagonist Waxup", {50, 158, 169}},
    {"Bone Surface", {}},
    {"Bone Graft", {87}},
    {"Bone Grid", {242}},
    {"Surgical Guide", {27}},
    {"Bone Reduction Guide", {}},
    {"Acrylic Flange", {}},
    {"Bar", {56, 83}},
    {"Generic", {}},
    {"Movement Scan Marker", {141, 142, 188}},
    {"Face Scan", {93, 189}},
    {"Other", {}}};

/// A jaw's scan or waxup is the plan's own, or that of the other jaw.
QString OfJaw(const QString& type, bool own) {
    if (type == "Anatomy" || type == "Antagonist") return own ? "Anatomy" : "Antagonist";
    if (type == "Waxup-Prosthesis" || type == "Antagonist Waxup") return own ? "Waxup-Prosthesis" : "Antagonist Waxup";
    return type;
}

void Export(TMainForm& form, const xMeshLabel& object) {
    const auto answer = TExportToPlannerWidget(form, object).showDialog();
    if (!answer) return;
    const auto mesh = object.GetMeshForExport(xVisualObject::TExportToFileTransform::World);
    if (!mesh) return;
    TextureColors::TakeFromTexture(**mesh, object.GetTextureImage());
    TObject3D* const before = form.Item3DCollection->FindItem(answer->type);
    TImplant* const made = planmesh::Add(form, **mesh, answer->type, planmesh::ColorOf(answer->type));
    if (!made) return;
    made->SetDisplayText(answer->name);
    made->SetCam5File(object.GetCam5File());
    if (before) {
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
    QString proposed;
    for (const auto& [text, from] : types) {
        cmbObjectType->addItem(text);
        if (std::ranges::count(from, static_cast<int>(object.GetType())))
            proposed = OfJaw(text, object.GetMaxilla() == form.IsMaxillaOrientation());
    }
    const int named = cmbObjectType->findText(object.GetDisplayText());
    cmbObjectType->setCurrentIndex(std::max(0, named >= 0 ? named : cmbObjectType->findText(proposed)));
}

QString TExportToPlannerWidget::AskToReplace() const {
    if (!m_form.Item3DCollection->FindItem(cmbObjectType->currentText())) return {};
    return tr(
        "The exported object type is already present in the planner.\nDo you want to overwrite the "
        "existing object type?");
}

std::optional<TExportToPlannerWidget::Answer> TExportToPlannerWidget::showDialog() {
    if (!Ask()) return std::nullopt;
    return Answer{cmbObjectType->currentText(), leName->text()};
}

void TExportToPlannerWidget::AddEntries(QMenu& menu, const xVisualObject& object) {
    auto* const form = dynamic_cast<TMainForm*>(frmmainform.data());
    xDocument* const document = xDocument::GetInstance();
    if (!form || !form->Volume() || !form->Volume()->HasImages()) return;
    // Changes of the plan's own surfaces go back by themselves. So does a guide, once it is finished and can be used.
    const TMode mode = document->GetMode();
    if (mode == TMode::CAD_EDIT_STL || (mode == TMode::CAD_SURGICAL_GUIDE && object.GetType() == TCADObjectType::Guide))
        return;
    const xMeshLabel* const mesh = document->GetMeshLabelById(object.GetId());
    if (!mesh || IsPicture(mesh->GetType()) || !mesh->GetMesh()->HasPointsPolys()) return;
    QObject::connect(menu.addAction(tr("Export To Planner")), &QAction::triggered, form, [form, id = object.GetId()] {
        if (const xMeshLabel* const chosen = xDocument::GetInstance()->GetMeshLabelById(id)) Export(*form, *chosen);
    });
}
