#include "VexelView/cad/stackedguides/GuidesPanel.h"

#include <QListWidget>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelView/cad/stackedguides/PlacedList.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

using namespace StackedGuideWorkflow;

GuidesPanel::GuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent), m_guides(new PlacedList("lstGuides", *m_items)) {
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
    const StackedGuideDesign design = Design();
    for (const int number : SitesOf(design, false)) {
        if (!design.sites.at(number).create) continue;
        m_numbers.push_back(number);
        m_sites->addItem(design.sites.at(number).name);
    }
    m_items->addStretch();
    connect(m_guides, &QListWidget::currentRowChanged, this, [this] { ShowSites(); });
    connect(m_sites, &QListWidget::itemChanged, this, [this] { dispatch([this] { Take(); }); });
    Follow();
}

GuidesPanel::~GuidesPanel() {
    for (QWidget* const controls : m_controls) delete controls;
}

void GuidesPanel::Remove(const QString& what, const std::function<bool(int row, int rows)>& goes) {
    dispatch([=, this] {
        std::vector<int> numbers;
        const auto guides = Design().guides;
        for (int row = 0; row < static_cast<int>(guides.size()); ++row)
            if (goes(row, static_cast<int>(guides.size()))) numbers.push_back(guides[row].number);
        Change(what, {RemoveGuides(numbers)});
        Follow();
    });
}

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
    ShowSites();
}

/// The supports that the selected guide holds are clearly seen.
void GuidesPanel::ShowSites() {
    const auto guides = Design().guides;
    const auto row = static_cast<std::size_t>(m_guides->currentRow());
    const QSignalBlocker silent(m_sites);
    m_sites->setEnabled(row < guides.size());
    for (int i = 0; i < m_sites->count(); ++i) {
        const bool isHeld = row < guides.size() && std::ranges::count(guides[row].sites, m_numbers[i]) > 0;
        m_sites->item(i)->setCheckState(isHeld ? Qt::Checked : Qt::Unchecked);
        if (xMeshLabel* const support = Find(SleeveSupport, m_numbers[i])) support->SetOpacity(isHeld ? 1 : 0.5, false);
    }
    xDocument::GetDocumentState()->SceneRepaint();
}
