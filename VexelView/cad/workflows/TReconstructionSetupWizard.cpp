/*
 * Shows what the active reconstruction is made of and lets the user add, delete, choose and export
 * reconstructions. A button leads by a queued call to a method that asks the user first and then
 * changes the document. While the page is registered with the document state, the change events
 * come back to Follow, which reloads the page later, so these methods don't refresh it themselves.
 * Added and Changed tell the owner of the page what has happened.
 */
#include "VexelView/cad/workflows/TReconstructionSetupWizard.h"

#include <QBoxLayout>
#include <QLabel>
#include <QToolButton>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/cad/workflows/TSelectActiveReconstructionWidget.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"

TReconstructionSetupWizard::TReconstructionSetupWizard(TMainForm& form, xDocument& document)
    : m_form(form), m_document(document) {
    setObjectName("ReconstructionSetupWizard");
    QVBoxLayout* const column = page::Column(this, tr("Reconstruction Setup"));
    // Passes a member function along, so one connection serves for all the buttons. The lambda
    // copies `press` because the click comes long after the constructor has ended.
    const auto button = [&](const char* name, const QString& text, const char* icon,
                            void (TReconstructionSetupWizard::*press)()) {
        QToolButton* const made = page::Button(column, name, text);
        made->setIcon(ThemedIcon(icon));
        made->setIconSize(adjustSz({20, 20}));
        made->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        // The press must be over before a dialog opens.
        connect(
            made, &QToolButton::clicked, this, [this, press] { (this->*press)(); }, Qt::QueuedConnection);
        return made;
    };
    button("btnAddReconstruction", tr("Add Reconstruction"), "ik_addReconstruction",
           &TReconstructionSetupWizard::AddReconstruction);
    btnDeleteReconstruction = button("btnDeleteReconstruction", tr("Delete Reconstruction"), "ik_deleteReconstruction",
                                     &TReconstructionSetupWizard::DeleteReconstruction);
    btnSelectActiveReconstruction =
        button("btnSelectActiveReconstruction", tr("Select Active Reconstruction"), "ik_selectActiveReconstruction",
               &TReconstructionSetupWizard::SelectActiveReconstruction);
    lblActiveReconstruction = page::Section(column, "lblActiveReconstruction", tr("Active Reconstruction"));
    m_info.AddRows(*column);
    btnExportConstructionInfo = button("btnExportConstructionInfo", tr("Export Production Metadata"),
                                       "ik_exportConstructionInfo", &TReconstructionSetupWizard::ExportActive);
    m_info.AddCharts(*column);
    column->addStretch();
}

/// Once all has changed, and only while it is looked at.
void TReconstructionSetupWizard::Follow() {
    // Visibility is tested now to spare the queue, and again when the call runs: by then the page
    // may be hidden or the document state gone.
    if (isVisible())
        dispatch([this] {
            if (isVisible() && xDocument::GetDocumentState()) LoadActiveReconstruction();
        });
}

void TReconstructionSetupWizard::LoadActiveReconstruction() {
    const auto& all = m_document.GetReconstructions();
    xReconstructionBase* const active = m_document.GetActiveReconstruction();
    btnDeleteReconstruction->setEnabled(!all.empty());
    // One reconstruction that is active leaves nothing to choose, so the button is off. One that
    // isn't active can still be chosen, and with two or more there is always a choice.
    btnSelectActiveReconstruction->setEnabled(all.size() > 1 || (all.size() == 1 && !active));
    m_form.MainTabWidget->setEnabledForNextButton(active);
    lblActiveReconstruction->setVisible(active);
    m_info.Show(active);
    btnExportConstructionInfo->setVisible(active);
    btnExportConstructionInfo->setEnabled(active && CanExport(*active));
}

void TReconstructionSetupWizard::AddReconstruction(const TAddNewReconstructionWidget::Known& known) {
    const TLayoutType place = TAddNewReconstructionWidget::Run(m_form, m_document, known);
    if (place == _NOT_DEFINED_TYPE) return;
    // If the new workflow belongs to the layout already shown, Added opens it here; otherwise the
    // switch of layout brings up its page. Added must be set by then, since it is called without a
    // test.
    place == m_form.GetLayoutType() ? Added() : m_form.LayoutManager->SetLayoutType(place);
}

void TReconstructionSetupWizard::DeleteReconstruction() {
    xReconstructionBase* const chosen =
        TSelectActiveReconstructionWidget::Ask(m_document, tr("Delete Reconstruction"), window());
    if (chosen) Delete(*chosen);
}

void TReconstructionSetupWizard::Delete(xReconstructionBase& chosen) {
    // Must be read before the deletion: afterwards `chosen` is gone and the document may name
    // another as active.
    const bool wasActive = &chosen == m_document.GetActiveReconstruction();
    m_document.DeleteReconstruction(&chosen, true, true, true);
    // The next one was hidden behind it.
    if (const auto* const next = dynamic_cast<const xReconstruction*>(m_document.GetActiveReconstruction());
        next && wasActive)
        next->WizardShow();
    // Free objects are shown only when the last reconstruction has gone.
    if (!m_document.GetReconstructions().empty()) return;
    FreeObjects::Show();
    xDocument::GetDocumentState()->SceneRepaint();
}

bool TReconstructionSetupWizard::CanExport(const xReconstructionBase& design) {
    const auto* const made = dynamic_cast<const xReconstruction*>(&design);
    // Two things are needed: a design of the type that has workflow steps, and an export
    // registered for it.
    return made && WorkflowPanels::GetExport(*made);
}

void TReconstructionSetupWizard::ExportConstructionInfo(xReconstructionBase& design) {
    if (CanExport(design)) {
        // The static cast holds because CanExport has just proved the type by a dynamic one.
        auto& made = static_cast<xReconstruction&>(design);
        WorkflowPanels::GetExport(made)(made, m_form);
    }
}

void TReconstructionSetupWizard::ExportActive() {
    if (xReconstructionBase* const active = m_document.GetActiveReconstruction()) ExportConstructionInfo(*active);
}

void TReconstructionSetupWizard::SelectActiveReconstruction() {
    xReconstructionBase* const chosen =
        TSelectActiveReconstructionWidget::Ask(m_document, tr("Select Active Reconstruction"), window());
    if (!chosen) return;
    // A selection with this one entry makes it the active one; a cancelled dialog has left before
    // and changes nothing.
    xReconstructionsSelection selection;
    selection.Add(chosen);
    m_document.SetReconstructionsSelection(selection, nullptr, true);
}
