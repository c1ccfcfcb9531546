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
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelView/cad/workflows/DesignPicture.h"
#include "VexelView/cad/workflows/MaterialChooser.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/cad/workflows/TImportFromFileWidget.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/DesignedOn.h"
#include "VexelView/items/GuidePlan.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xError.h"

namespace {

constexpr auto usage = "AddNewReconstructionQuickPicks", lastUsed = "LastWorkflowId";
constexpr auto usual = "CrownBridgeReconstruction";  // until the user has habits
constexpr std::size_t mostPicks = 3;

QString CountKey(const WorkflowEntry& entry) {
    return QString("Count_%1__%2").arg(entry.design, entry.table->element);
}

/// The last one, then by how often they were used.
std::vector<int> FindQuickPicks() {
    const auto& all = Workflows::GetAll();
    const QString last = ReadStringSetting(usage, lastUsed, {});
    std::vector<std::pair<int, int>> ranks;
    for (int i = 0; i < static_cast<int>(all.size()); ++i)
        if (const int count = ReadIntegerSetting(usage, CountKey(all[i]), 0);
            count > 0 || QString(all[i].table->element) == usual)
            ranks.emplace_back(all[i].table->element == last ? std::numeric_limits<int>::min() : -count, i);
    std::ranges::sort(ranks);
    std::vector<int> picks;
    for (const auto& [rank, i] : ranks)
        if (picks.size() < mostPicks) picks.push_back(i);
    return picks;
}

void CountUse(const WorkflowEntry& entry) {
    WriteStringSetting(usage, lastUsed, entry.table->element);
    WriteIntegerSetting(usage, CountKey(entry), ReadIntegerSetting(usage, CountKey(entry), 0) + 1);
}

/// Up for a lower jaw. What the user calls something else is none.
double FacingOf(const xMeshLabel& label) {
    switch (static_cast<int>(label.GetType())) {
        case 156:
        case 167:
            return -1;
        case 157:
        case 168:
            return 1;
        case static_cast<int>(TCADObjectType::Model):
        case static_cast<int>(TCADObjectType::ModelAntagonist):
            return xModelBuilder::FindUp(label.GetMesh())[2];
        default:
            return 0;
    }
}

/// The plan's teeth, and where it marks others.
void TakePlannedTeeth(const TMainForm& form, WorkflowCase& material) {
    const TObject3DCollection& items = *form.Item3DCollection;
    for (const TObject3D* const item : items.AllItems()) {
        const auto* const marker = dynamic_cast<const TToothMarker*>(item);
        const int tooth = marker && !marker->IsDeleted() ? TTeethUtil::ToFdi(marker->GetName()) : 0;
        if (!tooth) continue;
        if (const auto* const body = dynamic_cast<const TItem3D*>(items.FindItem(marker->GetName(), _TOOTH_OBJECT)))
            if (MeshPtr mesh = planmesh::InPatient(*body, *form.Volume())) {
                material.standing[tooth] = mesh;
                continue;
            }
        const MmPoint place = form.Volume()->Convert3D_mm(marker->GetOrigin());
        material.markers[tooth] = ml::vec3f(ml::vec3d(place.v));
    }
}

}  // namespace

