#include "VexelView/cad/workflows/TAddNewReconstructionWidget.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QToolButton>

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
    auto* const kinds = new QHBoxLayout;
    choices->addLayout(kinds);
    btnCrown = page::Button(kinds, "btnCrown", tr("Crown"), true);
    btnPontic = page::Button(kinds, "btnPontic", tr("Pontic"), true);
    btnCrown->setAutoExclusive(true);
    btnPontic->setAutoExclusive(true);
    btnCrown->setChecked(true);
    for (const JawboneType jaw : {JawboneType::Maxilla, JawboneType::Mandible}) {
        auto* const chart = new TTeethView(jaw);
        m_charts.push_back(chart);
        page::Chart(choices, jaw == JawboneType::Maxilla ? "gwMaxilla" : "gwMandible", chart);
        const auto click = [this](const QString& tooth) { Click(tooth.toInt()); };
        connect(chart, &JawChart::addObject, this, click);
        connect(chart, &JawChart::appendObject, this, click);
        connect(chart, &JawChart::objectIdLeftClick, this, click);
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

void TAddNewReconstructionWidget::Click(int tooth) {
    const bool pontics = Workflows::GetAll()[lstDesigns->currentRow()].table->pontics;
    const Tooth kind{pontics && btnPontic->isChecked() ? Tooth::Type::Pontic : Tooth::Type::Crown};
    if (const auto chosen = m_teeth.find(tooth); chosen != m_teeth.end() && chosen->second == kind)
        m_teeth.erase(chosen);
    else
        m_teeth[tooth] = kind;
    ShowTeeth();
    ShowPictures();
}

void TAddNewReconstructionWidget::ShowTeeth() {
    for (JawChart* const chart : m_charts) {
        chart->reset();
        for (const auto& [tooth, kind] : m_teeth)
            chart->setObjectInfo(
                QString::number(tooth),
                kind.type == Tooth::Type::Pontic ? ItemStatus::HighlightedSelected : ItemStatus::Pending, nullptr);
        chart->updateItems();
    }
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
    btnCrown->setVisible(entry.table->pontics);
    btnPontic->setVisible(entry.table->pontics);
    if (entry.table->pontics) return;
    for (auto& [tooth, kind] : m_teeth) kind = {};
    ShowTeeth();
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
