#include "VexelView/cad/workflows/TAddNewReconstructionWidget.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStackedWidget>
#include <QToolButton>

#include "VexelCAD/gui/choose/ObjectsPreview.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelView/cad/workflows/DesignPicture.h"
#include "VexelView/cad/workflows/DesignTiles.h"
#include "VexelView/cad/workflows/ExistingModels.h"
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
#include "VexelView/pages/TOverWidget.h"
#include "VexelView/pages/TTeethView.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

namespace {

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

std::map<int, Tooth> FindPlannedImplants(const TMainForm& form) {
    std::map<int, Tooth> teeth;
    for (const TObject3D* const item : form.Item3DCollection->AllItems())
        if (!item->IsDeleted() && item->GetType() == _IMPLANT_OBJECT && item->GetSubType() != _STL_OBJECT)
            if (const int tooth = TTeethUtil::ToFdi(item->GetName())) teeth[tooth];
    return teeth;
}

QLabel* Title(QBoxLayout& column, const char* name, const QString& text = {}) {
    QLabel* const label = page::Text(&column, name, text);
    label->setProperty("hintText", false);
    label->setProperty("mainFrameTitle", true);
    return label;
}

}  // namespace

TAddNewReconstructionWidget::TAddNewReconstructionWidget(TMainForm& form, xDocument& document)
    : QDialog(&form),
      m_form(form),
      m_document(document),
      m_designs(GetReconstructionDesigns()),
      m_scans(form, document) {
    setObjectName("AddNewReconstructionWidget");
    setWindowTitle(tr("Add Reconstruction"));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(20, 16, 20, 14);
    column->addWidget(m_pages = new QStackedWidget, 1);
    m_pages->addWidget(MakeDesigns());
    m_pages->addWidget(MakeChoices());
    auto* const buttons = new QHBoxLayout;
    column->addLayout(buttons);
    buttons->addStretch();
    btnOk = Named(new QPushButton(tr("OK")), "okButton");
    auto* const cancel = Named(new QPushButton(tr("Cancel")), "cancelButton");
    btnOk->setDefault(true);
    buttons->addWidget(btnOk);
    buttons->addWidget(cancel);
    connect(btnOk, &QPushButton::clicked, this, &TAddNewReconstructionWidget::Add, Qt::QueuedConnection);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    resize(adjustSz({1180, 720}).boundedTo(form.size() * 0.95));
    BackToDesigns();
}

// Designs and the ways to them.

QWidget* TAddNewReconstructionWidget::MakeDesigns() {
    auto* const content = Named(new QWidget, "selectReconstructionTypeFrm");
    auto* const column = new QVBoxLayout(content);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(12);
    Title(*column, "label", tr("Select Reconstruction Type"));
    std::vector<DesignTiles::Tile> tiles;
    for (const ReconstructionDesign& one : m_designs) tiles.push_back({one.key, one.name, one.picture, one.about});
    column->addWidget(new DesignTiles(
                          tiles, 5, [this](int tile) { ChooseDesign(m_designs[tile]); },
                          [this](const QString& about) { lblDescription->setText(about); }),
                      1);
    lblDescription = page::Text(column, "multipleSelectDescription2", {});
    lblDescription->setMinimumHeight(adjustHeight(110));
    lblDescription->setAlignment(Qt::AlignTop);

    page::Section(column, "quickPicksTitle", tr("Quick Picks"));
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    row->setSpacing(10);
    for (const QuickPick& pick : FindQuickPicks(m_designs)) {
        const bool single = pick.design->ways.size() == 1;
        QToolButton* const button =
            MakeDesignButton("btnQuickPick", single ? pick.design->name : pick.design->name + '\n' + pick.way->name,
                             pick.way->picture, adjustSz({84, 56}), Qt::ToolButtonTextBesideIcon);
        button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        row->addWidget(button, 1);
        connect(
            button, &QToolButton::clicked, this, [this, pick] { ChooseWay(pick); }, Qt::QueuedConnection);
    }
    return content;
}