TAddNewReconstructionWidget::TAddNewReconstructionWidget(TMainForm& form, xDocument& document)
    : QDialog(&form), m_form(form), m_document(document) {
    setObjectName("AddNewReconstructionWidget");
    setWindowTitle(tr("Add Reconstruction"));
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
    lstDesigns->setIconSize(adjustSz({84, 72}));
    lstDesigns->setGridSize(adjustSz({116, 118}));
    lstDesigns->setWordWrap(true);
    lstDesigns->setMinimumWidth(adjustWidth(480));
    for (const WorkflowEntry& entry : Workflows::GetAll()) {
        auto* const item = new QListWidgetItem(tr(entry.table->name), lstDesigns);
        item->setToolTip(item->text());
    }
    AddQuickPicks(*designs);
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
        const auto click = [this](const QString& tooth) { Click(TTeethUtil::ToFdi(tooth)); };
        connect(chart, &JawChart::addObject, this, click);
        connect(chart, &JawChart::appendObject, this, click);
        connect(chart, &JawChart::objectIdLeftClick, this, click);
    }

    column->addWidget(frmMaterial = Named(new QWidget, "frmMaterial"));
    QSizePolicy keep = frmMaterial->sizePolicy();
    keep.setRetainSizeWhenHidden(true);
    frmMaterial->setSizePolicy(keep);
    auto* const material = new QHBoxLayout(frmMaterial);
    material->setContentsMargins(0, 0, 0, 0);
    material->setSpacing(16);
    const auto field = [&](const char* label, const QString& text) {
        auto* const own = new QVBoxLayout;
        material->addLayout(own, 1);
        page::Text(own, label, text);
        return own;
    };
    cmbLowerJaw = AddSource(*field("lblLowerJaw", tr("Lower Jaw")), "cmbLowerJaw", ScanImport::LowerJaw);
    cmbUpperJaw = AddSource(*field("lblUpperJaw", tr("Upper Jaw")), "cmbUpperJaw", ScanImport::UpperJaw);
    auto* const waxup = new QWidget;
    material->addWidget(waxup, 1);
    auto* const own = new QVBoxLayout(waxup);
    own->setContentsMargins(0, 0, 0, 0);
    own->setSpacing(material->spacing());
    page::Text(own, "lblWaxup", tr("Waxup"));
    cmbWaxup = AddSource(*own, "cmbWaxup", TCADObjectType{12});
    field("lblName", tr("Name"))->addWidget(edtName = Named(new QLineEdit, "edtName"));
    FindScans();
    ChooseFitting(*cmbLowerJaw, false);
    ChooseFitting(*cmbUpperJaw, true);
    // One scan is one jaw, or a waxup.
    for (const auto& [box, other] : {std::pair(cmbLowerJaw, cmbUpperJaw),
                                     {cmbUpperJaw, cmbLowerJaw},
                                     {cmbWaxup, cmbLowerJaw},
                                     {cmbWaxup, cmbUpperJaw}})
        connect(box, qOverload<int>(&QComboBox::currentIndexChanged), this, [other = other](int now) {
            if (now > 0 && other->currentIndex() == now) other->setCurrentIndex(0);
        });
    wdgMaterials = Named(new MaterialChooser(MaterialChooser::ByCenter, {}), "wdgMaterials");
    column->addWidget(wdgMaterials);
    wdgMaterials->setSizePolicy(keep);
    wdgMaterials->layout()->setSpacing(material->spacing());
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

void TAddNewReconstructionWidget::AddQuickPicks(QVBoxLayout& column) {
    const std::vector<int> picks = FindQuickPicks();
    if (picks.empty()) return;
    auto* const row = new QHBoxLayout;
    column.addLayout(row);
    page::Section(row, "quickPicksTitle", tr("Quick Picks"))->setWordWrap(false);
    for (const int pick : picks) {
        const WorkflowEntry& entry = Workflows::GetAll()[pick];
        QToolButton* const button = page::Button(row, "btnQuickPick", tr(entry.table->name));
        connect(button, &QToolButton::clicked, this, [this, pick] { lstDesigns->setCurrentRow(pick); });
    }
}

/// Surfaces of the plan, and meshes of the CAD project that belong to no workflow.
void TAddNewReconstructionWidget::FindScans() {
    const std::size_t before = m_scans.size();
    const auto isKnown = [this](const void* source) {
        return std::ranges::any_of(m_scans, [source](const Scan& scan) { return scan.source == source; });
    };
    for (TImplant* const object : planmesh::All(m_form))
        if (!isKnown(object))
            m_scans.push_back({object->GetDisplayText(),
                               [this, object] { return MeshPtr(planmesh::InPatient(*object, *m_form.Volume())); },
                               planmesh::Facing(object->GetPolyObjectVTK()->Mesh())[2], object, object});
    for (xVisualObject* const object : m_document.GetUnarrangedVisualObjects())
        if (const auto* const label = dynamic_cast<const xMeshLabel*>(object);
            label && !IsPicture(label->GetType()) && !isKnown(label))
            m_scans.push_back(
                {label->GetDisplayText(), [label] { return PatientMesh(*label); }, FacingOf(*label), label});
    for (QComboBox* const source : {cmbLowerJaw, cmbUpperJaw, cmbWaxup})
        for (std::size_t i = before; i < m_scans.size(); ++i) source->addItem(m_scans[i].name, int(i));
}

QComboBox* TAddNewReconstructionWidget::AddSource(QVBoxLayout& column, const char* name, TCADObjectType type) {
    auto* const row = new QHBoxLayout;
    column.addLayout(row);
    auto* const source = Named(new QComboBox, name);
    source->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    source->addItem(tr("None"), -1);
    row->addWidget(source, 1);
    QToolButton* const import =
        page::IconButton(row, (QByteArray("btnImport_") + name).constData(), "ik_scanFromFile", tr("Import"), false);
    import->setMaximumHeight(source->sizeHint().height());
    connect(
        import, &QToolButton::clicked, this, [this, source, type] { Import(*source, type); }, Qt::QueuedConnection);
    return source;
}

void TAddNewReconstructionWidget::Import(QComboBox& source, TCADObjectType type) {
    const ScanImport::Choice chosen = TImportFromFileWidget::Ask(m_document, type, this);
    if (chosen.files.isEmpty()) return;
    ScanImport::Import(m_form, m_document, chosen);
    const int before = source.count();
    FindScans();
    if (source.count() > before) source.setCurrentIndex(source.count() - 1);
}

