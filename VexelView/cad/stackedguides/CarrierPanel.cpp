/*
 * Switches between the panels for cones and indexes, which take turns in one place of the layout,
 * above the sculpting tools. The exclusive button group shows which is open, and Open replaces the
 * panel.
 */
#include "VexelView/cad/stackedguides/CarrierPanel.h"

#include <QButtonGroup>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"

CarrierPanel::CarrierPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    auto* const sections = new QButtonGroup(this);
    const auto add = [&](const char* name, const QString& title, const char* panel) {
        QToolButton* const button = page::Button(m_items, name, title, true);
        sections->addButton(button);
        connect(button, &QToolButton::clicked, this, [this, panel] { dispatch([this, panel] { Open(panel); }); });
        return button;
    };
    add("btnConnectingCones", tr("Connecting Cones"), "StackedCones")->setChecked(true);
    add("btnAbutmentIndexes", tr("Abutment Indexes"), "StackedIndexes");
    Open("StackedCones");
    page::Section(m_items, "lblSculpt", tr("Free Form Modeling"));
    // The carrier is looked up whenever the tools ask for it, so they don't hold on to a label
    // that a change may have replaced.
    m_items->addWidget(MakeFreeformTools([this] { return Find(StackedGuideWorkflow::Carrier); }, this));
}

void CarrierPanel::Open(const char* panel) {
    // The old panel must be gone before the next is built: that of the cones ends its mouse tool
    // in its destructor.
    delete std::exchange(m_open, nullptr);
    // Counts the two buttons added first. A fixed index keeps the panel above the sculpting
    // section, which is added later.
    constexpr int BelowButtons = 2;
    m_items->insertWidget(BelowButtons, m_open = WorkflowPanels::Open(panel, m_workflow, m_form, this), 1);
}