void TAddNewReconstructionWidget::BackToDesigns() {
    m_chosen = {};
    m_pages->setCurrentIndex(0);
    btnOk->setEnabled(false);
}

void TAddNewReconstructionWidget::Describe(const QString& title, const QString& picture, const QString& about) {
    reconstructionTypeLbl->setText(title);
    largePreview->setPixmap(DesignPicture(picture, adjustSz({216, 144})));
    workflowDescription->setText(about);
}

void TAddNewReconstructionWidget::ChooseDesign(const ReconstructionDesign& design) {
    if (design.ways.size() == 1) return ChooseWay({&design, &design.ways.front()});
    m_chosen = {&design, nullptr};
    std::vector<DesignTiles::Tile> tiles;
    for (const ReconstructionWay& way : design.ways)
        tiles.push_back({way.entry->table->element, way.name, way.picture, QObject::tr(way.entry->description)});
    auto* const ways = new DesignTiles(
        tiles, 4,
        [this, &design](int tile) {
            ChooseWay({&design, &design.ways[tile]});
        },
        [this, &design](const QString& about) {
            if (m_chosen.way) return;  // the pointer leaves the tile that was pressed
            workflowDescription->setText(about.isEmpty() ? design.about : about);
        });
    QWidget* const before = m_steps->widget(0);
    m_steps->removeWidget(before);
    before->deleteLater();
    m_steps->insertWidget(0, ways);
    m_steps->setCurrentWidget(ways);
    Describe(design.name, design.picture, design.about);
    modifyWorkflowBtn->hide();
    btnOk->setEnabled(false);
    m_pages->setCurrentIndex(1);
}

void TAddNewReconstructionWidget::ChooseWay(const QuickPick& chosen) {
    m_chosen = chosen;
    const auto& [design, way] = chosen;
    const WorkflowTable& table = *way->entry->table;
    if (WorkflowPanels::GetLayout(table.element) != _NOT_DEFINED_TYPE) return CountUse(chosen), accept();
    if (&table == &ModelWorkflow::Table)
        if (const ModelChoice choice = AskAboutModels(m_document, this); choice != ModelChoice::CreateNew)
            return choice == ModelChoice::EditExisting ? accept() : BackToDesigns();
    Describe(way->title, way->picture, QObject::tr(way->entry->description));
    leReconstructionName->setText(Workflows::GetUnusedName(way->title));
    m_sources.at(SourceScans::Waxup).row->setVisible(table.waxup);
    frmTeethLibrary->setVisible(way->fromLibrary && cmbTeethLibrary->count() > 0);
    wdgMaterials->setVisible(HasMaterial(table));
    wdgMaterials->OfferFor(way->material);
    btnCrown->setVisible(table.pontics);
    btnPontic->setVisible(table.pontics);
    if (design->forImplants && m_teeth.empty()) m_teeth = FindPlannedImplants(m_form);
    if (!table.pontics)
        for (auto& [tooth, kind] : m_teeth) kind = {};
    ShowTeeth();
    modifyWorkflowBtn->setVisible(design->ways.size() > 1);
    m_steps->setCurrentWidget(m_body);
    m_pages->setCurrentIndex(1);
    btnOk->setEnabled(true);
    btnOk->setFocus();
    ShowScans();
}

// What it begins with.

