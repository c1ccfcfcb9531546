/*
 * Builds the controls with which a user picks the guides of a stacked set, the sleeves each guide
 * holds and the connectors that belong to it. The design is the one source: a handler passes an
 * act to Change, and Follow, ShowBars or ShowSites then read Design() afresh and fill the lists,
 * so no copy of guides or connectors is kept here. List rows are positions while acts take
 * numbers, so rows are translated through the design before a change. In a step with a holder only
 * the connector part is built, and m_guides and m_sites stay null.
 */
#include "VexelView/cad/stackedguides/GuidesPanel.h"

#include <QListWidget>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyBars.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/tools/bars/xBarConstructionWidget.h"
#include "VexelView/cad/stackedguides/PlacedList.h"
#include "VexelView/cad/stackedguides/StartLaying.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

using namespace StackedGuideWorkflow;

GuidesPanel::GuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    const StackedGuideDesign design = Design();
    if (HolderIn(design.step)) {  // its bars belong to no guide
        AddBars();
        m_items->addStretch();
        ShowBars();
        return;
    }
    // Lite sets get no connector section, so m_bars stays null and ShowBars returns at once.
    const bool hasBars = design.kind != StackedGuideDesign::Kind::Lite;
    if (hasBars) page::Section(m_items, "lblGuides", tr("Guides"));
    m_guides = new PlacedList("lstGuides", *m_items);
    m_params.AddGuide.InvokeCallback = [this] {
        dispatch([this] {
            Change(tr("Add Guide"), {AddGuide()});
            Follow();
        });
    };
    m_params.RemoveLastGuide.InvokeCallback = [this] {
        Remove(tr("Remove Last Guide"), [](int row, int rows) { return row == rows - 1; });
    };
    m_params.RemoveSelectedGuide.InvokeCallback = [this] {
        Remove(tr("Remove Guide"), [this](int row, int) { return row == m_guides->currentRow(); });
    };
    m_params.RemoveAllGuides.InvokeCallback = [this] {
        Remove(tr("Remove All Guides"), [](int, int) { return true; });
    };
    AddControls(m_params);
    page::Section(m_items, "lblSleeves", tr("Sleeves"));
    m_items->addWidget(m_sites = Named(new QListWidget, "lstSleeves"));
    m_sites->setMaximumHeight(adjustHeight(110));
    // m_numbers grows in step with the list, so row i of m_sites is site m_numbers[i]. Sites
    // without the create flag are left out of both; skipping them in only one would tick the wrong
    // sleeves.
    for (const int number : SitesOf(design, false)) {
        if (!design.sites.at(number).create) continue;
        m_numbers.push_back(number);
        m_sites->addItem(design.sites.at(number).name);
    }
    if (hasBars) AddBars();
    page::Section(m_items, "lblSculpt", tr("Free Form Modeling"));
    m_items->addWidget(MakeFreeformTools([this] { return Find(Platform); }, this));
    m_items->addStretch();
    connect(m_guides, &QListWidget::currentRowChanged, this, [this] {
        ShowSites();
        ShowBars();
    });
    connect(m_sites, &QListWidget::itemChanged, this, [this] { dispatch([this] { Take(); }); });
    // Comes last because it goes through ShowSites and ShowBars, which need the lists that were
    // made above.
    Follow();
}

// The tool ends first, then the controls go while m_params and m_barParams still exist. Child
// widgets left to the QWidget base would be deleted only after these members are destroyed.
GuidesPanel::~GuidesPanel() {
    EndStepTool<xBarConstructionWidget>();
    for (QWidget* const controls : m_controls) delete controls;
}

// Serves both layouts. The heading is needed only where the guides and sleeves stand above; in a
// step with a holder m_guides is null here and the connectors are the whole panel.
void GuidesPanel::AddBars() {
    if (m_guides) page::Section(m_items, "lblConnectors", tr("Connectors"));
    m_bars = new PlacedList("lstBars", *m_items);
    m_barParams.AddConnector.InvokeCallback = [this] {
        dispatch([this] {
            Change(tr("Add Connector"), {AddBar(Guide())});
            ShowBars();
        });
    };
    m_barParams.RemoveLastConnector.InvokeCallback = [this] {
        RemoveSome(tr("Remove Last Connector"), [](int row, int rows) { return row == rows - 1; });
    };
    m_barParams.RemoveSelectedConnector.InvokeCallback = [this] {
        RemoveSome(tr("Remove Connector"), [this](int row, int) { return row == m_bars->currentRow(); });
    };
    m_barParams.RemoveAllConnectors.InvokeCallback = [this] {
        RemoveSome(tr("Remove All Connectors"), [](int, int) { return true; });
    };
    AddControls(m_barParams);
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor({xBarConstructionWidget::Kind});
    m_items->addWidget(controls);
    connect(m_bars, &QListWidget::currentRowChanged, this, [this] { dispatch([this] { EditBar(); }); });
}

// The number that owns the listed connectors: the holder of the step, or else the selected guide,
// or 0 when none is selected. The holder must be checked first, because m_guides is null in such a
// step. A current row of -1 becomes a huge value as size_t, so the one comparison with size() also
// covers an empty selection.
int GuidesPanel::Guide() const {
    const StackedGuideDesign design = Design();
    if (const int holder = HolderIn(design.step)) return holder;
    const auto& guides = design.guides;
    const auto row = static_cast<std::size_t>(m_guides->currentRow());
    return row < guides.size() ? guides[row].number : 0;
}