bool TAddNewReconstructionWidget::Shows(const Scan& scan, bool upper) {
    return upper ? scan.facing < -0.2 : scan.facing > 0.2;
}

void TAddNewReconstructionWidget::ChooseFitting(QComboBox& source, bool upper) const {
    const auto fits = [upper](const Scan& scan) { return Shows(scan, upper); };
    const auto found = std::ranges::find_if(m_scans, fits);
    if (found != m_scans.end()) source.setCurrentIndex(source.findData(int(found - m_scans.begin())));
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
                ToothText(tooth),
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
    frmMaterial->setVisible(WorkflowPanels::GetLayout(entry.table->element) == _NOT_DEFINED_TYPE);
    cmbWaxup->parentWidget()->setVisible(entry.table->waxup);
    wdgMaterials->setVisible(std::ranges::any_of(entry.table->kind->fields, [](const DesignKind::Field& field) {
        return qstrcmp(field.name, "ProductionCenterMaterial") == 0;
    }));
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

bool TAddNewReconstructionWidget::Validate() {
    const bool lower = cmbLowerJaw->currentIndex() > 0, upper = cmbUpperJaw->currentIndex() > 0;
    const auto stands = [this](bool above) {
        return std::ranges::any_of(m_teeth, [above](const auto& tooth) { return (tooth.first < 30) == above; });
    };
    const bool below = stands(false), above = stands(true);
    const QString missing = below && above && !(lower && upper) ? tr("Upper and lower jaws have to be selected.")
                            : below && !lower                   ? tr("Lower jaw has to be selected.")
                            : above && !upper                   ? tr("Upper jaw has to be selected.")
                            : !lower && !upper                  ? tr("Upper or lower jaw has to be selected.")
                                                                : QString();
    if (!missing.isEmpty()) return xError::ShowError(missing, tr("Error"), false, this), false;
    // A list that shows its jaw's scan already offers nothing more.
    const auto leftOut = [this](const QComboBox& source, const QComboBox& other, bool isUpper) {
        const int taken = other.currentData().toInt();
        if (source.currentIndex() > 0) return false;
        for (int i = 0; i < static_cast<int>(m_scans.size()); ++i)
            if (i != taken && i != cmbWaxup->currentData().toInt() && Shows(m_scans[i], isUpper)) return true;
        return false;
    };
    QString objects;
    if (leftOut(*cmbLowerJaw, *cmbUpperJaw, false)) objects += " - " + tr("lower jaw") + '\n';
    if (leftOut(*cmbUpperJaw, *cmbLowerJaw, true)) objects += " - " + tr("upper jaw") + '\n';
    return objects.isEmpty() || xError::ShowError(tr("The following objects are imported, but not selected") + ":\n" +
                                                      objects + '\n' + tr("Do you want to proceed anyway?"),
                                                  tr("Warning"), true, this, true, true) == 0;
}

void TAddNewReconstructionWidget::Add() {
    const int row = lstDesigns->currentRow();
    if (row < 0) return;
    const WorkflowEntry& entry = Workflows::GetAll()[row];
    if (WorkflowPanels::GetLayout(entry.table->element) != _NOT_DEFINED_TYPE) return CountUse(entry), accept();
    if (!Validate()) return;
    if (!entry.table->waxup) cmbWaxup->setCurrentIndex(0);  // chosen for another design
    std::vector<TImplant*> originals;
    for (const QComboBox* const box : {cmbLowerJaw, cmbUpperJaw, cmbWaxup})
        if (const int at = box->currentData().toInt(); at >= 0 && m_scans[at].object)
            originals.push_back(m_scans[at].object);
    if (!guideplan::MayLeave(m_form, {originals.begin(), originals.end()})) return;
    const auto scan = [this](const QComboBox& box) {
        const int at = box.currentData().toInt();
        return at < 0 ? MeshPtr() : m_scans[at].mesh();
    };
    WorkflowCase chosen{edtName->text().trimmed(), m_teeth, scan(*cmbLowerJaw), scan(*cmbUpperJaw), scan(*cmbWaxup)};
    if (!wdgMaterials->isHidden()) chosen.production = wdgMaterials->GetMaterial();
    TakePlannedTeeth(m_form, chosen);
    const auto added = Workflows::Add(entry, chosen);
    if (added) {
        for (TImplant* const scan : originals) designedon::Remember(*scan, (*added)->GetHash(), (*added)->GetName());
        return CountUse(entry), accept();
    }
    xError::ShowError(QString::fromStdString(added.error().text), tr("Error"), false, this);
}