QWidget* TAddNewReconstructionWidget::MakeChoices() {
    auto* const content = new QWidget;
    auto* const row = new QHBoxLayout(content);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(24);
    auto* const side = Named(new QWidget, "reconstructionTypeDesc");
    side->setFixedWidth(adjustWidth(240));
    row->addWidget(side);
    auto* const about = new QVBoxLayout(side);
    about->setContentsMargins(0, 0, 0, 0);
    about->setSpacing(12);
    reconstructionTypeLbl = Title(*about, "reconstructionTypeLbl");
    about->addWidget(largePreview = Named(new QLabel, "largePreview"));
    workflowDescription = page::Text(about, "workflowDesctiption", {});
    about->addStretch();
    modifyWorkflowBtn = page::Button(about, "modifyWorkflowBtn", tr("Modify Workflow"));
    libraryBack = page::Button(about, "libraryBack", tr("Modify Reconstruction Type"));
    connect(
        modifyWorkflowBtn, &QToolButton::clicked, this, [this] { ChooseDesign(*m_chosen.design); },
        Qt::QueuedConnection);
    connect(libraryBack, &QToolButton::clicked, this, &TAddNewReconstructionWidget::BackToDesigns);

    row->addWidget(m_steps = new QStackedWidget, 1);
    m_steps->addWidget(new QWidget);
    m_steps->addWidget(m_body = Named(new QWidget, "frmBody"));
    auto* const column = new QVBoxLayout(m_body);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(12);
    page::Text(column, "toothMapLower",
               tr("Click on the Teeth Map to select the operative teeth and check/select or import available scans"));
    auto* const choices = new QHBoxLayout;
    choices->setSpacing(24);
    column->addLayout(choices, 1);
    AddTeeth(*choices);
    AddSources(*choices);
    column->addWidget(wdgMaterials = Named(new MaterialChooser(MaterialChooser::ByCenter, {}), "wdgMaterials"));
    return content;
}

void TAddNewReconstructionWidget::AddTeeth(QBoxLayout& row) {
    auto* const teeth = Named(new QWidget, "frmTeethMap");
    teeth->setFixedWidth(adjustWidth(276));
    row.addWidget(teeth);
    auto* const column = new QVBoxLayout(teeth);
    column->setContentsMargins(0, 0, 0, 0);
    auto* const kinds = new QHBoxLayout;
    column->addLayout(kinds);
    btnCrown = page::Button(kinds, "btnCrown", tr("Crown"), true);
    btnPontic = page::Button(kinds, "btnPontic", tr("Pontic"), true);
    btnCrown->setAutoExclusive(true);
    btnPontic->setAutoExclusive(true);
    btnCrown->setChecked(true);
    auto* const charts = new QWidget;
    column->addWidget(charts);
    auto* const jaws = new QVBoxLayout(charts);
    jaws->setContentsMargins(0, 0, 0, 0);
    for (const JawboneType jaw : {JawboneType::Maxilla, JawboneType::Mandible}) {
        auto* const chart = new TTeethView(jaw);
        m_charts.push_back(chart);
        page::Chart(jaws, jaw == JawboneType::Maxilla ? "gwMaxilla" : "gwMandible", chart);
        const auto click = [this](const QString& tooth) { Click(TTeethUtil::ToFdi(tooth)); };
        connect(chart, &JawChart::addObject, this, click);
        connect(chart, &JawChart::appendObject, this, click);
        connect(chart, &JawChart::objectIdLeftClick, this, click);
    }
    new TOverWidget(charts);
    column->addStretch();
}

void TAddNewReconstructionWidget::AddSources(QBoxLayout& row) {
    auto* const column = new QVBoxLayout;
    row.addLayout(column, 1);
    page::Text(column, "editReplaceName", tr("Edit/Replace The Name"));
    column->addWidget(leReconstructionName = Named(new QLineEdit, "leReconstructionName"));
    AddSource(*column, "cmbUpperJaw", tr("Upper Jaw"), SourceScans::UpperJaw);
    AddSource(*column, "cmbLowerJaw", tr("Lower Jaw"), SourceScans::LowerJaw);
    AddSource(*column, "cmbWaxup", tr("Waxup"), SourceScans::Waxup);
    AddTeethLibraries(*column);
    column->addWidget(m_preview = new ObjectsPreview(this), 1);
    m_preview->setMinimumHeight(adjustHeight(120));
}

