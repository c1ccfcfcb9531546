/*
 * Leads the user from a kind of reconstruction through one of its ways to the material it begins
 * with, and then creates it. ChooseDesign and ChooseWay set m_chosen, which the other methods
 * read; some ways finish right there, the others open the page with teeth, scans and materials.
 * The combo boxes hold scan numbers of m_scans, and Chosen is the way to read them, since a list
 * that isn't offered counts as none. A change of a list runs through KeepApart, TakeTeeth and
 * ShowScans. Add checks everything, packs a WorkflowCase and hands it to Workflows::Add; Run
 * returns the layout to switch to.
 */
#include "VexelView/cad/workflows/TAddNewReconstructionWidget.h"
#include "VexelView/cad/workflows/DesignSources.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStackedWidget>
#include <QToolButton>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/choose/ObjectsPreview.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelView/cad/teeth/choice/TTeethReplaceWidget.h"
#include "VexelView/cad/workflows/DesignPicture.h"
#include "VexelView/cad/workflows/DesignTiles.h"
#include "VexelView/cad/workflows/ExistingModels.h"
#include "VexelView/cad/workflows/FindTeethFor.h"
#include "VexelView/cad/workflows/FolderImport.h"
#include "VexelView/cad/workflows/FurtherObjects.h"
#include "VexelView/cad/workflows/MaterialChooser.h"
#include "VexelView/cad/workflows/PictureSlots.h"
#include "VexelView/cad/workflows/PlanImport.h"
#include "VexelView/cad/workflows/PlannedImplants.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/cad/workflows/TImportFromFileWidget.h"
#include "VexelView/cad/workflows/TSelectActiveReconstructionWidget.h"
#include "VexelView/cad/workflows/ToothKind.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TOverWidget.h"
#include "VexelView/pages/TTeethView.h"
#include "VexelView/window/TMainForm.h"
#include "ai/dialogs/xAIErrorText.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

