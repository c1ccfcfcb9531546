#include "VexelView/cad/workflows/TAddNewReconstructionWidget.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelView/cad/workflows/DesignPicture.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/GuidePlan.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xError.h"

TAddNewReconstructionWidget::TAddNewReconstructionWidget(TMainForm& form, xDocument& document)
    : QDialog(&form), m_form(form), m_document(document) {
    setObjectName("AddNewReconstructionWidget");
    setWindowTitle(tr("Add Reconstruction"));
    FindScans();
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    row->setSpacing(16);
    column->addLayout(row, 1);

    auto* const designs = new QVBoxLayout;
    row->addLayout(designs, 1);
    page::Section(designs, "lblDesigns", tr("Design"));
    designs->addWidget(lstDesigns = Named(new QListWidget, "lstDesigns"), 1);
    lstDesigns->setViewMode(QListView::IconMode);
    lstDesigns->setMovement(QListView::Static);
    lstDesigns->setResizeMode(QListView::Adjust);
    lstDesigns->setIconSize(adjustSz({132, 116}));
    lstDesigns->setGridSize(adjustSz({152, 148}));
    lstDesigns->setMinimumWidth(adjustWidth(480));
    for (const WorkflowEntry& entry : Workflows::GetAll()) new QListWidgetItem(tr(entry.table->name), lstDesigns);
    lblDescription = page::Text(designs, "lblDescription", {});
    lblDescription->setMinimumHeight(adjustHeight(90));
    lblDescription->setAlignment(Qt::AlignTop);

    auto* const choices = new QVBoxLayout;
    row->addLayout(choices);
    page::Section(choices, "lblTeeth", tr("Teeth"));
    for (const JawboneType jaw : {JawboneType::Maxilla, JawboneType::Mandible}) {
        auto* const chart = new TTeethView(jaw);
        page::Chart(choices, jaw == JawboneType::Maxilla ? "gwMaxilla" : "gwMandible", chart);
        const auto toggle = [this, chart](const QString& tooth) {
            const bool left = m_teeth.erase(tooth.toInt());
            if (!left) m_teeth[tooth.toInt()];
            chart->setObjectInfo(tooth, left ? ItemStatus::Free : ItemStatus::Pending, nullptr);
            chart->updateItems();
            ShowPictures();
        };
        connect(chart, &JawChart::addObject, this, toggle);
        connect(chart, &JawChart::appendObject, this, toggle);
    }

    auto* const material = new QHBoxLayout;
    material->setSpacing(16);
    column->addLayout(material);
    const auto field = [&](const char* label, const QString& text) {
        auto* const own = new QVBoxLayout;
        material->addLayout(own, 1);
        page::Text(own, label, text);
        return own;
    };
    cmbLowerJaw = AddJaw(*field("lblLowerJaw", tr("Lower Jaw")), "cmbLowerJaw", false);
    cmbUpperJaw = AddJaw(*field("lblUpperJaw", tr("Upper Jaw")), "cmbUpperJaw", true);
    field("lblName", tr("Name"))->addWidget(edtName = Named(new QLineEdit, "edtName"));
    auto* const buttons = new QHBoxLayout;
    column->addLayout(buttons);
    buttons->addStretch();
    auto* const ok = Named(new QPushButton(tr("OK")), "okButton");
    auto* const cancel = Named(new QPushButton(tr("Cancel")), "cancelButton");
    ok->setDefault(true);
    buttons->addWidget(ok);
    buttons->addWidget(cancel);
    connect(ok, &QPushButton::clicked, this, &TAddNewReconstructionWidget::Add, Qt::QueuedConnection);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(lstDesigns, &QListWidget::currentRowChanged, this, [this] { ShowDesign(); });
    ShowPictures();
    lstDesigns->setCurrentRow(0);
}

/// Surfaces of the plan, and meshes of the CAD project that belong to no workflow.
void TAddNewReconstructionWidget::FindScans() {
    for (const TImplant* const object : planmesh::All(m_form))
        m_scans.push_back({object->GetDisplayText(),
                           [this, object] { return MeshPtr(planmesh::InPatient(*object, *m_form.Volume())); },
                           planmesh::Facing(object->GetPolyObjectVTK()->Mesh())[2], object});
    for (xVisualObject* const object : m_document.GetUnarrangedVisualObjects())
        if (const auto* const label = dynamic_cast<const xMeshLabel*>(object))
            m_scans.push_back({label->GetDisplayText(), [label] { return PatientMesh(*label); },
                               xModelBuilder::FindUp(label->GetMesh())[2]});
}

/// Of the jaw that the plan is for, the scan that looks like it is chosen already.
QComboBox* TAddNewReconstructionWidget::AddJaw(QVBoxLayout& column, const char* name, bool upper) {
    auto* const box = Named(new QComboBox, name);
    column.addWidget(box);
    box->addItem(tr("None"), -1);
    for (std::size_t i = 0; i < m_scans.size(); ++i) {
        box->addItem(m_scans[i].name, int(i));
        const bool fits = upper ? m_scans[i].facing < -0.2 : m_scans[i].facing > 0.2;
        if (fits && upper == m_form.IsMaxillaOrientation() && box->currentIndex() == 0)
            box->setCurrentIndex(box->count() - 1);
    }
    return box;
}

void TAddNewReconstructionWidget::ShowPictures() {
    for (int i = 0; i < lstDesigns->count(); ++i)
        lstDesigns->item(i)->setIcon(DesignPicture(Workflows::GetAll()[i].design, m_teeth, lstDesigns->iconSize()));
}

void TAddNewReconstructionWidget::ShowDesign() {
    const int row = lstDesigns->currentRow();
    if (row < 0) return;
    const WorkflowEntry& entry = Workflows::GetAll()[row];
    lblDescription->setText(tr(entry.description));
    edtName->setPlaceholderText(tr(entry.table->name));
}

TLayoutType TAddNewReconstructionWidget::Run(TMainForm& form, xDocument& document) {
    TAddNewReconstructionWidget dialog(form, document);
    if (dialog.exec() != Accepted) return _NOT_DEFINED_TYPE;
    const TLayoutType own =
        WorkflowPanels::GetLayout(Workflows::GetAll()[dialog.lstDesigns->currentRow()].table->element);
    return own == _NOT_DEFINED_TYPE ? form.GetLayoutType() : own;
}

void TAddNewReconstructionWidget::Add() {
    const int row = lstDesigns->currentRow();
    if (row < 0) return;
    if (WorkflowPanels::GetLayout(Workflows::GetAll()[row].table->element) != _NOT_DEFINED_TYPE) return accept();
    std::vector<const TImplant*> originals;
    for (const QComboBox* const box : {cmbLowerJaw, cmbUpperJaw})
        if (const int at = box->currentData().toInt(); at >= 0 && m_scans[at].object)
            originals.push_back(m_scans[at].object);
    if (!guideplan::MayLeave(m_form, originals)) return;
    const auto scan = [this](const QComboBox& box) {
        const int at = box.currentData().toInt();
        return at < 0 ? MeshPtr() : m_scans[at].mesh();
    };
    const auto added = Workflows::Add(Workflows::GetAll()[row],
                                      {edtName->text().trimmed(), m_teeth, scan(*cmbLowerJaw), scan(*cmbUpperJaw)});
    if (added) return accept();
    xError::ShowError(QString::fromStdString(added.error().text), tr("Error"), false, this);
}