void TAddNewReconstructionWidget::AddSource(QBoxLayout& column, const char* name, const QString& text, Kind kind) {
    auto* const line = new QWidget;
    column.addWidget(line);
    auto* const row = new QHBoxLayout(line);
    row->setContentsMargins(0, 0, 0, 0);
    QLabel* const label = page::Text(row, (QByteArray("lbl_") + name).constData(), text);
    label->setFixedWidth(adjustWidth(90));
    auto* const list = Named(new QComboBox, name);
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    row->addWidget(list, 1);
    m_scans.Fill(*list, kind);
    QToolButton* const import =
        page::IconButton(row, (QByteArray("btnImport_") + name).constData(), "ik_scanFromFile", tr("Import"), false);
    m_sources[kind] = {line, list};
    connect(
        import, &QToolButton::clicked, this, [this, kind] { Import(kind); }, Qt::QueuedConnection);
    connect(list, qOverload<int>(&QComboBox::currentIndexChanged), this, [this, kind] { KeepApart(kind); });
}

void TAddNewReconstructionWidget::AddTeethLibraries(QBoxLayout& column) {
    column.addWidget(frmTeethLibrary = Named(new QWidget, "frmSelectTeethLibrary"));
    auto* const row = new QHBoxLayout(frmTeethLibrary);
    row->setContentsMargins(0, 0, 0, 0);
    page::Text(row, "lblTeethLibrary", tr("Teeth Library"))->setFixedWidth(adjustWidth(90));
    row->addWidget(cmbTeethLibrary = Named(new QComboBox, "cmbTeethLibrary"), 1);
    const xTeethDatabase known(xTeethDatabase::Folders());
    for (const xTeethLibrary& library : known.GetTeethLibraries()) cmbTeethLibrary->addItem(library.name);
    if (const xTeethLibrary* const usual = known.GetUsualLibrary()) cmbTeethLibrary->setCurrentText(usual->name);
}

int TAddNewReconstructionWidget::Chosen(Kind kind) const {
    const Source& source = m_sources.at(kind);
    return source.row->isHidden() ? -1 : source.list->currentData().toInt();
}

void TAddNewReconstructionWidget::Import(Kind kind) {
    const ScanImport::Choice chosen = TImportFromFileWidget::Ask(m_document, SourceScans::TypeOf(kind), this);
    if (chosen.files.isEmpty()) return;
    ScanImport::Import(m_form, m_document, chosen);
    if (!m_scans.Find()) return;
    for (const auto& [other, source] : m_sources) m_scans.Fill(*source.list, other);
    QComboBox& list = *m_sources.at(kind).list;
    list.setCurrentIndex(list.findData(m_scans.Last()));
}

void TAddNewReconstructionWidget::KeepApart(Kind changed) {
    const int taken = Chosen(changed);
    for (const auto& [other, source] : m_sources)
        if (other != changed && taken >= 0 && Chosen(other) == taken) {
            const QSignalBlocker quiet(source.list);
            source.list->setCurrentIndex(source.list->findData(-1));
        }
    ShowScans();
}

void TAddNewReconstructionWidget::ShowScans() {
    if (!m_chosen.way) return;
    std::vector<const xVisualObject*> shown;
    for (const auto& [kind, source] : m_sources)
        if (const xVisualObject* const scan = m_scans.GetLook(Chosen(kind), kind)) shown.push_back(scan);
    m_preview->Show(shown);
}

