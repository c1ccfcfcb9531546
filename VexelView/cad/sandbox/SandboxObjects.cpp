#include "VexelView/cad/sandbox/SandboxObjects.h"

#include <QDialog>
#include <QListWidget>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>
#include <set>

#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/choose/ObjectsPreview.h"
#include "VexelCAD/gui/choose/TSelectObjectToEditWidget.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

bool sandboxobjects::IsMesh(const xVisualObject& object) {
    return dynamic_cast<const xMeshLabel*>(&object) && object.GetMesh()->HasPointsPolys();
}

std::vector<xVisualObject*> sandboxobjects::Find(const Suits& suits) {
    std::vector<xVisualObject*> found;
    for (const auto& object : FreeObjects::Find())
        if (!IsPicture(object->GetType()) && (suits ? suits(*object) : IsMesh(*object))) found.push_back(object.get());
    std::ranges::stable_sort(found, std::greater(), &xVisualObject::GetVisibility);
    return found;
}

std::vector<int> sandboxobjects::Choose(const QString& title, std::size_t count, TMainForm& form) {
    const auto objects = Find();
    if (objects.size() < count) {
        xError::ShowError(QObject::tr("This needs %n object(s).", nullptr, static_cast<int>(count)), title);
        return {};
    }
    QDialog dialog(&form);
    dialog.setObjectName("SelectMultipleObjectsWidget");
    dialog.setWindowTitle(title);
    auto* const column = new QVBoxLayout(&dialog);
    auto* const row = new QHBoxLayout;
    column->addLayout(row, 1);
    auto* const list = Named(new QListWidget, "lstObjects");
    list->setSelectionMode(count == 1 ? QListWidget::SingleSelection : QListWidget::MultiSelection);
    row->addWidget(list, 2);
    auto* const preview = new ObjectsPreview(&dialog);
    row->addWidget(preview, 3);
    column->addLayout(AnswerButtons(dialog));
    for (const xVisualObject* const object : objects) list->addItem(object->GetDisplayText());
    const auto chosen = [&] {
        std::vector<xVisualObject*> all;
        for (int i = 0; i < list->count(); ++i)
            if (list->item(i)->isSelected()) all.push_back(objects[static_cast<std::size_t>(i)]);
        return all;
    };
    const auto show = [&] {
        const auto all = chosen();
        preview->Show({all.begin(), all.end()});
        dialog.findChild<QPushButton*>("okButton")->setEnabled(all.size() == count);
    };
    QObject::connect(list, &QListWidget::itemSelectionChanged, &dialog, show);
    for (std::size_t i = 0; i < count; ++i) list->item(static_cast<int>(i))->setSelected(true);
    dialog.resize(adjustSz({1000, 600}));
    show();
    const auto dimmed = xBackgroundOverlay::ShowScoped(&form, 0.5);
    if (dialog.exec() != QDialog::Accepted) return {};
    std::vector<int> ids;
    for (const xVisualObject* const object : chosen()) ids.push_back(object->GetId());
    return ids;
}

int sandboxobjects::ImportPlan(TMainForm& form, xDocument& document) {
    constexpr TCADObjectType implantType{22}, pinType{33}, nerveType{98}, toothType{102};
    if (!form.Volume() || !form.Volume()->HasImages()) return 0;
    std::set<QString> known;
    for (const auto& object : document.GetVisualObjects()) known.insert(object->GetDisplayText());
    std::vector<std::shared_ptr<xVisualObject>> objects;
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        if (item->IsDeleted() || known.count(item->GetDisplayText())) continue;
        xPolyDataPtr mesh;
        std::optional<TCADObjectType> type;
        if (const auto* const nerve = dynamic_cast<const TNerve*>(item)) {
            if (nerve->GetPolyObject()) mesh = planmesh::InPatient(*nerve->GetPolyObject(), *form.Volume());
            type = nerveType;
        } else if (const auto* const body = dynamic_cast<const TItem3D*>(item)) {
            mesh = planmesh::InPatient(*body, *form.Volume());
            const auto* const implant = dynamic_cast<const TImplant*>(body);
            if (item->GetType() == _TOOTH_OBJECT)
                type = toothType;
            else if (item->GetType() == _PIN_OBJECT)
                type = pinType;
            else if (implant && implant->ImplantType() == TImplantType::Implant)
                type = implantType;
        }
        if (!mesh || !mesh->HasPointsPolys()) continue;
        if (!type) type = ScanImport::TypeOf(*mesh, item->GetDisplayText());
        objects.push_back(ScanImport::Object({{std::move(mesh), {}, {}}, item->GetDisplayText(), {}, {}}, *type, {}));
    }
    ScanImport::Add(document, objects, QObject::tr("Importing Objects"));
    return static_cast<int>(objects.size());
}

void sandboxobjects::ImportDesign(TMainForm& form, xDocument& document) {
    const auto made = [](const xVisualObject& object) { return IsMesh(object) && GetReconstructionOf(object); };
    if (std::ranges::none_of(document.GetVisualObjects(), [&](const auto& object) { return made(*object); }))
        return (void)xError::ShowError(QObject::tr("No other reconstruction has made an object."),
                                       QObject::tr("Import From Reconstructions"));
    const auto chosen =
        TSelectObjectToEditWidget({QObject::tr("Import From Reconstructions"), made}, &form).showDialog();
    const auto* const source = dynamic_cast<const xMeshLabel*>(chosen.object);
    if (!source) return;
    const auto copy = std::make_shared<xMeshLabel>(source, -1);
    copy->SetObjectEditingFlags(15);
    copy->SetVisibility(true, false);
    copy->SetOpacity(1, false);
    ScanImport::Add(document, {copy}, QObject::tr("Import Object"));
}

QString sandboxobjects::NextName(const QString& name) {
    static const QRegularExpression digits("(\\d+)$");
    int last = 0;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (object->GetDisplayText().contains(name))
            last = std::max(last, digits.match(object->GetDisplayText()).captured(1).toInt());
    return QString("%1 %2").arg(name).arg(last + 1);
}
