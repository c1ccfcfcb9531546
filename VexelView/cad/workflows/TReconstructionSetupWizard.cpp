#include "VexelView/cad/workflows/TReconstructionSetupWizard.h"

#include <QGraphicsView>
#include <QGridLayout>
#include <QInputDialog>
#include <QLabel>
#include <QToolButton>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/cad/workflows/TAddNewReconstructionWidget.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

TReconstructionSetupWizard::TReconstructionSetupWizard(TMainForm& form, xDocument& document)
    : m_form(form), m_document(document) {
    setObjectName("ReconstructionSetupWizard");
    QVBoxLayout* const column = page::Column(this, tr("Reconstruction Setup"));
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
    column->addWidget(m_info = Named(new QWidget, "frmActiveReconstructionInfo"));
    m_grid = new QGridLayout(m_info);
    m_grid->setContentsMargins(0, 0, 0, 0);
    m_grid->setColumnStretch(1, 1);
    btnExportConstructionInfo =
        button("btnExportConstructionInfo", tr("Export Production Metadata"), "ik_exportConstructionInfo",
               &TReconstructionSetupWizard::ExportConstructionInfo);
    for (const JawboneType jaw : {JawboneType::Maxilla, JawboneType::Mandible}) {
        m_charts[int(jaw)] = new TTeethView(jaw);
        page::Chart(column, jaw == JawboneType::Maxilla ? "gwMaxilla" : "gwMandible", m_charts[int(jaw)])
            ->setInteractive(false);
    }
    column->addStretch();
}

void TReconstructionSetupWizard::Clear() {
    while (QLayoutItem* const item = m_grid->takeAt(0)) {
        delete item->widget();
        delete item;
    }
    for (TTeethView* const chart : m_charts) chart->reset();
}

/// Once all has changed, and only while it is looked at.
void TReconstructionSetupWizard::Follow() {
    if (isVisible())
        dispatch([this] {
            if (isVisible() && xDocument::GetDocumentState()) LoadActiveReconstruction();
        });
}

void TReconstructionSetupWizard::LoadActiveReconstruction() {
    Clear();
    const auto& all = m_document.GetReconstructions();
    xReconstructionBase* const active = m_document.GetActiveReconstruction();
    btnDeleteReconstruction->setEnabled(!all.empty());
    btnSelectActiveReconstruction->setEnabled(all.size() > 1 || (all.size() == 1 && !active));
    m_form.MainTabWidget->setEnabledForNextButton(active);
    bool teeth = false;
    if (active) {
        auto row = [&, at = 0](const QString& caption, const QString& value) mutable {
            m_grid->addWidget(new QLabel(caption + ':'), at, 0, Qt::AlignTop);
            auto* const text = new QLabel(value);
            text->setWordWrap(true);
            m_grid->addWidget(text, at++, 1);
        };
        const auto* const workflow = dynamic_cast<const xReconstruction*>(active);
        row(tr("Type"), workflow ? tr(workflow->GetTable().name) : active->GetElementName());
        row(tr("Name"), active->GetName());
        if (workflow) row(tr("Step"), workflow->Title());
        for (const auto& group : active->GetReconstructionObjects(true)) {
            if (group.hidden) continue;
            QStringList names;
            for (const xVisualObject* const object : group.objects) names << object->GetDisplayText();
            row(group.name, names.join(", "));
        }
        if (workflow)
            for (const auto& design : workflow->Take())
                for (const auto& [number, tooth] : design->teeth) {
                    m_charts[number / 10 > 2]->setObjectInfo(ToothText(number), ItemStatus::Used, nullptr);
                    teeth = true;
                }
    }
    lblActiveReconstruction->setVisible(active);
    m_info->setVisible(active);
    const auto* const made = dynamic_cast<const xReconstruction*>(active);
    btnExportConstructionInfo->setVisible(active);
    btnExportConstructionInfo->setEnabled(made && WorkflowPanels::GetExport(*made));
    for (TTeethView* const chart : m_charts) {
        chart->updateItems();
        chart->views().first()->setVisible(teeth);
    }
}

void TReconstructionSetupWizard::AddReconstruction() {
    const TLayoutType place = TAddNewReconstructionWidget::Run(m_form, m_document);
    if (place == _NOT_DEFINED_TYPE) return;
    place == m_form.GetLayoutType() ? Added() : m_form.LayoutManager->SetLayoutType(place);
}

int TReconstructionSetupWizard::Ask(const QString& title) const {
    QStringList names;
    for (const auto& reconstruction : m_document.GetReconstructions()) names << reconstruction->GetName();
    const int active = m_document.GetReconstructionIndex(m_document.GetActiveReconstruction());
    bool chosen = false;
    const QString name =
        QInputDialog::getItem(window(), title, tr("Reconstruction"), names, std::max(active, 0), false, &chosen);
    return chosen ? m_document.GetReconstructions()[names.indexOf(name)]->GetId() : -1;
}

void TReconstructionSetupWizard::DeleteReconstruction() {
    xReconstructionBase* const chosen = m_document.GetReconstructionById(Ask(tr("Delete Reconstruction")));
    if (!chosen) return;
    m_document.DeleteReconstruction(chosen, true, true, true);
}

void TReconstructionSetupWizard::ExportConstructionInfo() {
    auto* const active = dynamic_cast<xReconstruction*>(m_document.GetActiveReconstruction());
    if (const auto write = active ? WorkflowPanels::GetExport(*active) : nullptr) write(*active, m_form);
}

void TReconstructionSetupWizard::SelectActiveReconstruction() {
    xReconstructionBase* const chosen = m_document.GetReconstructionById(Ask(tr("Select Active Reconstruction")));
    if (!chosen) return;
    xReconstructionsSelection selection;
    selection.Add(chosen);
    m_document.SetReconstructionsSelection(selection, nullptr, true);
}