void TAddNewReconstructionWidget::Click(int tooth) {
    const Tooth kind{m_chosen.way->entry->table->pontics && btnPontic->isChecked() ? Tooth::Type::Pontic
                                                                                   : Tooth::Type::Crown};
    if (const auto chosen = m_teeth.find(tooth); chosen != m_teeth.end() && chosen->second == kind)
        m_teeth.erase(chosen);
    else
        m_teeth[tooth] = kind;
    ShowTeeth();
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

// The end.

TLayoutType TAddNewReconstructionWidget::Run(TMainForm& form, xDocument& document) {
    TAddNewReconstructionWidget dialog(form, document);
    const auto dimmed = xBackgroundOverlay::ShowScoped(&form, 0.5);
    dialog.move(form.mapToGlobal(form.rect().center()) - dialog.rect().center());
    if (dialog.exec() != Accepted) return _NOT_DEFINED_TYPE;
    const TLayoutType own = WorkflowPanels::GetLayout(dialog.m_chosen.way->entry->table->element);
    return own == _NOT_DEFINED_TYPE ? form.GetLayoutType() : own;
}

QString TAddNewReconstructionWidget::FindMissing() const {
    const auto stands = [this](bool above) {
        return std::ranges::any_of(m_teeth, [above](const auto& one) { return teeth::IsUpper(one.first) == above; });
    };
    const bool below = stands(false), above = stands(true), waxup = m_chosen.way->entry->table->waxup;
    const bool lower = Chosen(SourceScans::LowerJaw) >= 0, upper = Chosen(SourceScans::UpperJaw) >= 0;
    if (m_chosen.design->needsTeeth && m_teeth.empty()) return tr("At least one tooth has to be selected.");
    if (waxup && below && above) return tr("Only upper jaw or lower jaw teeth can be selected at once.");
    if (below && above && !(lower && upper)) return tr("Upper and lower jaws have to be selected.");
    if (below && !lower) return tr("Lower jaw has to be selected.");
    if (above && !upper) return tr("Upper jaw has to be selected.");
    if (!lower && !upper) return tr("Upper or lower jaw has to be selected.");
    if (waxup && Chosen(SourceScans::Waxup) < 0)
        return below ? tr("Lower waxup has to be selected.") : tr("Upper waxup has to be selected.");
    return {};
}

bool TAddNewReconstructionWidget::Validate() {
    if (const QString missing = FindMissing(); !missing.isEmpty())
        return xError::ShowError(missing, tr("Error"), false, this), false;
    std::vector<int> taken;
    for (const auto& [kind, source] : m_sources) taken.push_back(Chosen(kind));
    QString objects;
    for (const auto& [kind, name] :
         {std::pair(SourceScans::LowerJaw, tr("lower jaw")), {SourceScans::UpperJaw, tr("upper jaw")}})
        if (Chosen(kind) < 0 && m_scans.HasOther(kind, taken)) objects += " - " + name + '\n';
    return objects.isEmpty() || xError::ShowError(tr("The following objects are imported, but not selected") + ":\n" +
                                                      objects + '\n' + tr("Do you want to proceed anyway?"),
                                                  tr("Warning"), true, this, true, true) == 0;
}

void TAddNewReconstructionWidget::Add() {
    if (!m_chosen.way || !Validate()) return;
    std::vector<TImplant*> originals;
    for (const auto& [kind, source] : m_sources)
        if (TImplant* const object = m_scans.GetObject(Chosen(kind))) originals.push_back(object);
    if (!guideplan::MayLeave(m_form, {originals.begin(), originals.end()})) return;
    const auto scan = [this](Kind kind) { return m_scans.GetMesh(Chosen(kind)); };
    WorkflowCase chosen{leReconstructionName->text().trimmed(), m_teeth, scan(SourceScans::LowerJaw),
                        scan(SourceScans::UpperJaw), scan(SourceScans::Waxup)};
    if (!wdgMaterials->isHidden()) {
        chosen.production = wdgMaterials->GetMaterial();
        chosen.preSet = wdgMaterials->GetPreSet();
    }
    if (!frmTeethLibrary->isHidden()) WriteStringSetting("Options", "TeethLibrary", cmbTeethLibrary->currentText());
    TakePlannedTeeth(m_form, chosen);
    const auto added = Workflows::Add(*m_chosen.way->entry, chosen);
    if (added) {
        for (TImplant* const scan : originals) designedon::Remember(*scan, (*added)->GetHash(), (*added)->GetName());
        return CountUse(m_chosen), accept();
    }
    xError::ShowError(QString::fromStdString(added.error().text), tr("Error"), false, this);
}