std::vector<int> GuidesPanel::Bars() const {
    return BarsOf(Design(), Guide());
}

void GuidesPanel::RemoveSome(const QString& what, const Which& goes) {
    // Both parameters are references to the caller's temporaries, so they are captured by copy and
    // stay valid whenever the lambda runs.
    dispatch([=, this] {
        // Numbers are gathered for all rows before anything is removed, since a removal shifts the
        // rows. With three connectors, "last" asks for row 2 == 3 - 1 and takes all[2].
        const std::vector<int> all = Bars();
        std::vector<int> numbers;
        for (int row = 0; row < std::ssize(all); ++row)
            if (goes(row, static_cast<int>(all.size()))) numbers.push_back(all[row]);
        // The tool may be working on a connector that is about to go. ShowBars starts it again if
        // one is still selected afterwards.
        EndStepTool<xBarConstructionWidget>();
        Change(what, {RemoveBars(numbers)});
        ShowBars();
    });
}

void GuidesPanel::ShowBars() {
    if (!m_bars) return;
    QStringList names;
    // Only the remainder by NextGuide is shown to the user; acts and lookups need the full number
    // from Bars().
    for (const int bar : Bars()) names << tr("Connector") + ' ' + QString::number(bar % NextGuide);
    m_bars->Show(names);
    // Without an owner Guide() is 0, and a new connector would have nothing to belong to.
    m_barParams.SetAddConnectorEnable(Guide() > 0);
    m_barParams.SetRemoveLastConnectorEnable(!names.isEmpty());
    m_barParams.SetRemoveSelectedConnectorEnable(!names.isEmpty());
    m_barParams.SetRemoveAllConnectorsEnable(!names.isEmpty());
    EditBar();
}

/// The selected one is laid by hand.
void GuidesPanel::EditBar() {
    const std::vector<int> bars = Bars();
    const auto row = static_cast<std::size_t>(m_bars->currentRow());
    // Also reached with no selection, where -1 has become a huge row. The tool must not stay on a
    // connector that is no longer chosen.
    if (row >= bars.size()) return EndStepTool<xBarConstructionWidget>();
    const int number = bars[row];
    // The lambdas hold the number by value, so the path that is read and written stays that of
    // this connector even when the selection moves on. A connector without a path in the design
    // starts with an empty one.
    if (auto* const tool = StartStepTool<xBarConstructionWidget>(Find(BarRole(number), number)))
        StartLaying(
            m_workflow, *tool,
            [number](const StackedGuideDesign& design) {
                const auto own = design.bars.find(number);
                return own == design.bars.end() ? BarPath() : own->second;
            },
            [number](const BarPath& path) { return LayBar(number, path); });
}

// The predicate gets positions, the act gets numbers. With guides numbered 1, 3 and 4 and row 1
// selected, number 3 is removed.
void GuidesPanel::Remove(const QString& what, const Which& goes) {
    dispatch([=, this] {
        std::vector<int> numbers;
        const auto guides = Design().guides;
        for (int row = 0; row < static_cast<int>(guides.size()); ++row)
            if (goes(row, static_cast<int>(guides.size()))) numbers.push_back(guides[row].number);
        Change(what, {RemoveGuides(numbers)});
        Follow();
    });
}

// Passes on the full set of ticked sleeves, not just the one that changed. ShowSites then reads
// the design again, so the boxes show what the guide holds there, even if that differs from what
// was ticked.
void GuidesPanel::Take() {
    const auto guides = Design().guides;
    const auto row = static_cast<std::size_t>(m_guides->currentRow());
    if (row >= guides.size()) return;
    std::vector<int> sites;
    for (int i = 0; i < m_sites->count(); ++i)
        if (m_sites->item(i)->checkState() == Qt::Checked) sites.push_back(m_numbers[i]);
    Change(tr("Sleeves"), {SetGuideSites(guides[row].number, sites)});
    ShowSites();
}

void GuidesPanel::Follow() {
    QStringList names;
    for (const OsteotomyGuide& guide : Design().guides) names << tr("Guide") + ' ' + QString::number(guide.number);
    m_guides->Show(names);
    for (const auto enable :
         {&StackedGuidesParams::SetRemoveLastGuideEnable, &StackedGuidesParams::SetRemoveSelectedGuideEnable,
          &StackedGuidesParams::SetRemoveAllGuidesEnable})
        (m_params.*enable)(!names.isEmpty());
    // Called directly, because currentRowChanged isn't emitted when the selected row stays the
    // same although the guides have changed.
    ShowSites();
    ShowBars();
}

/// The supports that the selected guide holds are clearly seen.
void GuidesPanel::ShowSites() {
    const auto guides = Design().guides;
    const auto row = static_cast<std::size_t>(m_guides->currentRow());
    // setCheckState emits itemChanged, which would run Take and write a half-filled list back to
    // the design.
    const QSignalBlocker silent(m_sites);
    m_sites->setEnabled(row < guides.size());
    for (int i = 0; i < m_sites->count(); ++i) {
        // With no guide selected the row test fails first, so guides[row] isn't touched, every box
        // is cleared and the supports found are drawn at half opacity.
        const bool isHeld = row < guides.size() && std::ranges::count(guides[row].sites, m_numbers[i]) > 0;
        m_sites->item(i)->setCheckState(isHeld ? Qt::Checked : Qt::Unchecked);
        if (xMeshLabel* const support = Find(SleeveSupport, m_numbers[i])) support->SetOpacity(isHeld ? 1 : 0.5, false);
    }
    xDocument::GetDocumentState()->SceneRepaint();
}
