/*
 * Offers a button for each registered panel of the step in which a bar is laid, and shows one of
 * these panels at a time. The name of the open one is kept outside the widget, so a panel built
 * anew opens where the user was. While the widget exists, the bar is coloured by its distance to
 * the gum in the construction step. If the bar came from a workflow for abutments, a second row of
 * buttons leads back to that one.
 */
#include "VexelView/cad/bars/ManageBarPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/bars/BarOnCustomAbutments.h"
#include "VexelCAD/reconstructions/bars/BarOnScanAbutments.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"

namespace {

/// An undo makes the panel anew, and the user goes on where he was.
OfStudy<QString> last;

/// In which the bar got its abutments. Null when another one has brought them along.
xReconstruction* FindHost(const xReconstruction& bar) {
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        auto* const host = dynamic_cast<xReconstruction*>(known.get());
        // The host is recognised by identity: the bar must be the very object it is currently
        // working on. Entries of the document that aren't reconstructions are passed over.
        if (!host || &host->GetCurrent() != &bar) continue;
        const QString element = host->GetElementName();
        if (element == BarOnScanAbutments::Table().element || element == BarOnCustomAbutments::Table().element)
            return host;
    }
    return nullptr;
}

}  // namespace

ManageBarPanel::ManageBarPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent,
                               const std::pair<QString, QString>& shape)
    : QWidget(parent), m_workflow(workflow), m_form(form), m_items(new QVBoxLayout(this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    if (workflow.GetWizardStep() == BarWorkflow::BarConstruction && FindHost(workflow)) AddModes();
    std::vector<std::pair<QString, QString>> all{shape,
                                                 {"BarAttachments", tr("Manage Attachments")},
                                                 {"BarLocators", tr("Manage Locators")},
                                                 {"BarScrewSeats", tr("Manage Screw Seats")}};
    // Needs at least one design in the workflow, as does the jaw further down.
    const bool isSplit = static_cast<const BarDesign&>(*workflow.Take().front()).isSplit;
    if (isSplit) all.emplace_back("ManagedBarMargins", tr("Manage Margins"));
    for (const auto& [panel, text] : all) {
        // Panels that weren't registered get no button, so Open is never asked for them by a
        // click.
        if (!WorkflowPanels::IsKnown(panel)) continue;
        QToolButton* const button = m_buttons[panel] = page::Button(m_items, ("btn" + panel).toUtf8(), text, true);
        // Queued, since Open deletes the old content and is to run after the click has been
        // handled. The name is copied because the list ends with the constructor.
        connect(
            button, &QToolButton::clicked, this, [this, panel = panel] { Open(panel); }, Qt::QueuedConnection);
    }
    // Can be decided only after the loop, when the number is known. A single button would leave
    // nothing to choose.
    for (const auto& [panel, button] : m_buttons) button->setVisible(m_buttons.size() > 1);
    // How near the bar comes to the gum, on which others stand.
    SurfaceColors* const colors = SurfaceColors::Get();
    if (colors && workflow.GetWizardStep() == BarWorkflow::BarConstruction)
        for (const auto& design : workflow.Take())
            if (xMeshLabel* const bar = workflow.Find({BarRoles::Bar, 0}, design->jaw))
                colors->Show(*bar, SurfaceColors::By::Distances, workflow.Find({Roles::Model, 0}, design->jaw));
    const int jaw = workflow.Take().front()->jaw;
    if (xMeshLabel* const bar = workflow.Find({BarRoles::Bar, 0}, jaw); bar && TurnsTo(0)) {
        LookAtJaw(jaw);
        LookAt(bar->GetMesh()->Points(), AroundTooth);
    }
    // The remembered panel may not be offered here: "ManagedBarMargins" has a button for split
    // bars only, and on another bar the shape is opened instead.
    Open(m_buttons.count(*last) ? *last : shape.first);
}

/// The bar lies again where it was when the user comes from the abutments.
void ManageBarPanel::AddModes() {
    auto* const row = new QHBoxLayout;
    m_items->addLayout(row);
    auto* const bar = page::Button(row, "btnBar", tr("Bar"), true);
    bar->setChecked(true);
    bar->setAutoExclusive(true);
    connect(
        page::Button(row, "btnAbutment", tr("Abutment"), true), &QToolButton::clicked, this,
        [this, bar] {
            // The click has checked the other button, but this panel still shows the bar. As the
            // two exclude each other, checking this one releases that one.
            bar->setChecked(true);
            TWorkflowPage* const page = TWorkflowPage::FindOpen(m_form);
            // Looked up again at the click, as the host found in the constructor isn't kept.
            xReconstruction* const host = FindHost(m_workflow);
            if (page && host) page->GoBackTo(BarWorkflow::BarConstruction, [host] { host->WizardBack(); }, {});
        },
        Qt::QueuedConnection);
}

ManageBarPanel::~ManageBarPanel() {
    // The colours belong to the view and not to this widget, so they would stay on the bar after
    // it.
    if (SurfaceColors* const colors = SurfaceColors::Get()) colors->Hide();
}

void ManageBarPanel::Open(const QString& panel) {
    // Set for all buttons, also when the open panel is clicked again, which would otherwise
    // release its button.
    for (const auto& [name, button] : m_buttons) button->setChecked(name == panel);
    // The check of the content matters in a new widget, where the remembered name may already
    // match although nothing is open yet.
    if (m_content && *last == panel) return;
    // Must come before the next panel is made: PlacingPanel ends its tool in its destructor, and
    // would otherwise end the one its successor has just started.
    delete m_content;
    *last = panel;
    m_content = WorkflowPanels::Open(panel, m_workflow, m_form, this);
    if (m_content) m_items->addWidget(m_content, 1);
}