namespace {

/// The plan's teeth, and where it marks others.
void TakePlannedTeeth(const TMainForm& form, WorkflowCase& material) {
    // A tooth with a body of its own goes into `standing` as a mesh. Without one, or when its mesh
    // can't be had, only the place of its marker is noted, in the coordinates of the CAD project.
    const TObject3DCollection& items = *form.Item3DCollection;
    for (const TObject3D* const item : items.AllItems()) {
        const auto* const marker = dynamic_cast<const TToothMarker*>(item);
        const int tooth = marker && !marker->IsDeleted() ? TTeethUtil::ToFdi(marker->GetName()) : 0;
        if (!tooth) continue;
        if (const auto* const body = dynamic_cast<const TItem3D*>(items.FindItem(marker->GetName(), _TOOTH_OBJECT)))
            if (MeshPtr mesh = planmesh::InCad(*body, *form.Volume())) {
                material.standing[tooth] = mesh;
                continue;
            }
        material.markers[tooth] = ml::vec3f(planmesh::InCad(marker->GetOrigin(), *form.Volume()));
    }
}

std::map<int, Tooth> FindPlannedImplants(const TMainForm& form) {
    // Implants count by the tooth they are named after; one whose name gives no tooth number is
    // passed over. The entries have the default kind.
    std::map<int, Tooth> teeth;
    for (const TObject3D* const item : form.Item3DCollection->AllItems())
        if (!item->IsDeleted() && item->GetType() == _IMPLANT_OBJECT)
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

// The page builders read m_designs and m_scans, so both have to be ready before the body runs.
// Tiles and quick picks keep pointers into m_designs, which therefore must not change while the
// dialog lives.
TAddNewReconstructionWidget::TAddNewReconstructionWidget(TMainForm& form, xDocument& document, const Known& known)
    : QDialog(&form),
      m_form(form),
      m_document(document),
      m_designs(GetReconstructionDesigns()),
      m_scans(form, document),
      m_known(known) {
    setObjectName("AddNewReconstructionWidget");
    setWindowTitle(tr("Add Reconstruction"));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(20, 16, 20, 14);
    column->addWidget(m_pages = new QStackedWidget, 1);
    // The order matters: page 0 holds the designs and page 1 the choices, and both are switched by
    // number.
    m_pages->addWidget(MakeDesigns());
    m_pages->addWidget(MakeChoices());
    auto* const buttons = new QHBoxLayout;
    column->addLayout(buttons);
    buttons->addStretch();
    btnOk = Named(new QPushButton(tr("OK")), "okButton");
    btnOkAI = Named(new QPushButton(ThemedIcon("AIStars"), tr("Find Jaws And Teeth")), "btnOkAI");
    btnOkAI->setToolTip(tr("Tells the scans of both jaws apart and chooses the teeth that ask for this design"));
    auto* const cancel = Named(new QPushButton(tr("Cancel")), "cancelButton");
    btnOk->setDefault(true);
    buttons->addWidget(btnOkAI);
    buttons->addWidget(btnOk);
    buttons->addWidget(cancel);
    // Queued, so that Add and Recognize, which may open further windows, start after the button
    // has finished with its click.
    connect(btnOk, &QPushButton::clicked, this, &TAddNewReconstructionWidget::Add, Qt::QueuedConnection);
    connect(btnOkAI, &QPushButton::clicked, this, &TAddNewReconstructionWidget::Recognize, Qt::QueuedConnection);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    // Never more than 95 percent of the main window: one of 1000 x 700 allows 950 x 665.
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
    // Tiles are made in the order of m_designs, because a tile reports only its number.
    for (const ReconstructionDesign& one : m_designs) tiles.push_back({one.key, one.name, one.picture, one.about});
    column->addWidget(new DesignTiles(
                          tiles, 5, [this](int tile) { ChooseDesign(m_designs[tile]); },
                          [this](const QString& about) { lblDescription->setText(about); }),
                      1);
    lblDescription = page::Text(column, "multipleSelectDescription2", {});
    // Room for two lines is kept from the start, so that the tiles don't jump when the text under
    // the pointer changes.
    lblDescription->setMinimumHeight(2 * lblDescription->fontMetrics().lineSpacing());
    lblDescription->setAlignment(Qt::AlignTop);

    page::Section(column, "quickPicksTitle", tr("Quick Picks"));
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    row->setSpacing(10);
    for (const QuickPick& pick : FindQuickPicks(m_designs)) {
        // A design with a single way is named by itself; otherwise the name of the way stands
        // below.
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
    // Only the chosen design and way are forgotten. Teeth and scans stay, so the next design
    // begins with what was already picked.
    m_chosen = {};
    m_pages->setCurrentIndex(0);
    btnOk->setEnabled(false);
    btnOkAI->hide();
}

void TAddNewReconstructionWidget::Describe(const QString& title, const QString& picture, const QString& about) {
    reconstructionTypeLbl->setText(title);
    largePreview->setPixmap(DesignPicture(picture, adjustSz({216, 144})));
    workflowDescription->setText(about);
}

// A design with one way goes straight on to ChooseWay. For several, a page of tiles is built, and
// until one is pressed m_chosen has a design but no way; what needs a way has to check for that.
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
    // The tiles of the ways are always at place 0 of m_steps, before m_body. Taking a widget out
    // of the stack doesn't delete it, so that is done separately.
    QWidget* const before = m_steps->widget(0);
    m_steps->removeWidget(before);
    before->deleteLater();
    m_steps->insertWidget(0, ways);
    m_steps->setCurrentWidget(ways);
    Describe(design.name, design.picture, design.about);
    modifyWorkflowBtn->hide();
    btnOk->setEnabled(false);
    btnOkAI->hide();
    m_pages->setCurrentIndex(1);
}

/// Designs of which a patient seldom needs another one: what tells that there is one, and the title above it.
static const std::map<QString, std::pair<const char*, const char*>> onceOnly{
    {"BoneGridReconstruction", {QT_TR_NOOP("A bone grid already exists"), QT_TR_NOOP("Create Bone Grid")}},
    {"BoneGraftReconstruction", {QT_TR_NOOP("A bone graft already exists."), QT_TR_NOOP("Create Bone Graft")}},
    {"TessalyEvolutionReconstruction",
     {QT_TR_NOOP("Tessaly Evolution reconstruction already exists."), QT_TR_NOOP("Tessaly Evolution")}}};

/// One of them that the user wants to go on with, null for another one, nothing when he takes neither.
static std::optional<xReconstruction*> AskForKnown(xDocument& document, const WorkflowTable& table, QWidget* parent) {
    // Three answers: a null pointer inside the optional means to make a new one, an empty optional
    // means to go back, and anything else is the design to open.
    const auto question = onceOnly.find(table.element);
    if (question == onceOnly.end()) return nullptr;
    std::vector<xReconstruction*> known;
    for (const auto& one : document.GetReconstructions())
        if (auto* const own = dynamic_cast<xReconstruction*>(one.get()); own && own->GetElementName() == table.element)
            known.push_back(own);
    if (known.empty()) return nullptr;
    const auto chosen = TSelectActiveReconstructionWidget::AskForKnown(known, QObject::tr(question->second.first),
                                                                       QObject::tr(question->second.second), parent);
    // An id that belongs to no reconstruction gives null below, which the caller takes as the wish
    // for a new one.
    if (!chosen) return {};
    return dynamic_cast<xReconstruction*>(document.GetReconstructionById(*chosen));
}

// Ways that need no material end here, by accept or by going back to the designs. What gets past
// the question about models fills the second page: first which fields are offered, then their
// scans, then the teeth, and at last the preview.
void TAddNewReconstructionWidget::ChooseWay(const QuickPick& chosen) {
    m_chosen = chosen;
    const auto& [design, way] = chosen;
    const WorkflowTable& table = *way->entry->table;
    // Such a workflow has a layout of its own, so nothing is created here; Run passes the layout
    // on.
    if (WorkflowPanels::GetLayout(table.element) != _NOT_DEFINED_TYPE) return CountUse(chosen), accept();
    if (const auto known = AskForKnown(m_document, table, this); !known)
        return BackToDesigns();
    else if (*known) {
        xReconstructionsSelection selection;
        selection.Add(*known);
        m_document.SetReconstructionsSelection(selection, nullptr, false);
        return accept();
    }
    // These need no scans from the user and begin with an empty case. If one with a hub is already
    // there, it is selected instead of adding a second.
    if (table.HasHub() || design->fromProject) {
        for (const auto& known : m_document.GetReconstructions())
            if (table.HasHub() && known->GetElementName() == table.element) {  // one is enough
                xReconstructionsSelection selection;
                selection.Add(known.get());
                m_document.SetReconstructionsSelection(selection, nullptr, false);
                return CountUse(chosen), accept();
            }
        const auto added = Workflows::Add(*way->entry, {}, true);
        if (added) return CountUse(chosen), accept();
        return (void)xError::ShowError(QString::fromStdString(added.error().text), tr("Error"), false, this);
    }
    if (const auto read = FolderImport::Find(table.element)) {
        // A failure to read passes through and_then unchanged, so one check covers both reading
        // and adding. After a failure the dialog stays open.
        const auto material = read(this);
        const auto added =
            material.and_then([&](const WorkflowCase& own) { return Workflows::Add(*way->entry, own, true); });
        if (Succeeded(added, tr("Error"), this)) CountUse(chosen), accept();
        return;
    }
    if (&table == &ModelWorkflow::Table)
        if (const ModelChoice choice = AskAboutModels(m_document, this); choice != ModelChoice::CreateNew)
            return choice == ModelChoice::EditExisting ? accept() : BackToDesigns();
    Describe(way->title, way->picture, QObject::tr(way->entry->description));
    leReconstructionName->setText(Workflows::GetUnusedName(way->title));
    // The calls of Offer only set marks. ArrangeCells has to follow all of them, and Chosen gives
    // -1 for whatever isn't offered.
    const std::set<Role> roles = table.GetRoles();
    // Waxups and dentures exclude each other: a way that starts from dentures shows their lists
    // and hides those of the waxups.
    Offer(m_sources.at(SourceScans::Waxup), table.waxup && !way->fromDentures);
    Offer(m_sources.at(SourceScans::UpperWaxup), way->waxupOfEachJaw && !way->fromDentures);
    for (const Kind denture : {SourceScans::LowerDenture, SourceScans::UpperDenture})
        Offer(m_sources.at(denture), way->fromDentures);
    // The same list serves as the lower one when each jaw has its own waxup, and as the only one
    // otherwise. It is found by the name that AddSource gave its label.
    findChild<QLabel*>("lbl_cmbWaxup")->setText(way->waxupOfEachJaw ? tr("Lower Waxup") : tr("Waxup"));
    for (const Kind marker : {SourceScans::LowerMarker, SourceScans::UpperMarker})
        Offer(m_sources.at(marker), table.markers);
    Offer(cmbTeethLibrary, way->fromLibrary && cmbTeethLibrary->count() > 0);
    Offer(cmbSelectSmileSetup, roles.count(MockupWorkflow::SetUp) && cmbSelectSmileSetup->count() > 0);
    ArrangeCells();
    // Comes after m_chosen is set, because the chosen table decides whether scans of designs are
    // offered.
    FindScans();
    KeepWaxupsApart();
    // A model is best begun with the scan of a design, which Fill puts first. TakeTeeth is called
    // as well, since a list that already stands at 0 sends no signal.
    if (&table == &ModelBuilderWorkflow::Table)
        for (const Kind jaw : {SourceScans::UpperJaw, SourceScans::LowerJaw})
            if (QComboBox& list = *m_sources.at(jaw); !m_scans.GetTeeth(list.itemData(0).toInt()).empty())
                list.setCurrentIndex(0), TakeTeeth(jaw);
    wdgImage->setVisible(design->needsPictures);
    wdgMaterials->setVisible(HasMaterial(table) && m_known.design.isEmpty());
    wdgMaterials->OfferFor(way->material);
    btnCrown->setVisible(table.pontics);
    btnPontic->setVisible(table.pontics);
    TakeTeethOf(*way);
    // Planned implants suggest the teeth only where none are chosen yet; the user's own choice
    // isn't touched.
    const bool forImplants = design->forImplants || table.element == QString("TessalyEvolutionReconstruction");
    if (forImplants && m_teeth.empty()) m_teeth = FindPlannedImplants(m_form);
    // Without pontics each tooth gets the default kind. m_found is changed along with m_teeth, or
    // else Recognize would take the difference for a correction by the user and refuse to search
    // again.
    if (!table.pontics)
        for (auto* const teeth : {&m_teeth, &m_found})
            for (auto& [tooth, kind] : *teeth) kind = {};
    ShowTeeth();
    modifyWorkflowBtn->setVisible(design->ways.size() > 1);
    m_steps->setCurrentWidget(m_body);
    m_pages->setCurrentIndex(1);
    btnOk->setEnabled(true);
    btnOkAI->show();
    lblRecognized->hide();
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
    // Queued, because the button is hidden by the very change it asks for.
    connect(
        modifyWorkflowBtn, &QToolButton::clicked, this, [this] { ChooseDesign(*m_chosen.design); },
        Qt::QueuedConnection);
    connect(libraryBack, &QToolButton::clicked, this, &TAddNewReconstructionWidget::BackToDesigns);

    row->addWidget(m_steps = new QStackedWidget, 1);
    // Only holds place 0 until ChooseDesign puts the tiles of the ways there.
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
    column->addWidget(wdgImage = Named(new PictureSlots(m_document, this), "wdgImage"));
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
        // Tells the chart beforehand whether a click would remove the tooth. The condition has to
        // stay the same as in Click.
        chart->takesAway = [this](const QString& name) {
            const auto chosen = m_teeth.find(TTeethUtil::ToFdi(name));
            return chosen != m_teeth.end() && chosen->second == ClickedKind();
        };
        // All three signals mean the same here: Click decides from m_teeth whether the tooth is
        // added, changed or removed.
        connect(chart, &JawChart::addObject, this, click);
        connect(chart, &JawChart::appendObject, this, click);
        connect(chart, &JawChart::objectIdLeftClick, this, click);
    }
    new TOverWidget(charts);
    lblRecognized =
        page::Text(column, "lblRecognized", tr("Found on the scans. Correct what is wrong before you go on."));
    lblRecognized->hide();
    column->addStretch();
}

void TAddNewReconstructionWidget::AddSources(QBoxLayout& row) {
    auto* const column = new QVBoxLayout;
    row.addLayout(column, 1);
    column->addLayout(m_grid = new QGridLayout);
    m_grid->setHorizontalSpacing(16);
    m_grid->setVerticalSpacing(10);
    m_grid->setColumnStretch(0, 1);
    m_grid->setColumnStretch(1, 1);
    // The cells appear in the grid in the order in which they are added here.
    AddCell("editReplaceName", tr("Edit/Replace The Name"))
        ->addWidget(leReconstructionName = Named(new QLineEdit, "leReconstructionName"));
    QBoxLayout* const library = AddCell("lblTeethLibrary", tr("Teeth Library"));
    library->addWidget(cmbTeethLibrary = Named(new QComboBox, "cmbTeethLibrary"), 1);
    connect(
        page::IconButton(library, "btnTeethLibrary", "ik_visibility", tr("Look at the teeth"), false),
        &QToolButton::clicked, this, [this] { ChooseTeethLibrary(); }, Qt::QueuedConnection);
    FillTeethLibraries();
    AddSource("cmbUpperJaw", tr("Upper Jaw"), SourceScans::UpperJaw);
    AddSource("cmbLowerJaw", tr("Lower Jaw"), SourceScans::LowerJaw);
    AddSource("cmbUpperMarker", tr("Upper Marker"), SourceScans::UpperMarker);
    AddSource("cmbLowerMarker", tr("Lower Marker"), SourceScans::LowerMarker);
    AddSource("cmbWaxup", tr("Waxup"), SourceScans::Waxup);
    AddSource("cmbWaxupAntagonist", tr("Upper Waxup"), SourceScans::UpperWaxup);
    AddSource("cmbDentureAntagonist", tr("Upper Denture"), SourceScans::UpperDenture);
    AddSource("cmbDenture", tr("Lower Denture"), SourceScans::LowerDenture);
    AddCell("lblSelectSmileSetup", tr("Select Smile Setup"))
        ->addWidget(cmbSelectSmileSetup = Named(new QComboBox, "cmbSelectSmileSetup"), 1);
    FillSetups();
    m_further = new FurtherObjects(m_form, m_document, this);
    m_further->Changed = [this] { ShowScans(); };
    // An import may have brought new surfaces, so the lists are filled before the preview is drawn
    // from them.
    m_further->Imported = [this] { FindScans(), ShowScans(); };
    m_cells.push_back({m_further});
    ArrangeCells();
    // Made after the lists that feed it. ShowScans returns early as long as no way is chosen, so
    // it doesn't reach the preview before it exists.
    column->addWidget(m_preview = new ObjectsPreview(this), 1);
    m_preview->setMinimumHeight(adjustHeight(120));
}

QBoxLayout* TAddNewReconstructionWidget::AddCell(const char* name, const QString& text) {
    // Makes a caption with a row beneath it and returns the row for the caller's widgets. The cell
    // has no place in the grid until ArrangeCells gives it one.
    auto* const cell = new QWidget;
    m_cells.push_back({cell});
    auto* const column = new QVBoxLayout(cell);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(4);
    page::Text(column, name, text);
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    column->addStretch();
    return row;
}

void TAddNewReconstructionWidget::AddSource(const char* name, const QString& text, Kind kind) {
    // The label is named "lbl_" plus the name of the list. ChooseWay looks for "lbl_cmbWaxup", so
    // both have to change together.
    QBoxLayout* const row = AddCell((QByteArray("lbl_") + name).constData(), text);
    auto* const list = m_sources[kind] = Named(new QComboBox, name);
    // Keeps a long scan name from widening the list and with it the whole column.
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    row->addWidget(list, 1);
    m_scans.Fill(*list, kind);
    connect(
        page::IconButton(row, (QByteArray("btnImport_") + name).constData(), "ik_scanFromFile", tr("Import"), false),
        &QToolButton::clicked, this, [this, kind] { Import(kind); }, Qt::QueuedConnection);
    // The order counts: KeepApart may set this very list back to None, and TakeTeeth should see
    // the final choice. Outline with nothing takes away the marks of an earlier check.
    connect(list, qOverload<int>(&QComboBox::currentIndexChanged), this, [this, kind] {
        KeepApart(kind);
        TakeTeeth(kind);
        Outline({});
    });
}

void TAddNewReconstructionWidget::FillTeethLibraries() {
    const xTeethDatabase known(xTeethDatabase::Folders());
    // Entries are found again by guid, but Add passes their text to xTeethDatabase::Choose, so the
    // text has to be the plain name of the library.
    for (const xTeethLibrary& library : known.GetTeethLibraries()) cmbTeethLibrary->addItem(library.name, library.guid);
    if (const xTeethLibrary* const usual = known.GetUsualLibrary(false))
        cmbTeethLibrary->setCurrentIndex(cmbTeethLibrary->findData(usual->guid));
}

void TAddNewReconstructionWidget::ChooseTeethLibrary() {
    const auto chosen = TTeethReplaceWidget::Ask({}, true, this, cmbTeethLibrary->currentData().toString());
    if (!chosen) return;
    cmbTeethLibrary->clear();  // it may be a new one
    FillTeethLibraries();
    cmbTeethLibrary->setCurrentIndex(cmbTeethLibrary->findData(chosen->guid));
}

void TAddNewReconstructionWidget::FillSetups() {
    for (const xReconstruction* const setup : MockupWorkflow::FindSetups(true))
        cmbSelectSmileSetup->addItem(setup->GetName(), setup->GetId());
    // Without setups the list stays quite empty, even of None; ChooseWay hides it by its count.
    if (cmbSelectSmileSetup->count() == 0) return;
    cmbSelectSmileSetup->addItem(tr("None"), -1);
    // A known setup that isn't in the list gives -1, which becomes 0, the first setup.
    if (m_known.setup) cmbSelectSmileSetup->setCurrentIndex(std::max(0, cmbSelectSmileSetup->findData(*m_known.setup)));
}

// Finds the cell by any widget inside it, so callers needn't know the cells. Nothing moves on the
// screen before ArrangeCells runs.
void TAddNewReconstructionWidget::Offer(const QWidget* inside, bool offered) {
    for (Cell& cell : m_cells)
        if (cell.widget->isAncestorOf(inside)) cell.offered = offered;
}

bool TAddNewReconstructionWidget::IsOffered(const QWidget* inside) const {
    // Asks the marks and not isVisible, which is also false while the page or the dialog isn't
    // shown.
    return std::ranges::any_of(m_cells,
                               [&](const Cell& cell) { return cell.offered && cell.widget->isAncestorOf(inside); });
}

void TAddNewReconstructionWidget::ArrangeCells() {
    // Offered cells fill two columns without gaps: the third one has place 2 and gets row 1,
    // column 0. The others leave the grid and are hidden.
    int place = 0;
    for (const auto& [widget, offered] : m_cells) {
        m_grid->removeWidget(widget);
        if (offered) m_grid->addWidget(widget, place / 2, place % 2), ++place;
        widget->setVisible(offered);
    }
}

// A list that isn't offered keeps its entry for later but counts as none. Code that reads
// currentData directly gets that hidden choice, too.
int TAddNewReconstructionWidget::Chosen(Kind kind) const {
    const QComboBox* const list = m_sources.at(kind);
    return IsOffered(list) ? list->currentData().toInt() : -1;
}

void TAddNewReconstructionWidget::Import(Kind kind) {
    enum { FromFile, TeethAsWaxup };
    int way = FromFile;
    const bool isWaxup = kind == SourceScans::Waxup || kind == SourceScans::UpperWaxup;
    // The question is asked only when there is a choice. Its answers are numbered in the order of
    // `ways`, which has to match the enum above.
    if (isWaxup && PlanImport::HasTeeth(m_form)) {
        const QList<xError::QuestionOption> ways{{tr("Import From File"), "ik_scanFromFile"},
                                                 {tr("Import Teeth As Waxup"), "TB_42_a"}};
        way = xError::AskQuestion(tr("Select an import option."), tr("Import"), ways, this);
    }
    if (way == FromFile) {
        const ScanImport::Choice chosen = TImportFromFileWidget::Ask(m_document, SourceScans::TypeOf(kind), this);
        if (chosen.files.isEmpty()) return;
        ScanImport::Import(m_form, m_document, chosen);
    } else if (way == TeethAsWaxup) {
        PlanImport::TeethAsWaxup(m_form, m_document);
    }
    // Has to come before FindScans, which calls Find itself: afterwards nothing would be new and
    // the count would be 0.
    const int found = m_scans.Find();
    if (!found) return;
    FindScans();
    QComboBox& list = *m_sources.at(kind);
    // A single waxup list also serves the upper jaw. When upper teeth are chosen, the new upper
    // waxup is looked for.
    const bool isForUpper = isWaxup && !m_chosen.way->waxupOfEachJaw && StandAny(true);
    // If none of the new ones has the kind, the last of them is taken, as the user brought it for
    // this list. The change of the list then sets the other lists right.
    list.setCurrentIndex(list.findData(m_scans.FindLast(found, isForUpper ? SourceScans::UpperWaxup : kind)));
}

bool TAddNewReconstructionWidget::ImportJaws() {
    // Either jaw is enough; with one already chosen the user isn't asked for files at all.
    const auto hasJaw = [this] { return Chosen(SourceScans::LowerJaw) >= 0 || Chosen(SourceScans::UpperJaw) >= 0; };
    for (bool again = !hasJaw(); again;) {
        // No type is given, so each surface is taken for what it looks like.
        ScanImport::Choice chosen = TImportFromFileWidget::Ask(m_document, std::nullopt, this);
        if (chosen.files.isEmpty()) break;
        chosen.upright = true;
        ScanImport::Import(m_form, m_document, chosen);
        again = chosen.again;
        // Counted before FindScans looks again, as in Import.
        const int found = m_scans.Find();
        FindScans();
        // FindLast may fall back on a scan of another kind, so each jaw takes only one that is
        // clearly its own. Two scans of one file selection can thus fill both lists.
        for (const Kind jaw : {SourceScans::LowerJaw, SourceScans::UpperJaw})
            if (const int scan = m_scans.FindLast(found, jaw); m_scans.IsOf(scan, jaw))
                m_sources.at(jaw)->setCurrentIndex(m_sources.at(jaw)->findData(scan));
    }
    // Asked anew, because files without a recognisable jaw, or cancelling, leave both lists empty.
    return hasJaw();
}

void TAddNewReconstructionWidget::Recognize() {
    // Stops when there is no jaw, when the way prescribes its teeth, or when the user has chosen
    // teeth himself. Teeth that are exactly those of the last search may be replaced.
    if (!ImportJaws() || !m_chosen.way->teeth.empty() || (!m_teeth.empty() && m_teeth != m_found)) return;
    std::map<int, Tooth> teeth, toothless;
    for (const Kind jaw : {SourceScans::LowerJaw, SourceScans::UpperJaw}) {
        const MeshPtr scan = m_scans.GetMesh(Chosen(jaw));
        if (!scan) continue;
        const bool isUpper = jaw == SourceScans::UpperJaw;
        // Cancelling leaves the whole method and keeps the teeth as they were, even if the first
        // jaw was done. A jaw without a result adds what a toothless one would get; another error
        // is shown and the search goes on.
        const auto found = RunWithProgress(tr("Teeth Localization"),
                                           [&](Job& job) { return FindTeethFor(*m_chosen.way, *scan, isUpper, job); });
        if (found)
            teeth.insert(found->begin(), found->end());
        else if (found.error().kind == Failure::Kind::Cancelled)
            return;
        else if (found.error().kind == Failure::Kind::NoResult)
            toothless.merge(TeethForToothless(*m_chosen.way, isUpper));
        else
            xAIErrorText::ShowError(found.error(), this);
    }
    // The suggestion for toothless jaws counts only if neither scan showed a tooth. With 34 and 35
    // found below and nothing above, just those two are chosen. m_found remembers the result so
    // that later corrections can be told.
    m_teeth = m_found = teeth.empty() ? toothless : teeth;
    lblRecognized->setVisible(!m_teeth.empty());
    ShowTeeth();
    Outline({});
}

void TAddNewReconstructionWidget::FindScans() {
    m_scans.Find();
    // Scans of designs are offered only for the model builder.
    const bool designs = m_chosen.way && m_chosen.way->entry->table == &ModelBuilderWorkflow::Table;
    for (const auto& [kind, list] : m_sources) m_scans.Fill(*list, kind, designs);
}

void TAddNewReconstructionWidget::TakeTeeth(Kind jaw) {
    // Runs for each kind of list, but just the jaw lists can give teeth, as a design's scan is
    // offered only where its kind fits.
    const auto own = m_scans.GetTeeth(Chosen(jaw));
    if (own.empty()) return;
    // Replaces the teeth of this jaw and keeps the other's. With 16 and 36 chosen, an upper design
    // that has 11 and 12 leaves 11, 12 and 36.
    std::erase_if(m_teeth,
                  [jaw](const auto& one) { return teeth::IsUpper(one.first) == (jaw == SourceScans::UpperJaw); });
    m_teeth.insert(own.begin(), own.end());
    ShowTeeth();
}

void TAddNewReconstructionWidget::KeepApart(Kind changed) {
    // One scan may stand in one list only. If the changed list took it from another, one of the
    // two goes to None; None itself may stand in many.
    const int taken = Chosen(changed);
    const auto isMarker = [](Kind kind) {
        return kind == SourceScans::LowerMarker || kind == SourceScans::UpperMarker;
    };
    for (const auto& [other, list] : m_sources)
        if (other != changed && taken >= 0 && Chosen(other) == taken) {
            // Without a scan of their own the scan bodies are looked for in the jaw's.
            QComboBox* const leaves = isMarker(changed) && !isMarker(other) ? m_sources.at(changed) : list;
            // Without this the list would call KeepApart again in the middle of the loop.
            // ShowScans below therefore has to be called by hand.
            const QSignalBlocker quiet(leaves);
            leaves->setCurrentIndex(leaves->findData(-1));
        }
    ShowScans();
}

/// A single list offers those of either jaw.
void TAddNewReconstructionWidget::KeepWaxupsApart() {
    // Reads the upper list directly: when it isn't offered, Chosen would give -1, and an upper
    // waxup that was found could not move into the single list.
    QComboBox &list = *m_sources.at(SourceScans::Waxup), &upper = *m_sources.at(SourceScans::UpperWaxup);
    if (m_chosen.way->waxupOfEachJaw)
        KeepApart(SourceScans::UpperWaxup);
    else if (list.currentData().toInt() < 0)
        list.setCurrentIndex(list.findData(upper.currentData()));
}

void TAddNewReconstructionWidget::ShowScans() {
    // The lists are filled before a way is chosen, when there is nothing to show yet.
    if (!m_chosen.way) return;
    std::vector<const xVisualObject*> shown = m_further->GetChosen();
    for (const auto& [kind, list] : m_sources)
        if (const xVisualObject* const scan = m_scans.GetLook(Chosen(kind), kind)) shown.push_back(scan);
    m_preview->Show(shown);
}

Tooth TAddNewReconstructionWidget::ClickedKind() const {
    // The button may still be checked from an earlier design while it is hidden, so the table is
    // asked first.
    const bool pontic = m_chosen.way && m_chosen.way->entry->table->pontics && btnPontic->isChecked();
    return {pontic ? Tooth::Type::Pontic : Tooth::Type::Crown};
}

void TAddNewReconstructionWidget::TakeTeethOf(const ReconstructionWay& way) {
    // The user's teeth come back before new ones are put aside. Otherwise, on going from one way
    // with prescribed teeth to another, the prescribed ones would be kept as his. If he chose 14
    // and 15, they return with the next way that leaves the choice to him.
    if (m_chosenTeeth) m_teeth = *std::exchange(m_chosenTeeth, {});
    findChild<QWidget*>("frmTeethMap")->setEnabled(way.teeth.empty());
    if (way.teeth.empty()) return;
    m_chosenTeeth = std::exchange(m_teeth, {});
    for (const int tooth : way.teeth) m_teeth[tooth];
}

void TAddNewReconstructionWidget::Click(int tooth) {
    // A click with the same kind removes the tooth and one with another kind changes it: a crown
    // at 14 becomes a pontic while Pontic is checked, and a second click takes it away.
    const Tooth kind = ClickedKind();
    if (const auto chosen = m_teeth.find(tooth); chosen != m_teeth.end() && chosen->second == kind)
        m_teeth.erase(chosen);
    else
        m_teeth[tooth] = kind;
    ShowTeeth();
    Outline({});
}

void TAddNewReconstructionWidget::ShowTeeth() {
    const QString workflow = m_chosen.way ? m_chosen.way->entry->table->element : QString();
    for (JawChart* const chart : m_charts) {
        // Each chart is cleared and given all teeth anew, so removed ones vanish. The look depends
        // on the workflow as well as on the kind.
        chart->reset();
        for (const auto& [tooth, kind] : m_teeth)
            chart->setObjectInfo(ToothText(tooth), LookOfKind(kind, workflow), nullptr);
        chart->updateItems();
    }
}

// The end.

TLayoutType TAddNewReconstructionWidget::Run(TMainForm& form, xDocument& document, const Known& known) {
    TAddNewReconstructionWidget dialog(form, document, known);
    // With a known design or workflow the dialog opens further on, and the buttons that lead back
    // behind it are hidden.
    for (const ReconstructionDesign& design : dialog.m_designs)
        if (design.key == known.design) {
            dialog.libraryBack->hide();
            dialog.ChooseDesign(design);
        }
    for (const ReconstructionDesign& design : dialog.m_designs)
        for (const ReconstructionWay& way : design.ways)
            if (way.entry->table->element == known.workflow) {
                // ChooseWay shows or hides modifyWorkflowBtn itself, so hiding it has to come
                // afterwards.
                dialog.ChooseWay({&design, &way});
                dialog.libraryBack->hide();
                dialog.modifyWorkflowBtn->hide();
            }
    // The main window stays dimmed as long as this object lives, that is until Run returns.
    const auto dimmed = xBackgroundOverlay::ShowScoped(&form, 0.5);
    dialog.move(form.mapToGlobal(form.rect().center()) - dialog.rect().center());
    if (dialog.exec() != Accepted) return _NOT_DEFINED_TYPE;
    // Accepted is reached only from ChooseWay and Add, after a way was set, so the pointer can be
    // used here. A workflow without its own layout keeps the present one.
    const TLayoutType own = WorkflowPanels::GetLayout(dialog.m_chosen.way->entry->table->element);
    return own == _NOT_DEFINED_TYPE ? form.GetLayoutType() : own;
}

bool TAddNewReconstructionWidget::StandAny(bool above) const {
    return std::ranges::any_of(m_teeth, [above](const auto& one) { return teeth::IsUpper(one.first) == above; });
}

TAddNewReconstructionWidget::Missing TAddNewReconstructionWidget::FindMissing() const {
    // Reports the first thing that is missing, with the fields to mark; an empty text means that
    // nothing is. The checks go from teeth over dentures and jaws to pictures and waxups, and
    // later ones rely on the earlier returns.
    const bool below = StandAny(false), above = StandAny(true), waxup = m_chosen.way->entry->table->waxup;
    const bool eachJaw = m_chosen.way->waxupOfEachJaw;
    // Marks only those of the given lists that are empty: if both jaws are needed and the lower
    // one is chosen, just the upper list is outlined.
    const auto lacks = [this](const QString& text, std::initializer_list<Kind> scans) {
        Missing missing{text, {}};
        for (const Kind scan : scans)
            if (Chosen(scan) < 0) missing.fields.push_back(m_sources.at(scan));
        return missing;
    };
    const bool lower = Chosen(SourceScans::LowerJaw) >= 0, upper = Chosen(SourceScans::UpperJaw) >= 0;
    if (m_chosen.design->needsTeeth && m_teeth.empty())
        return {tr("At least one tooth has to be selected."), {findChild<QWidget*>("frmTeethMap")}};
    if (m_chosen.way->fromDentures) {
        const bool lowerDenture = Chosen(SourceScans::LowerDenture) >= 0,
                   upperDenture = Chosen(SourceScans::UpperDenture) >= 0;
        if (below && above && !(lowerDenture && upperDenture))
            return lacks(tr("Upper and lower dentures have to be selected."),
                         {SourceScans::LowerDenture, SourceScans::UpperDenture});
        if (below && !lowerDenture) return lacks(tr("Lower denture has to be selected."), {SourceScans::LowerDenture});
        if (above && !upperDenture) return lacks(tr("Upper denture has to be selected."), {SourceScans::UpperDenture});
        if (!waxup) return {};  // they show the jaws, too
    }
    // A single waxup list holds one scan, which can't serve teeth of both jaws.
    if (waxup && !eachJaw && below && above)
        return {tr("Only upper jaw or lower jaw teeth can be selected at once."), {findChild<QWidget*>("frmTeethMap")}};
    static constexpr auto jaws = {SourceScans::LowerJaw, SourceScans::UpperJaw};
    if ((m_chosen.way->bothJaws || (below && above)) && !(lower && upper))
        return lacks(tr("Upper and lower jaws have to be selected."), jaws);
    // With teeth in one jaw only, that jaw's scan is enough unless the way asks for both. Without
    // teeth either scan will do.
    if (below && !lower) return lacks(tr("Lower jaw has to be selected."), {SourceScans::LowerJaw});
    if (above && !upper) return lacks(tr("Upper jaw has to be selected."), {SourceScans::UpperJaw});
    if (!lower && !upper) return lacks(tr("Upper or lower jaw has to be selected."), jaws);
    if (m_chosen.design->needsPictures && m_known.design.isEmpty() && !wdgImage->HasFrontAndSide())
        return {tr("At least one front and one left or right pictures have to be selected."), {wdgImage}};
    if (!waxup || m_chosen.way->fromDentures) return {};
    // With a single list both names mean the same one, so hasLower and hasUpper are equal. For
    // teeth 14 and 15 the check for the upper waxup then looks at that list.
    const Kind upperWaxup = eachJaw ? SourceScans::UpperWaxup : SourceScans::Waxup;
    const bool hasLower = Chosen(SourceScans::Waxup) >= 0, hasUpper = Chosen(upperWaxup) >= 0;
    // Such a table may go without any waxup. Once one is chosen, though, each jaw with teeth has
    // to have its own.
    if (m_chosen.way->entry->table->waxes && !hasLower && !hasUpper) return {};
    if (below && above && !(hasLower && hasUpper))
        return lacks(tr("Upper and lower waxups have to be selected."), {SourceScans::Waxup, upperWaxup});
    if (below && !hasLower) return lacks(tr("Lower waxup has to be selected."), {SourceScans::Waxup});
    return above && !hasUpper ? lacks(tr("Upper waxup has to be selected."), {upperWaxup}) : Missing();
}

void TAddNewReconstructionWidget::Outline(const std::vector<QWidget*>& fields) {
    for (QWidget* const field : findChildren<QWidget*>()) {
        const bool on = std::ranges::count(fields, field) > 0;
        // Restyling costs time, so only widgets whose mark changes go through it. An empty list of
        // fields clears the old marks.
        if (field->property("missing").toBool() == on) continue;
        field->setAttribute(Qt::WA_StyledBackground);
        field->setProperty("missing", on);
        // A style sheet isn't applied again by itself when a dynamic property changes; the style
        // has to be taken off and put on.
        field->style()->unpolish(field);
        field->style()->polish(field);
    }
    if (!fields.empty()) fields.front()->setFocus();
}

bool TAddNewReconstructionWidget::Validate() {
    const Missing missing = FindMissing();
    // Called also when nothing is missing, which removes the marks of the last attempt.
    Outline(missing.fields);
    if (!missing.text.isEmpty()) return xError::ShowError(missing.text, tr("Error"), false, this), false;
    // What looks like the other jaw is only asked about, as the shape may mislead. The answer 0
    // goes on, and any other stops.
    for (const auto& [jaw, question] :
         {std::pair(SourceScans::LowerJaw, tr("%1 looks like a scan of the upper jaw. Is it the lower jaw?")),
          {SourceScans::UpperJaw, tr("%1 looks like a scan of the lower jaw. Is it the upper jaw?")}})
        if (m_scans.IsOtherJaw(Chosen(jaw), jaw) && xError::ShowError(question.arg(m_sources.at(jaw)->currentText()),
                                                                      tr("Warning"), true, this, true, true) != 0)
            return false;
    // What already stands in some list isn't reported as forgotten, even if it serves there as
    // another kind.
    std::vector<int> taken;
    for (const auto& [kind, list] : m_sources) taken.push_back(Chosen(kind));
    const auto counts = [this](Kind kind) {  // a waxup of the other jaw may stay out
        // Jaws and markers count in any case, a waxup only if teeth are chosen in its jaw.
        return kind == SourceScans::Waxup ? StandAny(false) : kind != SourceScans::UpperWaxup || StandAny(true);
    };
    QString objects;
    // Names a kind when its list is offered but empty and a scan of that kind is in no list. It is
    // a question, not an error: the user may go on.
    for (const auto& [kind, name] : {std::pair(SourceScans::LowerJaw, tr("lower jaw")),
                                     {SourceScans::UpperJaw, tr("upper jaw")},
                                     {SourceScans::Waxup, tr("lower waxup")},
                                     {SourceScans::UpperWaxup, tr("upper waxup")},
                                     {SourceScans::LowerMarker, tr("lower marker")},
                                     {SourceScans::UpperMarker, tr("upper marker")}})
        if (counts(kind) && IsOffered(m_sources.at(kind)) && Chosen(kind) < 0 && m_scans.HasOther(kind, taken))
            objects += " - " + name + '\n';
    return objects.isEmpty() || xError::ShowError(tr("The following objects are imported, but not selected") + ":\n" +
                                                      objects + '\n' + tr("Do you want to proceed anyway?"),
                                                  tr("Warning"), true, this, true, true) == 0;
}

void TAddNewReconstructionWidget::Add() {
    // Nothing is created until all questions are answered. If creating fails, the dialog stays
    // open with its choices.
    if (!m_chosen.way || !Validate()) return;
    std::vector<TSurface*> originals;
    std::vector<const xReconstructionBase*> designs;
    // Collects for each chosen scan the surfaces of the plan behind it and the design it comes
    // from. Lists without a choice add nothing.
    for (const auto& [kind, list] : m_sources) {
        for (TSurface* const object : m_scans.GetOriginals(Chosen(kind))) originals.push_back(object);
        if (const xReconstructionBase* const design = m_scans.GetDesign(Chosen(kind))) designs.push_back(design);
    }
    // May still stop here, before anything in the project has changed.
    if (!sources::MayLeave(m_form, {originals.begin(), originals.end()})) return;
    const auto scan = [this](Kind kind) { return m_scans.GetMesh(Chosen(kind)); };
    const bool dentures = m_chosen.way->fromDentures;
    // The fields are filled by position: name, teeth, lower jaw, upper jaw and waxup. Lower
    // dentures take the place of the waxup, and a single waxup list goes there also when it holds
    // an upper one.
    WorkflowCase chosen{leReconstructionName->text().trimmed(), m_teeth, scan(SourceScans::LowerJaw),
                        scan(SourceScans::UpperJaw),
                        m_scans.GetWaxup(Chosen(dentures ? SourceScans::LowerDenture : SourceScans::Waxup))};
    // isHidden tells what ChooseWay decided for this widget itself. Where materials weren't
    // offered, both fields keep their defaults.
    if (!wdgMaterials->isHidden()) {
        chosen.production = wdgMaterials->GetMaterial();
        chosen.preSet = wdgMaterials->GetPreSet();
    }
    chosen.upperProsthesis = m_scans.GetWaxup(Chosen(dentures ? SourceScans::UpperDenture : SourceScans::UpperWaxup));
    chosen.lowerMarkers = scan(SourceScans::LowerMarker);
    chosen.upperMarkers = scan(SourceScans::UpperMarker);
    // Whether a bar is in the mesh is noted only in the scan's entry, so it has to be passed on
    // separately.
    chosen.lowerHasBar = m_scans.HasBar(Chosen(SourceScans::LowerJaw));
    chosen.upperHasBar = m_scans.HasBar(Chosen(SourceScans::UpperJaw));
    if (IsOffered(cmbTeethLibrary)) xTeethDatabase::Choose(cmbTeethLibrary->currentText());
    // None is passed on as -1; where the list wasn't offered, the field isn't touched.
    if (IsOffered(cmbSelectSmileSetup)) chosen.setup = cmbSelectSmileSetup->currentData().toInt();
    // Companions are plain ids in which chosen objects and pictures stand together, objects first.
    for (const xVisualObject* const object : m_further->GetChosen()) chosen.companions.push_back(object->GetId());
    if (!wdgImage->isHidden())
        for (const int picture : wdgImage->GetChosen()) chosen.companions.push_back(picture);
    // Teeth and implants of the plan go along whatever was chosen in the dialog.
    TakePlannedTeeth(m_form, chosen);
    chosen.implants = TakePlannedImplants(m_form);
    const auto added = Workflows::Add(*m_chosen.way->entry, chosen, true);
    if (added) {
        // Runs only after success, as it needs the new reconstruction. It gets the originals and
        // designs that were collected before.
        designsources::Begin(**added, originals, m_form, designs);
        return CountUse(m_chosen), accept();
    }
    xError::ShowError(QString::fromStdString(added.error().text), tr("Error"), false, this);
}
